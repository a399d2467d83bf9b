#include <contrib/ogre/material/ProgramSlot.h>

#include <contrib/ogre/material/ShaderProgram.h>

namespace Vorl
{

ProgramSlot::ProgramSlot( Ogre::GpuProgramPtr loaded )
    : program( std::move( loaded ) )
{
    if ( program && !program->hasCompileError() && program->isSupported() )
        shader = dynamic_cast<ShaderProgram*>( program.get() );
    if ( shader )
        parameters = ProgramParameters( shader->getConstantLayout() );
}

} // namespace Vorl
