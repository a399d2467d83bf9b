#include <vorl/gui/definition/GuiDef.h>

#include <vorl/gui/definition/GuiGroupDef.h>
#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/serialization/TextSerializer.h>

namespace Vorl
{

using Math::Vector2, Math::Vector4;

static const bool s_filed = FileTypes<GuiDef>();

static constexpr const char* cWhite = "255,255,255";

namespace
{

/// What is no number is left out of a file.
struct Place : GuiForm::Plain
{
    static UtfString Write( float value ) { return WriteValue( std::isnan( value ) ? 0.0f : value ); }
};

struct Factor : GuiForm::Plain
{
    static UtfString Write( float value ) { return WriteValue( std::isnan( value ) ? 1.0f : value ); }
};

struct SizeMode : GuiForm::Plain
{
    static void Read( UtfStringView text, std::uint8_t& value )
    {
        const auto sizeMode = ReadGuiNumber<unsigned>( text );
        const GuiReadingScope scope( text );
        VORL_ASSERT( sizeMode <= 3 );
        value = std::uint8_t( sizeMode );
    }
};

/// ParseColor reads it, as its report names the definition.
struct OwnColor : GuiForm::Rgb<>
{
    static void Read( UtfStringView, Vector4& ) {}
};

} // namespace

static constexpr GuiKey<GuiDef> cRows[] = {
    ComponentKey<&GuiDef::offset, &Vector2::x, Place>( "offset_x", "0" ).Field( "offset" ).IfChanged(),
    ComponentKey<&GuiDef::offset, &Vector2::y, Place>( "offset_y", "0" ).IfChanged(),
    Key<&GuiDef::rotation, Place>( "rotation_angle", "0" ).Field( "rotation" ).IfChanged(),
    ComponentKey<&GuiDef::scale, &Vector2::x, Factor>( "scale_x", "1" ).Field( "scale" ).IfChanged(),
    ComponentKey<&GuiDef::scale, &Vector2::y, Factor>( "scale_y", "1" ).IfChanged(),
    Key<&GuiDef::z_order>( "z_order", "0" ).Means( "The higher lies on top" ),
    Key<&GuiDef::color, OwnColor>( "color", cWhite ).IfChanged(),
    ComponentKey<&GuiDef::color, &Vector4::w>( "alpha", "1" ).IfChanged(),
    Key<&GuiDef::visible, GuiForm::TrueIfInteger>( "visible", "1" ).IfChanged(),
    Key<&GuiDef::alignment, GuiForm::Alignment>( "alignment", "top_left" ).IfChanged(),
    Key<&GuiDef::anchor, GuiForm::Alignment>( "anchor", "top_left" ).IfChanged(),
    ComponentKey<&GuiDef::margin, &Vector4::x>( "margin_left", "0" )
        .Or( "margin" )
        .Field( "margin" )
        .IfChanged(),
    ComponentKey<&GuiDef::margin, &Vector4::y>( "margin_top", "0" ).Or( "margin" ).IfChanged(),
    ComponentKey<&GuiDef::margin, &Vector4::z>( "margin_right", "0" ).Or( "margin" ).IfChanged(),
    ComponentKey<&GuiDef::margin, &Vector4::w>( "margin_bottom", "0" ).Or( "margin" ).IfChanged(),
    Key<&GuiDef::hitbox_visible, GuiForm::TrueIfInteger>( "hitbox_visible", "1" )
        .IfChanged()
        .Means( "0 lets the pointer through" ),
    Key<&GuiDef::size_mode, SizeMode>( "size_mode", "0" )
        .IfChanged()
        .Means( "1 has the width of the parent, 2 its height, 3 both" ) };
static constexpr GuiKeys cKeys( cRows );

GuiDef::GuiDef()
    : color( 0 )
    , id( cUnsupported )
{
}

GuiDef::GuiDef( UtfStringView id, GuiGroupDef* parent )
    : id( id )
    , parent( parent )
{
}

GuiDef::GuiDef( const GuiDef& other )
    : GuiDef( other.id )
{
    GuiDef::CopyFrom( other );
}

void GuiDef::Describe( TypeBuilder<GuiDef>& type )
{
    type.Field( "id", &GuiDef::id );
    cKeys.Describe( type, { "color", "margin", "offset", "scale", "rotation", "z_order", "visible",
                              "hitbox_visible", "alignment", "anchor" } );
    type.Field( "item_scripts", &GuiDef::m_scriptDefs );
    type.Field( "animations", &GuiDef::m_animations );
    type.Field( "animation_groups", &GuiDef::animation_groups );
    type.Field( "tooltip", &GuiDef::tooltip );
    type.Field( "bindings", &GuiDef::bindings ).Serializer<&SerializeGuiBindings>();
    cKeys.Describe( type, { "size_mode" } );
}

const UtfString& GuiDef::GetKind() const
{
    static const UtfString kind = cUnsupported;
    return kind;
}

void GuiDef::CopyFrom( const GuiDef& def )
{
    if ( &def == this )
        return;
    cKeys.Copy( *this, def );
    bindings = def.bindings;
    tooltip = def.tooltip;
    animation_groups.insert(
        animation_groups.end(), def.animation_groups.begin(), def.animation_groups.end() );
    if ( def.m_animations )
        m_animations = MakeShared<GuiAnimationTimelineDef>( *def.m_animations );
    else
        Assert( "def.m_animations.GetPtr()" );
    if ( !m_scriptDefs )
        Assert( "m_scriptDefs.GetPtr()" );
    if ( def.m_scriptDefs )
        m_scriptDefs = MakeShared<GuiScriptDefMap>( *def.m_scriptDefs );
    else
        Assert( "def.m_scriptDefs.GetPtr()" );
}

bool GuiDef::HasKey( UtfStringView key ) const
{
    constexpr UtfStringView cBlocks[] = {
        "type", "animations", "AnimationGroups", "scripts", "tooltip", "bindings" };
    return cKeys.Has( key ) || std::ranges::find( cBlocks, key ) != std::end( cBlocks );
}

/// Scripts of other names than those of events are for programs to start.
static bool CanStart( UtfStringView event )
{
    return event == "OnShow" || event == "OnHide" || !event.starts_with( "On" );
}

bool GuiDef::Load( const PTree& node )
{
    cKeys.Load( *this, node );
    const UtfString* colorText = FindGuiKey( node, "color" );
    ParseColor( colorText ? colorText->View() : cWhite );
    if ( const PTree* block = FindGuiBlock( node, "animations" ) )
        m_animations->Load( *block );
    if ( const PTree* block = FindGuiBlock( node, "AnimationGroups" ) )
        for ( const auto& [name, items] : *block )
            animation_groups.emplace_back( MakeShared<GuiAnimationGroupDef>( name ) )->LoadItems( items );
    if ( const PTree* block = FindGuiBlock( node, "scripts" ) )
    {
        m_scriptDefs->Load( *block );
        ReportUnknownGuiKeys(
            *block, GetKind(), []( UtfStringView event, const PTree& ) { return CanStart( event ); } );
    }
    if ( const PTree* block = FindGuiBlock( node, "tooltip" ) )
        tooltip.Load( *block );
    if ( const PTree* block = FindGuiBlock( node, "bindings" ) )
    {
        PTree tree;
        tree.AddChild( "bindings", *block );
        TextSerializer reader( std::as_const( tree ) );
        SerializeGuiBindings( reader, bindings, "bindings" );
    }
    return true;
}

void GuiDef::ParseColor( UtfStringView text )
{
    if ( !ReadGuiColor( text, color.x, color.y, color.z ) )
        Assert( Message( "Error in '", id.View(), "': invalid color format: ", text ) );
}

void GuiDef::Save( PTree& parentNode ) const
{
    PTree& node = parentNode.AddChild( id );
    WriteGuiKey( node, "type", GetKind() );
    SaveCommon( node );
    SaveProperties( node );
}

void GuiDef::SaveCommon( PTree& node ) const
{
    cKeys.Save( *this, node );
    if ( m_animations )
        m_animations->Save( node );
    if ( !animation_groups.empty() )
    {
        PTree& block = node.AddChild( "AnimationGroups" );
        for ( const auto& group : animation_groups )
            if ( group )
                group->Save( block );
    }
    if ( m_scriptDefs )
        m_scriptDefs->Save( node );
    tooltip.Save( node );
    if ( !bindings.empty() )
    {
        GuiBindings written = bindings;
        TextSerializer writer( node, TextSerializer::Mode::Writing );
        SerializeGuiBindings( writer, written, "bindings" );
    }
}

UtfString GuiDef::GetPath( const GuiDef* root ) const
{
    UtfString path = id;
    const GuiDef* above = parent;
    for ( ; above && above->parent && above != root; above = above->parent )
        path = above->id + "." + path;
    if ( root && parent && above != root )
        Assert( "Error: Given root is not (grand)*parent of this" );
    return path;
}

} // namespace Vorl
