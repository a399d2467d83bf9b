#include <contrib/ogre/render/HlslProgram.h>

#include <contrib/ogre/render/HlslReflection.h>
#include <vorl/base/SplitString.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

#include <OgreGpuProgramManager.h>
#include <OgreStringConverter.h>

namespace Ogre
{

namespace
{

const String cLanguage = "hlsl";

/// What any target of a kind becomes where the card has shader model 6.3.
constexpr const char* cNewestTargets[] = { "vs_6_0", "ps_6_0", "cs_6_0", "gs_6_0", "lib_6_3" };

/// Other names pass.
constexpr std::pair<std::string_view, bool RenderCapabilities::*> cCapabilityNames[] = {
    { "RSC_RAYTRACING", &RenderCapabilities::rayTracing },
    { "RSC_MIN_PRECISION_16_BIT", &RenderCapabilities::minPrecision16 } };

/// Lets scripts read and write a member, which is a text or a flag.
template<auto cMember>
struct MemberCommand : ParamCommand
{
    String doGet( const void* program ) const override
    {
        if constexpr ( cIsFlag )
            return StringConverter::toString( static_cast<const HlslProgram*>( program )->*cMember );
        else
            return static_cast<const HlslProgram*>( program )->*cMember;
    }

    void doSet( void* program, const String& text ) override
    {
        if constexpr ( cIsFlag )
            static_cast<HlslProgram*>( program )->*cMember = StringConverter::parseBool( text );
        else
            static_cast<HlslProgram*>( program )->*cMember = text;
    }

    static constexpr bool cIsFlag = std::is_same_v<decltype( cMember ), bool HlslProgram::*>;
};

template<auto cMember, class Command = MemberCommand<cMember>>
void addParameter( ParamDictionary& dictionary, const char* name, const char* description )
{
    static Command s_command;
    dictionary.addParameter( { name, description, Command::cIsFlag ? PT_BOOL : PT_STRING }, &s_command );
}

} // namespace

HlslProgram::HlslProgram( const Origin& origin, std::shared_ptr<const HlslCompiler> compiler )
    : ShaderProgram(
          origin.creator, origin.name, origin.handle, origin.group, origin.isManual, origin.loader )
    , m_compiler( std::move( compiler ) )
{
    if ( createParamDictionary( "HlslProgram" ) )
        describeParameters();
}

HlslProgram::~HlslProgram()
{
    unload();
}

void HlslProgram::describeParameters()
{
    struct TargetCommand : MemberCommand<&HlslProgram::m_target>
    {
        void doSet( void* program, const String& text ) override
        {
            static_cast<HlslProgram*>( program )->setTarget( text );
        }
    };

    setupBaseParamDictionary();
    ParamDictionary& dictionary = *getParamDictionary();
    addParameter<&HlslProgram::m_entryPoint>(
        dictionary, "entry_point", "The entry point for the HLSL program." );
    addParameter<&HlslProgram::m_target, TargetCommand>(
        dictionary, "target", "Name of the assembler target to compile down to." );
    addParameter<&HlslProgram::m_columnMajorMatrices>(
        dictionary, "column_major_matrices", "Whether matrix packing in column-major order." );
    addParameter<&HlslProgram::m_backwardsCompatibility>(
        dictionary, "enable_backwards_compatibility", "enable backwards compatibility." );
    addParameter<&HlslProgram::m_requiredCapabilities>(
        dictionary, "required_capabilities", "Required capabilities to compile the program." );
}

void HlslProgram::setTarget( const String& target )
{
    m_target = target;
    for ( const std::string_view newest : cNewestTargets )
        if ( m_compiler->getCapabilities().shaderModel63 && target.starts_with( newest.substr( 0, 3 ) ) )
            m_target = newest;
}

void HlslProgram::setMicrocode( String bytes )
{
    setSource( {} );
    m_microcode = std::move( bytes );
}

const String& HlslProgram::getLanguage() const
{
    return cLanguage;
}

String HlslProgram::getCompatibleTarget() const
{
    for ( const String kind : { "vs_", "ps_" } )
        for ( const char* model : { "2_0", "2_x", "3_0" } )
            if ( m_backwardsCompatibility && m_target == kind + model )
                return kind + "4_0";
    return m_target;
}

bool HlslProgram::isSupported() const
{
    for ( const std::string_view required : Vorl::SplitStringAnyOf( m_requiredCapabilities, ", ", true ) )
        for ( const auto& [name, capability] : cCapabilityNames )
            if ( required == name && !( m_compiler->getCapabilities().*capability ) )
                return false;
    const GpuProgramManager* manager = GpuProgramManager::getSingletonPtr();
    return manager && manager->isSyntaxSupported( getCompatibleTarget() ) && ShaderProgram::isSupported();
}

void HlslProgram::loadFromSource()
{
    const HlslCompiler::Settings settings{
        m_entryPoint, getCompatibleTarget(), m_columnMajorMatrices, m_backwardsCompatibility };
    const bool isCompiled = !m_microcode.empty() && getSource().empty();
    String bytes = isCompiled ? m_microcode : m_compiler->compile( *this, settings );
    try
    {
        HlslReflection reflection =
            reflectHlsl( *m_compiler, *this, std::move( bytes ), m_columnMajorMatrices );
        createShader( reflection.code );
        m_code = std::make_shared<const HlslCode>( std::move( reflection.code ) );
        setConstants( std::move( reflection.constants ), reflection.constantBufferSize );
    }
    catch ( const Exception& error )
    {
        Vorl::Assert( Vorl::Message( "Failed to load shader: `", getName(), "`: ", error.getDescription() ) );
        throw;
    }
}

void HlslProgram::unloadHighLevelImpl()
{
    m_code.reset();
}

HlslProgramFactory::HlslProgramFactory( Api api, const RenderCapabilities& capabilities )
    : m_compiler( std::make_shared<const HlslCompiler>( api, capabilities ) )
{
    HighLevelGpuProgramManager::getSingleton().addFactory( this );
}

HlslProgramFactory::~HlslProgramFactory()
{
    HighLevelGpuProgramManager& manager = HighLevelGpuProgramManager::getSingleton();
    std::vector<ResourcePtr> programs;
    for ( const auto& [handle, program] : manager.getResourceIterator() )
        if ( dynamic_cast<HlslProgram*>( program.get() ) )
            programs.push_back( program );
    for ( const ResourcePtr& program : programs )
    {
        program->unload();
        manager.remove( program );
    }
    manager.removeFactory( this );
}

const String& HlslProgramFactory::getLanguage() const
{
    return cLanguage;
}

GpuProgram* HlslProgramFactory::create( ResourceManager* creator, const String& name, ResourceHandle handle,
    const String& group, bool isManual, ManualResourceLoader* loader )
{
    return createProgram( { creator, name, handle, group, isManual, loader } );
}

HlslProgram* HlslProgramFactory::createProgram( const HlslProgram::Origin& origin )
{
    return new HlslProgram( origin, m_compiler );
}

} // namespace Ogre
