#include <vorl/serialization/SerializerCustomizer.h>

#include <vorl/base/StringFormat.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

namespace
{

/// Deeper values are refused: they are walked by recursion, so that no file may nest without end.
constexpr int cMaxDepth = 1000;

/// A new object of a type that is known only now.
class NewObject
{
public:
    explicit NewObject( const Type& type )
        : m_type( type )
        , m_object( GetDefaultAllocatorCore()->Allocate( type.GetSize(), type.GetAlignment() ) )
    {
        if ( !m_object )
            throw std::bad_alloc();
    }

    ~NewObject()
    {
        if ( m_isConstructed )
            m_type.GetOperations().destroy( m_object );
        GetDefaultAllocatorCore()->Deallocate( m_object );
    }

    void Construct()
    {
        m_type.GetOperations().construct( m_object );
        m_isConstructed = true;
    }

    void MoveFrom( void* source )
    {
        m_type.GetOperations().moveConstruct( m_object, source );
        m_isConstructed = true;
    }

    void* Get() const { return m_object; }

    void* Release()
    {
        m_isConstructed = false;
        return std::exchange( m_object, nullptr );
    }

private:
    const Type& m_type;
    void* m_object;
    bool m_isConstructed = false;
};

bool IsPlain( const Type& type )
{
    return !type.IsStruct() || type.GetHash() == GetTypeHash<WideString>();
}

} // namespace

bool SerializerCustomizer::Serialize(
    const Type& type, const char* name, void* storage, PointerKind pointerKind )
{
    if ( pointerKind == PT_VALUE )
    {
        if ( type.GetFlags() & TF_SELF_NAMED && type.GetCustomSerializer() &&
             type.GetCustomSerializer()( m_archive, storage, name, type ) )
            return true;
        if ( IsPlain( type ) )
            return m_archive.SerializePlainValue( type, name, storage );
    }
    if ( m_archive.m_nestingDepth > cMaxDepth )
        m_archive.Fail( "too many values inside each other" );
    ++m_archive.m_nestingDepth;
    const bool isThere = m_archive.BeginValue( name );
    if ( isThere && pointerKind != PT_VALUE )
        SerializePointer( type, storage, pointerKind );
    else if ( isThere )
        SerializeContent( type, name, storage );
    m_archive.EndValue( name );
    --m_archive.m_nestingDepth;
    return isThere;
}

void SerializerCustomizer::SerializeContent( const Type& type, const char* name, void* object )
{
    const CustomSerializer serializer =
        type.GetFlags() & TF_SELF_NAMED ? nullptr : type.GetCustomSerializer();
    if ( serializer && serializer( m_archive, object, name, type ) )
        return;
    if ( type.GetAccessor() )
        SerializeContainer( type, object );
    else
        SerializeFields( type, object );
}

void SerializerCustomizer::SerializeFields( const Type& type, void* object )
{
    for ( const Type* level = &type; level; level = level->GetBaseType() )
    {
        void* const part = type.ToBase( object, *level );
        for ( const auto& [key, field] : level->GetFields() )
        {
            if ( field.GetFlags() & ( FF_RUN_TIME | FF_RESOLVED ) )
                continue;
            const bool isInline = field.GetFlags() & FF_INLINE && !m_archive.HasValue( field.GetName() );
            const char* const name = isInline ? "" : field.GetName();
            void* const storage = field.GetStorage( part );
            const CustomSerializer serializer = field.GetCustomSerializer();
            if ( !serializer )
                Serialize( *field.GetType(), name, storage, field.GetPointerKind() );
            else if ( !serializer( m_archive, storage, name, *field.GetType() ) )
                m_archive.Fail(
                    StringFormat( "Custom serialization function has failed, field name: %s, type name: %s",
                        field.GetName(), type.GetName() ) );
        }
    }
}

