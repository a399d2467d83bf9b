#pragma once

#include <vorl/reflection/Type.h>

namespace Vorl
{

class ContainerAccessor;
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
    bool Serialize( const Type& type, const char* name, void* storage, const Holding& holding = cInPlace );

    void SerializeFields( const Type& type, void* object );

private:
    bool CallSerializer(
        CustomSerializer serializer, const Type& type, const char* name, void* storage, const char* ownName );
    void SerializeContent( const Type& type, const char* name, void* object );
    void SerializeField( const Type& type, const Type& level, const Field& field, void* part );
    void SalvageFields( const Type& type, const Type& level, void* part );
    void LogUnknownChoice( const Type& type, const Type& level, const Field& field, const void* value ) const;
    void WritePointer( const Type& type, void* storage, const Holding& holding, bool hasOwnEntry );
    void ReadPointer( const Type& type, void* storage, const Holding& holding, bool hasOwnEntry );
    void SerializePointee( const Type& type, void* object, bool hasOwnEntry );
    void WriteContainer( const Type& type, void* container );
    void ReadContainer( const Type& type, void* container );
    void ReadElement( const ContainerAccessor& accessor, void* container, Vector<int>& broken );

    SerializationArchive& m_archive;
};

} // namespace Vorl
