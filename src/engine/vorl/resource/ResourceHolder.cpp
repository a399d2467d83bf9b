#include <vorl/resource/ResourceHolder.h>

#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

namespace
{
void Assign( SharedPtr<Resource>& reference, const SharedPtr<Resource>& resource )
{
    reference = resource;
}

void Assign( Resource*& reference, const SharedPtr<Resource>& resource )
{
    reference = resource.get();
}

const Resource* Look( const SharedPtr<Resource>& reference )
{
    return reference.get();
}

const Resource* Look( const Resource* reference )
{
    return reference;
}

UtfString GetName( const Resource* resource )
{
    return resource ? resource->GetName() : UtfString();
}

template<class Reference>
bool SerializeName( SerializationArchive& archive, Reference& reference, const char* name, TypeHash type )
{
    UtfString text = GetName( Look( reference ) );
    if ( archive.Serialize( name, text ) && archive.IsLoading() && !text.empty() )
    {
        Assign( reference, ResourceManager::Instance()->FindResource( StringHash( text ), type ) );
        ResourceNameRecorder::Note( type, text );
    }
    return true;
}

template<class Holder>
bool SerializeHolder( SerializationArchive& archive, Holder& holder )
{
    const Resource* resource = Look( holder.resource );
    TypeHash type = resource ? resource->GetTypeHash() : TypeHash();
    UtfString name = GetName( resource );
    archive.Serialize( "resource_type", type );
    archive.Serialize( "resource_name", name );
    if ( !archive.IsLoading() || name.empty() )
        return true;
    Assign( holder.resource, ResourceManager::Instance()->FindResource( StringHash( name ), type ) );
    if ( !holder.resource )
        Assert( Message( "ERROR: Missing resource: `", name.View(), "`" ) );
    else
        ResourceNameRecorder::Note( type, name );
    return true;
}

const bool s_filed = FileTypes<ResourceHolderBase, ResourcePtrHolderBase>();
} // namespace

void ResourceHolderBase::Describe( TypeBuilder<ResourceHolderBase>& type )
{
    type.Serializer<&SerializeHolder<ResourceHolderBase>>();
}

void ResourcePtrHolderBase::Describe( TypeBuilder<ResourcePtrHolderBase>& type )
{
    type.Serializer<&SerializeHolder<ResourcePtrHolderBase>>();
}

bool SerializeResource(
    SerializationArchive& archive, SharedPtr<Resource>& resource, const char* name, TypeHash resourceType )
{
    return SerializeName( archive, resource, name, resourceType );
}

bool SerializeResource(
    SerializationArchive& archive, Resource*& resource, const char* name, TypeHash resourceType )
{
    return SerializeName( archive, resource, name, resourceType );
}

} // namespace Vorl
