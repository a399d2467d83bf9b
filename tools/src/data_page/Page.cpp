#include <data_page/Page.h>

#include <algorithm>
#include <cctype>
#include <set>

#include <data_page/Materials.h>
#include <data_page/Quote.h>
#include <data_page/Texts.h>
#include <data_page/TypeForm.h>

#include <vorl/entity/ComponentSerializer.h>
#include <vorl/gui/definition/GuiDef.h>
#include <vorl/gui/definition/GuiKey.h>
#include <vorl/gui/definition/GuiNames.h>
#include <vorl/gui/definition/GuiNavEvent.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/World.h>

using namespace Vorl;

namespace DataPage
{

namespace
{

/// Some types show up in nearly every file; they stand together at the end.
constexpr UtfStringView cValueFolders[] = { "zar/vorl/reflection", "zar/vorl/spline" };

/// The folder of a type's module, as in "engine/vorl/movement".
std::string GetFolder( const Type& type )
{
    const std::string file = type.GetPlace().file_name();
    return file.substr( 0, file.rfind( '/' ) );
}

bool IsValue( const Type& type )
{
    const std::string folder = GetFolder( type );
    return type.IsEnum() ||
           std::ranges::find( cValueFolders, UtfStringView( folder.c_str() ) ) != std::end( cValueFolders );
}

std::string Escape( std::string text )
{
    for ( std::size_t at = 0; ( at = text.find( '|', at ) ) != std::string::npos; at += 2 )
        text.insert( at, "\\" );
    return text;
}

class Page
{
public:
    std::string Write();

private:
    void Add( const std::string& text ) { m_text += text; }

    void AddTable( const std::vector<Key>& keys );
    void AddExamples( UtfStringView type );
    void AddType( const Type& type );
    void AddKinds( const Type& base );
    static const Type* FindBase( const Type& type );
    void AddBase( const Type* base );
    /// The types that have been linked to and stand nowhere yet.
    void AddPending();
    void AddBlueprints();
    void AddFile( const char* title, const char* text, const char* type );
    void AddScreens();
    void AddGuiKeys( const char* type );
    void AddValues();

    void Want( const std::vector<const Type*>& types )
    {
        for ( const Type* const type : types )
            if ( m_known.insert( type ).second )
                ( IsValue( *type ) ? m_values : m_pending ).push_back( type );
    }

