#pragma once

#include <vorl/gui/animation/GuiAnimation.h>
#include <vorl/gui/definition/GuiScriptCommand.h>

namespace Vorl
{

// The definitions of the engine's script commands. Each names the value that it has in a file.

/// Stands in the place of the base of a definition, and gives it the name `Self::cName`.
template<class Self, class Base = GuiScriptCommandDef>
struct GuiScriptCommandKind : SelfAware<Self, Base>
{
    GuiScriptCommandKind() { this->type = Self::cName; }
};

struct GuiScriptCommandAnimDef : SelfAware<GuiScriptCommandAnimDef, GuiScriptCommandDef>
{
    bool Load( const PTree& node ) override;
    void Save( PTree& node ) const override;
    static void Describe( TypeBuilder<GuiScriptCommandAnimDef>& type );

    UtfString value; ///< the name of the animation group
    UtfString gui_path;
};

/// "PATH GROUP PLAYS forward|reverse normal|random MULTIPLIER"
struct GuiScriptCommandAnimStartDef
    : GuiScriptCommandKind<GuiScriptCommandAnimStartDef, GuiScriptCommandAnimDef>
{
    static constexpr const char* cName = "gui_play_anim";
    bool Load( const PTree& node ) override;
    void Save( PTree& node ) const override;
    static void Describe( TypeBuilder<GuiScriptCommandAnimStartDef>& type );

    GuiAnimationInfo anim_info;
};

/// "PATH GROUP"
struct GuiScriptCommandAnimStopDef
    : GuiScriptCommandKind<GuiScriptCommandAnimStopDef, GuiScriptCommandAnimDef>
{
    static constexpr const char* cName = "gui_play_stop";
    static void Describe( TypeBuilder<GuiScriptCommandAnimStopDef>& type );
};

/// "PATH"
struct GuiScriptCommandPlayMovieDef : GuiScriptCommandKind<GuiScriptCommandPlayMovieDef>
{
    static constexpr const char* cName = "play_movie";
    bool Load( const PTree& node ) override;
    void Save( PTree& node ) const override;
    static void Describe( TypeBuilder<GuiScriptCommandPlayMovieDef>& type );

    UtfString path;
};

/// "PATH 0/1"
struct GuiScriptCommandSetVisibleDef : GuiScriptCommandKind<GuiScriptCommandSetVisibleDef>
{
    static constexpr const char* cName = "set_visible";
    bool Load( const PTree& node ) override;
    void Save( PTree& node ) const override;
    static void Describe( TypeBuilder<GuiScriptCommandSetVisibleDef>& type );

    bool visible = false;
    UtfString path;
};

/// "SOUND"
struct GuiScriptCommandSoundPlayDef : GuiScriptCommandKind<GuiScriptCommandSoundPlayDef>
{
    static constexpr const char* cName = "sound_play";
    bool Load( const PTree& node ) override;
    void Save( PTree& node ) const override;
    static void Describe( TypeBuilder<GuiScriptCommandSoundPlayDef>& type );

    IdString sound;
};

/// "SECONDS"
struct GuiScriptCommandWaitDef : GuiScriptCommandKind<GuiScriptCommandWaitDef>
{
    static constexpr const char* cName = "wait";
    bool Load( const PTree& node ) override;
    void Save( PTree& node ) const override;
    static void Describe( TypeBuilder<GuiScriptCommandWaitDef>& type );

    float seconds = 0;
};

} // namespace Vorl
