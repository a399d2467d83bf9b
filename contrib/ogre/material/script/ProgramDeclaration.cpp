#include <contrib/ogre/material/script/ProgramDeclaration.h>

#include <ranges>

#include <OgreGpuProgramManager.h>
#include <OgreHighLevelGpuProgramManager.h>
#include <OgreRenderSystem.h>
#include <OgreRoot.h>

#include <contrib/ogre/material/ShaderProgram.h>

namespace Vorl
{

namespace
{

using enum ScriptError;

void ReadText( const ScriptNode& property, std::string& text, const char* missing )
{
    if ( property.values.empty() )
        property.Report( StringExpected, missing );
    else
        text = property.values[0];
}

/// Whether any card has a target of that name for the stage. Not every one has all of them.
bool IsTarget( ProgramStage stage, std::string_view target )
{
    constexpr std::string_view cKinds[] = { "vs_", "ps_", "gs_", "cs_", "lib_" };
    constexpr std::string_view cModels[] = { "2_0", "2_x", "3_0", "4_0", "4_1", "5_0", "5_1" };
    const std::string_view kind = cKinds[int( stage )];
    if ( !target.starts_with( kind ) )
        return false;
    const std::string_view model = target.substr( kind.size() );
    return std::ranges::count( cModels, model ) > 0 ||
           ( model.size() == 3 && model.starts_with( "6_" ) && model[2] >= '0' && model[2] <= '9' );
}

/// Of a program in HLSL, which nothing can compile without one.
bool CheckTarget( const ScriptNode& block, ProgramStage stage )
{
    const auto lastFirst = block.children | std::views::reverse;
    const auto target = std::ranges::find( lastFirst, "target", &ScriptNode::word );
    if ( target == lastFirst.end() )
        block.Report(
            InvalidParameters, "the program \"", block.name, "\" has no target, such as vs_5_0 or ps_5_0" );
    else if ( !IsTarget( stage, target->JoinValues() ) )
        target->Report(
            InvalidParameters, "there is no target \"", target->JoinValues(), "\" for a ", block.word );
    else
        return true;
    return false;
}

bool IsProfileSupported( const std::string& profile )
{
    const Ogre::RenderSystem* renderSystem = Ogre::Root::getSingleton().getRenderSystem();
    const Ogre::RenderSystemCapabilities* capabilities =
        renderSystem ? renderSystem->getCapabilities() : nullptr;
    return capabilities && capabilities->isShaderProfileSupported( profile );
}

} // namespace

std::optional<ProgramStage> GetDeclaredStage( const ScriptNode& block )
{
    const auto* word = std::ranges::find( cProgramStageWords, block.word );
    if ( !block.isBlock || word == std::end( cProgramStageWords ) )
        return std::nullopt;
    return ProgramStage( word - cProgramStageWords );
}

std::optional<ProgramDeclaration> ProgramDeclaration::Read( const ScriptNode& block )
{
    if ( block.name.empty() || block.values.empty() )
    {
        if ( block.name.empty() )
            block.Report( ObjectNameExpected, "gpu program object must have names" );
        else
            block.Report( StringExpected, "gpu program object require language declarations" );
        return std::nullopt;
    }

    ProgramDeclaration program{
        &block, GetDeclaredStage( block ).value_or( ProgramStage::Vertex ), block.values[0] };
    if ( program.language == "hlsl" && !CheckTarget( block, program.stage ) )
        return std::nullopt;
    const bool isUnified = program.language == "unified";
    for ( const ScriptNode& child : block.children )
        if ( child.isBlock && child.word == "default_params" )
            program.defaults = &child;
        else if ( child.isBlock && child.word != "shared_params" && !GetDeclaredStage( child ) )
            child.ReportUnknown();
        else if ( child.isBlock )
            continue; // a declaration of its own
        else if ( child.word == "source" && !isUnified )
            ReadText( child, program.source, "source file expected" );
        else if ( child.word == "syntax" && program.language == "asm" )
            ReadText( child, program.syntax, "syntax string expected" );
        else if ( child.word == "delegate" && isUnified )
            program.delegates.push_back( child.values.empty() ? "" : child.values[0] );
        else
            program.parameters.emplace_back( child.word, child.JoinValues() );
    return program;
}

Ogre::GpuProgramPtr ProgramDeclaration::Create( const std::string& group ) const
{
    const std::string& name = block->name;
    const Ogre::GpuProgramType type = ShaderProgram::toLibraryType( stage );
    if ( language == "asm" && !IsProfileSupported( syntax ) )
    {
        block->Report( UnsupportedByRenderSystem );
        return {};
    }
    try
    {
        const Ogre::GpuProgramPtr program =
            language == "asm"
                ? Ogre::GpuProgramManager::getSingleton().createProgram( name, group, source, type, syntax )
                : Ogre::GpuProgramPtr( Ogre::HighLevelGpuProgramManager::getSingleton().createProgram(
                      name, group, language, type ) );
        program->setSourceFile( source );
        program->_notifyOrigin( block->file );
        if ( auto* shader = dynamic_cast<ShaderProgram*>( program.get() ) )
            shader->setStage( stage );
        for ( const auto& [parameter, value] : parameters )
            program->setParameter( parameter, value );
        return program;
    }
    catch ( const std::exception& )
    {
        block->Report( ObjectAllocation, "gpu program \"", name, "\" could not be created" );
        return {};
    }
}

} // namespace Vorl
