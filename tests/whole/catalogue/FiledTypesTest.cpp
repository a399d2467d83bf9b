#include <set>
#include <sstream>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/World.h>

namespace Vorl
{

namespace
{

using Mode = SerializationArchive::Mode;

/// What all modules together have filed. Any report fails the test.
class FiledTypes : public testing::Test
{
protected:
    FiledTypes() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    /// The types of which a new value can be stored.
    static Vector<const Type*> GetStoredTypes()
    {
        Vector<const Type*> stored;
        for ( const Type* type : GetTypeRegistry().GetTypes() )
            if ( type->IsDescribed() && type->GetOperations().constructible &&
                 !( type->GetFlags() & TF_NO_LAYOUT_CHECK ) &&
                 type->GetHash() != ToTypeHash( "TypeInstanceHolder" ) ) // storing an empty one is reported
                stored.push_back( type );
        EXPECT_FALSE( stored.empty() );
        return stored;
    }

    ReportRecorder m_reports;
};

PTree Save( const Type& type, const ReflectedPtr& value )
{
    PTree tree;
    TextSerializer( tree, Mode::Writing ).SerializeNamedValue( type, "value", value.get() );
    return tree;
}

/// The lines of a value's text, in no order: a hash map keeps none.
std::multiset<std::string> ToLines( const Type& type, const ReflectedPtr& value )
{
    MemoryStream file;
    PTreeWriterKvp( Save( type, value ) ).Write( file );
    std::istringstream text( std::string( file.GetData(), file.GetSize() ) );
    std::multiset<std::string> lines;
    for ( std::string line; std::getline( text, line ); )
        lines.insert( line );
    return lines;
}

} // namespace

TEST_F( FiledTypes, EachHasItsNameAndHashToItself )
{
    for ( const Type* type : GetTypeRegistry().GetTypes() )
    {
        EXPECT_EQ( GetTypeRegistry().FindType( type->GetHash() ), type ) << type->GetName();
        EXPECT_EQ( GetTypeRegistry().FindTypeByName( type->GetName() ), type ) << type->GetName();
    }
}

// A world reports a component that it has no room for, and one whose fields do not fill it.
TEST_F( FiledTypes, OneWorldServesAllComponents )
{
    World world;
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{} );
}

TEST_F( FiledTypes, EachReadsTheTextThatItWrites )
{
    for ( const Type* type : GetStoredTypes() )
    {
        SCOPED_TRACE( type->GetName() );
        const ReflectedPtr saved = CreateObject( *type ), loaded = CreateObject( *type );
        const PTree tree = Save( *type, saved );
        EXPECT_TRUE( TextSerializer( tree ).SerializeNamedValue( *type, "value", loaded.get() ) );
        EXPECT_EQ( ToLines( *type, loaded ), ToLines( *type, saved ) );
        EXPECT_EQ( m_reports.TakeAssertions(), Texts{} );
    }
}

TEST_F( FiledTypes, EachReadsAllTheBytesThatItWrites )
{
    for ( const Type* type : GetStoredTypes() )
    {
        SCOPED_TRACE( type->GetName() );
        const ReflectedPtr saved = CreateObject( *type ), loaded = CreateObject( *type );
        MemoryStream bytes;
        const auto serialize = [&]( Mode mode, const ReflectedPtr& value )
        {
            bytes.Seek( 0, SeekOrigin::Start );
            BinarySerializer archive( bytes, mode );
            bool isThere = false;
            archive.SerializeChecked(
                [&] { isThere = archive.SerializeNamedValue( *type, "value", value.get() ); }, { type } );
            return isThere;
        };
        EXPECT_TRUE( serialize( Mode::Writing, saved ) );
        EXPECT_TRUE( serialize( Mode::Reading, loaded ) );
        EXPECT_EQ( bytes.Tell(), bytes.GetSize() );
        EXPECT_EQ( ToLines( *type, loaded ), ToLines( *type, saved ) );
        EXPECT_EQ( m_reports.TakeAssertions(), Texts{} );
    }
}

} // namespace Vorl
