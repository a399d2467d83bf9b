#pragma once

#include <vorl/base/Vector.h>

namespace Vorl
{

class SeekableStream;
class Type;

/// Tells the log, largest first, what the components of a saved store take in its stream, as they are and
/// compressed.
class SnapshotSizeReport
{
public:
    /// A store that is saved as text has no stream, and gets no report.
    explicit SnapshotSizeReport( SeekableStream* stream );

    /// The components of a type have been written since the last call.
    void AddSection( const Type& type );

    void Log();

private:
    struct ComponentSizeRecord
    {
        const Type* type;
        std::int64_t size;
        std::int64_t compressedSize;
    };

    SeekableStream* const m_stream;
    std::int64_t m_start = 0;
    std::int64_t m_sectionStart = 0;
    Vector<ComponentSizeRecord> m_records;
};

} // namespace Vorl
