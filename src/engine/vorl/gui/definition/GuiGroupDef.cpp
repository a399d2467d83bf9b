#include <vorl/gui/definition/GuiGroupDef.h>

#include <vorl/gui/definition/GuiBarDef.h>
#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/gui/definition/GuiMovieDef.h>
#include <vorl/gui/definition/GuiPolylineDef.h>
#include <vorl/gui/definition/GuiShapeDefs.h>
#include <vorl/gui/definition/GuiTextLineDef.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiGroupDef>();

namespace
{

/// Other numbers than those of a direction lay out nothing.
struct StackDirection : GuiForm::ReadAs<unsigned>
{
    static void Read( UtfStringView text, std::uint8_t& value )
    {
        ReadAs::Read( text, value );
        if ( value > 2 && IsLoggingEnabled() )
            LogWithLocation( Message( "`", text, "` is none of `0`, `1` and `2`" ) );
    }
};

} // namespace

GuiKeys<GuiGroupDef> GuiGroupDef::GetKeys()
{
    using Def = GuiGroupDef;
    static constexpr GuiKey<Def> cRows[] = { ComponentKey<&Def::size, &Math::Vector2::x>( "width", "-1" )
                                                 .Field( "size" )
                                                 .Means( "-1 fits what it holds" ),
        ComponentKey<&Def::size, &Math::Vector2::y>( "height", "-1" ),
        Key<&Def::allow_overflow, GuiForm::TrueIfUnsigned>( "allow_overflow", "1" )
            .IfChanged()
            .Means( "0 cuts off what sticks out" ),
        Key<&Def::container_type, StackDirection>( "container_type", "0" )
            .IfChanged()
            .Means( "1 lays its children side by side, 2 one below the other, by `z_order`" ) };
    return cRows;
}

/// Children that an archive has made learn whose they are.
static bool SerializeChildren(
    SerializationArchive& archive, GuiGroupDef::Children& children, const char* name )
{
    const bool isThere = archive.Serialize( name, children );
    if ( archive.IsLoading() )
    {
        const auto place = __builtin_bit_cast( std::ptrdiff_t, &GuiGroupDef::children );
        auto* group = reinterpret_cast<GuiGroupDef*>( reinterpret_cast<char*>( &children ) - place );
        for ( auto child = children.begin(); child != children.end(); )
            if ( child->second )
                ( child++ )->second->parent = group;
            else
                child = children.erase( child );
    }
    return isThere;
}

void GuiGroupDef::Describe( TypeBuilder<GuiGroupDef>& type )
{
    type.Base<GuiDef>();
    GetKeys().Describe( type, { "size" } );
    type.Field( "children", &GuiGroupDef::children ).Serializer<&SerializeChildren>();
    GetKeys().Describe( type, { "allow_overflow", "container_type" } );
}

GuiGroupDef::GuiGroupDef( const GuiGroupDef& other )
    : GuiDefKind( other )
{
    GetKeys().Copy( *this, other );
    CopyChildren( other );
}

GuiGroupDef::~GuiGroupDef()
{
    for ( const auto& [name, child] : children )
        if ( child && child->parent == this )
            child->parent = nullptr;
}

GuiDef* GuiGroupDef::Adopt( SharedPtr<GuiDef> child )
{
    if ( children.try_emplace( child->id, child ).second )
        return child.get();
    Assert( Message(
        "Error: Gui definition name '", child->id.View(), "' is already taken in requested group." ) );
    return nullptr;
}

template<class... Kinds>
static SharedPtr<GuiDef> MakeOneOf( StringHash kind, UtfStringView name, GuiGroupDef* parent )
{
    SharedPtr<GuiDef> def;
    (void)( ( kind == StringHash( Kinds::cKind ) && ( def = MakeShared<Kinds>( name, parent ) ) ) || ... );
    return def;
}

GuiDef* GuiGroupDef::CreateDef( UtfStringView name, StringHash kind )
{
    const SharedPtr<GuiDef> def =
        MakeOneOf<GuiBarDef, GuiCircleBarDef, GuiGroupDef, GuiImageDef, GuiMovieDef, GuiPolylineDef,
            GuiPolylineNoTextureDef, GuiQuadDef, GuiSolidRingDef, GuiTextBoxDef>( kind, name, this );
    return def ? Adopt( def ) : CreateDef<GuiTextLineDef>( name );
}

