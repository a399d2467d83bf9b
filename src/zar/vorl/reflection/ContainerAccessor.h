#pragma once

#include <functional>
#include <span>

#include <vorl/reflection/Type.h>

namespace Vorl
{

using ElementVisitor = std::function<void( void* element )>;

/// What an accessor reports as failed.
struct AccessorTexts
{
    const char* addedType;
    const char* insertedType;
    const char* index;
};

/// The little about a container that depends on its C++ type; ContainerOperations.h has the functions. They
/// check nothing.
struct ContainerFacts
{
    std::span<const TypeFacts* const> valueTypes; ///< one; of a variant, all that it can hold
    const Holding* holding;
    const AccessorTexts* texts;

    int ( *getSize )( const void* container );
    void ( *visit )( void* container, const ElementVisitor& visitor );
    void* ( *add )( void* container, int valueType );
    void ( *clear )( void* container );

    /// Sets and maps: moves in what `add` has made outside, and frees it.
    void ( *insert )( void* container, void* element ) = nullptr;
    /// Variants: which of the value types it holds; -1 for none.
    int ( *getValueType )( const void* container ) = nullptr;
    /// Hashed containers, whose order would change if they were filled anew without the element.
    void ( *remove )( void* container, int index ) = nullptr;
    bool isUnordered = false;
};

/// How the elements of a container are reached when only its Type is known. It holds no container: every
/// operation gets one by address, and one accessor serves all containers of a type.
///
/// Reading a container: Clear, then for each element AddElement, fill what it returns, InsertElement.
class ContainerAccessor
{
public:
    explicit ContainerAccessor( const Type& container );

    int GetSize( const void* container ) const { return m_facts.getSize( container ); }

    /// The storage of an element; an index out of range is reported and throws std::out_of_range. It walks
    /// the container: to see all, use ForEachElement.
    void* GetElement( void* container, int index ) const;
    void ForEachElement( void* container, const ElementVisitor& visitor ) const;
    /// Storage for one new element; a variant holds it in place of the one it had. Sets and maps take it in only
    /// with InsertElement, which must follow: it frees the storage. An entry whose key is there already replaces the
    /// value.
    void* AddElement( void* container, const Type* valueType ) const;
    void InsertElement( void* container, void* element, const Type* valueType ) const;
    /// Takes back the last AddElement, in place of InsertElement.
    void DropElement( void* container, void* element ) const;
    /// The other elements keep their order, but may move. An index out of range is reported and removes nothing.
    void RemoveElement( void* container, int index ) const;

    void Clear( void* container ) const { m_facts.clear( container ); }

    /// The type of the elements; of a variant, that of the value it holds, or null.
    const Type* GetValueType( const void* container ) const;

    /// The type of the elements; of a variant, all that it can hold.
    const Vector<const Type*>& GetValueTypes() const { return m_valueTypes; }

    const Holding& GetHolding() const { return *m_facts.holding; }

    PointerKind GetValuePtrType() const { return m_facts.holding->kind; }

    /// Whether it is a map whose entries come in the order of a hash.
    bool IsUnordered() const { return m_facts.isUnordered; }

    /// A variant is a container of the one value that it holds, or of none.
    bool IsVariant() const { return m_facts.getValueType; }

private:
    /// Which of the value types it is. One that does not fit is reported and taken for the first.
    int FindValueType( const Type* valueType, const char* condition ) const;
    bool CheckIndex( const void* container, int index ) const;

    const Type& m_type;
    const ContainerFacts& m_facts;
    Vector<const Type*> m_valueTypes;
};

} // namespace Vorl
