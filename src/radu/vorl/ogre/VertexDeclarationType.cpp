#include <limits>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/ogre/VertexElements.h>
#include <vorl/serialization/SerializationArchive.h>

// The rendering library's vertex declaration as a described type: how it is stored in files.

namespace Vorl
{

namespace
{

/// The library numbers elements with 16 bits.
constexpr std::size_t cMaxElements = std::numeric_limits<unsigned short>::max();

struct Element
{
    std::uint16_t source = 0;
    std::uint64_t offset = 0;
    VertexElementType type{};
    VertexElementSemantic semantic{};
    std::uint16_t index = 0;
};

/// Values one behind the other, each under the name of its type.
template<class... Values>
bool SerializeRow( SerializationArchive& archive, Values&... values )
{
    return ( archive.Serialize( GetTypeName<Values>(), values ) && ... );
}

bool SerializeElement( SerializationArchive& archive, Element& element )
{
    return SerializeRow(
        archive, element.source, element.offset, element.type, element.semantic, element.index );
}

void Write( SerializationArchive& archive, const Ogre::VertexDeclaration& declaration )
{
    std::uint64_t count = declaration.getElementCount();
    SerializeRow( archive, count );
    for ( const Ogre::VertexElement& element : declaration.getElements() )
    {
        const auto type = FromOgre( element.getType() );
        const auto semantic = FromOgre( element.getSemantic() );
        if ( !type || !semantic )
            archive.Fail( "a vertex element that files have no name for" );
        Element stored{ element.getSource(), element.getOffset(), *type, *semantic, element.getIndex() };
        SerializeElement( archive, stored );
    }
}

/// Adds the stored elements behind the present ones: all or none.
void Read( SerializationArchive& archive, Ogre::VertexDeclaration& declaration )
{
    std::uint64_t count = 0;
    SerializeRow( archive, count );
    if ( count > cMaxElements - declaration.getElementCount() )
        archive.Fail( "more vertex elements than there can be" );
    Ogre::VertexDeclaration added;
    for ( ; count; --count )
    {
        Element stored;
        if ( !SerializeElement( archive, stored ) )
            archive.Fail( "fewer vertex elements than announced" );
        const auto type = ToOgre( stored.type );
        const auto semantic = ToOgre( stored.semantic );
        if ( !type || !semantic )
            archive.Fail( "a vertex element that cannot be had" );
        added.addElement( stored.source, stored.offset, *type, *semantic, stored.index );
    }
    const OgreLock lock;
    for ( const Ogre::VertexElement& element : added.getElements() )
        declaration.addElement( element.getSource(), element.getOffset(), element.getType(),
            element.getSemantic(), element.getIndex() );
}

bool SerializeDeclaration( SerializationArchive& archive, Ogre::VertexDeclaration& declaration )
{
    if ( archive.IsLoading() )
        Read( archive, declaration );
    else
        Write( archive, declaration );
    return true;
}

} // namespace

static void Describe( TypeBuilder<Ogre::VertexDeclaration>& type )
{
    type.CompareWhole().Serializer<&SerializeDeclaration>();
}

static const bool s_filed = FileTypes<Ogre::VertexDeclaration>();

} // namespace Vorl
