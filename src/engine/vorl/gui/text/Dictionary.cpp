#include <vorl/gui/text/Dictionary.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

ConfigVariable<UtfString> g_languages( "languages", 4, "" );
ConfigVariable<bool> g_localizationPlugin( "localization_plugin", 4, true );

struct Dictionary::Table
{
    StringHash firstLanguage;
    FlatMap<StringHash, UnorderedMap<UtfString, UtfString>> languages;
};

/// Cells with commas between them. One in quotes may hold commas, line breaks, and doubled quotes.
static bool ReadRows( UtfStringView text, Vector<Vector<UtfString>>& rows )
{
    if ( constexpr UtfStringView cByteOrderMark = "\xEF\xBB\xBF"; text.starts_with( cByteOrderMark ) )
        text.remove_prefix( cByteOrderMark.size() );
    rows.emplace_back( 1 );
    bool isQuoted = false;
    for ( std::size_t i = 0; i < text.size(); ++i )
    {
        UtfString& cell = rows.back().back();
        if ( isQuoted && text.substr( i, 2 ) == "\"\"" )
            cell += text[i++];
        else if ( text[i] == '"' && ( isQuoted || cell.empty() ) )
            isQuoted = !isQuoted;
        else if ( text[i] == ',' && !isQuoted )
            rows.back().emplace_back();
        else if ( text[i] == '\n' && !isQuoted )
            rows.emplace_back( 1 );
        else if ( text[i] != '\r' )
            cell += text[i];
    }
    return !isQuoted;
}

Dictionary::Dictionary()
    : m_table( MakeShared<Table>() )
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

bool Dictionary::SetFile( UtfStringView path, UtfStringView content )
{
    Rows read;
    if ( !ReadRows( content, read ) )
        return false;
    const std::lock_guard lock( m_mutex );
    m_files[path] = std::move( read );
    const auto table = MakeShared<Table>();
    for ( const auto& [name, rows] : m_files )
        for ( std::size_t column = 1; column < rows[0].size(); ++column )
        {
            const StringHash language = rows[0][column].View();
            if ( table->firstLanguage.IsEmpty() )
                table->firstLanguage = language;
            auto& texts = table->languages[language];
            for ( auto row = rows.begin() + 1; row != rows.end(); ++row )
                if ( column < row->size() && !row->front().empty() && !( *row )[column].empty() )
                    texts[row->front()] = ( *row )[column];
        }
    m_table = table;
    ++m_changeCount;
    return true;
}

bool Dictionary::FindTranslation( UtfStringView key, UtfString& text, StringHash language ) const
{
    if ( !g_localizationPlugin.Get() )
        return false;
    std::unique_lock lock( m_mutex );
    const SharedPtr<const Table> table = m_table;
    lock.unlock();

    if ( language.IsEmpty() )
        language = g_languages.Get().View();
    const auto texts = table->languages.find( language.IsEmpty() ? table->firstLanguage : language );
    if ( texts == table->languages.end() )
        return false;
    const auto found = texts->second.find( key );
    if ( found != texts->second.end() )
        text = found->second;
    return found != texts->second.end();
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
