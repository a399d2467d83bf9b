#include <vorl/application/ApplicationModule.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

namespace
{
constinit std::atomic<Vfs*> g_vfs = nullptr;

/// Lets the application have a file system as long as it lives.
class VfsModule final : public ApplicationModule
{
public:
    VfsModule() { g_vfs = &m_vfs; }

    ~VfsModule() override { g_vfs = nullptr; }

private:
    Vfs m_vfs;
};

const bool s_filed = FileApplicationModule(
    ApplicationPlace::FileSystem, []() -> UniquePtr<ApplicationModule> { return MakeUnique<VfsModule>(); } );
} // namespace

Vfs* GetVfs()
{
    return g_vfs;
}

} // namespace Vorl
