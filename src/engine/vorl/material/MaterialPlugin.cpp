#include <vorl/material/MaterialPlugin.h>

#include <OgreMaterialManager.h>
#include <OgreRoot.h>
#include <OgreTechnique.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/material/ExternalTextures.h>
#include <contrib/ogre/material/script/ProgramDeclaration.h>
#include <contrib/ogre/material/script/ScriptParser.h>
#include <contrib/ogre/material/script/Translators.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/material/ErrorMaterial.h>
#include <vorl/material/GpuProgramPlugin.h>
#include <vorl/material/LibraryResource.h>
#include <vorl/material/TexturePlugin.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

static const bool s_filed = FileResourcePlugin<MaterialPlugin>();

/// Makes one material. Other resources are waited for between the steps that need OgreLock.
class MaterialPlugin::Builder final : ScriptHost
{
public:
    Builder( MaterialPlugin& plugin, Material& material, const ScriptNode& block )
        : m_plugin( plugin )
        , m_material( material )
        , m_block( block )
    {
    }

    /// False when something in its block is wrong or missing.
    bool IsFaultless() const { return m_isFaultless; }

    /// False when a program that it names is missing or does not compile, or when no technique can be drawn.
    bool Build()
    {
        auto& materials = GetLibraryManager<Ogre::MaterialManager>();
        GetLibraryManager<Ogre::TextureManager>(); // texture units ask it for their samplers
        for ( const std::string& name : ListProgramReferences( m_block ) )
            if ( !m_programs.contains( name ) )
                m_programs[name] = Load<GpuProgram>( name );

        Vector<Unit> units;
        {
            const OgreLock lock;
            FreeLibraryName( materials, m_block.name );
            const Ogre::MaterialPtr made = materials.create( m_block.name, OgreResourceGroup::cName );
            m_material.GetRecord().CopyFrom( MaterialRecord() );
            const std::size_t faultCount = GetScriptFaultCount();
            TranslateMaterial( m_block, *made, m_material.GetRecord(), *this );
            m_isFaultless = !m_block.lacksParts && faultCount == GetScriptFaultCount();
            Ogre::Pass::processPendingPassUpdates();
            m_material.SetOgreMaterial( made );
            units = ListUnits( *made );
        }
        for ( Unit& unit : units )
            LoadFrames( unit );

        const OgreLock lock;
        for ( Unit& unit : units )
            unit.pass->SetTextures( unit.index, std::move( unit.frames ) );
        const bool canRun =
            std::ranges::all_of( m_programs, []( const auto& named ) { return CanRun( named.second ); } ) &&
            HasTechnique();
        m_isFaultless &= canRun;
        return canRun;
    }

private:
    /// One that names textures.
    struct Unit
    {
        PassRecord* pass;
        std::size_t index;
        Vector<Ogre::TexturePtr> frames;
    };

    static bool CanRun( const SharedPtr<GpuProgram>& program )
    {
        return program &&
               ( program->GetDefaults().shader || !program->GetDefaults().program->hasCompileError() );
    }

    /// Reports that there is a render system which can draw none.
    bool HasTechnique() const
    {
        if ( !Ogre::Root::getSingleton().getRenderSystem() || m_material.GetPasses().empty() ||
             m_material.CanBeDrawn() )
            return true;
        std::string names;
        for ( const auto& [name, program] : m_programs )
            if ( !program->GetDefaults().shader )
                names += ( names.empty() ? "" : ", " ) + name;
        m_block.Report( ScriptError::UnsupportedByRenderSystem, "no technique of \"", m_block.name,
            "\" can be drawn, as these programs cannot run: ", names );
        return false;
    }

    static Vector<Unit> ListUnits( const Ogre::Material& material )
    {
        Vector<Unit> units;
        for ( const Ogre::Technique* technique : material.getTechniques() )
            for ( Ogre::Pass* pass : technique->getPasses() )
            {
                PassRecord& record = PassRecord::Of( *pass );
                for ( std::size_t index = 0; index < record.units.size(); ++index )
                    if ( !record.units[index].textureNames.empty() )
                        units.push_back( { &record, index } );
            }
        return units;
    }

    template<class T>
    SharedPtr<T> Load( const std::string& name )
    {
        const SharedPtr<T> part = m_plugin.m_watch.Load<T>( m_material, name );
        if ( part )
            m_material.Hold( part );
        return part;
    }

