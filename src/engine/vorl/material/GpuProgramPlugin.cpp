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
    m_blocks.clear();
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
        if ( !std::exchange( m_blocks[name], block ) )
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
    const Vector<SharedParameters::Definition> definitions = TranslateSharedParameters( block );
    const std::lock_guard lock( m_mutex );
    SharedPtr<SharedParameters>& set = m_sets[UtfStringView( block.name )];
    if ( !set )
        set = MakeShared<SharedParameters>( IdString( block.name ) );
    set->Define( { definitions.data(), definitions.size() } );
}

SharedPtr<SharedParameters> GpuProgramPlugin::FindSharedParameters( StringHash name ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_sets.find( name );
    return found == m_sets.end() ? nullptr : found->second;
}

bool GpuProgramPlugin::Prepare( GpuProgram& program, MemoryStream& )
{
    auto& programs = GetLibraryManager<Ogre::GpuProgramManager>();
    std::unique_lock tableLock( m_mutex );
    const SharedPtr<const ScriptNode> block = m_blocks[program.GetName().View()];
    tableLock.unlock();

    m_watch.Forget( program );
    const std::optional<ProgramDeclaration> declaration =
        block ? ProgramDeclaration::Read( *block ) : std::nullopt;
    if ( !declaration )
        return false;
    {
        const OgreLock lock;
        FreeLibraryName( Ogre::HighLevelGpuProgramManager::getSingleton(), block->name );
        FreeLibraryName( programs, block->name );
        program.m_program = declaration->Create( OgreResourceGroup::cName );
    }
    if ( !program.m_program )
        return false;
    if ( declaration->language == "unified" )
        ChooseDelegate( program, *declaration );
    else
        Compile( program, *declaration );

    // An edit that does not compile leaves the one in use that did.
    const auto former = std::static_pointer_cast<GpuProgram>( Find( program.GetName().View() ) );
    if ( !program.m_defaults.shader && former->IsLoaded() && former->m_defaults.shader &&
         program.m_program->hasCompileError() )
        return false;
    if ( Host host( *this, program ); program.m_defaults.shader && declaration->defaults )
        TranslateParameters( *declaration->defaults, program.m_defaults.parameters, host );
    return true;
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
        if ( const auto found = m_blocks.find( UtfStringView( reached[next] ) );
             found != m_blocks.end() && found->second )
            for ( const ScriptNode& child : found->second->children )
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
