#include <vorl/serialization/SerializerCustomizer.h>

#include <algorithm>
#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/base/StringFormat.h>
#include <vorl/reflection/Attribute.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeInstance.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/PodText.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

namespace
{

/// Deeper values are refused: they are walked by recursion, so that no file may nest without end.
constexpr int cMaxDepth = 1000;

bool IsPlain( const Type& type )
{
    return !type.IsStruct() || type.GetHash() == GetTypeHash<WideString>();
}

/// Whether the object behind a pointer has an entry of its own, named by its type, and not just that of the
/// pointer: where its type may be another than the pointer's, and where it is no node.
bool HasOwnEntry( const Type& type )
{
    return type.IsSelfAware() || IsPlain( type ) || type.GetFlags() & TF_SELF_NAMED;
}

/// The text of an element's key, or else of the element, for a report; empty where it has none.
UtfString DescribeKey( const Type& type, void* element )
{
    const Field* const key = type.FindField( "key" );
    const TypeInstance named = key ? key->GetInstance( element ) : TypeInstance{ &type, element };
    UtfString text;
    if ( const UtfString* const name = EnumToName( *named.type, named.value ) )
        text = *name;
    else if ( IsPlain( *named.type ) )
        PodToText( text, *named.type, named.value );
    return text;
}

/// Tells once of a struct that only code stores, as nobody else can notice that it is missing.
void ReportUnfiled( const Type& type )
{
    static std::mutex s_mutex;
    static FlatSet<const Type*> s_told;
    const std::lock_guard lock( s_mutex );
    if ( s_told.insert( &type ).second )
        Assert( Message( "ERROR: nothing of `", type.GetName(),
            "` is stored, since nobody filed it: name it in FileTypes" ) );
}

/// Removes elements from a sequence, in one pass, as there may be thousands. The indices are sorted.
void RemoveElements( const Type& type, void* container, const Vector<int>& indices )
{
    const ContainerAccessor& accessor = *type.GetAccessor();
    const Type& valueType = *accessor.GetValueType( container );
    const Holding& holding = accessor.GetHolding();
    const ReflectedPtr former = CreateObject( type );
    MoveInto( former.get(), type, container );
    accessor.Clear( container );
    auto removed = indices.begin();
    int index = 0;
    accessor.ForEachElement( former.get(),
        [&]( void* element )
        {
            if ( removed != indices.end() && *removed == index++ )
                ++removed;
            else if ( void* const kept = accessor.AddElement( container, &valueType ); holding.move )
                holding.move( kept, element );
            else
                MoveInto( kept, valueType, element );
        } );
}

} // namespace

bool SerializerCustomizer::Serialize(
    const Type& type, const char* name, void* storage, const Holding& holding )
{
    if ( holding.kind == PT_RAW ) // owns nothing that could be read back
        return false;
    if ( holding.kind == PT_VALUE )
    {
        if ( type.GetFlags() & TF_SELF_NAMED && type.GetCustomSerializer() )
        {
            if ( m_archive.IsLoading() && m_archive.IsText() && !m_archive.HasValue( name ) )
                return false;
            if ( CallSerializer( type.GetCustomSerializer(), type, name, storage, name ) )
                return true;
        }
        if ( IsPlain( type ) )
            return m_archive.SerializePlainValue( type, name, storage );
    }
    if ( m_archive.m_nestingDepth == cMaxDepth )
        m_archive.Fail( "too many values inside each other" );
    ++m_archive.m_nestingDepth;
    const bool isThere = m_archive.Open( name );
    if ( isThere && holding.kind == PT_VALUE )
        SerializeContent( type, name, storage );
    else if ( isThere && m_archive.IsLoading() )
        ReadPointer( type, storage, holding, HasOwnEntry( type ) );
    else if ( isThere )
        WritePointer( type, storage, holding, HasOwnEntry( type ) );
    m_archive.EndValue( name );
    --m_archive.m_nestingDepth;
    return isThere;
}

/// `ownName` is `name` where the serializer stores one value under it.
bool SerializerCustomizer::CallSerializer(
    CustomSerializer serializer, const Type& type, const char* name, void* storage, const char* ownName )
{
    const AskerScope scope( m_archive, std::uint32_t( type.GetHash() ), ownName );
    return serializer( m_archive, storage, name, type );
}

/// What stands inside the entry of an object or container.
void SerializerCustomizer::SerializeContent( const Type& type, const char* name, void* object )
{
    const bool hasSerializer = type.GetCustomSerializer() && !( type.GetFlags() & TF_SELF_NAMED );
    if ( hasSerializer &&
         CallSerializer( type.GetCustomSerializer(), type, name, object, m_archive.cInline ) )
        m_archive.LogUnknown( type );
    else if ( !type.GetAccessor() )
    {
        SerializeFields( type, object );
        m_archive.LogUnknown( type );
    }
    else if ( type.GetAccessor()->GetValuePtrType() == PT_RAW )
        return;
    else if ( m_archive.IsLoading() )
    {
        ReadContainer( type, object );
        m_archive.LogUnknown( type );
    }
    else
        WriteContainer( type, object );
}

