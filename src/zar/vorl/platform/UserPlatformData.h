#pragma once

namespace Vorl
{

/// The base of what a platform keeps for each of its users.
class UserPlatformData
{
public:
    virtual ~UserPlatformData() = default;
};

} // namespace Vorl
