#include <contrib/ogre/material/PassRecord.h>

#include <OgreMaterial.h>
#include <OgrePass.h>
#include <OgreTechnique.h>

namespace Vorl
{

namespace
{

using RecordPtr = std::shared_ptr<PassRecord>;

PassRecord* FindRecord( const Ogre::Pass& pass )
{
    // Asked for what they do not have, the library's bindings make room for it.
    struct Bindings : Ogre::UserObjectBindings
    {
        static bool IsEmpty( const UserObjectBindings& bindings )
        {
            const Attributes* ( UserObjectBindings::*attributes )() const = &Bindings::getAttributes;
            return !( bindings.*attributes )();
        }
    };

    const Ogre::UserObjectBindings& bindings = pass.getUserObjectBindings();
    const RecordPtr* record =
        Bindings::IsEmpty( bindings ) ? nullptr : Ogre::any_cast<RecordPtr>( &bindings.getUserAny() );
    return record ? record->get() : nullptr;
}

} // namespace

PassRecord::PassRecord( Ogre::Pass& pass )
    : m_pass( pass )
{
}

PassRecord::~PassRecord() = default;

PassRecord& PassRecord::Of( Ogre::Pass& pass )
{
    if ( !FindRecord( pass ) )
        pass.getUserObjectBindings().setUserAny( Ogre::Any( std::make_shared<PassRecord>( pass ) ) );
    PassRecord& record = *FindRecord( pass );
    if ( record.units.size() != pass.getNumTextureUnitStates() )
        record.units.resize( pass.getNumTextureUnitStates() );
    return record;
}

const PassRecord* PassRecord::Find( const Ogre::Pass& pass )
{
    return FindRecord( pass );
}

UnitRecord& PassRecord::GetUnit( const Ogre::TextureUnitState& unit )
{
    return units[m_pass.getTextureUnitStateIndex( &unit )];
}

void PassRecord::SetTextures( std::size_t unit, Vector<Ogre::TexturePtr> frames )
{
    UnitRecord& record = units[unit];
    record.content = UnitRecord::Content::Named;
    record.frames = std::move( frames );
    Ogre::TextureUnitState& state = *m_pass.getTextureUnitStates()[unit];
    if ( record.GetTexture() )
        state.setTexture( record.GetTexture() );
    else
        state.setBlank();
}

PassRecord::DrawData& PassRecord::KeepDrawData( UniquePtr<DrawData> data ) const
{
    DrawData* first = nullptr;
    if ( !m_drawData.compare_exchange_strong( first, data.get() ) )
        return *first;
    m_ownedDrawData = std::move( data );
    return *m_ownedDrawData;
}

void CopyMaterial( const Ogre::Material& source, Ogre::MaterialPtr target )
{
    source.copyDetailsTo( target );
    for ( unsigned short technique = 0; technique < source.getNumTechniques(); ++technique )
        for ( const Ogre::Pass* pass : source.getTechnique( technique )->getPasses() )
            if ( const PassRecord* record = PassRecord::Find( *pass ) )
            {
                PassProperties& copy =
                    PassRecord::Of( *target->getTechnique( technique )->getPass( pass->getIndex() ) );
                copy = *record;
            }
}

} // namespace Vorl
