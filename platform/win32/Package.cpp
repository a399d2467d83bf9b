#include <platform/win32/Package.h>

#include <atomic>

namespace Win32
{
namespace
{

constinit std::atomic<bool> g_hasPackage = false; // asked while static objects are constructed

} // namespace

int GetCurrentPackageId( std::uint32_t*, std::uint8_t* )
{
    return g_hasPackage ? ERROR_INSUFFICIENT_BUFFER : APPMODEL_ERROR_NO_PACKAGE;
}

void SetHasPackage( bool hasPackage )
{
    g_hasPackage = hasPackage;
}

} // namespace Win32
