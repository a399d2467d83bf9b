#pragma once

#include <mutex>

#include <vorl/config/CallbackList.h>
#include <vorl/data/PTree.h>

namespace Vorl
{

/// The settings that differ from their defaults, as texts under their names. ConfigVariable records every
/// value here that the program sets.
class Config
{
public:
    using Listeners = CallbackList<void( UtfStringView, UtfStringView )>;

    /// Tells the listeners the name and the value, then stores the value.
    void Set( UtfStringView name, UtfStringView value );

    /// A copy of all that is stored.
    PTree GetTree() const;

    /// Called with name and value of every entry that is set.
    Listeners& GetListeners() { return m_listeners; }

private:
    Listeners m_listeners;
    mutable std::mutex m_treeMutex;
    PTree m_tree;
};

/// The process's configuration.
Config* GetConfig();

} // namespace Vorl
