#pragma once

#include <vorl/label/GuiDesc.h>

namespace Vorl
{

/// Gives an entity a label: a piece of the interface that follows it. GuiDesc tells what the members mean; they may be
/// changed at any time. The items are the GuiSystem's, so a copy starts without any.
///
///     world.AddComponent( ent, GuiComponent{ .defName = "name_plate", .useDatabaseComponent = true } );
struct GuiComponent
{
    SharedPtr<const GuiDef> def{};
    UtfString defName{};
    UtfString cameraGroup = "player";
    UtfString type{};
    UtfString material{};
    GuiMode mode = GUI_MODE_NORMAL;
    Math::Vector2 scale{ 1 };
    float order = 0;
    bool clampInFrustum = false;
    bool visible = true;
    GuiAlignment alignment = GuiAlignment::Center;
    bool useDatabaseComponent = false;

    void Unpack( const GuiDesc& description );
    void Pack( GuiDesc& description ) const;

    static void Describe( TypeBuilder<GuiComponent>& type );
};

} // namespace Vorl
