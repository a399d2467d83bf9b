#pragma once

#include <vorl/component/Players.h>

namespace Yard
{

/// What is kept of the player from one run to the next: the language.
class Profile
{
public:
    /// Puts into effect what was saved, if anything was.
    explicit Profile( const Vorl::UtfString& playerName );

    /// Takes what is in effect now.
    bool Save();

private:
    Vorl::UserGameProfile m_store;
    Vorl::Entity m_player;
};

} // namespace Yard
