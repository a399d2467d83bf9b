#pragma once

#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// What a render system would bring for materials, where there is none: a manager of programs, which are then all
/// unsupported, and one of textures, whose pixels lie in memory. It is made after the library's root, and goes before.
class HeadlessManagers
{
public:
    HeadlessManagers();
    ~HeadlessManagers();

private:
    struct Managers;

    UniquePtr<Managers> m_managers;
};

} // namespace Vorl
