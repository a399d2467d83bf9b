#pragma once

#include <memory>
#include <vector>

#include <cstddef>

namespace Gpu
{
class Resource;
}

namespace Gpu::Vulkan
{

class Image;
class Memory;

/// What a resource holds: bytes, or for a texture of the card an image, once something has been drawn with it.
struct Contents
{
    std::shared_ptr<Memory> memory;
    std::shared_ptr<Image> image;
};

/// Lets a texture live on the card from now on, as a depth buffer or for colours. Null where the card cannot.
Image* BringToCard( const Resource& texture, bool depth );

/// BringToCard as whatever the texture is already.
Image* BringToCard( const Resource& texture );

/// Waits for all that was drawn, and makes bytes of it again.
void FetchBytes( const Resource& texture );

/// The first texel or block, for tests. It waits too, but leaves the texture where it is.
std::vector<std::byte> ReadFirstBlock( const Resource& texture );

} // namespace Gpu::Vulkan
