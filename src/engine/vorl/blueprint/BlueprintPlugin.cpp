#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/resource/ReloadWatch.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/resource/TextResourcePlugin.h>

namespace Vorl
{

namespace
{

class BlueprintPlugin final : public TextResourcePlugin<EntityBlueprint>
{
public:
    BlueprintPlugin()
        : TextResourcePlugin( { "blueprint" } )
    {
    }

private:
    void OnStart( ResourceManager& manager, Vfs& vfs ) override
    {
        m_watch.Start( manager, vfs, { GetTypeHash<EntityBlueprint>() } );
    }

    void OnShutdown() override { m_watch.Stop(); }

    bool Prepare( EntityBlueprint& blueprint, MemoryStream& file ) override
    {
        EntityBlueprint read( blueprint.GetName() );
        ResourceNameRecorder recorder;
        if ( !ReadTextResource( file, read ) )
            return false;
        // The name stays that of the file: by this one others find it again.
        if ( read.GetName() != blueprint.GetName() && IsLoggingEnabled() )
            LogWithLocation( Message( "Blueprint `", blueprint.GetName().View(), "` is called `",
                read.GetName().View(), "` in its file" ) );
        blueprint.m_template = std::move( read.m_template );
        m_watch.Forget( blueprint );
        AddDependencies( blueprint, blueprint.m_template );
        for ( const auto& [type, name] : recorder.GetEntries() )
            blueprint.AddOptionalDependency( type, name );
        return true;
    }

    void Unload( EntityBlueprint& blueprint ) override { blueprint.m_template = EntityTemplate(); }

    /// The bases of a template and of those below it have to be loaded first. So a blueprint that leads back to
    /// itself is found.
    void AddDependencies( EntityBlueprint& blueprint, EntityTemplate& part )
    {
        for ( SharedPtr<EntityBlueprint>& base : part.m_baseBlueprints )
        {
            m_watch.Watch( blueprint, *base );
            while ( base->GetState() == ResourceState::Replaced ) // before it was watched
            {
                base = std::static_pointer_cast<EntityBlueprint>( ResourceManager::Instance()->FindResource(
                    base->GetNameId().GetStringHash(), GetTypeHash<EntityBlueprint>() ) );
                m_watch.Watch( blueprint, *base );
            }
            blueprint.AddDependency<EntityBlueprint>( base->GetNameId() );
        }
        for ( const SharedPtr<EntityTemplate>& child : part.m_children )
            AddDependencies( blueprint, *child );
    }

    ReloadWatch m_watch{ GetTypeHash<EntityBlueprint>() };
};

const bool s_filed = FileResourcePlugin<BlueprintPlugin>();

} // namespace

SharedPtr<EntityBlueprint> GetBlueprint( IdString name )
{
    SharedPtr<EntityBlueprint> blueprint = ResourceManager::Instance()->Load<EntityBlueprint>( name );
    if ( !blueprint )
        Assert( Message( "Blueprint doesn't exist: ", name.GetString() ) );
    return blueprint;
}

} // namespace Vorl
