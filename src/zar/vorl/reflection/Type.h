#pragma once

#include <memory>
#include <source_location>

#include <vorl/base/Vector.h>
#include <vorl/reflection/Attribute.h>
#include <vorl/reflection/Holding.h>
#include <vorl/reflection/TypeFacts.h>

namespace Vorl
{

class ContainerAccessor;
class SerializationArchive;
class Type;
class TypeRegistry;
struct TypeInstance;

enum TypeFlags : std::uint32_t
{
    TF_SELF_NAMED = 0x01,      ///< its serializer stores one value, under the name that it is given
    TF_SELF_AWARE = 0x02,      ///< a SelfAwareType descendant; inherited from the base
    TF_HAS_DERIVED = 0x04,     ///< some type has it as base
    TF_NO_LAYOUT_CHECK = 0x10, ///< never stored; skipped by the layout check
    TF_SEALED = 0x20,          ///< its fields are complete
    TF_STRUCT = 0x40,          ///< a class, not a number, text or enumeration
    TF_REST_IS_RUN_TIME = 0x80 ///< it has members beyond its fields, which are not stored
};

enum FieldFlags : std::uint8_t
{
    FF_RUN_TIME = 0x04, ///< state of a running object: not stored
    FF_INLINE = 0x10,   ///< stored in the owner's node, which a container then has to itself
    FF_MARKED = 0x20,   ///< for tools to read; such a field is stored like any other
    FF_NEEDED = 0x40    ///< without it the object means nothing, as an entry without its key
};

/// Writes or reads a value in place of the usual way. `name` is the key the value stands under. The typed
/// form is given to TypeBuilder::Serializer and FieldBuilder::Serializer.
using CustomSerializer = bool ( * )(
    SerializationArchive& archive, void* value, const char* name, const Type& type );

/// A member of a reflected type.
class Field
{
public:
    Field(
        const Type& owner, const char* name, const Type* type, std::int64_t offset, const Holding& holding );

    /// The type that declares it: that of the object itself or one of its bases.
    const Type& GetOwner() const { return *m_owner; }

    const char* GetName() const { return m_name; }

    /// The type of the value; for a pointer, of what it points to.
    const Type* GetType() const { return m_type; }

    std::int64_t GetOffset() const { return m_offset; }

    const Holding& GetHolding() const { return *m_holding; }

    PointerKind GetPointerKind() const { return m_holding->kind; }

    bool IsStored() const { return !( m_flags & FF_RUN_TIME ); }

    std::uint8_t GetFlags() const { return m_flags; }

    CustomSerializer GetCustomSerializer() const { return m_customSerializer; }

    /// Where an owner keeps the field. Type::ToBase leads from an object to the part that is the owner.
    void* GetStorage( void* owner ) const { return static_cast<char*>( owner ) + m_offset; }

    /// The value, or what the pointer points to.
    TypeInstance GetInstance( void* owner ) const;

    /// The first attribute of a class, or null.
    template<class A>
    const A* FindAttribute() const
    {
        for ( const std::shared_ptr<const Attribute>& attribute : m_attributes )
            if ( const A* found = dynamic_cast<const A*>( attribute.get() ) )
                return found;
        return nullptr;
    }

    const Vector<std::shared_ptr<const Attribute>>& GetAttributes() const { return m_attributes; }

    // For registrations, which chain them.

    Field& AddFlags( std::uint8_t flags )
    {
        m_flags |= flags;
        return *this;
    }

    Field& SetCustomSerializer( CustomSerializer serializer )
    {
        m_customSerializer = serializer;
        return *this;
    }

    template<class A, class... Arguments>
    Field& AddAttribute( Arguments&&... arguments )
    {
        return Adopt( new A( std::forward<Arguments>( arguments )... ) );
    }

private:
    Field& Adopt( const Attribute* attribute );

    const Type* m_owner;
    const char* m_name;
    const Type* m_type;
    std::int64_t m_offset;
    Vector<std::shared_ptr<const Attribute>> m_attributes;
    CustomSerializer m_customSerializer = nullptr;
    const Holding* m_holding;
    std::uint8_t m_flags = 0;
};

/// The enumerators of an enumeration, in the order of its declaration.
struct EnumInfo
{
    struct Value
    {
        UtfString name;
        std::int64_t value;
    };

    const Type* m_underlyingType = nullptr;
    Vector<Value> m_values;

