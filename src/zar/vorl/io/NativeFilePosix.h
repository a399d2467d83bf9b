#pragma once

#include <cstdio>

#include <vorl/base/StringHash.h>
#include <vorl/io/File.h>

namespace Vorl
{

/// How a file is opened. Create is what the engine uses for the files that it makes.
enum class FileMode
{
    Read = 1,   ///< an existing file
    Write = 2,  ///< created or emptied
    Update = 3, ///< an existing file, read and written
    Create = 7  ///< created or emptied, written and read
};

/// A file on disk. Every operation on a closed file answers its failure value and reports nothing.
///
///     NativeFilePosix file;
///     if ( file.Open( path, FileMode::Read ) == 1 )
///         MemoryStream bytes( file );
class NativeFilePosix final : public File
{
public:
    constexpr NativeFilePosix() = default;
    ~NativeFilePosix() override;

    NativeFilePosix( const NativeFilePosix& ) = delete;
    NativeFilePosix& operator=( const NativeFilePosix& ) = delete;

    /// Closes the present file and opens another; answers 1, or -1 after a line in the log, with the reason
    /// in errno.
    int Open( UtfStringView path, FileMode mode );

    bool IsOpen() const { return m_file != nullptr; }

    /// Answers 1, or -1 when no file was open or its last bytes could not be written.
    int Close();

    std::int64_t Read( void* buffer, std::int64_t count ) override;
    std::int64_t Write( const void* buffer, std::int64_t count ) override;

    /// Answers the offset itself, or the unchanged position when the file cannot stand there. An offset from
    /// the end counts forwards.
    std::int64_t Seek( std::int64_t offset, SeekOrigin origin ) override;

    std::int64_t Tell() override;
    std::int64_t GetSize() override;
    int Flush() override;

private:
    enum class Transfer
    {
        None,
        Reading,
        Writing
    };

    /// The C library wants a seek between reading and writing.
    void TurnTo( Transfer transfer );

    std::FILE* m_file = nullptr;
    Transfer m_transfer = Transfer::None;
};

} // namespace Vorl
