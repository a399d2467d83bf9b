#pragma once

#include <vorl/sound/AudioInitDesc.h>

namespace Vorl
{

/// Gives the application sound until it ends. Programs that draw have it from Work on; they call this for other
/// settings than the usual ones, and others to have sound at all, before the first frame. Where sound is off, or its
/// device fails, all of it works in silence.
///
///     InitSound( {} );
///     GetSoundLibrary()->Play( click );
void InitSound( const AudioInitDesc& desc );

} // namespace Vorl
