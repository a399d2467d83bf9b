#include <vorl/action/ActionSystem.h>

#include <vorl/action/ActionMapResource.h>
#include <vorl/action/ActionStacks.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/world/World.h>

namespace Vorl
{

static const bool s_filed = FilePlainSystems<ActionSystem>();

static std::pair<StringHash, std::uint32_t> GetKey( const ActionMapperInfo& info )
{
    return { info.name.View(), info.mapperTypeHash };
}

/// Null after a report.
static SharedPtr<ActionMapper> CreateMapper( const ActionMapperInfo& info )
{
    const Type& plain = *GetTypeRegistry().GetType<ActionMapper>();
    const Type* type = GetTypeRegistry().FindType( TypeHash( info.mapperTypeHash ) );
    if ( type == &plain )
    {
        const SharedPtr<ActionMapResource> map =
            ResourceManager::Instance()->Load<ActionMapResource>( info.name.View() );
        return map ? MakeShared<ActionMapper>( *map ) : nullptr;
    }
    if ( !type || !type->HasBase( &plain ) )
    {
        Assert( Message( "Action mapper `", info.name.View(), "`: no class of mappers has the hash ",
            info.mapperTypeHash ) );
        return nullptr;
    }
    const std::shared_ptr<void> object = CreateObject( *type );
    return std::shared_ptr<ActionMapper>(
        object, static_cast<ActionMapper*>( type->ToBase( object.get(), plain ) ) );
}

void ActionSystem::Init( World& world )
{
    SetAccess( world.GetSignature<ActionComponent>(), {} );
}

void ActionSystem::Update( float )
{
    GetWorld().Visit<ActionComponent>(
        [this]( Entity, ActionComponent& actions )
        {
            const bool isNew = !actions.stack;
            if ( isNew )
                actions.stack = GetActionMapperStack( actions.playerId );
            for ( ActionMapperInfo& info : actions.mappers )
                if ( actions.FindMapper( info.name.View() ) )
                    info.owner = info.owner && !isNew;
                else
                    info.owner = ( isNew || !m_refused.contains( GetKey( info ) ) ) &&
                                 AddMapper( *actions.stack, info );
        } );
}

bool ActionSystem::AddMapper( ActionMapperStack& stack, const ActionMapperInfo& info )
{
    SharedPtr<ActionMapper> mapper = CreateMapper( info );
    if ( !mapper )
    {
        m_refused.insert( GetKey( info ) );
        return false;
    }
    m_refused.erase( GetKey( info ) );
    stack.AddMapper( info.name, mapper );
    stack.CatchUp( *mapper ); // or a loaded player would stop for a frame
    return true;
}

} // namespace Vorl
