#pragma once

#include <memory>

namespace Vorl
{

/// The one lock of the rendering library, which as packaged locks nothing, not even in `VertexData()`:
///
///     const OgreLock lock;
///     Ogre::MaterialManager::getSingleton().create( name, group );
///
/// It is held wherever the library's managers, materials, passes or declarations are made, changed or destroyed,
/// but not while files are read, pictures decoded or resources waited for. The thread that has it may take it again.
class [[nodiscard]] OgreLock
{
public:
    OgreLock();
    ~OgreLock();

    OgreLock( const OgreLock& ) = delete;
    OgreLock& operator=( const OgreLock& ) = delete;
};

struct OgreDeleter
{
    template<class T>
    void operator()( T* object ) const
    {
        const OgreLock lock;
        delete object;
    }
};

/// Owns an object of the library, and destroys it under the lock on whichever thread lets go of it.
template<class T>
using OgrePtr = std::unique_ptr<T, OgreDeleter>;

/// Makes one under the lock.
template<class T, class... Arguments>
OgrePtr<T> MakeOgre( Arguments&&... arguments )
{
    const OgreLock lock;
    return OgrePtr<T>( new T( std::forward<Arguments>( arguments )... ) );
}

} // namespace Vorl
