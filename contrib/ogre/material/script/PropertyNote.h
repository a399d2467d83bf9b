#pragma once

#include <string>
#include <vector>

namespace Vorl
{

/// What people are told of a property of a material script. The meaning is empty where the rest says it, and null where
/// the property is read, but changes nothing that is drawn.
struct PropertyNote
{
    std::string word;
    std::string takes;
    const char* meaning;
};

// The properties of the blocks. A pass and a material have those of a surface too.
std::vector<PropertyNote> GetMaterialNotes();
std::vector<PropertyNote> GetPassNotes();
std::vector<PropertyNote> GetSurfaceNotes();
std::vector<PropertyNote> GetTextureUnitNotes();
std::vector<PropertyNote> GetParameterNotes();

} // namespace Vorl
