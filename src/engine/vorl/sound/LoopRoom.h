#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/sound/SoundResources.h>

namespace Vorl
{

/// How many sounds without an end may play side by side: as many as their definitions and groups allow, and 200 in all.
/// Of the device's voices that leaves some to what plays once, the interface and the music.
class LoopRoom
{
public:
    /// False when there is none left for another one of the definition.
    bool Take( const SoundDef& definition );

    void Clear();

private:
    struct GroupUse
    {
        ResourceHandle<SoundGroupResource> group;
        std::uint32_t count = 0;
    };

    std::size_t m_count = 0;
    UnorderedMap<IdString, std::uint32_t> m_soundUses;
    UnorderedMap<IdString, GroupUse> m_groupUses; ///< they stay, with their handles
};

} // namespace Vorl
