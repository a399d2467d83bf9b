#pragma once

#include <vorl/gui/definition/GuiNames.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

class GuiDef;

enum GuiMode : std::int32_t
{
    GUI_MODE_NORMAL,
    GUI_MODE_CLAMP ///< it waits at the edge of the view while its entity is out of sight
};

/// A label in a blueprint. It shows `item`, or else the screen of the file `defName`, or else one item of `type` with
/// `material`:
///
///     GuiDesc
///     {
///         def_name name_plate
///         alignment bottom
///     }
struct GuiDesc
{
    SharedPtr<const GuiDef> item{};
    UtfString defName{};
    UtfString cameraGroup = "player";
    UtfString type{}; ///< a kind of GUI files; "image" where there is only a material
    UtfString material{};
    GuiMode mode = GUI_MODE_NORMAL;
    Math::Vector2 scale{ 1 };
    float order = 0;             ///< among labels the higher lies on top
    bool clampInFrustum = false; ///< it is wholly in the view while its entity is, and hidden otherwise
    bool visible = true;
    GuiAlignment alignment = GuiAlignment::Center; ///< its point that lies at the entity
    bool useDatabaseComponent = false;

    static void Describe( TypeBuilder<GuiDesc>& type );
};

// The serializers of its fields, which those of the component share.
bool SerializeGuiMode( SerializationArchive& archive, GuiMode& mode, const char* name );
bool SerializeLabelAlignment( SerializationArchive& archive, GuiAlignment& alignment, const char* name );

} // namespace Vorl
