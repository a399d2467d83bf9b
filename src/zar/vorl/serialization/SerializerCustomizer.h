#pragma once

#include <vorl/reflection/Type.h>

namespace Vorl
{

class SerializationArchive;

/// How an archive walks a reflected value: by the value's own serializer, element by element or field by
/// field. The order of fields is that of their keys.
class SerializerCustomizer
{
public:
    explicit SerializerCustomizer( SerializationArchive& archive )
        : m_archive( archive )
    {
    }

    /// See SerializationArchive::SerializeNamedValue.
    bool Serialize( const Type& type, const char* name, void* storage, PointerKind pointerKind = PT_VALUE );

    void SerializeFields( const Type& type, void* object );

private:
    void SerializeContent( const Type& type, const char* name, void* object );
    void SerializePointer( const Type& type, void* storage, PointerKind pointerKind );
    void SerializeContainer( const Type& type, void* container );
    void ReadElements( const Type& type, void* container );
    void SerializeElement( const Type& type, void* storage, PointerKind pointerKind );

    SerializationArchive& m_archive;
};

} // namespace Vorl
