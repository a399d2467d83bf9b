#include <algorithm>

#include <vorl/base/UnorderedMap.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/MissingBases.h>
#include <vorl/resource/ReloadWatch.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/resource/TextResourcePlugin.h>

namespace Vorl
{

namespace
{

using Names = UnorderedSet<StringHash>;

SharedPtr<EntityBlueprint> FindLatest( StringHash name )
{
    return std::static_pointer_cast<EntityBlueprint>(
        ResourceManager::Instance()->FindResource( name, GetTypeHash<EntityBlueprint>() ) );
}

/// Whether a blueprint is the one of a name, or needs that as a base of its own or of its children. What is in
/// `visited` has been asked.
bool LeadsTo( StringHash name, const EntityBlueprint& blueprint, Names& visited );

bool LeadsTo( StringHash name, const EntityTemplate& part, Names& visited )
{
    return std::ranges::any_of(
               part.m_baseBlueprints, [&]( const auto& base ) { return LeadsTo( name, *base, visited ); } ) ||
           std::ranges::any_of(
               part.m_children, [&]( const auto& child ) { return LeadsTo( name, *child, visited ); } );
}

bool LeadsTo( StringHash name, const EntityBlueprint& blueprint, Names& visited )
{
    const StringHash itsName = blueprint.GetNameId().GetStringHash();
    if ( itsName == name )
        return true;
    if ( !visited.insert( itsName ).second )
        return false;
    const SharedPtr<EntityBlueprint> latest = FindLatest( itsName );
    return latest && latest->IsLoaded() && LeadsTo( name, latest->m_template, visited );
}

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
        MissingBases missingBases;
        if ( !ReadTextResource( file, read ) )
            return false;
        // The name stays that of the file: by this one others find it again.
        if ( read.GetName() != blueprint.GetName() && IsLoggingEnabled() )
            LogWithLocation( Message( "Blueprint `", blueprint.GetName().View(), "` is called `",
                read.GetName().View(), "` in its file" ) );
        blueprint.m_template = std::move( read.m_template );
        m_watch.Forget( blueprint );
        for ( const UtfString& name : missingBases.GetEntries() )
            AwaitBase( blueprint, name );
        Names visited;
        AddDependencies( blueprint, blueprint.m_template, visited );
        for ( const auto& [type, name] : recorder.GetEntries() )
            blueprint.AddOptionalDependency( type, name );
        return true;
    }

    void Unload( EntityBlueprint& blueprint ) override { blueprint.m_template = EntityTemplate(); }

    /// Has a blueprint read anew when a base comes that there was none of.
    void AwaitBase( const EntityBlueprint& blueprint, const UtfString& base )
    {
        if ( m_watch.Load<EntityBlueprint>( blueprint, base ) ) // it has come meanwhile
            ResourceManager::Instance()->Reload(
                blueprint.GetNameId().GetStringHash(), GetTypeHash<EntityBlueprint>() );
    }

    /// The bases of a template and of those below it have to be loaded first. None may lead back to the blueprint:
    /// each would have the other made anew without end.
    void AddDependencies( EntityBlueprint& blueprint, EntityTemplate& part, Names& visited )
    {
        for ( SharedPtr<EntityBlueprint>& base : part.m_baseBlueprints )
        {
            m_watch.Watch( blueprint, *base );
            while ( base->GetState() == ResourceState::Replaced ) // before it was watched
            {
                base = FindLatest( base->GetNameId().GetStringHash() );
                m_watch.Watch( blueprint, *base );
            }
            if ( LeadsTo( blueprint.GetNameId().GetStringHash(), *base, visited ) )
                throw std::runtime_error(
                    Message( "`", base->GetName().View(), "`, which it needs, needs it as well" ) );
            blueprint.AddDependency<EntityBlueprint>( base->GetNameId() );
        }
        for ( const SharedPtr<EntityTemplate>& child : part.m_children )
            AddDependencies( blueprint, *child, visited );
    }

    ReloadWatch m_watch{ GetTypeHash<EntityBlueprint>() };
};

const bool s_filed = FileResourcePlugin<BlueprintPlugin>();

} // namespace

SharedPtr<EntityBlueprint> GetBlueprint( IdString name )
{
    if ( name.IsEmpty() )
        Assert( "Blueprint doesn't exist: it has no name" );
    return ResourceManager::Instance()->LoadOnce<EntityBlueprint>( name );
}

} // namespace Vorl
