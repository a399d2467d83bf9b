#include <vorl/sound/LoopRoom.h>

namespace Vorl
{

static constexpr std::size_t cMostLoops = 200;

bool LoopRoom::Take( const SoundDef& definition )
{
    if ( m_count == cMostLoops )
        return false;
    std::uint32_t& uses = m_soundUses[definition.name];
    const bool isLimited = definition.maximumInstanceCount != 0 && !( definition.limitPeriod > 0 );
    if ( isLimited && uses >= definition.maximumInstanceCount )
        return false;
    if ( const IdString name = definition.group; !name.IsEmpty() )
    {
        GroupUse& use =
            m_groupUses.try_emplace( name, ResourceHandle<SoundGroupResource>( name ) ).first->second;
        const SharedPtr<SoundGroupResource>& group = use.group.TryGet();
        const std::uint32_t limit = group ? group->definition->maximumInstanceCount : 0;
        if ( limit != 0 && use.count >= limit )
            return false;
        ++use.count;
    }
    ++uses;
    ++m_count;
    return true;
}

void LoopRoom::Clear()
{
    m_count = 0;
    m_soundUses.clear();
    for ( auto& [name, use] : m_groupUses )
        use.count = 0;
}

} // namespace Vorl
