#pragma once

#include <functional>

#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// The serializer of a type that is stored by its fields, and has something to check or compute once they are read:
///
///     type.Serializer<&SerializeFieldsAndThen<IdComponent, &IdComponent::UpdateHashes>>();
template<class T, auto afterLoading>
bool SerializeFieldsAndThen( SerializationArchive& archive, T& object )
{
    static const Type& type = *GetTypeRegistry().GetType<T>();
    archive.SerializeFields( type, &object );
    if ( archive.IsLoading() )
        std::invoke( afterLoading, object );
    return true;
}

} // namespace Vorl
