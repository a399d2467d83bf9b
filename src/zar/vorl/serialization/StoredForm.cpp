#include <vorl/serialization/StoredForm.h>

#include <algorithm>

#include <vorl/base/SmallVector.h>
#include <vorl/base/StringFormat.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializeNeeded.h>

namespace Vorl
{

namespace
{

class FormHash
{
public:
    std::uint32_t Get() const { return m_hash; }

    const SmallVector<const Type*, 32>& GetSeen() const { return m_seen; }

    void Add( const Type& type )
    {
        Mix( std::uint32_t( type.GetHash() ) );
        if ( std::ranges::find( m_seen, &type ) != m_seen.end() )
            return;
        m_seen.push_back( &type );
        if ( type.IsEnum() )
            Add( *type.GetEnumInfo().m_underlyingType );
        if ( const ContainerAccessor* const accessor = type.GetAccessor() )
        {
            Mix( accessor->GetValuePtrType() );
            for ( const Type* const valueType : accessor->GetValueTypes() )
                Add( *valueType );
        }
        for ( const Type* level = &type; level; level = level->GetBaseType() )
            for ( const auto& [key, field] : level->GetFields() )
                if ( field.IsStored() )
                {
                    Mix( StringHash( field.GetName() ).GetHash() );
                    Mix( field.GetPointerKind() );
                    Mix( field.GetFlags() & FF_INLINE );
                    Add( *field.GetType() );
                }
    }

private:
    void Mix( std::uint32_t value ) { m_hash = ( m_hash ^ value ) * 16777619u; }

    std::uint32_t m_hash = StringHash::cEmptyText;
    SmallVector<const Type*, 32> m_seen;
};

/// Objects of derived types may stand in fields, too.
void AddDerivedTypes( Vector<const Type*>& types )
{
    const Vector<const Type*> all = GetTypeRegistry().GetTypes();
    UnorderedSet<const Type*> known( types.begin(), types.end() );
    for ( std::size_t i = 0; i < types.size(); ++i ) // which grows
    {
        FormHash hash;
        hash.Add( *types[i] );
        for ( const Type* const base : hash.GetSeen() )
            if ( base->IsSelfAware() && base->GetFlags() & TF_HAS_DERIVED && known.insert( base ).second )
                for ( const Type* const type : all )
                    if ( type != base && type->HasBase( base ) && known.insert( type ).second )
                        types.push_back( type );
    }
}

} // namespace

std::uint32_t HashStoredForm( const Type& type )
{
    FormHash hash;
    hash.Add( type );
    return hash.Get();
}

void SerializeForms( SerializationArchive& archive, Vector<const Type*> types )
{
    if ( archive.IsText() )
        return;
    AddDerivedTypes( types );
    Vector<UtfString> names;
    Vector<std::uint32_t> forms;
    for ( const Type* const type : types )
    {
        names.push_back( type->GetName() );
        forms.push_back( HashStoredForm( *type ) );
    }
    SerializeNeeded( archive, names );
    SerializeNeeded( archive, forms );
    if ( names.size() != forms.size() )
        archive.Fail( "a type without a form" );
    for ( std::size_t i = 0; i < names.size(); ++i )
    {
        const Type* const type = GetTypeRegistry().FindTypeByName( names[i] );
        if ( !type )
            LogLostType( names[i] );
        else if ( forms[i] != HashStoredForm( *type ) )
            archive.Fail(
                StringFormat( "the fields of `%s` have changed since this was saved", type->GetName() ) );
    }
}

void LogLostType( UtfStringView name )
{
    LogWithLocation( Message( "Every saved `", name, "` is lost: there is no such type here" ) );
}

} // namespace Vorl