    std::string m_text;
    std::set<const Type*> m_known;
    std::set<const Type*> m_files; ///< that are whole files, and so no part of others
    std::vector<const Type*> m_pending;
    std::vector<const Type*> m_bases;
    std::vector<const Type*> m_values;
};

void Page::AddTable( const std::vector<Key>& keys )
{
    if ( keys.empty() )
        return Add( "It has no keys.\n\n" );
    Add( "| key | takes | without it |\n|---|---|---|\n" );
    for ( const Key& key : keys )
    {
        std::string takes = key.takes;
        if ( !key.sentence.empty() ) // a whole one, or some words
            takes = takes == "text"
                        ? key.sentence
                        : takes + ( std::isupper( key.sentence[0] ) ? ". " : ": " ) + key.sentence;
        const std::string fallback = key.fallback.empty() ? "" : "`" + key.fallback + "`";
        Add( "| " + ( key.name.empty() ? "*(no key)*" : "`" + key.name + "`" ) + " | " + Escape( takes ) +
             " | " + Escape( fallback ) + " |\n" );
        Want( key.types );
    }
    Add( "\n" );
}

void Page::AddExamples( UtfStringView type )
{
    for ( const Example& example : cExamples )
        if ( type == example.type )
            Add( Quote( example.file, example.words ) );
}

void Page::AddType( const Type& type )
{
    m_known.insert( &type );
    Add( std::string( "#### " ) + type.GetName() + "\n\n" );
    if ( const char* const sentence = FindExplanation( type ) )
        Add( std::string( sentence ) + "\n\n" );
    if ( type.IsEnum() )
    {
        std::string names;
        for ( const EnumInfo::Value& value : type.GetEnumInfo().m_values )
            names += ( names.empty() ? "`" : ", `" ) + std::string( value.name.c_str() ) + "`";
        return Add( names + "\n\n" );
    }
    const std::vector<Key> keys = TypeForm( type ).GetKeys();
    const Type* const base = FindBase( type );
    if ( !keys.empty() || !base )
        AddTable( keys );
    AddBase( base );
    AddExamples( type.GetName() );
}

/// The nearest that has keys.
const Type* Page::FindBase( const Type& type )
{
    const Type* base = type.GetBaseType();
    while ( base && TypeForm( *base ).GetKeys().empty() )
        base = base->GetBaseType();
    return base;
}

void Page::AddBase( const Type* base )
{
    if ( !base )
        return;
    Add( "Also all keys of " + Link( *base ) + ".\n\n" );
    m_bases.push_back( base );
}

void Page::AddKinds( const Type& base )
{
    std::vector<const Type*> kinds;
    std::string links;
    for ( const Type* const type : GetTypeRegistry().GetTypes() )
        if ( type != &base && type->HasBase( &base ) && type->GetOperations().constructible &&
             type->IsDescribed() && !m_files.contains( type ) )
        {
            kinds.push_back( type );
            links += ( links.empty() ? "" : ", " ) + Link( *type );
        }
    m_known.insert( &base );
    Add( std::string( "#### " ) + base.GetName() + "\n\n" );
    if ( const char* const sentence = FindExplanation( base ) )
        Add( std::string( sentence ) + "\n\n" );
    Add( "Its kinds: " + links + ".\n\n" );
    if ( const std::vector<Key> keys = TypeForm( base ).GetKeys(); !keys.empty() )
    {
        Add( "All of them have:\n\n" );
        AddTable( keys );
    }
    AddBase( FindBase( base ) );
    for ( const Type* const kind : kinds )
        if ( m_known.insert( kind ).second )
            AddType( *kind );
}

void Page::AddPending()
{
    while ( !m_pending.empty() || !m_bases.empty() )
    {
        // First those that stand for their kinds, as some of them are bases too.
        const bool isBase = m_pending.empty();
        std::vector<const Type*>& from = isBase ? m_bases : m_pending;
        const Type* const type = from.front();
        from.erase( from.begin() );
        if ( isBase && m_known.insert( type ).second )
            AddType( *type );
        else if ( !isBase && HasKinds( *type ) )
            AddKinds( *type );
        else if ( !isBase )
            AddType( *type );
    }
}

/// What files may hold of a component: its description where it has one, else the component itself.
std::vector<const Type*> FindComponents()
{
    World world;
    ComponentSerializer& packs = world.GetComponentSerializer();
    std::vector<const Type*> found;
    for ( const Type* const type : GetTypeRegistry().GetTypes() )
    {
        const FuncPack* const pack = packs.FindPack( type->GetHash() );
        const FuncPack* const preferred = pack ? packs.FindPack( pack->m_componentId ) : nullptr;
        if ( pack && !( type->GetFlags() & TF_NO_LAYOUT_CHECK ) &&
             ( !pack->m_isDirect || ( preferred && preferred->m_isDirect ) ) &&
             std::ranges::find( cRunTimeComponents, UtfStringView( type->GetName() ) ) ==
                 std::end( cRunTimeComponents ) )
            found.push_back( type );
    }
    for ( const char* const name : cFurtherComponents )
        found.push_back( GetTypeRegistry().FindTypeByName( name ) );
    return found;
}

void Page::AddBlueprints()
{
    Add( cBlueprints );
    const std::vector<const Type*> components = FindComponents();
    for ( const Type* const component : components )
        m_known.insert( component );
    std::vector<std::pair<std::string, std::vector<const Type*>>> groups;
    for ( const auto& [folder, title] : cComponentGroups )
        groups.push_back( { folder, {} } );
    for ( const Type* const component : components )
    {
        const bool isOnlyData =
            std::ranges::find( cOnlyData, UtfStringView( component->GetName() ) ) != std::end( cOnlyData );
        const std::string folder = isOnlyData ? "" : GetFolder( *component );
        auto group =
            std::ranges::find_if( groups, [&]( const auto& known ) { return folder == known.first; } );
        if ( group == groups.end() )
            group = groups.insert( groups.end(), { folder, {} } );
        group->second.push_back( component );
    }
    const auto getTitle = [&]( const std::string& folder ) -> std::string
    {
        for ( const auto& [known, title] : cComponentGroups )
            if ( folder == known )
                return title;
        return folder;
    };
    for ( const auto& [folder, members] : groups )
        if ( !members.empty() )
        {
            Add( "- " + getTitle( folder ) + ": " );
            for ( const Type* const member : members )
                Add( ( member == members.front() ? "" : ", " ) + Link( *member ) );
            Add( "\n" );
        }
    Add( "\n" );
    for ( const auto& [folder, members] : groups )
        if ( !members.empty() )
        {
            Add( "### " + getTitle( folder ) + "\n\n" );
            for ( const Type* const member : members )
                AddType( *member );
            AddPending();
        }
}

void Page::AddFile( const char* title, const char* text, const char* name )
{
    Add( std::string( "## " ) + title + "\n\n" + text + "\n" );
    const Type* const type = GetTypeRegistry().FindTypeByName( name );
    m_known.insert( type );
    m_files.insert( type );
    AddExamples( name );
    AddTable( TypeForm( *type ).GetKeys() );
    AddPending();
}

/// The keys of one type of the interface, without those of its base.
static std::vector<Key> GetGuiKeys( const char* type )
{
    std::vector<Key> keys;
    for ( const GuiKeyNote& note : GetGuiKeyNotes( type ) )
        keys.push_back( { note.key, note.takes().c_str(), note.fileDefault ? note.fileDefault : "",
            note.fallbackKey ? std::string( "Or `" ) + note.fallbackKey + "`, for all of them"
            : note.meaning   ? note.meaning
                             : "" } );
    return keys;
}

void Page::AddGuiKeys( const char* type )
{
    if ( const char* const sentence = FindExplanation( *GetTypeRegistry().FindTypeByName( type ) ) )
        Add( std::string( sentence ) + "\n\n" );
    if ( const std::vector<Key> keys = GetGuiKeys( type ); !keys.empty() )
        AddTable( keys );
    AddExamples( type );
}

void Page::AddScreens()
{
    Add( cScreens );
    std::string events, inputs;
    for ( int event = 0; event < int( GuiNavEvent::None ); ++event )
        events +=
            std::string( events.empty() ? "`" : ", `" ) + GetGuiNavEventName( GuiNavEvent( event ) ) + "`";
    for ( int code = 0; code <= GUI_MOUSE_BUTTON_RIGHT; ++code )
        inputs +=
            std::string( inputs.empty() ? "`" : ", `" ) + GuiInputCodeName( GuiInputCode( code ) ) + "`";
    Add( "The events of a node: " + events + ".\n\nThe inputs: " + inputs +
         ". `Accept` and `Cancel` are Enter and Escape, or A and B of a pad, whose X and Y are `Alter_1` and "
         "`Alter_2`. `LB` and `RB`, also Page up and Page down, change the page of a tab.\n\nThe keys of "
         "`GUI`:\n\n" );
    AddGuiKeys( "GuiRootGroupDef" );
    Add( "### Every item\n\n" );
    AddGuiKeys( "GuiDef" );
    const Type& base = *GetTypeRegistry().GetType<GuiDef>();
    for ( const Type* const type : GetTypeRegistry().GetTypes() )
        if ( type != &base && type->HasBase( &base ) && type->GetOperations().constructible )
        {
            const ReflectedPtr made = CreateObject( *type );
            const std::string kind =
                static_cast<GuiDef*>( type->ToBase( made.get(), base ) )->GetKind().c_str();
            if ( kind == "unsupported" || UtfStringView( type->GetName() ) == "GuiRootGroupDef" )
                continue;
            Add( "### type \"" + kind + "\"\n\n" );
            std::vector<Key> keys;
            for ( const Type* level = type; level != &base; level = level->GetBaseType() )
                std::ranges::move( GetGuiKeys( level->GetName() ), std::back_inserter( keys ) );
            AddTable( keys );
        }
    for ( const auto& [type, text] : cScreenParts )
    {
        Add( text );
        AddGuiKeys( type );
    }
    Want( { GetTypeRegistry().FindTypeByName( "GuiModelConverter" ) } );
    AddPending();
    Add( cTextStyles );
    AddGuiKeys( "GuiTextStyleDef" );
}

void Page::AddValues()
{
    Add( cValues );
    for ( std::size_t i = 0; i < m_values.size(); ++i ) // which grows
        AddType( *m_values[i] );
    AddPending();
}

std::string Page::Write()
{
    Add( cForm );
    AddBlueprints();
    for ( const FileText& file : cFiles )
        AddFile( file.title, file.text, file.type );
    Add( WriteMaterials() );
    AddScreens();
    Add( cScripts );
    Add( cTables );
    AddValues();
    while ( m_text.ends_with( "\n\n" ) )
        m_text.pop_back();
    return std::move( m_text );
}

} // namespace

std::string WritePage()
{
    return Page().Write();
}

} // namespace DataPage
