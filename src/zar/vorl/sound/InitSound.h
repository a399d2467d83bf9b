#pragma once

#include <vorl/sound/AudioInitDesc.h>

namespace Vorl
{

/// Gives the application sound until it ends; a program calls it before its first frame. Where sound is off, or
/// its device fails, all of it works in silence.
///
///     InitSound( {} );
///     GetSoundLibrary()->Play( click );
void InitSound( const AudioInitDesc& desc );

} // namespace Vorl
