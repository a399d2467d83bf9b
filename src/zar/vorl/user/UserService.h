#pragma once

namespace Vorl
{

/// The base of all that UserServices holds. Services work on the main thread.
class UserService
{
public:
    UserService() = default;
    virtual ~UserService() = default;

    UserService( const UserService& ) = delete;
    UserService& operator=( const UserService& ) = delete;

    /// Once, when all services exist; the others may not have had theirs yet.
    virtual void Initialize() {}

    virtual void Suspend() {}

    virtual void Resume() {}

    /// Once in every frame, with its seconds.
    virtual void Update( float ) {}
};

} // namespace Vorl
