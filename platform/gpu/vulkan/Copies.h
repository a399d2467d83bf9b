#pragma once

#include <platform/gpu/Commands.h>
#include <platform/gpu/Resource.h>

/// What needs nothing bound, for what lives on the card or is in use there.
namespace Gpu::Vulkan
{

void CopyBytes(
    const Resource& to, Address toAddress, const Resource& from, Address fromAddress, std::uint64_t size );

/// The box fits. False where bytes have to be fetched for it.
bool CopyTexels( const Resource& to, const Resource& from, const Commands::CopyTexels& copy );

void Clear( const Resource& texture, const Commands::Clear& clear );
void GenerateMips( const Resource& texture );

/// The first level of a texture, as bytes that are there once the open batch is done.
std::shared_ptr<Memory> CopyOut( const Resource& texture );

/// CopyOut into an image of that size. False for what no image can hold.
bool CopyOut( const Resource& texture, const std::shared_ptr<Image>& picture );

} // namespace Gpu::Vulkan
