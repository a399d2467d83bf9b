#include <vorl/gui/script/GuiScriptCommands.h>

#include <vorl/base/SplitString.h>
#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static auto GetTokens( const PTree& node )
{
    return SplitStringAnyOf( node.GetValue(), " " );
}

bool GuiScriptCommandAnimDef::Load( const PTree& node )
{
    const auto tokens = GetTokens( node );
    if ( tokens.size() < 2 )
        return false;
    gui_path = tokens[0];
    value = tokens[1];
    return true;
}

void GuiScriptCommandAnimDef::Save( PTree& node ) const
{
    node.SetValue( gui_path + " " + value );
}

void GuiScriptCommandAnimDef::Describe( TypeBuilder<GuiScriptCommandAnimDef>& type )
{
    type.Base<GuiScriptCommandDef>();
    type.Field( "value", &GuiScriptCommandAnimDef::value );
    type.Field( "gui_path", &GuiScriptCommandAnimDef::gui_path );
}

bool GuiScriptCommandAnimStartDef::Load( const PTree& node )
{
    GuiScriptCommandAnimDef::Load( node );
    auto tokens = GetTokens( node );
    tokens.resize( 6, "1" );
    anim_info.loop = ReadGuiNumber<std::int32_t>( tokens[2] );
    const auto isWord = []( UtfStringView token, const char* yes, const char* no )
    { return token == "1" || ( token != "0" && IsGuiWord( token, yes, no ) ); };
    anim_info.reverse = isWord( tokens[3], "reverse", "forward" );
    anim_info.random_start = isWord( tokens[4], "random", "normal" );
    const float multiplier = ReadGuiNumber<float>( tokens[5] );
    anim_info.multiplier = multiplier > 0 ? multiplier : 1;
    return true;
}

void GuiScriptCommandAnimStartDef::Save( PTree& node ) const
{
    GuiScriptCommandAnimDef::Save( node );
    node.SetValue( node.GetValue() + " " + WriteValue( anim_info.loop ) +
                   ( anim_info.reverse ? " reverse" : " forward" ) +
                   ( anim_info.random_start ? " random " : " normal " ) +
                   WriteValue( anim_info.multiplier ) );
}

void GuiScriptCommandAnimStartDef::Describe( TypeBuilder<GuiScriptCommandAnimStartDef>& type )
{
    type.Base<GuiScriptCommandAnimDef>().Field( "anim_info", &GuiScriptCommandAnimStartDef::anim_info );
}

void GuiScriptCommandAnimStopDef::Describe( TypeBuilder<GuiScriptCommandAnimStopDef>& type )
{
    type.Base<GuiScriptCommandAnimDef>();
}

bool GuiScriptCommandPlayMovieDef::Load( const PTree& node )
{
    const auto tokens = GetTokens( node );
    if ( !tokens.empty() )
        path = tokens[0];
    return !tokens.empty();
}

void GuiScriptCommandPlayMovieDef::Save( PTree& node ) const
{
    node.SetValue( path );
}

void GuiScriptCommandPlayMovieDef::Describe( TypeBuilder<GuiScriptCommandPlayMovieDef>& type )
{
    type.Base<GuiScriptCommandDef>().Field( "path", &GuiScriptCommandPlayMovieDef::path );
}

bool GuiScriptCommandSetVisibleDef::Load( const PTree& node )
{
    const auto tokens = GetTokens( node );
    if ( tokens.size() < 2 )
        return false;
    path = tokens[0];
    visible = IsGuiWord( tokens[1], "1", "0" );
    return true;
}

void GuiScriptCommandSetVisibleDef::Save( PTree& node ) const
{
    node.SetValue( path + ( visible ? " 1" : " 0" ) );
}

void GuiScriptCommandSetVisibleDef::Describe( TypeBuilder<GuiScriptCommandSetVisibleDef>& type )
{
    type.Base<GuiScriptCommandDef>().Field( "path", &GuiScriptCommandSetVisibleDef::path );
    type.Field( "visible", &GuiScriptCommandSetVisibleDef::visible );
}

bool GuiScriptCommandSoundPlayDef::Load( const PTree& node )
{
    sound = node.GetValue().View();
    return true;
}

void GuiScriptCommandSoundPlayDef::Save( PTree& node ) const
{
    node.SetValue( sound.GetString() );
}

void GuiScriptCommandSoundPlayDef::Describe( TypeBuilder<GuiScriptCommandSoundPlayDef>& type )
{
    type.Base<GuiScriptCommandDef>().Field( "sound", &GuiScriptCommandSoundPlayDef::sound );
}

bool GuiScriptCommandWaitDef::Load( const PTree& node )
{
    seconds = ReadGuiNumber<float>( node.GetValue().View() );
    return true;
}

void GuiScriptCommandWaitDef::Save( PTree& node ) const
{
    node.SetValue( WriteValue( seconds ) );
}

void GuiScriptCommandWaitDef::Describe( TypeBuilder<GuiScriptCommandWaitDef>& type )
{
    type.Base<GuiScriptCommandDef>().Field( "seconds", &GuiScriptCommandWaitDef::seconds );
}

} // namespace Vorl
