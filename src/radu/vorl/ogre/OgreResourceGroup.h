#pragma once

#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

class Vfs;

/// The rendering library's resource group "general" while it lives: the library finds its scripts, textures and
/// the like there, and they come from the engine's file system.
class OgreResourceGroup
{
public:
    static constexpr const char* cName = "general";

    explicit OgreResourceGroup( Vfs* vfs );
    ~OgreResourceGroup();

    OgreResourceGroup( const OgreResourceGroup& ) = delete;
    OgreResourceGroup& operator=( const OgreResourceGroup& ) = delete;

    /// Whether there is a rendering library to have groups.
    static bool IsPossible();

private:
    class LoadingListener;

    UniquePtr<LoadingListener> m_loadingListener;
};

} // namespace Vorl
