#pragma once

#include <memory>

#include <platform/gpu/Format.h>
#include <platform/gpu/vulkan/Contents.h>
#include <platform/win32/Host.h>

/// Where pictures go.
namespace Gpu
{

/// What is presented, as rows from the top down.
struct Picture
{
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    unsigned width = 0;
    unsigned height = 0;
    std::shared_ptr<const Vulkan::Memory> memory;
};

/// Stretches the picture over the window, if that is still there.
void Show( Win32::HWND window, const Picture& picture );

/// What was last presented in a window, as far as the screen reaches. Empty when there is no such window.
Win32::Bitmap ReadWindow( Win32::HWND window );

} // namespace Gpu
