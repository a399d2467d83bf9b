#include <vorl/reflection/Type.h>

#include <algorithm>
#include <cstring>

#include <vorl/base/IdString.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/TypeInstance.h>
#include <vorl/reflection/TypeOperationsOf.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// Two objects behind pointers whose comparison is under way, and the one around it.
struct Comparison
{
    const Type* type;
    const void* left;
    const void* right;
    const Comparison* outer;
};

constinit thread_local const Comparison* t_comparison = nullptr;

/// Objects may point to each other in circles: what is being compared already counts as equal.
int ComparePointees( const TypeInstance& left, const TypeInstance& right )
{
    for ( const Comparison* known = t_comparison; known; known = known->outer )
        if ( known->type == left.type && known->left == left.value && known->right == right.value )
            return 0;
    const Comparison comparison{ left.type, left.value, right.value, t_comparison };
    t_comparison = &comparison;
    const int order = left.type->CompareValues( left.value, right.value );
    t_comparison = comparison.outer;
    return order;
}

int CompareFields( const void* left, const void* right, const Type& type )
{
    bool anyField = false;
    for ( const Type* level = &type; level; level = level->GetBaseType() )
    {
        void* leftPart = type.ToBase( const_cast<void*>( left ), *level );
        void* rightPart = type.ToBase( const_cast<void*>( right ), *level );
        for ( const auto& [key, field] : level->GetFields() )
        {
            anyField = true;
            const TypeInstance first = field.GetInstance( leftPart ).GetWhole();
            const TypeInstance second = field.GetInstance( rightPart ).GetWhole();
            if ( !first.value || !second.value || first.value == second.value )
                continue;
            if ( first.type != second.type )
                return 1;
            const int order = field.GetPointerKind() == PT_VALUE
                                  ? first.type->CompareValues( first.value, second.value )
                                  : ComparePointees( first, second );
            if ( order )
                return order;
        }
    }
    if ( anyField )
        return 0;
    if ( type.GetAccessor() || type.GetCustomSerializer() )
        return 1;
    return type.IsStruct() ? 0 : std::memcmp( left, right, type.GetSize() );
}

/// Texts are classes, but are stored like numbers.
bool IsText( TypeHash hash )
{
    return hash == GetTypeHash<UtfString>() || hash == GetTypeHash<UtfString::Storage>() ||
           hash == GetTypeHash<IdString>();
}

/// Where a key stands in a table of fields, or belongs.
template<class Table>
auto FindKey( Table& fields, std::uint16_t key )
{
    return std::partition_point(
        fields.begin(), fields.end(), [key]( const auto& entry ) { return entry.first < key; } );
}

} // namespace

constinit const Holding cInPlace{ PT_VALUE, []( void* storage ) { return storage; }, nullptr, nullptr };

Field::Field(
    const Type& owner, const char* name, const Type* type, std::int64_t offset, const Holding& holding )
    : m_owner( &owner )
    , m_name( name )
    , m_type( type )
    , m_offset( offset )
    , m_holding( &holding )
{
}

Field& Field::Adopt( const Attribute* attribute )
{
    m_attributes.push_back( std::shared_ptr<const Attribute>( attribute ) );
    return *this;
}

void EnumInfo::AddValue( UtfStringView name, std::int64_t value )
{
    VORL_ASSERT( m_underlyingType );
    m_values.push_back( { name, value } );
}

const UtfString* EnumInfo::FindName( std::int64_t value ) const
{
    for ( const Value& known : m_values )
        if ( known.value == value )
            return &known.name;
    return nullptr;
}

const std::int64_t* EnumInfo::FindValue( UtfStringView name ) const
{
    for ( const Value& known : m_values )
        if ( known.name == name )
            return &known.value;
    return nullptr;
}

