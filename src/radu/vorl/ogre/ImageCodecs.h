#pragma once

#include <vorl/base/Vector.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// Lets the rendering library decode and encode images while it lives. The codecs are loaded with the first
/// image, because that takes longer than all else of a program's start-up.
class ImageCodecs
{
public:
    ImageCodecs();
    ~ImageCodecs();

    ImageCodecs( const ImageCodecs& ) = delete;
    ImageCodecs& operator=( const ImageCodecs& ) = delete;

private:
    class Stub;

    void Load();

    Vector<UniquePtr<Stub>> m_stubs;
    bool m_areLoaded = false;
};

} // namespace Vorl
