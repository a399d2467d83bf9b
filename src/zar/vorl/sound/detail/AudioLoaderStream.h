#pragma once

#include <vorl/sound/detail/AudioLoaderJob.h>

namespace Vorl
{

/// A streamed source's place in its sound. It reads nothing itself: it writes into a job what the loader's worker
/// is to read.
///
///     AudioLoaderJob job = stream.BeginJob( buffer );
///     stream.Plan( job );
///     loader.PushJob( std::move( job ) );
class AudioLoaderStream
{
public:
    AudioLoaderStream( UtfStringView name, const AudioFileMetadata& metadata );
    virtual ~AudioLoaderStream() = default;

    AudioLoaderJob BeginJob( SharedPtr<AudioBuffer> buffer ) const;

    /// Books as much of the sound as is left, or as the job's buffer has room for, and moves behind it.
    virtual void Plan( AudioLoaderJob& job );

    virtual bool IsEnd() const { return m_position >= m_size; }

    virtual bool IsEndless() const { return false; }

    void Seek( std::int64_t position ) { m_position = position; }

    std::int64_t GetSize() const { return m_size; }

protected:
    const std::int64_t m_size;
    std::int64_t m_position = 0;

private:
    UtfString m_name;
    SharedPtr<UniquePtr<AudioFile>> m_file;
};

/// Begins its sound anew every second, for ever, while the earlier copies ring on.
class AudioLoaderSoundMachineStream final : public AudioLoaderStream
{
public:
    AudioLoaderSoundMachineStream( UtfStringView name, const AudioFileMetadata& metadata );

    void Plan( AudioLoaderJob& job ) override;

    bool IsEnd() const override { return !IsEndless(); }

    bool IsEndless() const override { return m_period > 0; }

private:
    const std::int64_t m_period; ///< bytes from one copy to the next
};

} // namespace Vorl