Type::Type( TypeRegistry& registry, const TypeFacts& facts, std::source_location place )
    : m_registry( registry )
    , m_facts( facts )
    , m_place( place )
    , m_compare( &CompareFields )
{
    if ( facts.isClass && !IsText( facts.hash ) )
        m_flags |= TF_STRUCT;
    if ( facts.operations.toSelfAware )
        m_flags |= TF_SELF_AWARE;
    if ( facts.underlying )
        m_enumInfo.m_underlyingType = &registry.EditType( *facts.underlying, place );
    if ( facts.container )
        m_accessor = std::make_unique<ContainerAccessor>( *this );
    if ( facts.describeWhenMade )
        Describe( facts.describeWhenMade );
}

Type::~Type() = default;

bool Type::HasBase( const Type* other ) const
{
    if ( !other )
        return false;
    for ( const Type* type = this; type; type = type->m_baseType )
        if ( type->GetHash() == other->GetHash() )
            return true;
    return false;
}

const Field* Type::FindField( UtfStringView name ) const
{
    const std::uint16_t key = ComputeStringHash16( name );
    for ( const Type* type = this; type; type = type->m_baseType )
        if ( const Field* field = type->FindOwnField( name, key ) )
            return field;
    return nullptr;
}

const Field* Type::FindOwnField( UtfStringView name, std::uint16_t key ) const
{
    const auto found = FindKey( m_fields, key );
    if ( found == m_fields.end() || found->first != key )
        return nullptr;
    if ( found->second.GetName() == name )
        return &found->second;
    for ( const std::unique_ptr<Field>& stray : m_strayFields )
        if ( stray->GetName() == name )
            return stray.get();
    return nullptr;
}

void* Type::ToBase( void* object, const Type& base ) const
{
    const Type* type = this;
    while ( type != &base )
    {
        if ( !type->m_baseType ) [[unlikely]]
        {
            Assert( Message( "type `", GetName(), "` has no base `", base.GetName(), "`" ) );
            return nullptr;
        }
        object = type->m_toBase( object );
        type = type->m_baseType;
    }
    return object;
}

Field& Type::AddField( const char* name, const TypeFacts& type, std::int64_t offset, const Holding& holding,
    std::source_location place )
{
    return AddField( name, &m_registry.EditType( type, place ), offset, holding );
}

Field& Type::AddField( const char* name, const Type* type, std::int64_t offset, const Holding& holding )
{
    if ( m_flags & TF_SEALED )
        Assert( Message( "Possible type collision detected: ", GetName() ) );

    const std::uint16_t key = ComputeStringHash16( name );
    if ( const Field* present = FindOwnField( name, key ) )
        return const_cast<Field&>( *present );

    for ( const auto& [otherKey, other] : m_fields )
        if ( other.GetOffset() == offset )
        {
            Assert( Message( "ERROR: trying to add field with name: `", name,
                "` but there is already field with same offset added: `", other.GetName(), "`" ) );
            break;
        }

    Field field( *this, name, type, offset, holding );
    const auto place = FindKey( m_fields, key );
    if ( place == m_fields.end() || place->first != key )
        return m_fields.emplace( place, key, std::move( field ) )->second;
    Assert( Message( "ERROR: fields `", name, "` and `", place->second.GetName(), "` of type `", GetName(),
        "` have the same key; rename one of them" ) );
    return *m_strayFields.emplace_back( std::make_unique<Field>( std::move( field ) ) );
}

void Type::SetBaseType( Type& base, void* ( *toBase )( void* object ) )
{
    if ( base.HasBase( this ) )
    {
        Assert( "!baseType->HasBase( this )" );
        return;
    }
    if ( !( base.m_flags & TF_HAS_DERIVED ) ) // types that are described when made may come while others read
        base.m_flags |= TF_HAS_DERIVED;
    m_baseType = &base;
    m_toBase = toBase;
    m_flags |= base.m_flags & TF_SELF_AWARE;
}

void AbortNotConstructible( const char* typeName, bool abstract, const char* how )
{
    Abort( Message(
        "ERROR: ", abstract ? " ABSTRACT" : "", " type: `", typeName, "` is not ", how, " constructible" ) );
}

void Type::Describe( Describer describe )
{
    m_isDescribed = true;
    describe( *this );
}

} // namespace Vorl
