#include <vorl/gui/text/Dictionary.h>

#include <ranges>

#include <vorl/base/SingletonFactory.h>
#include <vorl/base/Windows1252.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

ConfigVariable<UtfString> g_languages( "languages", 4, "" );
ConfigVariable<bool> g_localizationPlugin( "localization_plugin", 4, true );

/// What one file holds.
struct Dictionary::File
{
    UtfString path;
    StringHash firstLanguage;
    FlatMap<StringHash, UnorderedMap<UtfString, UtfString>> languages;
};

static UtfStringView Trim( UtfStringView text )
{
    constexpr UtfStringView cBlanks = " \t";
    const std::size_t first = std::min( text.find_first_not_of( cBlanks ), text.size() );
    return text.substr( first, text.find_last_not_of( cBlanks ) + 1 - first );
}

/// Cells with commas between them. One in quotes, which blanks may precede, may hold commas, line breaks, and doubled
/// quotes. Of the rows behind the first, only those with several cells are kept.
static bool ReadRows( UtfStringView text, Vector<Vector<UtfString>>& rows )
{
    if ( constexpr UtfStringView cByteOrderMark = "\xEF\xBB\xBF"; text.starts_with( cByteOrderMark ) )
        text.remove_prefix( cByteOrderMark.size() );
    rows.emplace_back( 1 );
    bool isQuoted = false;
    for ( std::size_t i = 0; i < text.size(); ++i )
    {
        if ( text.substr( i, 2 ) == "\r\n" )
            ++i;
        const char character = text[i] == '\r' ? '\n' : text[i];
        UtfString& cell = rows.back().back();
        if ( isQuoted && text.substr( i, 2 ) == "\"\"" )
            cell += text[i++];
        else if ( character == '"' && ( isQuoted || Trim( cell ).empty() ) )
        {
            if ( !isQuoted )
                cell.clear();
            isQuoted = !isQuoted;
        }
        else if ( character == ',' && !isQuoted )
            rows.back().emplace_back();
        else if ( character == '\n' && !isQuoted && ( rows.size() == 1 || rows.back().size() > 1 ) )
            rows.emplace_back( 1 );
        else if ( character == '\n' && !isQuoted )
            cell.clear();
        else
            cell += character;
    }
    return !isQuoted;
}

/// A comma ends a text that is not in quotes, and what is behind it would be that of the next language.
static void TellOfCutTexts( const Vector<Vector<UtfString>>& rows )
{
    for ( const Vector<UtfString>& row : rows )
        if ( std::ranges::any_of( row | std::views::drop( rows[0].size() ),
                 []( const UtfString& cell ) { return !Trim( cell ).empty(); } ) )
            LogWithLocation( Message( "`", row[0].View(),
                "` has more texts than there are languages: one with a comma belongs into quotes" ) );
}

/// Line by line, as one from elsewhere may have been pasted into a sound file.
static UtfString DecodeLines( UtfStringView text )
{
    UtfString decoded;
    while ( !text.empty() )
    {
        const UtfStringView line = text.substr( 0, std::min( text.find( '\n' ), text.size() - 1 ) + 1 );
        decoded += FindNonUtf8( line ) == line.npos ? UtfString( line ) : DecodeWindows1252( line );
        text.remove_prefix( line.size() );
    }
    return decoded;
}

Dictionary::Dictionary()
    : m_files( MakeShared<Files>() )
{
}

Dictionary* Dictionary::Instance()
{
    return GetSingleton<Dictionary>();
}

std::uint64_t Dictionary::GetEdition() const
{
    const std::uint32_t language = g_localizationPlugin.Get() ? StringHash::CalcHash( g_languages.Get() ) : 0;
    return m_changeCount << 32 | language;
}

bool Dictionary::HasLanguage() const
{
    const StringHash language = g_languages.Get().View();
    const std::lock_guard lock( m_mutex );
    return g_localizationPlugin.Get() &&
           std::ranges::any_of( *m_files, [language]( const auto& file )
               { return language.IsEmpty() || file->languages.contains( language ); } );
}

