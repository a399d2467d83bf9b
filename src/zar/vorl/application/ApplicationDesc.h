#pragma once

#include <vorl/application/DisplaySize.h>
#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>

namespace Vorl
{

/// What an application says of itself, and what the platform it runs on has told it.
struct ApplicationDesc
{
    UtfString m_name;     ///< also names the folder of the user's data
    UtfString m_revision; ///< shown in window titles; empty for none
    DisplaySize m_displaySize;
    bool m_disableAchievements = false;
    FlatMap<UtfString, UtfString> m_platformValues; ///< "STEAM_ID" or "SCID"

    /// A value of the platform, or nothing.
    Optional<UtfString> FindValue( UtfStringView key ) const
    {
        const auto found = m_platformValues.find( key );
        return found != m_platformValues.end() ? Optional<UtfString>( found->second ) : std::nullopt;
    }

    /// The name, with the revision when there is one.
    UtfString GetTitle() const;
};

} // namespace Vorl
