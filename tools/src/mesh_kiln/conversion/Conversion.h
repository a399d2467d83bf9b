#pragma once

#include <string>
#include <vector>

#include "CommandLine.h"

namespace MeshKiln
{

struct WrittenFile
{
    std::string path;
    std::string content; ///< what it holds, for people: "24 vertices, 12 triangles"
};

/// Converts a model: reads the FBX file and writes the engine's files beside it. All of them appear, or none.
/// Throws std::runtime_error with a sentence about whatever went wrong.
///
/// Damaged files may crash it, and one that keeps the parser too long ends the process with SIGPROF: run it
/// in a SpareProcess. It needs the rendering library's managers and a buffer manager.
std::vector<WrittenFile> Convert( const Options& options );

} // namespace MeshKiln
