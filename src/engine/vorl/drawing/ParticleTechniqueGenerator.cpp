#include <vorl/drawing/ParticleTechniqueGenerator.h>

#include <vorl/material/Material.h>
#include <vorl/report/Report.h>

namespace Vorl
{

PassList ParticleTechniqueGenerator::GetTechnique( const Material* material, std::uint32_t key )
{
    if ( !material )
        Assert( "!material.isNull()" );
    else if ( !material->GetRecord().isParticleGenerator || !material->GetOgreMaterial() )
        Assert( "material->isParticle() && material->isLoaded()" );
    else if ( key != cOwnTechnique )
        Assert( "it != ms_techniqueIdx.end()" );
    else
        return material->GetPasses();
    return {};
}

} // namespace Vorl