    void AddValue( UtfStringView name, std::int64_t value );
    /// The name of a value, or null; the value of a name, or null.
    const UtfString* FindName( std::int64_t value ) const;
    const std::int64_t* FindValue( UtfStringView name ) const;
};

/// The description of a reflected type: how its values are made, compared, walked and stored. The registry
/// owns one for each type, at an address that stays. See TypeBuilder.h for how a type describes itself.
class Type
{
public:
    /// Three-way comparison of two values; only whether it gives 0 matters to most.
    using Compare = int ( * )( const void* left, const void* right, const Type& type );
    using FieldTable = Vector<std::pair<std::uint16_t, Field>>;

    Type( TypeRegistry& registry, const TypeFacts& facts, std::source_location place );
    ~Type();

    Type( const Type& ) = delete;
    Type& operator=( const Type& ) = delete;

    const char* GetName() const { return m_facts.name; }

    TypeHash GetHash() const { return m_facts.hash; }

    std::size_t GetSize() const { return m_facts.size; }

    std::size_t GetAlignment() const { return m_facts.alignment; }

    std::uint32_t GetFlags() const { return m_flags; }

    const TypeOperations& GetOperations() const { return m_facts.operations; }

    const TypeFacts& GetFacts() const { return m_facts; }

    /// Where it was filed, or else first asked for.
    std::source_location GetPlace() const { return m_place; }

    /// Whether it has described itself, which takes that somebody filed it.
    bool IsDescribed() const { return m_isDescribed; }

    /// Whether somebody filed it, so that each run of a program has it from its start. Others, such as containers, are
    /// made when they are first asked for.
    bool IsFiled() const { return m_isDescribed && !m_facts.describeWhenMade; }

    TypeRegistry& GetRegistry() const { return m_registry; }

    const Type* GetBaseType() const { return m_baseType; }

    /// Whether it is the other type or derives from it.
    bool HasBase( const Type* other ) const;

    bool IsSelfAware() const { return m_flags & TF_SELF_AWARE; }

    bool IsStruct() const { return m_flags & TF_STRUCT; }

    bool IsEnum() const { return m_enumInfo.m_underlyingType; }

    const EnumInfo& GetEnumInfo() const { return m_enumInfo; }

    /// How a container's elements are reached; null for other types.
    const ContainerAccessor* GetAccessor() const { return m_accessor.get(); }

    CustomSerializer GetCustomSerializer() const { return m_customSerializer; }

    /// The type's own fields, without those of its bases, ordered by key. Files keep this order.
    const FieldTable& GetFields() const { return m_fields; }

    /// The nearest field of a name, searched from this type towards its bases; null when there is none.
    const Field* FindField( UtfStringView name ) const;

    /// 0 when two values are equal. By default they are compared field by field, objects behind pointers too;
    /// what is null on one side is left out. Containers always count as different.
    int CompareValues( const void* left, const void* right ) const { return m_compare( left, right, *this ); }

    /// The address of an object's part that belongs to a base (or to the type itself).
    void* ToBase( void* object, const Type& base ) const;

    /// Whether the fields account for the whole size; names in the log those that leave holes.
    bool IsLayoutOptimal( bool recursive ) const;

    // For registrations.

    /// Adds a field, or returns the one of that name. Reports a sealed type, two names with one key, and two
    /// fields at one place.
    Field& AddField(
        const char* name, const Type* type, std::int64_t offset, const Holding& holding = cInPlace );
    Field& AddField( const char* name, const TypeFacts& type, std::int64_t offset, const Holding& holding,
        std::source_location place );
    /// Refuses, with a report, a base that derives from this type.
    void SetBaseType( Type& base, void* ( *toBase )( void* object ) );

    void AddFlags( std::uint32_t flags ) { m_flags |= flags; }

    void SetCustomSerializer( CustomSerializer serializer ) { m_customSerializer = serializer; }

    void SetCompare( Compare compare ) { m_compare = compare; }

    /// Lets the type say what it has to say of itself.
    void Describe( Describer describe );

    EnumInfo& EditEnumInfo() { return m_enumInfo; }

private:
    const Field* FindOwnField( UtfStringView name, std::uint16_t key ) const;

    TypeRegistry& m_registry;
    const TypeFacts& m_facts;
    std::source_location m_place;
    std::uint32_t m_flags = 0;
    bool m_isDescribed = false;
    Compare m_compare;
    CustomSerializer m_customSerializer = nullptr;
    const Type* m_baseType = nullptr;
    void* ( *m_toBase )( void* object ) = nullptr;
    FieldTable m_fields;
    Vector<std::unique_ptr<Field>> m_strayFields; ///< whose key another name has taken
    std::unique_ptr<ContainerAccessor> m_accessor;
    EnumInfo m_enumInfo;
};

} // namespace Vorl