    void LoadFrames( Unit& unit )
    {
        const UnitRecord& record = unit.pass->units[unit.index];
        const bool isCube = record.options.type == Ogre::TEX_TYPE_CUBE_MAP;
        const std::size_t filesPerFrame = isCube ? record.textureNames.size() : 1;
        bool isReported = false;
        for ( auto file = record.textureNames.begin(); file != record.textureNames.end();
              file += filesPerFrame )
        {
            const std::string name =
                m_plugin.m_textures->GetVariantName( { file, file + filesPerFrame }, record.options );
            SharedPtr<Texture> texture = Load<Texture>( name );
            // One that is there but broken has been reported by its plug-in.
            if ( !m_plugin.m_textures->Find( UtfStringView( name ) ) && !std::exchange( isReported, true ) )
                m_block.Report(
                    ScriptError::NonExistingObject, "the texture \"", name, "\" of \"", m_block.name, '"' );
            m_isFaultless &= texture != nullptr;
            if ( !texture )
                texture = Load<Texture>( isCube ? Texture::cErrorCubeName : Texture::cErrorName );
            if ( texture )
                unit.frames.push_back( texture->GetOgreTexture() );
        }
    }

    const ProgramSlot* FindProgram( const std::string& name ) override
    {
        return m_programs[name] ? &m_programs[name]->GetDefaults() : nullptr;
    }

    SharedPtr<const SharedParameters> FindSharedSet( const std::string& name ) override
    {
        m_plugin.m_watch.Watch( m_material, name );
        return m_plugin.m_programs->FindSharedParameters( UtfStringView( name ) );
    }

    MaterialPlugin& m_plugin;
    Material& m_material;
    const ScriptNode& m_block;
    std::map<std::string, SharedPtr<GpuProgram>> m_programs;
    bool m_isFaultless = true;
};

MaterialPlugin::MaterialPlugin()
    : ResourcePluginOf( { "material", "program" }, { .severalInFile = true } )
{
}

void MaterialPlugin::OnStart( ResourceManager& manager, Vfs& vfs )
{
    m_manager = &manager;
    m_vfs = &vfs;
    m_programs = static_cast<GpuProgramPlugin*>( manager.GetPlugin( GetTypeHash<GpuProgram>() ) );
    m_textures = static_cast<TexturePlugin*>( manager.GetPlugin( GetTypeHash<Texture>() ) );
    m_watch.Start( manager, vfs, { GetTypeHash<GpuProgram>(), GetTypeHash<Texture>() } );
    Add( MakeShared<Material>( Material::cErrorName ) );
    Add( MakeShared<Material>( cErrorParticleName ) );
}

// The resource manager outlives the rendering library.
void MaterialPlugin::OnShutdown()
{
    m_watch.Stop();
    m_scripts.clear();
    m_faultless.clear();
    m_importers.clear();
    m_errorBlocks.clear();
    ForgetAll();
}

void MaterialPlugin::OnFilesChanged( VfsNames paths )
{
    // Imports are known however indirect they are, so that one round reaches all.
    if ( m_isReadingImporters )
        return;
    m_watch.OnFilesChanged( paths );

    std::set<std::string> importers;
    {
        const std::lock_guard lock( m_mutex );
        for ( const UtfString& path : paths )
            if ( const auto found = m_importers.find( GetResourceName( path ).c_str() );
                 found != m_importers.end() )
                importers.insert( found->second.begin(), found->second.end() );
    }
    m_isReadingImporters = true;
    const SharedPtr<const VfsDirView> files = m_vfs->GetDirectoryStructure();
    for ( const std::string& importer : importers )
        if ( const UtfString* path = files->FindName( importer ) )
            m_manager->OnFilesModified( VfsNames( path, 1 ), {} );
    m_isReadingImporters = false;
}

void MaterialPlugin::Declare( const Block& block )
{
    if ( !m_programs->Declare( block ) )
        return block->ReportUnknown();
    // Materials that have a program hear of its successor; these are the ones that lack it, or that use a set.
    m_watch.OnChanged( block->name );
    for ( const ScriptNode& child : block->children )
        if ( child.isBlock && ( child.word == "shared_params" || GetDeclaredStage( child ) ) )
            Declare( std::shared_ptr<const ScriptNode>( block, &child ) );
}

