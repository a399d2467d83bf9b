#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/data/PTree.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

/// What the name of a sound means. It is filled before it is shared, and only read from then on.
///
///     const auto click = MakeShared<SoundDef>( "click" );
///     click->streamed = false;
///     click->AddEntry( "sounds/click.wav" );
struct SoundDef
{
    // How a streamed loop stops. With any other number it goes on until all sound ends.
    static constexpr std::uint32_t cStopAtOnce = 0;
    static constexpr std::uint32_t cStopAfterPass = 1;

    explicit SoundDef( IdString name = {} )
        : name( name )
    {
    }

    /// Adds a sample file; false, with a warning, when it is listed already.
    bool AddEntry( UtfStringView file );

    /// One of the sample files at random, but not the one that this name got last; empty when there is none.
    const UtfString& PickEntry() const;

    bool IsMachine() const { return soundMachineValue > 0; }

    /// Whether a custom play generates it.
    bool IsGenerated() const { return !synthModelName.empty() && !IsMachine(); }

    static void Describe( TypeBuilder<SoundDef>& type );

    IdString name;
    IdString group;
    float volume = 1;
    std::uint32_t stopMode = cStopAtOnce;
    bool looped = false;
    bool streamed = true; ///< read piece by piece, and not decoded once for all its plays
    float pitch = 1;
    float pitchVariation = 0; ///< in octaves, up and down
    float referenceDistance = 1;
    float rollOffFactor = 1;
    std::uint32_t framesPerBuffer = 65536; ///< of a generated sound 8192 at most
    float limitPeriod =
        -1; ///< above 0, the maximum counts the starts within so many seconds, and not what plays
    std::uint16_t maximumInstanceCount = 0; ///< 0 for no limit
    Vector<UtfString> secondFiles;
    Vector<UtfString> sampleFiles;
    float soundMachineValue = 0; ///< above 0, the sample begins anew every second
    UtfString synthModelName;    ///< "pulsar" or "geiger_counter" for a generated sound
    PTree synthParameters;
};

/// What the sounds of a group have in common.
struct SoundGroupDef
{
    static void Describe( TypeBuilder<SoundGroupDef>& type );

    std::uint32_t maximumInstanceCount = 0; ///< how many may play at once; 0 for no limit
    UtfString submix = "sfx";
};

/// Sound files that the music player plays in turn, in random order.
struct PlaylistDef
{
    static void Describe( TypeBuilder<PlaylistDef>& type );

    Vector<UtfString> tracks;
    float volume = 1;
};

} // namespace Vorl
