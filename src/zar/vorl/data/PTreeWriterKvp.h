#pragma once

namespace Vorl
{

class IOStream;
class PTree;

/// Writes the children of a tree as key-value text that PTreeReaderKvp reads back.
///
/// The format has no escape character. What it cannot hold, a value with quotes and line breaks for example
/// or a part of a letter, is reported and written with other characters in their place.
class PTreeWriterKvp
{
public:
    /// With `pretty` lines are indented and all values quoted, else only those that need it.
    explicit PTreeWriterKvp( const PTree& tree, bool pretty = true )
        : m_tree( tree )
        , m_pretty( pretty )
    {
    }

    /// False when the stream did not take everything.
    bool Write( IOStream& stream ) const;

private:
    const PTree& m_tree;
    bool m_pretty;
};

} // namespace Vorl
