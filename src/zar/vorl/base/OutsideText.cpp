#include <vorl/base/OutsideText.h>

#include <vorl/report/Report.h>

namespace Vorl
{

UtfString WithoutControlCharacters( UtfStringView text )
{
    UtfString clean;
    clean.reserve( text.size() );
    for ( const char character : text )
    {
        // Those from 0x80 are two bytes, which may only meet when what stood between them is gone.
        const auto byte = static_cast<unsigned char>( character );
        if ( byte >= 0x80 && byte <= 0x9F && clean.View().ends_with( '\xC2' ) )
            clean.resize( clean.size() - 1 );
        else if ( byte >= ' ' && byte != 0x7F )
            clean.push_back( character );
    }
    return clean;
}

void LogInfo( const char* line, std::source_location location )
{
    if ( IsLoggingEnabled() )
        LogWithLocation( WithoutControlCharacters( line ).c_str(), location );
}

} // namespace Vorl
