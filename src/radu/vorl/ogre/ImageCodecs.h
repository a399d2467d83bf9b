#pragma once

/// What the rendering library decodes and encodes images with. It reads its table of codecs without a lock, so they
/// are loaded before any is asked for: ZizirApplication does that, unless the program says that it has no images.
namespace Vorl::ImageCodecs
{

/// They stay as long as the library's root. Any thread may call it; a second time it does nothing.
void Load();

} // namespace Vorl::ImageCodecs
