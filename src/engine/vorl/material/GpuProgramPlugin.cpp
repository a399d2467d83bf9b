#include <vorl/material/GpuProgramPlugin.h>

#include <OgreGpuProgramManager.h>
#include <OgreHighLevelGpuProgramManager.h>

#include <contrib/ogre/material/ShaderProgram.h>
#include <contrib/ogre/material/script/ProgramDeclaration.h>
#include <contrib/ogre/material/script/Translators.h>
#include <vorl/material/ErrorMaterial.h>
#include <vorl/material/LibraryResource.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

static const bool s_filed = FileResourcePlugin<GpuProgramPlugin>();

class GpuProgramPlugin::Host final : public ScriptHost
{
public:
    Host( GpuProgramPlugin& plugin, const GpuProgram& program )
        : m_plugin( plugin )
        , m_program( program )
    {
    }

    const ProgramSlot* FindProgram( const std::string& ) override { return nullptr; }

    SharedPtr<const SharedParameters> FindSharedSet( const std::string& name ) override
    {
        m_plugin.m_watch.Watch( m_program, name );
        return m_plugin.FindSharedParameters( UtfStringView( name ) );
    }

private:
    GpuProgramPlugin& m_plugin;
    const GpuProgram& m_program;
};

void GpuProgramPlugin::OnStart( ResourceManager& manager, Vfs& vfs )
{
    m_manager = &manager;
    m_watch.Start( manager, vfs, { GetType() } );
}

void GpuProgramPlugin::OnShutdown()
{
    m_watch.Stop();
    ForgetAll();
    const std::lock_guard lock( m_mutex );
    m_declarations.clear();
    m_sets.clear();
}

bool GpuProgramPlugin::Declare( const SharedPtr<const ScriptNode>& block )
{
    const UtfStringView name = block->name;
    if ( block->isBlock && block->word == "shared_params" )
        DeclareSet( *block );
    else if ( !GetDeclaredStage( *block ) )
        return false;
    else if ( name.empty() )
        ProgramDeclaration::Read( *block ); // which says so
    else
    {
        std::unique_lock lock( m_mutex );
        if ( !std::exchange( m_declarations[name].latest, block ) )
            Add( MakeShared<GpuProgram>( name ) );
        lock.unlock();
        m_manager->Reload( name, GetType() );
    }
    m_watch.OnChanged( name );
    return true;
}

void GpuProgramPlugin::DeclareSet( const ScriptNode& block )
{
    if ( block.name.empty() )
        return block.Report( ScriptError::ObjectNameExpected, "shared_params must be given a name" );
    const std::size_t faultCount = GetScriptFaultCount();
    const Vector<SharedParameters::Definition> definitions = TranslateSharedParameters( block );
    const bool isFaultless = faultCount == GetScriptFaultCount();
    const std::lock_guard lock( m_mutex );
    SharedSet& set = m_sets[UtfStringView( block.name )];
    if ( set.isFaultless && !isFaultless )
        return;
    set.isFaultless = isFaultless;
    if ( !set.parameters )
        set.parameters = MakeShared<SharedParameters>( IdString( block.name ) );
    set.parameters->Define( { definitions.data(), definitions.size() } );
}

SharedPtr<SharedParameters> GpuProgramPlugin::FindSharedParameters( StringHash name ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_sets.find( name );
    return found == m_sets.end() ? nullptr : found->second.parameters;
}

bool GpuProgramPlugin::Prepare( GpuProgram& program, MemoryStream& )
{
    const StringHash name = program.GetNameId().GetStringHash();
    std::unique_lock lock( m_mutex );
    auto [block, faultless] = m_declarations[name];
    lock.unlock();
    if ( !block )
        return false;
    m_watch.Forget( program );
    const auto former = std::static_pointer_cast<GpuProgram>( Find( name ) );
    const bool couldRun = former->IsLoaded() && former->m_defaults.shader;
    bool isFaultless = false;
    if ( !faultless || faultless == block )
        isFaultless = Make( program, *block );
    else
    {
        try
        {
            isFaultless = Make( program, *block );
            if ( isFaultless && couldRun && !program.m_defaults.shader )
            {
                block->Report( ScriptError::UnsupportedByRenderSystem, '"', block->name,
                    "\" could not run any more, and stays as it was" );
                isFaultless = false;
            }
        }
        catch ( const std::exception& exception )
        {
            block->Report( ScriptError::InvalidParameters, exception.what() );
        }
        if ( !isFaultless ) // the former one is made anew, as its source may have changed
            isFaultless = Make( program, *( block = faultless ) );
    }
    if ( !program.m_program )
        return false;

    // An edit that does not compile leaves the one in use that did.
    if ( couldRun && !program.m_defaults.shader )
        return false;
    lock.lock();
    m_declarations[name].faultless = isFaultless ? block : nullptr;
    return true;
}

