#pragma once

#include <memory>
#include <optional>

#include <theora/theoradec.h>

#include <platform/video/VideoDataSource.h>

namespace Theora
{

/// Decodes the first Theora stream of an Ogg file, picture by picture, and skips others. What is broken throws.
class TheoraReader
{
public:
    static constexpr std::uint32_t cLongestEdge = 16384;

    /// Reads the headers.
    explicit TheoraReader( std::unique_ptr<VideoDataSource> source );

    const th_info& GetInfo() const { return m_state.info; }

    /// As the last page tells it.
    std::int64_t GetFrameCount() const { return m_frameCount; }

    /// Writes the next picture as PackPicture does; false behind the last one.
    bool ReadPicture( std::uint8_t* texels, int stride );

    /// Where the last picture stands, counted in frames. Films with a variable rate leave some out.
    std::int64_t GetFrameNumber() const { return m_frameNumber; }

    void Rewind();

private:
    /// What the libraries keep.
    struct State
    {
        State();
        ~State();
        State( const State& ) = delete;

        ogg_sync_state sync;
        ogg_stream_state stream;
        th_info info;
        th_comment comment;
        th_setup_info* setup = nullptr;
        th_dec_ctx* decoder = nullptr;
    };

    void SeekTo( std::uint64_t position );
    bool ReadPage( ogg_page& page );
    bool ReadPacket( ogg_packet& packet );
    void CountPicture( const ogg_packet& packet );
    void FindStream();
    void CountFrames();

    const std::unique_ptr<VideoDataSource> m_source;
    State m_state;
    std::int64_t m_frameCount = 0;
    std::int64_t m_frameNumber = -1;
    std::optional<std::int64_t> m_firstFrame; ///< by the count of the file, which may be a part of another
};

} // namespace Theora
