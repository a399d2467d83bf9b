#pragma once

#include <vorl/base/StringHash.h>

namespace Vorl
{

class PTree;
class SeekableStream;

/// Reads the engine's text data files, in which a line holds a key and a value and braces hold children:
///
///     // a comment
///     window
///     {
///         title "Save game"
///         width 640
///     }
///
/// A value runs to the end of its line, or from quote to quote; there is no escape character. Lines between
/// "#ifdef win" and "#endif" count, those between "#else" and "#endif" or for any other name do not.
class PTreeReaderKvp
{
public:
    /// Entries are added behind the target's children. Without `readAllBlocks` reading stops behind the first
    /// outermost block.
    explicit PTreeReaderKvp( PTree& target, bool readAllBlocks = true )
        : m_target( target )
        , m_readAllBlocks( readAllBlocks )
    {
    }

    /// Reads from the stream's position on and leaves it where reading ended. A text with a block that nothing
    /// opens or ends is reported with the line, answered by false, and leaves the target as it was. Smaller
    /// faults are reported too, and reading goes on: a "}" too many, a quote that its line does not close.
    bool Read( SeekableStream* stream );

    /// Reads from memory; `end` receives how many bytes were read.
    bool Read( UtfStringView text, std::size_t* end = nullptr );

private:
    PTree& m_target;
    bool m_readAllBlocks;
};

} // namespace Vorl