MaterialPlugin::Blocks MaterialPlugin::ReadScript( const std::string& path, const std::string& text )
{
    GetLibraryManager<Ogre::MaterialManager>();
    const auto readImport = [&]( const std::string& import )
    {
        {
            const std::lock_guard lock( m_mutex );
            m_importers[GetResourceName( import ).c_str()].insert( path );
        }
        return ReadWholeFile( *m_vfs, import );
    };

    Blocks materials;
    for ( ScriptNode& node : ParseScript( path, text, readImport ) )
    {
        const Block block = MakeShared<ScriptNode>( std::move( node ) );
        if ( !block->isBlock || block->word != "material" )
            Declare( block );
        else if ( block->name.empty() )
            block->Report( ScriptError::ObjectNameExpected );
        else if ( !materials.emplace( block->name, block ).second )
            block->Report( ScriptError::ObjectAllocation, "failed to create material \"", block->name,
                "\" already exists" );
    }
    return materials;
}

Optional<Vector<UtfString>> MaterialPlugin::ListResources( UtfStringView path, MemoryStream& file )
{
    const std::string script = GetResourceName( path ).c_str();
    Blocks materials = ReadScript( script, std::string( file.GetData(), std::size_t( file.GetSize() ) ) );
    Vector<UtfString> names;
    for ( const auto& [name, block] : materials )
    {
        names.emplace_back( UtfStringView( name ) );
        if ( const UtfString other = FindFile( UtfStringView( name ) );
             !other.empty() && other != path && IsLoggingEnabled() )
            LogWithLocation( Message( "Warning: Material with name: `", name, "` already exists!" ) );
    }
    const std::lock_guard lock( m_mutex );
    m_scripts[script] = std::move( materials );
    return names;
}

MaterialPlugin::Block MaterialPlugin::FindBlock( UtfStringView name )
{
    const UtfString path = FindFile( name );
    if ( path.empty() )
        return FindErrorBlock( name );
    const std::lock_guard lock( m_mutex );
    const Blocks& blocks = m_scripts[GetResourceName( path ).c_str()];
    const auto found = blocks.find( name );
    return found == blocks.end() ? nullptr : found->second;
}

MaterialPlugin::Block MaterialPlugin::FindErrorBlock( UtfStringView name )
{
    const std::lock_guard lock( m_errorMutex );
    if ( m_errorBlocks.empty() )
        m_errorBlocks = ReadScript( cErrorScriptName, cErrorScript );
    const auto found = m_errorBlocks.find( name );
    return found == m_errorBlocks.end() ? nullptr : found->second;
}

MaterialPlugin::Block MaterialPlugin::FindFaultlessBlock( UtfStringView name )
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_faultless.find( name );
    return found == m_faultless.end() ? nullptr : found->second;
}

void MaterialPlugin::NoteFaultlessBlock( const Block& block, bool isFaultless )
{
    const std::lock_guard lock( m_mutex );
    if ( isFaultless )
        m_faultless[block->name] = block;
    else
        m_faultless.erase( block->name );
}

bool MaterialPlugin::Prepare( Material& material, MemoryStream& )
{
    Block block = FindBlock( material.GetName() );
    if ( !block )
        return false;
    m_watch.Forget( material );
    Optional<Builder> builder;
    bool canRun = builder.emplace( *this, material, *block ).Build();
    // The former one is made anew, as what it is made of may have changed.
    if ( const Block former = FindFaultlessBlock( block->name );
         !builder->IsFaultless() && former && former != block )
    {
        block = former;
        canRun = builder.emplace( *this, material, *block ).Build();
    }
    NoteFaultlessBlock( block, builder->IsFaultless() );
    const auto inUse = std::static_pointer_cast<Material>( Find( material.GetName().View() ) );
    const OgreLock lock;
    // One that has never been faultless may still have been better.
    if ( !canRun && inUse->IsLoaded() )
    {
        RestoreLibraryName( Ogre::MaterialManager::getSingleton(), inUse->GetOgreMaterial() );
        return false;
    }
    DefineExternalTextures( *material.GetOgreMaterial() );
    return true;
}

} // namespace Vorl