bool Dictionary::SetFile( UtfStringView path, UtfStringView content )
{
    UtfString decoded;
    if ( const std::size_t place = FindNonUtf8( content ); place != content.npos )
    {
        ReportWindows1252( 1 + int( std::ranges::count( content.substr( 0, place ), '\n' ) ) );
        content = decoded = DecodeLines( content );
    }
    Vector<Vector<UtfString>> rows;
    if ( !ReadRows( content, rows ) )
        return false;
    if ( constexpr std::size_t cMostColumns = 1000; rows[0].size() > cMostColumns )
    {
        Assert( Message( "ERROR: '", path, "' has ", rows[0].size(), " columns, which is too many" ) );
        return false;
    }
    TellOfCutTexts( rows );
    const auto file = MakeShared<File>();
    file->path = path;
    for ( std::size_t column = 1; column < rows[0].size(); ++column )
    {
        const StringHash language = Trim( rows[0][column] );
        if ( language.IsEmpty() )
            continue;
        if ( file->firstLanguage.IsEmpty() )
            file->firstLanguage = language;
        auto& texts = file->languages[language];
        for ( auto row = rows.begin() + 1; row != rows.end(); ++row )
            if ( column < row->size() && !row->front().empty() && !( *row )[column].empty() )
                texts[row->front()] = std::move( ( *row )[column] );
    }
    if ( file->languages.empty() )
    {
        Assert( Message( "ERROR: '", path, "' has no language in its first row, which begins '",
            rows[0][0].View().substr( 0, 40 ), "'. Cells are separated by commas" ) );
        return false;
    }

    const std::lock_guard lock( m_mutex );
    const auto files = MakeShared<Files>( *m_files );
    const auto place =
        std::ranges::lower_bound( *files, path, {}, []( const auto& each ) { return each->path.View(); } );
    if ( place != files->end() && ( *place )->path == path )
        *place = file;
    else
        files->insert( place, file );
    m_files = files;
    ++m_changeCount;
    return true;
}

bool Dictionary::FindTranslation( UtfStringView key, UtfString& text, StringHash language ) const
{
    if ( !g_localizationPlugin.Get() )
        return false;
    std::unique_lock lock( m_mutex );
    const SharedPtr<const Files> files = m_files;
    lock.unlock();
    if ( files->empty() )
        return false;

    const bool isInUse = language.IsEmpty();
    if ( isInUse )
        language = g_languages.Get().View();
    if ( language.IsEmpty() )
        language = files->front()->firstLanguage;
    bool isKnown = false;
    for ( const auto& file : *files | std::views::reverse )
    {
        const auto texts = file->languages.find( language );
        if ( texts == file->languages.end() )
            continue;
        isKnown = true;
        if ( const auto found = texts->second.find( key ); found != texts->second.end() )
        {
            text = found->second;
            return true;
        }
    }
    if ( isInUse && !isKnown && m_unknownLanguage.exchange( language.GetHash() ) != language.GetHash() )
        Assert( Message( "ERROR: no localizations.csv has the language '", g_languages.Get().View(), "'" ) );
    return false;
}

namespace
{

/// Hands each file to the dictionary as soon as it is known or has changed. Nobody asks for one by name, so it has
/// no resources.
class LocalizationPlugin final : public ResourcePlugin
{
public:
    LocalizationPlugin()
        : ResourcePlugin( GetTypeHash<Dictionary>(), { "csv" }, { .severalInFile = true } )
    {
    }

private:
    Optional<Vector<UtfString>> ListResources( UtfStringView path, MemoryStream& file ) override
    {
        if ( GetFileName( path ) == "localizations.csv" &&
             !Dictionary::Instance()->SetFile( path, { file.GetData(), std::size_t( file.GetSize() ) } ) )
            return std::nullopt;
        return Vector<UtfString>();
    }

    SharedPtr<Resource> Create( UtfStringView ) override { return nullptr; }

    bool Prepare( Resource&, MemoryStream& ) override { return false; }
};

const bool s_filed = FileResourcePlugin<LocalizationPlugin>();

} // namespace

} // namespace Vorl
