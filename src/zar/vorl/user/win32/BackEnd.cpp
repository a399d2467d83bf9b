#include <vorl/user/BackEnds.h>
#include <vorl/user/win32/ClipRecorderWin32.h>
#include <vorl/user/win32/GameStreamingTwitchWin32.h>

namespace Vorl
{

static const bool s_filed[] = {
    FileUserService<GameStreaming, GameStreamingTwitchWin32>( UserPlatform::Any ),
    FileUserService<ClipRecorder, ClipRecorderWin32>( UserPlatform::Any ),
};

} // namespace Vorl
