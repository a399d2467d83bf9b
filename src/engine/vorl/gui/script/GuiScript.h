#pragma once

#include <functional>

#include <vorl/gui/definition/GuiScriptDef.h>

namespace Vorl
{

enum GuiScriptState
{
    GUI_SCRIPT_STATE_READY,
    GUI_SCRIPT_STATE_RUNNING,
    GUI_SCRIPT_STATE_FINISHING,
    GUI_SCRIPT_STATE_FINISHED
};

/// One run of a script on one item: the children of a step begin when its command is complete. Its own commands may
/// have it finished or stopped.
class GuiScript
{
public:
    GuiScript( SharedPtr<const GuiScriptDef> def, GuiItem& item );

    /// Makes the first commands of a script that is ready.
    void Start();

    /// Starts it if need be. Steps that begin in this update get one of 0 seconds.
    void Update( float seconds );

    /// Makes and finishes all remaining commands, without updating them.
    void Finish();

    /// Ends it where it stands.
    void Stop();

    GuiScriptState GetState() const { return m_state; }

    /// Whether it only waits for what never ends.
    bool IsEndless() const;

    IdString GetEventName() const { return m_def->event_name; }

    /// Null when it is gone.
    SharedPtr<GuiItem> GetItem() const { return m_item.lock(); }

private:
    struct Action
    {
        UniquePtr<GuiScriptCommand> command;
        const GuiScriptNodeDef* node;
    };

    /// Does something with its commands, which may come back to it: then that call only changes the state, and the
    /// one under way acts on that. A script whose item is gone is stopped instead.
    void WithItem( const std::function<void( GuiItem& )>& work );

    /// Takes the commands as far as the time and the state say.
    void Advance( float seconds, GuiItem& item );
    void AddActions( const GuiScriptNodeDef& node, GuiItem& item );

    SharedPtr<const GuiScriptDef> m_def;
    std::weak_ptr<GuiItem> m_item;
    Vector<Action> m_currentlyExecuted;
    GuiScriptState m_state = GUI_SCRIPT_STATE_READY;
    bool m_isBusy = false;
};

/// The scripts of a scene. Those that are finished leave it.
class GuiScriptHost
{
public:
    /// It starts in the next update, unless the caller updates it before.
    SharedPtr<GuiScript> RunScript( SharedPtr<const GuiScriptDef> def, GuiItem& item );

    void Update( float seconds );

    bool IsIdle() const { return m_scripts.empty(); }

private:
    Vector<SharedPtr<GuiScript>> m_scripts;
};

/// Is told when a script of an item has ended, however that came about, unless the item has been removed.
class GuiScriptEventListener
{
public:
    virtual ~GuiScriptEventListener() = default;
    virtual void OnScriptEnded( GuiItem& item, IdString event ) = 0;
};

} // namespace Vorl
