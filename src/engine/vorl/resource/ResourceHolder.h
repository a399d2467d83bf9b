#pragma once

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

class SerializationArchive;

/// Refers to a resource of any type and shares it. It is stored as the resource's type and name; reading it
/// finds the resource that the manager has, without loading it.
struct ResourceHolderBase
{
    SharedPtr<Resource> resource;

    static void Describe( TypeBuilder<ResourceHolderBase>& type );
};

/// A resource without a share in it: good as long as the manager has the resource.
struct ResourcePtrHolderBase
{
    Resource* resource = nullptr;

    static void Describe( TypeBuilder<ResourcePtrHolderBase>& type );
};

/// Stores a reference to a resource of a known type as its name alone. Reading finds the resource without
/// loading it; a name that there is none of gives null without a report. Always true.
bool SerializeResource(
    SerializationArchive& archive, SharedPtr<Resource>& resource, const char* name, TypeHash resourceType );
bool SerializeResource(
    SerializationArchive& archive, Resource*& resource, const char* name, TypeHash resourceType );

/// Refers to a resource of one type, and is stored as its name:
///
///     using MaterialHolder = ResourceHolder<Material>;
template<class ResourceType>
struct ResourceHolder : ResourceHolderBase
{
    ResourceType* Get() const { return static_cast<ResourceType*>( resource.get() ); }

    static void Describe( TypeBuilder<ResourceHolder>& type )
    {
        type.template Base<ResourceHolderBase>().Flags( TF_SELF_NAMED ).template Serializer<&Serialize>();
    }

private:
    static bool Serialize( SerializationArchive& archive, ResourceHolder& holder, const char* name )
    {
        return SerializeResource( archive, holder.resource, name, GetTypeHash<ResourceType>() );
    }
};

template<class ResourceType>
struct TypeNameOf<ResourceHolder<ResourceType>>
{
    static constexpr auto value = TypeNameOf<ResourceType>::value + FixedText{ "Holder" };
};

/// Nobody needs to file it.
template<class ResourceType>
inline constexpr bool cDescribedWhenMade<ResourceHolder<ResourceType>> = true;

} // namespace Vorl
