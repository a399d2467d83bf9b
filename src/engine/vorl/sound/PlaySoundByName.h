#pragma once

#include <vorl/sound/SoundLibrary.h>

namespace Vorl
{

/// The definition of a name, or else one of those in the group of that name, at random; or null, which is
/// logged if wanted.
SharedPtr<const SoundDef> ChooseSound( IdString name, bool isReported = true );

/// Plays what ChooseSound gives, within the limit and on the submix of its group. Without a sound library, or with a
/// name that leads nowhere, it plays nothing and answers 0. Any thread may call it.
///
///     PlaySoundByName( "ui_click" );
///     PlaySoundByName( "explosions", { .position = place } );
SoundPlayId PlaySoundByName( IdString name, SoundPlayOptions options = {} );

} // namespace Vorl
