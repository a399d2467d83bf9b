#include <vorl/user/BackEnds.h>
#include <vorl/user/mgdk/AchievementsMGDK.h>
#include <vorl/user/mgdk/PresenceMGDK.h>
#include <vorl/user/mgdk/SignInMGDK.h>
#include <vorl/user/mgdk/UserServicesMGDK.h>

namespace Vorl
{

static const bool s_filed[] = {
    FileUserService<UserServices, UserServicesMGDK>( UserPlatform::Microsoft ),
    FileUserService<SignIn, SignInMGDK>( UserPlatform::Microsoft ),
    FileUserService<Achievements, AchievementsMGDK>( UserPlatform::Microsoft ),
    FileUserService<Presence, PresenceMGDK>( UserPlatform::Microsoft ),
};

} // namespace Vorl
