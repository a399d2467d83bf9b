#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/resource/Resource.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

/// For systems that ask for the same resources in every frame: each is loaded once, what is missing or broken is
/// reported once, and one whose file has come or changed takes the place of the old one.
template<class T>
class LatestResources
{
public:
    /// Null while there is none.
    const SharedPtr<T>& Get( IdString name )
    {
        const auto [entry, isNew] = m_resources.try_emplace( name.GetStringHash() );
        SharedPtr<T>& resource = entry->second;
        if ( resource && resource->GetState() == ResourceState::Loaded )
            return resource;
        ResourceManager& manager = *ResourceManager::Instance();
        const SharedPtr<Resource> known = manager.FindResource( name.GetStringHash(), GetTypeHash<T>() );
        if ( known ? isNew || known->GetState() != ResourceState::Failed : isNew )
            if ( SharedPtr<T> latest = manager.Load<T>( name ) )
                resource = std::move( latest );
        return resource;
    }

private:
    UnorderedMap<StringHash, SharedPtr<T>> m_resources;
};

} // namespace Vorl
