#include <vorl/gui/definition/GuiNavGraphDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/gui/definition/GuiWidgetDefs.h>

namespace Vorl
{

static const bool s_filed = FileTypes<EdgeMap, GuiNavGraphDef>();

/// In the order of the input codes.
static constexpr std::pair<const char*, EdgeMap::Edges EdgeMap::*> cDirections[] = {
    { "right", &EdgeMap::right }, { "down", &EdgeMap::down }, { "left", &EdgeMap::left },
    { "up", &EdgeMap::up } };

bool EdgeMap::FindNeighbour( UtfString& out, const UtfString& from, GuiInputCode direction ) const
{
    if ( direction >= std::size( cDirections ) )
        return false;
    const Edges& edges = this->*cDirections[direction].second;
    const auto found = edges.find( from );
    if ( found == edges.end() || found->second.empty() )
        return false;
    out = found->second;
    return true;
}

void EdgeMap::Remove( const UtfString& path )
{
    for ( const auto& [name, member] : cDirections )
    {
        Edges& edges = this->*member;
        const auto own = edges.find( path );
        const UtfString next = own != edges.end() ? own->second : UtfString();
        for ( auto edge = edges.begin(); edge != edges.end(); )
        {
            if ( edge->second == path )
                edge->second = next;
            const bool leadsNowhere = edge->second.empty() || edge->second == edge->first;
            edge = edge->first == path || leadsNowhere ? edges.erase( edge ) : std::next( edge );
        }
    }
}

void EdgeMap::Insert( const UtfString& path, const UtfString& after, GuiInputCode direction )
{
    if ( direction >= std::size( cDirections ) )
        return;
    Edges &forth = this->*cDirections[direction].second,
          &back = this->*cDirections[( direction + 2 ) % std::size( cDirections )].second;
    if ( const UtfString next = std::exchange( forth[after], path ); !next.empty() && next != path )
    {
        forth[path] = next;
        if ( const auto edge = back.find( next ); edge != back.end() && edge->second == after )
            edge->second = path;
    }
    back[path] = after;
}

void EdgeMap::Link( const UtfString& from, GuiInputCode direction, const UtfString& to )
{
    if ( direction >= std::size( cDirections ) )
        return;
    ( this->*cDirections[direction].second )[from] = to;
    ( this->*cDirections[( direction + 2 ) % std::size( cDirections )].second )[to] = from;
}

void EdgeMap::Visit(
    const std::function<void( const UtfString&, const char*, const UtfString& )>& visitor ) const
{
    for ( const auto& [name, member] : cDirections )
        for ( const auto& [from, to] : this->*member )
            visitor( from, name, to );
}

void EdgeMap::Describe( TypeBuilder<EdgeMap>& type )
{
    for ( const auto& [name, member] : cDirections )
        type.Field( name, member );
}

template<class... Kinds>
static SharedPtr<GuiNavNodeDef> MakeOneOf( GuiNavNodeType kind )
{
    SharedPtr<GuiNavNodeDef> def;
    (void)( ( kind == Kinds::cKind && ( def = MakeShared<Kinds>() ) ) || ... );
    return def;
}

void GuiNavGraphDef::Load( const PTree& block )
{
    *this = {};
    if ( const UtfString* first = FindGuiKey( block, "default_id" ) )
        default_id = *first;
    const GuiReadingScope scope( "navigation" );
    ReportUnknownGuiKeys( block, "navigation",
        []( UtfStringView key, const PTree& )
        { return key == "default_id" || key == "nodes" || key == "events"; } );
    const PTree* entries = block.FindChild( "nodes" );
    if ( !entries )
        return;
    for ( const auto& [path, entry] : *entries )
    {
        GuiNavNodeType kind = GUI_NAV_NODE_INVALID;
        TryParseGuiNavNodeType( entry.GetValue(), kind );
        const auto node = MakeOneOf<GuiButtonDef, GuiScrollListDef, GuiSliderNodeDef, GuiTabDef,
            GuiTabHeaderDef, GuiTextEditNodeDef, GuiTextBoxEditNodeDef, GuiKnobDef, GuiExitNodeDef>( kind );
        if ( !node )
        {
            if ( IsLoggingEnabled() )
                LogWithLocation(
                    Message( "Error: Incorrect GUI navigation node type: ", entry.GetValue().View() ) );
            continue;
        }
        const GuiReadingScope scope( path );
        node->path = path;
        node->Load( entry );
        ReportUnknownGuiKeys( entry, GuiNavNodeTypeToString( kind ),
            [&]( UtfStringView key, const PTree& ) { return node->HasKey( key ); } );
        nodes.push_back( node );
        for ( const auto& [name, member] : cDirections )
            if ( const UtfString* target = FindGuiKey( entry, name ); target && !target->empty() )
                ( edges.*member )[path] = *target;
    }
}

void GuiNavGraphDef::Save( PTree& block ) const
{
    WriteGuiKey( block, "default_id", default_id );
    if ( nodes.empty() )
        return;
    PTree& entries = block.AddChild( "nodes" );
    for ( const auto& node : nodes )
    {
        PTree& entry = entries.AddChild( node->path );
        node->Save( entry );
        for ( const auto& [name, member] : cDirections )
            if ( const auto edge = ( edges.*member ).find( node->path ); edge != ( edges.*member ).end() )
                WriteGuiKey( entry, name, edge->second, "" );
    }
}

void GuiNavGraphDef::LoadFrom( const PTree& owner )
{
    if ( const PTree* block = FindGuiBlock( owner, "navigation" ) )
        Load( *block );
}

void GuiNavGraphDef::SaveTo( PTree& owner ) const
{
    if ( !nodes.empty() )
        Save( owner.AddChild( "navigation" ) );
}

void GuiNavGraphDef::Describe( TypeBuilder<GuiNavGraphDef>& type )
{
    type.Field( "nodes", &GuiNavGraphDef::nodes );
    type.Field( "edges", &GuiNavGraphDef::edges );
    type.Field( "default_id", &GuiNavGraphDef::default_id );
}

} // namespace Vorl
