#include <vorl/user/Achievements.h>

#include <vorl/user/UserServices.h>

namespace Vorl
{

void Achievements::Initialize()
{
    GetUserServices().GetService<SignIn>().AddListener( this );
}

} // namespace Vorl
