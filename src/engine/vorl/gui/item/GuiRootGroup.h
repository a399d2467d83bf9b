#pragma once

#include <vorl/gui/definition/GuiRootGroupDef.h>
#include <vorl/gui/item/GuiGroup.h>

namespace Vorl
{

class GuiNavMachine;

/// A screen: the top of a tree of items, with the model that they share. One that is full-screen is scaled evenly
/// into the view and centred, or fills it along the sides of its `size_mode`; others keep their pixels, and the view
/// is their parent.
class GuiRootGroup : public GuiGroup
{
public:
    GuiRootGroup( SharedPtr<const GuiRootGroupDef> def, GuiScene& scene, UtfStringView name,
        SharedPtr<GuiModel> model );
    ~GuiRootGroup() override;

    /// What it was opened as.
    const UtfString& GetName() const { return m_name; }

    /// What it was made from, whatever has become of the file since.
    const GuiRootGroupDef& GetDef() const { return *m_def; }

    float GetPriority() const { return m_priority; }

    float GetBackgroundBlur() const { return m_def->bg_blur; }

    bool IsFullScreen() const { return m_def->full_screen; }

    /// How many pixels of the view one of its own is.
    float GetViewScale() const;

    /// Its widgets; it has them once it is open.
    GuiNavMachine& GetNavMachine() const { return *m_navMachine; }

private:
    friend class GuiNavigator;
    friend class GuiItem;
    friend class GuiScene;

    void LayOut();

    /// Whether the model has changed since this was last asked.
    bool TakeModelChange();

    SharedPtr<const GuiRootGroupDef> m_def;
    UtfString m_name;
    SharedPtr<GuiNavMachine> m_navMachine;
    SharedPtr<GuiModel> m_model;
    float m_priority;
    std::uint64_t m_seenChanges = 0;
};

} // namespace Vorl
