#pragma once

#include <array>

#include <OgreSharedPtr.h>

#include <contrib/ogre/render/PipelineStateDesc.h>
#include <vorl/base/Color.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

/// What a fragment program of the interface makes of its texture.
enum class GuiPaint : std::uint8_t
{
    Plain, ///< it has none
    Picture,
    RepeatedPicture,
    Strip, ///< a part of a picture, sampled from its largest level only
    RepeatedStrip,
    Film,
    Glyphs,
    DistanceField,
    Count
};

/// The constants of the vertex program, for one of the times that a run is drawn.
struct GuiLayer
{
    Math::Vector2 viewSize;
    Math::Vector2 offset{}; ///< in pixels of the view
    Color tint;             ///< by which that of the vertices is multiplied
    float isEffect = 0;     ///< then only their alpha counts
    float radius = 0;       ///< of the circle on which its instances stand
    float instanceCount = 1;
    float padding = 0;
};

/// The built-in programs and states that the interface is drawn with: blended by alpha, without depth or culling.
/// Each is compiled when it is first asked for, and ends before the render system does.
class GuiPrograms
{
public:
    ~GuiPrograms();

    /// Null when it cannot be compiled, which is reported once.
    const Ogre::PipelineStateDesc* Get( GuiPaint paint );

private:
    struct Entry
    {
        Ogre::GpuProgramPtr fragment;
        Ogre::PipelineStateDesc desc;
    };

    Ogre::GpuProgramPtr m_vertex;
    std::array<Entry, std::size_t( GuiPaint::Count )> m_entries;
};

} // namespace Vorl
