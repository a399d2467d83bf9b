#include <cmath>
#include <limits>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/base/Lexical.h>
#include <vorl/base/StringFormat.h>
#include <vorl/base/StringStream.h>

using namespace Vorl;

namespace
{

const Texts cNone;
const Texts cFailed = { "ERROR: failed lexical_cast!" };

template<class T>
void TestRead( const char* text, T value, const Texts& reports = cNone )
{
    ReportRecorder recorder;
    EXPECT_EQ( lexical_cast<T>( text ), value ) << text;
    EXPECT_EQ( recorder.TakeAssertions(), reports ) << text;
}

} // namespace

TEST( Lexical, ReadsTheValueThatATextBeginsWith )
{
    TestRead<int>( "-17", -17 );
    TestRead<int>( "12abc", 12 );
    TestRead<unsigned>( "4294967295", 4294967295u );
    TestRead<std::int64_t>( "-9223372036854775808", std::numeric_limits<std::int64_t>::min() );
    TestRead<float>( "2.5e2,7", 250 );
    TestRead<float>( "-inf", -std::numeric_limits<float>::infinity() );
    TestRead<bool>( "1x", true );
    TestRead<bool>( "0", false );
    TestRead<UtfString>( " text ", " text " );
}

TEST( Lexical, ReportsWhatIsNoValue )
{
    for ( const char* text : { "", "abc", " 1", "+1", "4294967296" } )
    {
        TestRead<int>( text, 0, cFailed );
        TestRead<unsigned>( text, 0, cFailed );
        TestRead<bool>( text, false, cFailed );
    }
    TestRead<unsigned>( "-1", 0, cFailed );
    TestRead<unsigned short>( "65536", 0, cFailed );
    TestRead<float>( "1e99", 0, cFailed );
    TestRead<bool>( "2", false, cFailed );

    bool value = true;
    EXPECT_FALSE( ReadValue( "true", value ) );
    EXPECT_TRUE( value ) << "a text that cannot be read changes nothing";
}

TEST( Lexical, WritesNumbersThatReadBackAlike )
{
    EXPECT_EQ( lexical_cast<UtfString>( true ), "1" );
    EXPECT_EQ( lexical_cast<UtfString>( 'x' ), "x" );
    EXPECT_EQ( lexical_cast<UtfString>( std::numeric_limits<std::uint64_t>::max() ), "18446744073709551615" );
    EXPECT_EQ( lexical_cast<UtfString>( -1 ), "-1" );
    EXPECT_EQ( lexical_cast<UtfString>( 1.0f ), "1" );
    EXPECT_EQ( lexical_cast<UtfString>( 0.1f ), "0.100000001" );
    EXPECT_EQ( lexical_cast<UtfString>( 1e-10f ), "1.00000001e-10" );
    EXPECT_EQ( lexical_cast<UtfString>( std::copysign( std::nanf( "" ), -1.0f ) ), "-nan" );
    for ( const float number :
        { 1.0f / 3, std::numeric_limits<float>::max(), std::numeric_limits<float>::min() } )
        TestRead<float>( lexical_cast<UtfString>( number ).c_str(), number );
}

TEST( StringFormat, ComposesLikePrintf )
{
    EXPECT_EQ( StringFormat( "p%d", 5 ), "p5" );
    EXPECT_EQ( StringFormat( "%3.0f,%3.0f,%3.0f", 1.0f, 20.0f, 300.0f ), "  1, 20,300" );
    EXPECT_EQ( StringFormat( "plain" ), "plain" );
    EXPECT_EQ( StringFormat( "%500d", 1 ).size(), 500u );
}

TEST( StringStream, GivesAnEngineString )
{
    StringStream stream;
    stream << UtfString( "a" ) << 12345 << ' ' << 0.5f;
    EXPECT_EQ( stream.GetText(), "a12345 0.5" );
}
