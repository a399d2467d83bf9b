#pragma once

#include <string_view>

#include <vorl/drawing/PassSubmitEntry.h>

namespace Vorl
{

class Material;

/// Tells with which technique of their material particles are drawn.
///
///     return FillPassEntries( *this, ParticleTechniqueGenerator::GetTechnique( material, key ), entries, count );
struct ParticleTechniqueGenerator
{
    // What the names of techniques are made of: by alpha, by the kind of rotation and by the kind of billboard.
    static constexpr std::string_view cAlphaSuffixes[] = { "", "a" };
    static constexpr std::string_view cRotationSuffixes[] = { "rv", "rt" };
    static constexpr std::string_view cBillboardSuffixes[] = { "p", "oc", "os", "pc", "ps" };

    /// The key of the material's own technique, and the only one that any renderer has.
    static constexpr std::uint32_t cOwnTechnique = 0;

    /// None, after a report, for another key and for what is no loaded material of particles.
    static PassList GetTechnique( const Material* material, std::uint32_t key );
};

} // namespace Vorl
