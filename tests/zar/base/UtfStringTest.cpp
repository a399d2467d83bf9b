#include <gtest/gtest.h>

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

using namespace Vorl;

TEST( UtfString, CountsPositionsInCodePoints )
{
    const UtfString text = "ab\xC3\xA9"
                           "cd\xC3\xA9"
                           "e";
    EXPECT_EQ( text.size(), 9u );
    EXPECT_EQ( text.Length(), 7u );
    EXPECT_EQ( text.find( "cd" ), 3u );
    EXPECT_EQ( text.find( "\xC3\xA9", 3 ), 5u );
    EXPECT_EQ( text.find( "", 4 ), 4u );
    EXPECT_EQ( text.find( "x" ), UtfString::npos );
    EXPECT_EQ( text.rfind( "\xC3\xA9" ), 5u );
    EXPECT_EQ( text.substr( 2, 2 ), "\xC3\xA9"
                                    "c" );
    EXPECT_EQ( text.substr( 5 ), "\xC3\xA9"
                                 "e" );
    EXPECT_EQ( text.substr( 99 ), "" );
    EXPECT_EQ( UtfString( text.c_str(), 3 ), "ab\xC3\xA9" );
    EXPECT_EQ( UtfString( text.c_str(), 99 ), text );
}

TEST( UtfString, TakesNullForNoText )
{
    UtfString text = "ab";
    text = {};
    EXPECT_EQ( text, "" );
    const char* const none = nullptr;
    EXPECT_EQ( UtfString( none ), "" );
}

TEST( UtfString, ComparesByUnsignedBytesAndThenByLength )
{
    EXPECT_LT( UtfString( "ab" ), UtfString( "abc" ) );
    EXPECT_LT( UtfString( "z" ), UtfString( "\xC3\xA9" ) );
    EXPECT_NE( UtfString( "abc" ), "abd" );
    EXPECT_EQ( UtfString( "abc" ), UtfStringView( "abcd", 3 ) );
}

namespace
{

class CountingAllocator : public Allocator
{
public:
    void* Allocate( std::size_t size, std::size_t alignment, const ErrorLocation* info ) override
    {
        ++used;
        return GetDefaultAllocatorCore()->Allocate( size, alignment, info );
    }

    void Deallocate( void* pointer ) override
    {
        --used;
        GetDefaultAllocatorCore()->Deallocate( pointer );
    }

    bool Owns( Block block ) const override { return GetDefaultAllocatorCore()->Owns( block ); }

    int used = 0;
};

const char* const cLongText = "longer than what fits into the string itself";

template<class Container>
void TestOwnership( const Container& filled )
{
    CountingAllocator own;
    {
        Container source{ StlAllocatorProxy<typename Container::value_type>( &own ) };
        source = filled;
        EXPECT_EQ( own.used, 1 ) << "an assigned container keeps its allocator";

        Container copy = source;
        EXPECT_EQ( own.used, 2 ) << "a copied one takes its source's";

        Container assigned;
        assigned = source;
        EXPECT_EQ( own.used, 2 );

        Container moved = std::move( source );
        EXPECT_EQ( own.used, 2 );
        EXPECT_TRUE( source.empty() );

        assigned = std::move( moved );
        EXPECT_EQ( own.used, 2 ) << "a moved one takes it along";
        EXPECT_EQ( assigned, filled );
        source = copy; // what was moved from can be used again
        EXPECT_EQ( source, filled );
    }
    EXPECT_EQ( own.used, 0 );
}

} // namespace

TEST( UtfString, KeepsToItsAllocator )
{
    TestOwnership( UtfString( cLongText ) );
}

TEST( Vector, KeepsToItsAllocator )
{
    TestOwnership( Vector<int>{ 1, 2, 3 } );
}