bool GuiGroupDef::LoadChild( UtfStringView name, UtfStringView kind, const PTree& node )
{
    const GuiReadingScope scope( name );
    GuiDef* child = CreateDef( name, kind );
    if ( !child || !child->Load( node ) )
        return false;
    ReportUnknownGuiKeys( node, child->GetKind(),
        [child]( UtfStringView key, const PTree& value )
        { return child->HasKey( key ) || ( child->GetKind() == cKind && FindGuiKey( value, "type" ) ); } );
    if ( auto* line = dynamic_cast<GuiTextLineDef*>( child ); line && line->GetKind() != kind )
    {
        line->SetContent( "ERROR:invalid def type" );
        line->translate = false;
        if ( IsLoggingEnabled() )
            LogWithLocation( Message( "Error: Incorrect GUI item type: ", kind ) );
    }
    return true;
}

bool GuiGroupDef::Load( const PTree& node )
{
    bool isSound = GuiDefKind::Load( node );
    for ( const auto& [name, child] : node )
        if ( const UtfString* kind = FindGuiKey( child, "type" ) )
            isSound &= LoadChild( name, *kind, child );
    return isSound;
}

void GuiGroupDef::SaveProperties( PTree& node ) const
{
    GuiDefKind::SaveProperties( node );
    SaveChildren( node );
}

void GuiGroupDef::SaveChildren( PTree& node ) const
{
    for ( const auto& [name, child] : children )
        child->Save( node );
}

GuiDef* GuiGroupDef::FindDef( UtfStringView path ) const
{
    const UtfStringView first = path.substr( 0, path.find( '.' ) );
    const auto found = children.find( first );
    if ( first == path )
        return found != children.end() ? found->second.get() : nullptr;
    if ( found != children.end() && found->second->GetKind() == cKind )
        return static_cast<GuiGroupDef&>( *found->second ).FindDef( path.substr( first.size() + 1 ) );
    if ( IsLoggingEnabled() && found != children.end() )
        LogWithLocation( Message( "Error: '", first, "' is not a group" ) );
    else if ( IsLoggingEnabled() )
        LogWithLocation( Message( "Error: Item path: ", path, " doesn't exist in ", id.View() ) );
    return nullptr;
}

bool GuiGroupDef::HasChild( UtfStringView path ) const
{
    const UtfStringView first = path.substr( 0, path.find( '.' ) );
    const auto found = children.find( first );
    if ( found == children.end() || first == path )
        return found != children.end();
    if ( found->second->GetKind() == cKind )
        return static_cast<GuiGroupDef&>( *found->second ).HasChild( path.substr( first.size() + 1 ) );
    if ( IsLoggingEnabled() )
        LogWithLocation( Message( "Error: ", first, " is not a group" ) );
    return false;
}

void GuiGroupDef::CollectMaterials( Vector<UtfString>& materials ) const
{
    for ( const auto& [name, child] : children )
        child->CollectMaterials( materials );
}

void GuiGroupDef::Visit( const std::function<void( GuiDef& )>& visitor )
{
    for ( const auto& [name, child] : children )
        child->Visit( visitor );
}

void GuiGroupDef::CopyFrom( const GuiDef& source )
{
    if ( &source == this )
        return;
    GuiDefKind::CopyFrom( source );
    CopyChildren( dynamic_cast<const GuiGroupDef&>( source ) );
}

void GuiGroupDef::CopyChildren( const GuiGroupDef& source )
{
    Vector<SharedPtr<GuiDef>> replaced; // the source may be one of them
    for ( const auto& [name, child] : source.children )
    {
        const SharedPtr<GuiDef> copy = child->Clone();
        if ( !copy )
            continue;
        copy->parent = this;
        if ( const SharedPtr<GuiDef> old = std::exchange( children[name], copy ) )
        {
            Assert( "HasChild( it->first ) == false" );
            replaced.emplace_back( old )->parent = nullptr;
        }
    }
}

} // namespace Vorl