/// The object behind a pointer, under the name of its own type. Plain pointers own nothing that could be read
/// back, and are not stored.
void SerializerCustomizer::SerializePointer( const Type& type, void* storage, PointerKind pointerKind )
{
    if ( pointerKind == PT_RAW )
        return;
    const TypeOperations& operations = type.GetOperations();
    if ( !m_archive.IsLoading() )
    {
        void* object = operations.dereference( storage, pointerKind );
        const Type* objectType = &type;
        if ( object && operations.toSelfAware )
        {
            SelfAwareType* const self = operations.toSelfAware( object );
            objectType = type.GetRegistry().FindType( self->GetTypeHash() );
            if ( !objectType || !objectType->GetOperations().fromSelfAware )
                m_archive.Fail( StringFormat( "Can not find amorphic type: `%s`", self->GetTypeName() ) );
            object = objectType->GetOperations().fromSelfAware( self );
        }
        m_archive.SerializeElementType( object ? objectType : nullptr );
        if ( object )
            Serialize( *objectType, objectType->GetName(), object );
        return;
    }
    const Type* const objectType = m_archive.SerializeElementType( nullptr );
    if ( !objectType )
        return operations.own( storage, pointerKind, nullptr );
    if ( !objectType->HasBase( &type ) || !objectType->GetOperations().constructible )
        m_archive.Fail(
            StringFormat( "`%s` cannot be made as a `%s`", objectType->GetName(), type.GetName() ) );
    NewObject object( *objectType );
    object.Construct();
    Serialize( *objectType, objectType->GetName(), object.Get() );
    operations.own( storage, pointerKind, objectType->ToBase( object.Release(), type ) );
}

void SerializerCustomizer::SerializeContainer( const Type& type, void* container )
{
    const ContainerAccessor& accessor = *type.GetAccessor();
    if ( accessor.GetValuePtrType() == PT_RAW )
        return;
    if ( !m_archive.IsLoading() )
    {
        m_archive.SerializeElementCount( accessor.GetSize( container ) );
        accessor.ForEachElement( container,
            [&]( void* element )
            {
                const Type& valueType = *accessor.GetValueType( container );
                if ( accessor.IsVariant() )
                    m_archive.SerializeElementType( &valueType );
                SerializeElement( valueType, element, accessor.GetValuePtrType() );
            } );
        return;
    }
    if ( accessor.GetSize( container ) == 0 )
    {
        try
        {
            return ReadElements( type, container );
        }
        catch ( ... )
        {
            accessor.Clear( container );
            throw;
        }
    }
    NewObject former( type );
    former.MoveFrom( container );
    try
    {
        accessor.Clear( container );
        ReadElements( type, container );
    }
    catch ( ... )
    {
        type.GetOperations().destroy( container );
        type.GetOperations().moveConstruct( container, former.Get() );
        throw;
    }
}

void SerializerCustomizer::ReadElements( const Type& type, void* container )
{
    const ContainerAccessor& accessor = *type.GetAccessor();
    for ( std::uint32_t count = m_archive.SerializeElementCount( 0 ); count; --count )
    {
        const Type* valueType = accessor.GetValueType( container );
        if ( accessor.IsVariant() )
        {
            valueType = m_archive.SerializeElementType( nullptr );
            bool isAlternative = false;
            accessor.ForEachValueType( [&]( const Type* known ) { isAlternative |= known == valueType; } );
            if ( !valueType || !isAlternative )
                m_archive.Fail( StringFormat( "no value for a `%s`", type.GetName() ) );
        }
        void* const element = accessor.AddElement( container, valueType );
        VORL_ASSERT( element );
        try
        {
            SerializeElement( *valueType, element, accessor.GetValuePtrType() );
        }
        catch ( ... )
        {
            accessor.InsertElement( container, element, valueType );
            throw;
        }
        accessor.InsertElement( container, element, valueType );
    }
}

void SerializerCustomizer::SerializeElement( const Type& type, void* storage, PointerKind pointerKind )
{
    if ( pointerKind != PT_VALUE )
        return SerializePointer( type, storage, pointerKind );
    const char* const found = m_archive.IsLoading() ? m_archive.NextChildName() : nullptr;
    if ( found && UtfStringView( found ) != type.GetName() )
        m_archive.Fail( StringFormat( "`%s` where a `%s` should be", found, type.GetName() ) );
    Serialize( type, type.GetName(), storage );
}

} // namespace Vorl
