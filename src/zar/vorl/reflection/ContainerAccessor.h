#pragma once

#include <functional>
#include <source_location>

#include <vorl/reflection/Type.h>

namespace Vorl
{

/// How the elements of a container are reached when only its Type is known. It holds no container: every
/// operation gets one by address, and one accessor serves all containers of a type.
///
/// Reading a container: Clear, then for each element AddElement, fill what it returns, InsertElement.
class ContainerAccessor
{
public:
    using ElementVisitor = std::function<void( void* element )>;

    ContainerAccessor( const Type* valueType, PointerKind valuePointerKind )
        : m_valType( valueType )
        , m_valPtrType( valuePointerKind )
    {
    }

    virtual ~ContainerAccessor() = default;

    virtual int GetSize( const void* container ) const = 0;
    /// The storage of an element; an index out of range is reported and throws std::out_of_range. Lists and
    /// maps step to it from their first element: to see all, use ForEachElement.
    virtual void* GetElement( void* container, int index ) const = 0;
    virtual void ForEachElement( void* container, const ElementVisitor& visitor ) const = 0;
    /// Storage for one new element. Sets and maps take it in only with InsertElement, which must follow, also
    /// after a failed read: it frees the storage.
    virtual void* AddElement( void* container, const Type* valueType ) const = 0;
    virtual void InsertElement( void* container, void* element, const Type* valueType ) const = 0;
    /// An index out of range is reported and removes nothing.
    virtual void RemoveElement( void* container, int index ) const = 0;
    virtual void Clear( void* container ) const = 0;

    /// The type of the elements; of a variant, that of the value it holds, or null.
    virtual const Type* GetValueType( const void* ) const { return m_valType; }

    PointerKind GetValuePtrType() const { return m_valPtrType; }

    virtual void ForEachValueType( const std::function<void( const Type* )>& visitor ) const
    {
        visitor( m_valType );
    }

    /// Whether it is a map whose entries come in the order of a hash.
    virtual bool IsUnordered() const { return false; }

    virtual bool IsVariant() const { return false; }

protected:
    using Location = std::source_location;

    /// Report the condition that a type or an index does not meet.
    void CheckElementType(
        const Type* valueType, const char* condition, Location location = Location::current() ) const;
    static bool CheckIndex(
        int index, int size, const char* condition, Location location = Location::current() );
    static void RequireIndex(
        int index, int size, const char* condition, Location location = Location::current() );

    const Type* m_valType;
    PointerKind m_valPtrType;
};

} // namespace Vorl
