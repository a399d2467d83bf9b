#include <vorl/application/ApplicationModule.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

namespace
{
/// Lets the resource manager work with the application's file system until the application ends.
struct ResourceModule final : ApplicationModule
{
    ResourceModule() { ResourceManager::Instance()->Initialize( GetVfs() ); }

    ~ResourceModule() override { ResourceManager::Instance()->Clear(); }
};

const bool s_filed = FileApplicationModule( ApplicationPlace::Resources,
    []() -> UniquePtr<ApplicationModule> { return MakeUnique<ResourceModule>(); } );
} // namespace

} // namespace Vorl
