#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/resource/ResourceHandle.h>

namespace Vorl
{

/// The handles of a system that asks for the same resources by their names in every frame.
template<class T>
class LatestResources
{
public:
    /// Null while there is none; see ResourceHandle.
    const SharedPtr<T>& Get( IdString name )
    {
        return m_handles.try_emplace( name.GetStringHash(), name ).first->second.Get();
    }

private:
    UnorderedMap<StringHash, ResourceHandle<T>> m_handles;
};

} // namespace Vorl
