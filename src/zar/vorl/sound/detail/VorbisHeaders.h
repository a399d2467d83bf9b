#pragma once

namespace Vorl
{

class SeekableStream;

/// Whether the decoder can be given an Ogg file: it divides by the dimension of each codebook, and looks at none.
/// Reads the whole file, as further sounds may follow the first, and leaves it at its start.
bool AreVorbisHeadersSafe( SeekableStream& file );

} // namespace Vorl
