#pragma once

#include <functional>

#include <vorl/gui/definition/GuiKey.h>
#include <vorl/gui/definition/GuiNames.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class GuiModel;

enum class GuiPlacementMode : std::int32_t
{
    MouseCursor,        ///< where the pointer was when the tooltip opened
    MouseCursorDynamic, ///< it follows the pointer
    TargetPath          ///< at the item `attachment_path`
};

/// A text that names none gives MouseCursor.
GuiPlacementMode PlacementModeFromName( UtfStringView name );

/// The screen that opens on top when an item has been selected for a moment.
struct GuiTooltip
{
    /// Reads the block "tooltip".
    void Load( const PTree& block );

    /// Adds that block to the node of an item, unless it would say nothing.
    void Save( PTree& node ) const;

    static void Describe( TypeBuilder<GuiTooltip>& type );

    UtfString gui_id;          ///< empty for no tooltip
    UtfString template_path;   ///< "template": the one group of that screen that is shown; empty for all
    UtfString data_source;     ///< the name of a model of the manager
    SharedPtr<GuiModel> model; ///< shown in place of that
    UtfString attachment_path; ///< from the root of the item's screen; empty for the item itself
    GuiPlacementMode placement_mode = GuiPlacementMode::MouseCursor;
    GuiAlignment placement_alignment = GuiAlignment::TopLeft; ///< the tooltip's point that lies at the place
    bool fit_to_screen = true;
    std::function<void( GuiModel& )> callback; ///< may fill the model before the tooltip opens
};

} // namespace Vorl
