#pragma once

#include <cstdint>

#include <vorl/base/UtfString.h>
#include <vorl/platform/UserPlatformData.h>

namespace Gdk
{
struct XUser;
struct XblContext;
struct XGameSaveProvider;
} // namespace Gdk

namespace Vorl
{

/// What the console platform knows of a signed-in user. It owns the user's handle. A service that cannot be
/// had is reported, and its member stays empty.
class PlatformUserContext final : public UserPlatformData
{
public:
    /// The configuration names the game for the saved games; empty for a game without them.
    PlatformUserContext( Gdk::XUser* user, const UtfString& configurationId );
    ~PlatformUserContext() override;

    PlatformUserContext( const PlatformUserContext& ) = delete;
    PlatformUserContext& operator=( const PlatformUserContext& ) = delete;

    Gdk::XGameSaveProvider* GetGameSaveProvider() const { return m_gameSaveProvider; }

    Gdk::XblContext* GetServices() const { return m_services; }

    Gdk::XUser* GetUser() const { return m_user; }

    std::uint64_t GetXboxUserId() const { return m_xboxUserId; }

private:
    Gdk::XGameSaveProvider* m_gameSaveProvider = nullptr;
    Gdk::XblContext* m_services = nullptr;
    Gdk::XUser* m_user;
    std::uint64_t m_xboxUserId = 0;
};

} // namespace Vorl