bool GpuProgramPlugin::Make( GpuProgram& program, const ScriptNode& block )
{
    auto& programs = GetLibraryManager<Ogre::GpuProgramManager>();
    const std::optional<ProgramDeclaration> declaration = ProgramDeclaration::Read( block );
    {
        const OgreLock lock;
        program.m_defaults = {};
        FreeLibraryName( Ogre::HighLevelGpuProgramManager::getSingleton(), block.name );
        FreeLibraryName( programs, block.name );
        program.m_program = declaration ? declaration->Create( OgreResourceGroup::cName ) : nullptr;
    }
    if ( !program.m_program )
        return false;
    if ( declaration->language == "unified" )
        ChooseDelegate( program, *declaration );
    else
        Compile( program, *declaration );
    if ( !program.m_defaults.shader )
        return !program.m_program->hasCompileError();

    const std::size_t faultCount = GetScriptFaultCount();
    if ( Host host( *this, program ); declaration->defaults )
        TranslateParameters( *declaration->defaults, program.m_defaults, host );
    return !block.lacksParts && faultCount == GetScriptFaultCount();
}

void GpuProgramPlugin::Compile( GpuProgram& program, const ProgramDeclaration& declaration )
{
    auto* shader = dynamic_cast<ShaderProgram*>( program.m_program.get() );
    if ( shader && shader->isSupported() )
    {
        const std::string& path = declaration.source;
        std::optional<std::string> source = m_watch.ReadFile( program, path );
        if ( !source && path == cErrorSourceName )
            source = cErrorSource;
        if ( !source )
            throw std::runtime_error( "there is no source '" + path + "'" );
        shader->setSourceOfFile( path, std::move( *source ) );
        shader->load();
        for ( const std::string& include : shader->getIncludedFiles() )
            m_watch.Watch( program, include );
    }
    program.m_defaults = ProgramSlot( program.m_program );
}

bool GpuProgramPlugin::LeadsTo( const std::string& name, const std::string& other ) const
{
    const std::lock_guard lock( m_mutex );
    std::vector<std::string> reached{ name };
    for ( std::size_t next = 0; next < reached.size(); ++next )
        if ( const auto found = m_declarations.find( UtfStringView( reached[next] ) );
             found != m_declarations.end() && found->second.latest )
            for ( const ScriptNode& child : found->second.latest->children )
                if ( child.word == "delegate" && !child.values.empty() &&
                     std::ranges::count( reached, child.values[0] ) == 0 )
                    reached.push_back( child.values[0] );
    return std::ranges::count( reached, other ) > 0;
}

void GpuProgramPlugin::ChooseDelegate( GpuProgram& program, const ProgramDeclaration& declaration )
{
    program.m_defaults.program = program.m_program;
    for ( const std::string& name : declaration.delegates )
        if ( LeadsTo( name, declaration.block->name ) ) // they would make each other anew for ever
        {
            if ( name != declaration.block->name )
                m_watch.Watch( program, name );
            declaration.block->Report( ScriptError::InvalidParameters, "the delegate \"", name,
                "\" leads back to \"", declaration.block->name, '"' );
        }
        else if ( const SharedPtr<GpuProgram> delegate = m_watch.Load<GpuProgram>( program, name ) )
        {
            program.m_delegates.push_back( delegate );
            if ( !delegate->m_defaults.shader )
                continue;
            program.m_defaults = delegate->m_defaults;
            return;
        }
        else
            declaration.block->Report( ScriptError::NonExistingObject, name );
}

SharedPtr<SharedParameters> FindSharedParameters( StringHash name )
{
    const ResourcePlugin* plugin = ResourceManager::Instance()->GetPlugin( GetTypeHash<GpuProgram>() );
    return plugin ? static_cast<const GpuProgramPlugin*>( plugin )->FindSharedParameters( name ) : nullptr;
}

} // namespace Vorl
