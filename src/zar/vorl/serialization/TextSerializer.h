#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/data/PTree.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// Keeps values in a property tree, each under its name:
///
///     PTree tree;
///     TextSerializer writer( tree, TextSerializer::Mode::Writing );
///     writer.Serialize( "window", window );
///     PTreeWriterKvp( tree ).Write( file );
///
///     TextSerializer reader( tree );
///     reader.Serialize( "window", window );
///
/// An object is a node that holds its fields, in any order. A container's node holds one for each element,
/// named by its type; so does that of a pointer to a class of which others derive. "null" stands in the place
/// of an object where a pointer is empty. Of several values with one name each is read once, in their order.
class TextSerializer final : public SerializationArchive
{
public:
    TextSerializer( PTree& tree, Mode mode );

    /// Reads from the tree.
    explicit TextSerializer( const PTree& tree );

    TypeHash GetTypeHash() const override;

    const char* NextChildName() override;
    bool HasValue( const char* name ) override;
    UtfStringView TakeText() override;
    void SkipValue() override;
    std::uint32_t SerializeElementCount( std::uint32_t count ) override;
    bool SerializeBytes( const char* name, Vector<std::uint8_t>& bytes ) override;

protected:
    bool OpenValue( const char* name ) override;
    void CloseValue() override;
    bool SerializePlainValue( const Type& type, const char* name, void* value ) override;
    bool SerializeNull( bool isNull ) override;
    const Type* SerializeElementType( const Type* type ) override;
    void ExpectElement( const Type& type ) override;
    void LogUnknown( const Type& type ) override;
    UtfString GetPlace() const override;

private:
    using Child = PTree::Children::value_type;

    /// A node that is being written or read; one that is not there has no tree.
    struct Node
    {
        PTree* tree = nullptr;
        const Child* child = nullptr;   ///< where the parent keeps it; null for the outermost
        PTree::Children::iterator next; ///< the first child that has not been looked at
        int position = 0;               ///< how many stand before it
        Child* named = nullptr;         ///< what NextChildName has answered, until it is read
        std::size_t firstPassed = 0;    ///< its part of m_passed
        bool isInline = false;          ///< it is the node below, opened again
        bool isTextTaken = false;       ///< what stands beside its name
        bool holdsElements = false;     ///< told apart by their positions, not by their names
    };

    void Push( PTree* tree, const Child* child );
    /// The next child in the text's order; null when none is left.
    const Child* Peek() const;
    /// The next child, which is then behind.
    Child* Advance();
    void Pass( Child* child );
    /// The first child of a name that has not been read. From now on it has.
    Child* Take( const char* name );
    /// Adds the child that was read last to the place of its parent.
    static void AppendPlace( UtfString& place, const Node& parent, const Child& child );
    [[noreturn]] void FailAt( const Child& child, const Type& type ) const;

    SmallVector<Node, 16> m_nodes;
    /// The children of open nodes that were passed over in search of others. They can still be read.
    SmallVector<Child*, 16> m_passed;
    /// What LogUnknown has logged, each text with its type.
    UnorderedSet<std::uint64_t> m_unknown;
};

} // namespace Vorl