/// A field of an object whose `part` is the `level` that declares it.
[[gnu::always_inline]] inline void SerializerCustomizer::SerializeField(
    const Type& type, const Type& level, const Field& field, void* part )
{
    if ( !field.IsStored() )
        return;
    // A text may give an inline field an entry all the same.
    const bool isInline = field.GetFlags() & FF_INLINE && !m_archive.HasValue( field.GetName() );
    const char* const name = isInline ? SerializationArchive::cInline : field.GetName();
    void* const storage = field.GetStorage( part );
    const CustomSerializer serializer = field.GetCustomSerializer();
    if ( !serializer )
    {
        if ( Serialize( *field.GetType(), name, storage, field.GetHolding() ) && m_archive.IsLoading() &&
             m_archive.IsText() )
            LogUnknownChoice( type, level, field, storage );
    }
    else if ( !CallSerializer( serializer, *field.GetType(), name, storage, name ) )
        m_archive.Fail(
            StringFormat( "Custom serialization function has failed, field name: %s, type name: %s",
                field.GetName(), type.GetName() ) );
}

void SerializerCustomizer::SerializeFields( const Type& type, void* object )
{
    if ( !type.IsDescribed() && !m_archive.IsLoading() )
        ReportUnfiled( type );
    for ( const Type* level = &type; level; level = level->GetBaseType() )
    {
        void* const part = type.ToBase( object, *level );
        // That of a base stores also what its own bases have.
        if ( level != &type && level->GetCustomSerializer() &&
             CallSerializer(
                 level->GetCustomSerializer(), *level, level->GetName(), part, m_archive.cInline ) )
            return;
        if ( m_archive.m_salvages )
            SalvageFields( type, *level, part );
        else
            for ( const auto& [key, field] : level->GetFields() )
                SerializeField( type, *level, field, part );
    }
}

/// Goes on behind a field that cannot be read.
void SerializerCustomizer::SalvageFields( const Type& type, const Type& level, void* part )
{
    const Type::FieldTable& fields = level.GetFields();
    // Half a pair is worth nothing, and with half its key an entry would stand for another.
    if ( type.GetFacts().describeWhenMade )
    {
        for ( const auto& [key, field] : fields )
        {
            const SalvageScope scope( m_archive, !( field.GetFlags() & FF_NEEDED ) );
            SerializeField( type, level, field, part );
        }
        return;
    }
    auto next = fields.begin();
    const auto serializeRest = [&]
    {
        while ( next != fields.end() )
            SerializeField( type, level, ( next++ )->second, part );
        return true;
    };
    while ( next != fields.end() )
        m_archive.Guard( serializeRest, true );
}

/// A text may say a number that stands for nothing. What objects have of their own does, even if no editor offers it.
void SerializerCustomizer::LogUnknownChoice(
    const Type& type, const Type& level, const Field& field, const void* value ) const
{
    const auto* const choices = field.FindAttribute<EnumAttribute>();
    UtfString text;
    if ( !choices || !IsPlain( *field.GetType() ) || !IsLoggingEnabled() ||
         !PodToText( text, *field.GetType(), value ) )
        return;
    const auto fits = [&]( const EnumEntry& choice )
    {
        return std::visit(
            [&]<class Value>( const Value& known )
            {
                if constexpr ( std::is_arithmetic_v<Value> )
                    return text == Message( known ).View();
                else if constexpr ( std::is_same_v<Value, UtfString> )
                    return text == known;
                else
                    return false;
            },
            choice.value );
    };
    if ( std::ranges::any_of( choices->value, fits ) )
        return;
    const ReflectedPtr fresh = type.GetOperations().constructible ? CreateObject( type ) : ReflectedPtr();
    UtfString own;
    if ( fresh )
        PodToText( own, *field.GetType(), field.GetStorage( type.ToBase( fresh.get(), level ) ) );
    if ( own != text )
        LogWithLocation( Message(
            m_archive.GetPlace().c_str(), ": `", text, "` means nothing as `", field.GetName(), "`" ) );
}

void SerializerCustomizer::WritePointer(
    const Type& type, void* storage, const Holding& holding, bool hasOwnEntry )
{
    TypeInstance object{ &type, holding.get( storage ) };
    if ( m_archive.SerializeNull( !object.value ) )
        return;
    if ( type.IsSelfAware() )
    {
        const SelfAwareType* const self = type.GetOperations().toSelfAware( object.value );
        object = object.GetWhole();
        if ( object.type->GetHash() != self->GetTypeHash() )
            m_archive.Fail( StringFormat( "Can not find amorphic type: `%s`", self->GetTypeName() ) );
        if ( typeid( *self ) != *object.type->GetFacts().info )
            m_archive.Fail(
                StringFormat( "a class that passes for `%s` cannot be stored: derive it through SelfAware",
                    self->GetTypeName() ) );
        m_archive.SerializeElementType( object.type );
    }
    SerializePointee( *object.type, object.value, hasOwnEntry );
}

