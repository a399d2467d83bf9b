#pragma once

#include <vorl/gui/definition/GuiNavEvent.h>
#include <vorl/gui/definition/GuiNavNodeDef.h>
#include <vorl/gui/item/GuiGroup.h>
#include <vorl/input/ControllerId.h>

namespace Vorl
{

class GuiNavMachine;
class GuiNavMachineOwner;
class GuiNavNode;

using GuiInputSource = ControllerId;
inline constexpr GuiInputSource cGuiInputSource{ INPUT_DEVICE_INVALID, 0xFFFFFFFF };

/// What nodes know of the frame.
struct GuiFrameContext
{
    GuiViewData view;
};

class GuiEventListener
{
public:
    virtual ~GuiEventListener() = default;

    virtual void OnSelectionChanged( GuiNavNode&, bool /*selected*/ ) {}

    virtual void OnShow( GuiNavMachineOwner* ) {}
};

class GuiButtonEventListener : public GuiEventListener
{
public:
    /// False keeps the node from acting.
    virtual bool OnActivate( GuiNavNode&, std::uint32_t /*newState*/, const GuiInputSource& ) { return true; }

    /// False consumes it.
    virtual bool OnDoubleClick( GuiNavNode&, std::uint32_t /*state*/, const GuiInputSource& ) { return true; }

    virtual void OnValueChanged( GuiNavNode& ) {}
};

/// Gives a group the behaviour of a widget. Its machine owns it, and it goes with its item; one that is removed
/// during an update lasts until that ends, so its callbacks may close its screen.
///
///     screen.GetNavMachine().Find<GuiButtonNode>( "play" )->GetActivationCallbacks().Add( startGame );
class GuiNavNode : public std::enable_shared_from_this<GuiNavNode>
{
public:
    GuiNavNode( SharedPtr<const GuiNavNodeDef> def, GuiGroup& item, GuiNavMachine& machine );
    virtual ~GuiNavNode() = default;

    /// True when it is consumed. A value of 0 is a release.
    virtual bool HandleInput( GuiInputCode, float /*value*/ ) { return false; }

    /// True when it holds the pointer.
    virtual bool HandlePointerMove( Math::Vector2, const GuiViewData& ) { return false; }

    virtual bool HandleScroll( int /*direction*/, const GuiViewData& ) { return false; }

    virtual void Show( GuiNavMachineOwner* owner );

    virtual bool HitTest( Math::Vector2, const GuiViewData& ) { return false; }

    /// True when that has changed it.
    virtual bool SetSelected( bool ) { return false; }

    virtual bool CanBeSelected() const { return false; }

    virtual void Update( float /*seconds*/, const GuiFrameContext& ) {}

    /// Takes it out of its machine.
    void Detach();

    bool IsDetached() const { return m_isDetached; }

    /// Starts its script, plays the default effect and tells the machine's owner.
    void FireEvent( GuiNavEvent event );

    const GuiNavNodeDef& GetDef() const { return *m_def; }

    /// Of its item, below that of its machine.
    const UtfString& GetPath() const { return m_def->path; }

    GuiGroup& GetItem() const { return m_item; }

    GuiNavMachine& GetMachine() const { return m_parentNavMachine; }

    bool IsShownInTree() const { return m_item.IsShownInTree(); }

    void SetListener( std::weak_ptr<GuiButtonEventListener> listener ) { m_listener = std::move( listener ); }

    CallbackList<void( bool )>& GetSelectionCallbacks() { return m_selectionCallbacks; }

    CallbackList<void( GuiInputCode, float )>& GetInputCallbacks() { return m_inputCallbacks; }

protected:
    /// It has left its machine: it lets go of what it holds.
    virtual void OnDetached() {}

    void NotifySelection( bool selected );
    void NotifyValueChanged();

    /// Whether the listener, if any, lets it act.
    bool MayActivate( std::uint32_t newState );

    std::weak_ptr<GuiButtonEventListener> m_listener;

private:
    friend class GuiNavMachine;

    SharedPtr<const GuiNavNodeDef> m_def;
    StringHash m_pathHash = m_def->path.View();
    GuiGroup& m_item;
    GuiNavMachine& m_parentNavMachine;
    CallbackList<void( bool )> m_selectionCallbacks;
    CallbackList<void( GuiInputCode, float )> m_inputCallbacks;
    bool m_isDetached = false;
};

/// Is never selected: a direction that reaches it goes to the graph around its own.
class GuiExitNode final : public GuiNavNode
{
public:
    using GuiNavNode::GuiNavNode;
};

/// How much of a whole a part is; 0 of nothing.
inline float GetFraction( float part, float whole )
{
    return whole != 0 ? part / whole : 0;
}

} // namespace Vorl
