#pragma once

#include <vector>

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// A submix, and those that feed it.
struct AudioGraphNode
{
    UtfString name;
    std::vector<AudioGraphNode> children;
};

struct AudioInitDesc
{
    /// Off, InitSound takes a device that plays nothing, and any device reads its files on the calling thread.
    bool soundEnabled = true;

    /// The submixes are what stands below "master".
    AudioGraphNode graph = {
        "master", { { "sfx" }, { "music" }, { "voiceover" }, { "event" }, { "announcement" } } };
};

} // namespace Vorl