void SerializerCustomizer::ReadPointer(
    const Type& type, void* storage, const Holding& holding, bool hasOwnEntry )
{
    if ( m_archive.SerializeNull( false ) )
        return holding.own( storage, nullptr );
    const Type* const objectType = type.IsSelfAware() ? m_archive.SerializeElementType( nullptr ) : &type;
    if ( !objectType )
    {
        m_archive.LogUnknown( type );
        return holding.own( storage, nullptr );
    }
    if ( !objectType->HasBase( &type ) || !objectType->GetOperations().constructible )
    {
        if ( m_archive.IsText() )
            m_archive.SkipValue();
        m_archive.Fail( StringFormat( "a `%s` cannot be a `%s`", objectType->GetName(), type.GetName() ) );
    }
    ReflectedPtr object = CreateObject( *objectType );
    SerializePointee( *objectType, object.get(), hasOwnEntry );
    holding.own( storage, objectType->ToBase( object.release(), type ) );
}

void SerializerCustomizer::SerializePointee( const Type& type, void* object, bool hasOwnEntry )
{
    if ( !hasOwnEntry )
        return SerializeContent( type, type.GetName(), object );
    if ( m_archive.IsLoading() )
        m_archive.ExpectElement( type );
    Serialize( type, type.GetName(), object );
}

void SerializerCustomizer::WriteContainer( const Type& type, void* container )
{
    const ContainerAccessor& accessor = *type.GetAccessor();
    const Type* const valueType = accessor.GetValueType( container ); // null for an empty variant
    const Holding& holding = accessor.GetHolding();
    m_archive.SerializeElementCount( accessor.GetSize( container ) );
    accessor.ForEachElement( container,
        [&]( void* element )
        {
            if ( holding.kind != PT_VALUE )
                return WritePointer( *valueType, element, holding, true );
            if ( accessor.IsVariant() )
                m_archive.SerializeElementType( valueType );
            Serialize( *valueType, valueType->GetName(), element );
        } );
}

/// Reads the elements in place of the present ones, which come back when that fails.
void SerializerCustomizer::ReadContainer( const Type& type, void* container )
{
    const ContainerAccessor& accessor = *type.GetAccessor();
    ReflectedPtr former;
    if ( accessor.GetSize( container ) )
    {
        former = CreateObject( type );
        MoveInto( former.get(), type, container );
    }
    try
    {
        accessor.Clear( container );
        std::uint32_t count = m_archive.SerializeElementCount( 0 );
        Vector<int> broken;
        const auto readRest = [&]
        {
            while ( count > 0 )
            {
                --count;
                ReadElement( accessor, container, broken );
            }
            return true;
        };
        if ( !m_archive.m_salvages || accessor.IsVariant() ) // which is worth nothing without its element
            readRest();
        while ( count > 0 )
            m_archive.Guard( readRest, true );
        if ( !broken.empty() )
            RemoveElements( type, container, broken );
    }
    catch ( ... )
    {
        accessor.Clear( container );
        if ( former )
            MoveInto( container, type, former.get() );
        throw;
    }
}

/// One that cannot be read goes at once from sets and maps; in a sequence it stays and is noted as `broken`.
void SerializerCustomizer::ReadElement(
    const ContainerAccessor& accessor, void* container, Vector<int>& broken )
{
    const Type* valueType = accessor.GetValueType( container );
    const Holding& holding = accessor.GetHolding();
    if ( accessor.IsVariant() )
    {
        valueType = m_archive.SerializeElementType( nullptr );
        if ( std::ranges::count( accessor.GetValueTypes(), valueType ) == 0 )
            m_archive.Fail( "a value of a type that does not fit" );
    }
    else if ( holding.kind == PT_VALUE )
        m_archive.ExpectElement( *valueType );
    const int size = accessor.GetSize( container );
    void* const element = accessor.AddElement( container, valueType );
    const bool standsAlone = accessor.GetSize( container ) == size; // until it is whole
    const bool hasKey = holding.kind == PT_VALUE && standsAlone;
    try
    {
        if ( holding.kind == PT_VALUE )
            Serialize( *valueType, valueType->GetName(), element );
        else
            ReadPointer( *valueType, element, holding, true );
    }
    catch ( ... )
    {
        if ( standsAlone )
            accessor.DropElement( container, element );
        else
            broken.push_back( size );
        throw;
    }
    const UtfString key = hasKey && m_archive.IsText() ? DescribeKey( *valueType, element ) : UtfString();
    accessor.InsertElement( container, element, valueType );
    if ( hasKey && accessor.GetSize( container ) == size && IsLoggingEnabled() )
        LogWithLocation( Message( m_archive.GetPlace().c_str(), ": of several entries `", key.View(),
            "` only the last one counts" ) );
}

} // namespace Vorl
