#include <vorl/ogre/VertexElements.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;

TEST( VertexElements, AreTheSameByNameOnBothSides )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    for ( const EnumInfo::Value& row :
        GetTypeRegistry().GetType<VertexElementSemantic>()->GetEnumInfo().m_values )
    {
        const auto semantic = VertexElementSemantic( row.value );
        EXPECT_EQ( FromOgre( ToOgre( semantic ).value() ), semantic ) << row.name.c_str();
    }
    Texts missing;
    for ( const EnumInfo::Value& row :
        GetTypeRegistry().GetType<VertexElementType>()->GetEnumInfo().m_values )
    {
        const auto type = VertexElementType( row.value );
        if ( const auto found = ToOgre( type ) )
            EXPECT_EQ( FromOgre( *found ), type ) << row.name.c_str();
        else
            missing.push_back( row.name.c_str() );
    }
    EXPECT_EQ( missing, ( Texts{ "VET_HALF_FLOAT1", "VET_HALF_FLOAT2", "VET_HALF_FLOAT3", "VET_HALF_FLOAT4",
                            "VET_FIXED_11_11_10N" } ) );
    EXPECT_EQ( reports.TakeAssertions().size(), missing.size() );

    EXPECT_EQ( ToOgre( VertexElementType::VET_BYTE4N ), Ogre::VET_BYTE4_NORM );
    EXPECT_EQ( FromOgre( Ogre::VET_UBYTE4_NORM ), VertexElementType::VET_COLOUR_ABGR );
    EXPECT_EQ( FromOgre( Ogre::VET_DOUBLE1 ), std::nullopt );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts{ "ERROR: VertexElementType 12 has no counterpart in the engine" } );
}

struct StoredVertexDeclaration : testing::Test
{
    StoredVertexDeclaration()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        declaration.addElement( 0, 0, Ogre::VET_FLOAT3, Ogre::VES_POSITION );
        declaration.addElement( 0, 12, Ogre::VET_BYTE4_NORM, Ogre::VES_NORMAL );
        declaration.addElement( 1, 0, Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES, 3 );
    }

    ReportRecorder reports;
    Ogre::VertexDeclaration declaration;
};

TEST_F( StoredVertexDeclaration, FollowsThePresentElements )
{
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "vertex", declaration );
    std::string names;
    std::string values;
    for ( const auto& [name, child] : tree.begin()->second )
    {
        names += name.c_str() + std::string( " " );
        values += child.GetValue().c_str() + std::string( " " );
    }
    const std::string element = "ushort uint64 VertexElementType VertexElementSemantic ushort ";
    EXPECT_EQ( names, "uint64 " + element + element + element );
    EXPECT_EQ( values, "3 0 0 VET_FLOAT3 VES_POSITION 0 0 12 VET_BYTE4N VES_NORMAL 0 "
                       "1 0 VET_FLOAT2 VES_TEXTURE_COORDINATES 3 " );

    Ogre::VertexDeclaration read;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "vertex", read ) );
    EXPECT_EQ( read, declaration );
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "vertex", read ) );
    ASSERT_EQ( read.getElementCount(), 6 );
    EXPECT_EQ( *read.getElement( 5 ), *declaration.getElement( 2 ) );
}

/// A stored declaration is cut off, and its numbers changed, everywhere.
TEST_F( StoredVertexDeclaration, ChangesNothingWhenItIsBroken )
{
    MemoryStream saved;
    BinarySerializer( saved, SerializationArchive::Mode::Writing ).Serialize( "vertex", declaration );
    const auto load = [&]( std::int64_t length, std::int64_t changed )
    {
        MemoryStream stream;
        stream.Write( saved.GetData(), length );
        if ( changed >= 0 )
            stream.GetData()[changed] = '\x7f';
        stream.Seek( 0, SeekOrigin::Start );
        Ogre::VertexDeclaration read = declaration;
        const bool isRead =
            BinarySerializer( stream, SerializationArchive::Mode::Reading ).Serialize( "vertex", read );
        EXPECT_EQ( read.getElementCount(), isRead ? 6 : 3 ) << length << " " << changed;
        return isRead;
    };
    EXPECT_TRUE( load( saved.GetSize(), -1 ) );
    for ( std::int64_t length = 0; length < saved.GetSize(); ++length )
        EXPECT_FALSE( load( length, -1 ) );
    for ( std::int64_t place = 0; place < saved.GetSize(); ++place )
        load( saved.GetSize(), place );
    EXPECT_FALSE( reports.TakeAssertions().empty() );
}

TEST_F( StoredVertexDeclaration, IsNotWrittenWithoutNamesForItsElements )
{
    declaration.addElement( 0, 16, Ogre::VET_DOUBLE1, Ogre::VES_TANGENT );
    PTree tree;
    EXPECT_FALSE( TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "vertex", declaration ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 2 );
}
