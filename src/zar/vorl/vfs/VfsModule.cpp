#include <vorl/application/ApplicationModule.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsScope.h>

namespace Vorl
{

namespace
{
constinit std::atomic<Vfs*> g_vfs = nullptr;

/// Lets the application have a file system as long as it lives.
class VfsModule final : public ApplicationModule
{
    Vfs m_vfs;
    VfsScope m_scope{ m_vfs };
};

const bool s_filed = FileApplicationModule(
    ApplicationPlace::FileSystem, []() -> UniquePtr<ApplicationModule> { return MakeUnique<VfsModule>(); } );
} // namespace

VfsScope::VfsScope( Vfs& vfs )
    : m_previous( g_vfs.exchange( &vfs ) )
{
}

VfsScope::~VfsScope()
{
    g_vfs = m_previous;
}

Vfs* GetVfs()
{
    return g_vfs;
}

} // namespace Vorl
