#include <vorl/world/FileComponents.h>

#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

Vector<ComponentRegistration>& GetFiledComponents()
{
    return *GetSingleton<Vector<ComponentRegistration>>();
}

} // namespace Vorl
