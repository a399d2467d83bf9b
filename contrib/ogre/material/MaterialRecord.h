#pragma once

#include <atomic>
#include <cstdint>

namespace Vorl
{

/// What the engine adds to a material. Any thread may read and set it.
struct MaterialRecord
{
    static constexpr std::uint8_t cDefaultRenderGroup = 50;

    std::atomic<std::uint8_t> renderGroup = cDefaultRenderGroup;
    std::atomic<bool> hasRenderGroup = false;
    std::atomic<bool> isGBuffer = false;
    std::atomic<bool> isParticleGenerator = false;
    std::atomic<bool> isDecalGenerator = false;
    std::atomic<bool> isLocked = false; ///< while a script fills it

    void SetRenderGroup( std::uint8_t group )
    {
        renderGroup = group;
        hasRenderGroup = true;
    }

    /// The group that a renderable with this material is drawn in: its own, unless that is the default.
    std::uint8_t ChooseRenderGroup( std::uint8_t own ) const
    {
        return own == cDefaultRenderGroup && hasRenderGroup ? renderGroup.load() : own;
    }

    /// All but the lock.
    void CopyFrom( const MaterialRecord& other )
    {
        renderGroup = other.renderGroup.load();
        hasRenderGroup = other.hasRenderGroup.load();
        isGBuffer = other.isGBuffer.load();
        isParticleGenerator = other.isParticleGenerator.load();
        isDecalGenerator = other.isDecalGenerator.load();
    }
};

} // namespace Vorl
