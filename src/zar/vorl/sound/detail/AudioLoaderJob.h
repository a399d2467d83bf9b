#pragma once

#include <functional>

#include <vorl/base/SmallVector.h>
#include <vorl/base/UtfString.h>
#include <vorl/sound/detail/AudioBuffer.h>
#include <vorl/sound/detail/AudioFile.h>

namespace Vorl
{

class AudioSource;

/// The filling of one buffer from one file. Until the job is finished only the worker touches the buffer.
struct AudioLoaderJob
{
    /// So many bytes of the sound, and where in the buffer they go.
    struct Piece
    {
        std::int64_t from;
        std::int64_t at;
        std::int64_t size;
    };

    UtfString name;
    UtfString asker;      ///< what names the file, for the log
    bool preload = false; ///< read from a copy of the file in memory
    bool mixes = false;   ///< the pieces overlap, and are added to what the buffer holds
    SmallVector<Piece, 8> pieces;
    SharedPtr<AudioBuffer> buffer;

    /// Where the jobs of one stream keep its file open. Only the worker looks inside.
    SharedPtr<UniquePtr<AudioFile>> file;

    std::weak_ptr<AudioSource> source;
    std::uint32_t play = 0; ///< which of the source's plays it is for
    bool failed = false;

    /// A job without a buffer only opens the file, and then calls this on the worker.
    std::function<void()> onOpened;
    bool isAwaited = false; ///< it comes before those that only read ahead
};

} // namespace Vorl
