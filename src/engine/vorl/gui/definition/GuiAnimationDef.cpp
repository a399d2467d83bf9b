#include <vorl/gui/definition/GuiAnimationDef.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed =
    FileTypes<GuiAnimationFrame, GuiAnimationDef, GuiAnimationTimelineDef, GuiAnimationGroupDef>();

namespace
{

struct Mask
{
    static constexpr UtfStringView cLetters = "xystracf";

    static void Read( UtfStringView text, std::uint16_t& mask )
    {
        mask = 0;
        for ( const char letter : text )
            if ( const std::size_t bit = cLetters.find( letter ); bit != cLetters.npos )
                mask |= std::uint16_t( 1 << bit );
            else if ( IsLoggingEnabled() )
                LogWithLocation( Message( "`", letter, "` is none of the channels `", cLetters, "`" ) );
    }

    static UtfString Takes() { return "`a`, without which `alpha` does not count"; }

    static UtfString Write( std::uint16_t mask )
    {
        UtfString text;
        for ( std::size_t bit = 0; bit < cLetters.size(); ++bit )
            if ( mask >> bit & 1 )
                text += cLetters[bit];
        return text;
    }
};

using Frame = GuiAnimationFrame;
using Math::Vector2;

constexpr GuiKey<Frame> cRows[] = {
    ComponentKey<&Frame::offset, &Vector2::x>( "offset_x", "0" ).Field( "offset" ),
    ComponentKey<&Frame::offset, &Vector2::y>( "offset_y", "0" ),
    ComponentKey<&Frame::scale, &Vector2::x>( "scale_x", "1" ).Field( "scale" ),
    ComponentKey<&Frame::scale, &Vector2::y>( "scale_y", "1" ), Key<&Frame::rotation>( "rotation", "0" ),
    ComponentKey<&Frame::color, &Math::Vector4::w>( "alpha", "1" )
        .Means( "Added to that of the item: it fades in from -1 to 0" ),
    Key<&Frame::texture_number>( "texture", "0" ).Field( "texture_number" ),
    Key<&Frame::loop>( "loop", "-1" ), Key<&Frame::color, GuiForm::Rgb<float>>( "color", "255,255,255" ),
    Key<&Frame::mask, Mask>( "mask", "" ) };
constexpr GuiKeys cKeys( cRows );

UtfString ComposeName( UtfStringView name, UtfStringView prefix )
{
    return prefix.empty() ? UtfString( name ) : UtfString( prefix ) + "@" + name;
}

} // namespace

void GuiAnimationFrame::Load( const PTree& node )
{
    cKeys.LoadAll( *this, node, "keyframe" );
}

void GuiAnimationFrame::Save( PTree& animationNode ) const
{
    cKeys.Save( *this, animationNode.AddChild( WriteValue( frame_number ) ) );
}

void GuiAnimationFrame::Describe( TypeBuilder<GuiAnimationFrame>& type )
{
    type.Field( "frame_number", &Frame::frame_number );
    cKeys.Describe( type, { "color", "offset", "scale", "rotation", "texture_number", "loop", "mask" } );
}

GuiAnimationDef::GuiAnimationDef( UtfStringView name, UtfStringView prefix )
    : name( ComposeName( name, prefix ) )
{
}

GuiAnimationDef::GuiAnimationDef( const GuiAnimationDef& other )
    : name( other.name )
{
    for ( const auto& frame : other.frames )
        if ( frame )
            *GetOrAddFrame( frame->frame_number ) = *frame;
}

SharedPtr<GuiAnimationFrame> GuiAnimationDef::GetOrAddFrame( std::uint32_t number )
{
    const auto place = std::partition_point(
        frames.begin(), frames.end(), [&]( const auto& frame ) { return frame->frame_number < number; } );
    if ( place != frames.end() && ( *place )->frame_number == number )
        return *place;
    return *frames.insert( place, MakeShared<GuiAnimationFrame>( number ) );
}

float GuiAnimationDef::GetLength() const
{
    std::uint32_t last = 0;
    for ( const auto& frame : frames )
        last = std::max( last, frame->frame_number );
    return float( last ) / Frame::cFramesPerSecond;
}

void GuiAnimationDef::Load( const PTree& node )
{
    const GuiReadingScope scope( name );
    for ( const auto& [number, frame] : node )
        GetOrAddFrame( ReadGuiNumber<std::uint32_t>( number ) )->Load( frame );
}

void GuiAnimationDef::Save( PTree& parentNode ) const
{
    PTree& node = parentNode.AddChild( name );
    for ( const auto& frame : frames )
        frame->Save( node );
}

void GuiAnimationDef::Describe( TypeBuilder<GuiAnimationDef>& type )
{
    type.Field( "frames", &GuiAnimationDef::frames );
    type.Field( "name", &GuiAnimationDef::name );
}

GuiAnimationTimelineDef::GuiAnimationTimelineDef( const GuiAnimationTimelineDef& other )
{
    for ( const auto& item : other.items )
        if ( item )
            items.push_back( MakeShared<GuiAnimationDef>( *item ) );
}

GuiAnimationDef* GuiAnimationTimelineDef::Find( UtfStringView name ) const
{
    for ( const auto& item : items )
        if ( item && item->name == name )
            return item.get();
    return nullptr;
}

GuiAnimationDef* GuiAnimationTimelineDef::GetOrCreate( UtfStringView name, UtfStringView prefix )
{
    GuiAnimationDef* found = Find( ComposeName( name, prefix ) );
    return found ? found : items.emplace_back( MakeShared<GuiAnimationDef>( name, prefix ) ).get();
}

bool GuiAnimationTimelineDef::Erase( UtfStringView name )
{
    const GuiAnimationDef* found = Find( name );
    if ( found )
        items.erase( std::ranges::find( items, found, []( const auto& item ) { return item.get(); } ) );
    return found;
}

void GuiAnimationTimelineDef::Load( const PTree& block )
{
    for ( const auto& [key, node] : block )
    {
        const std::size_t at = key.View().rfind( '@' );
        const UtfStringView name = key.View().substr( at + 1 ); // without one, all of it
        const UtfStringView prefix = key.View().substr( 0, at );
        GetOrCreate( name, prefix == name ? "" : prefix )->Load( node );
    }
}

void GuiAnimationTimelineDef::Save( PTree& itemNode ) const
{
    PTree& block = itemNode.AddChild( "animations" );
    for ( const auto& item : items )
        item->Save( block );
}

void GuiAnimationTimelineDef::Describe( TypeBuilder<GuiAnimationTimelineDef>& type )
{
    type.Field( "items", &GuiAnimationTimelineDef::items );
}

void GuiAnimationGroupDef::LoadItems( const PTree& node )
{
    for ( const auto& [item, unused] : node )
        items.push_back( item );
}

void GuiAnimationGroupDef::AddItem( UtfStringView item )
{
    if ( std::find( items.begin(), items.end(), item ) == items.end() )
        items.push_back( item );
}

void GuiAnimationGroupDef::Save( PTree& block ) const
{
    PTree& node = block.AddChild( name );
    for ( const UtfString& item : items )
        node.AddChild( item );
}

void GuiAnimationGroupDef::Describe( TypeBuilder<GuiAnimationGroupDef>& type )
{
    type.Field( "items", &GuiAnimationGroupDef::items );
    type.Field( "name", &GuiAnimationGroupDef::name );
}

} // namespace Vorl
