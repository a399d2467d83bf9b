#include <contrib/ogre/material/ShaderProgram.h>

#include <OgreStringConverter.h>

#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

struct CmdInstanceData final : Ogre::ParamCommand
{
    Ogre::String doGet( const void* target ) const override
    {
        return Ogre::StringConverter::toString(
            static_cast<const ShaderProgram*>( target )->isInstanceDataIncluded() );
    }

    void doSet( void* target, const Ogre::String& value ) override
    {
        static_cast<ShaderProgram*>( target )->setInstanceDataIncluded(
            Ogre::StringConverter::parseBool( value ) );
    }
};

struct CmdStage final : Ogre::ParamCommand
{
    Ogre::String doGet( const void* target ) const override
    {
        return Ogre::String(
            cProgramStageWords[int( static_cast<const ShaderProgram*>( target )->getStage() )] );
    }

    void doSet( void* target, const Ogre::String& value ) override
    {
        if ( const auto* word = std::ranges::find( cProgramStageWords, value );
             word != std::end( cProgramStageWords ) )
            static_cast<ShaderProgram*>( target )->setStage( ProgramStage( word - cProgramStageWords ) );
    }
};

CmdInstanceData g_instanceDataCommand;
CmdStage g_stageCommand;

constexpr Ogre::GpuProgramType cLibraryTypes[] = { Ogre::GPT_VERTEX_PROGRAM, Ogre::GPT_FRAGMENT_PROGRAM,
    Ogre::GPT_GEOMETRY_PROGRAM, Ogre::GPT_COMPUTE_PROGRAM, Ogre::GPT_COMPUTE_PROGRAM };

} // namespace

Ogre::GpuProgramType ShaderProgram::toLibraryType( ProgramStage stage )
{
    return cLibraryTypes[int( stage )];
}

ProgramStage ShaderProgram::getStage() const
{
    if ( m_isRaytracing )
        return ProgramStage::RayTracing;
    const auto* type = std::ranges::find( cLibraryTypes, getType() );
    return type == std::end( cLibraryTypes ) ? ProgramStage::Vertex : ProgramStage( type - cLibraryTypes );
}

void ShaderProgram::setStage( ProgramStage stage )
{
    setType( toLibraryType( stage ) );
    m_isRaytracing = stage == ProgramStage::RayTracing;
}

void ShaderProgram::setSourceOfFile( const Ogre::String& file, Ogre::String source )
{
    mFilename = file;
    mSource = std::move( source );
    mLoadFromFile = false;
}

void ShaderProgram::addIncludedFile( const Ogre::String& file, const Ogre::String& text )
{
    m_includedFiles.push_back( file );
    m_includedText += text + '\n';
}

bool ShaderProgram::mentions( std::string_view word ) const
{
    const auto isPartOfWord = []( char character )
    { return std::isalnum( static_cast<unsigned char>( character ) ) || character == '_'; };
    for ( const std::string_view text :
        { std::string_view( getSource() ), std::string_view( m_includedText ) } )
        for ( std::size_t at = text.find( word ); at != text.npos; at = text.find( word, at + 1 ) )
            if ( const std::size_t end = at + word.size();
                 ( at == 0 || !isPartOfWord( text[at - 1] ) ) &&
                 ( end == text.size() || !isPartOfWord( text[end] ) ) )
                return true;
    return false;
}

std::size_t ShaderProgram::fillConstantBuffer( void* destination, const AutoParamDataSource& source,
    const ProgramParameters& parameters, const CustomParameterSource* custom ) const
{
    if ( getConstantBufferSize() == 0 )
        return 0;
    if ( &parameters.GetLayout() != m_layout.get() ) [[unlikely]]
    {
        Assert( "The parameters were not made for this program" );
        return 0;
    }
    parameters.Fill( destination, source, custom );
    return m_layout->GetValueBytes();
}

void ShaderProgram::setConstants( Vector<ShaderConstant> constants, std::uint32_t bufferSize )
{
    m_layout = MakeShared<ConstantLayout>( std::move( constants ), bufferSize );
}

void ShaderProgram::setupBaseParamDictionary()
{
    HighLevelGpuProgram::setupBaseParamDictionary();
    Ogre::ParamDictionary& dictionary = *getParamDictionary();
    dictionary.addParameter( { "type", "What the program is for", Ogre::PT_STRING }, &g_stageCommand );
    dictionary.addParameter(
        { "includes_instance_data", "Whether this vertex program includes instance data", Ogre::PT_BOOL },
        &g_instanceDataCommand );
}

// The library's own parameters are not used, but must not be null for those who ask.
void ShaderProgram::buildConstantDefinitions() const
{
    createParameterMappingStructures();
}

} // namespace Vorl
