#pragma once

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
    ContainerAccessor( const Type* valueType, PointerKind valuePointerKind )
        : m_valType( valueType )
        , m_valPtrType( valuePointerKind )
    {
    }

    virtual ~ContainerAccessor() = default;

    virtual int GetSize( const void* container ) const = 0;
    /// The storage of an element; an index out of range is reported and throws std::out_of_range.
    virtual void* GetElement( void* container, int index ) const = 0;
    /// Storage for one new element. Sets and maps take it in only with InsertElement, which must follow.
    virtual void* AddElement( void* container, const Type* valueType ) const = 0;
    virtual void InsertElement( void* container, void* element, const Type* valueType ) const = 0;
    virtual void RemoveElement( void* container, int index ) const = 0;
    virtual void Clear( void* container ) const = 0;

    /// The type of the elements; of a variant, that of the value it holds.
    virtual const Type* GetValueType( const void* ) const { return m_valType; }

    PointerKind GetValuePtrType() const { return m_valPtrType; }

    virtual void ForEachValueType( const std::function<void( const Type* )>& visitor ) const
    {
        visitor( m_valType );
    }

    virtual bool IsUnordered() const { return false; }

    virtual bool IsVariant() const { return false; }

protected:
    const Type* m_valType;
    PointerKind m_valPtrType;
};

} // namespace Vorl
