#pragma once

#include <vorl/user/Presence.h>
#include <vorl/user/Request.h>

namespace Vorl
{

/// The presence of each user of the Microsoft platform.
class PresenceMGDK final : public Presence
{
public:
    explicit PresenceMGDK( const UtfString& scid )
        : m_scid( scid )
    {
    }

    void SetPresence( const UserInfo& user, const UtfString& token ) override;

private:
    UtfString m_scid;
    RequestLink m_requests;
};

} // namespace Vorl
