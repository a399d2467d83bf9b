#include <vorl/platform/PackageIdentity.h>

#include <platform/win32/Package.h>

namespace Vorl
{

bool IsPackaged()
{
    std::uint32_t length = 0;
    return Win32::GetCurrentPackageId( &length, nullptr ) != Win32::APPMODEL_ERROR_NO_PACKAGE;
}

} // namespace Vorl
