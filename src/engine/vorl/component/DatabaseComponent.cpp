#include <vorl/component/DatabaseComponent.h>

#include <vorl/component/DatabaseRequests.h>
#include <vorl/reflection/Explain.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/World.h>

namespace Vorl
{

DatabaseComponent::DatabaseComponent( const DatabaseComponent& other )
    : m_database( MakeShared<Database>( other.GetDatabase() ) )
{
}

DatabaseComponent& DatabaseComponent::operator=( const DatabaseComponent& other )
{
    GetDatabase() = other.GetDatabase();
    return *this;
}

Database& DatabaseComponent::GetDatabase()
{
    if ( !m_database )
        m_database = MakeShared<Database>();
    return *m_database;
}

const Database& DatabaseComponent::GetDatabase() const
{
    static const Database empty;
    return m_database ? *m_database : empty;
}

SharedPtr<Database> DatabaseComponent::ShareDatabase()
{
    GetDatabase();
    return m_database;
}

void DatabaseComponent::Describe( TypeBuilder<DatabaseComponent>& type )
{
    Explain(
        type, "Named values, which scripts, animation graphs and labels share: `Integers { gold \"5\" }`." );
    type.Field( "database", &DatabaseComponent::m_database ).Flags( FF_INLINE );
}

namespace
{

class DatabaseComponentManager final
    : public ComponentManagerBase
    , public WorldEventNode
{
public:
    using Component = DatabaseComponent;

    void OnRegistered( World& world ) override
    {
        const auto set = [&world]( const auto& request )
        {
            if ( world.IsAlive( request.entity ) )
                if ( auto* component = world.GetOrCreateComponent<DatabaseComponent>( request.entity ) )
                    component->GetDatabase().Set( request.key, request.value );
        };
        SubscribeToBoth<SetDatabaseFloatEntryRequest>( set );
        SubscribeToBoth<SetDatabaseIntEntryRequest>( set );
        SubscribeToBoth<SetDatabaseStringEntryRequest>( set );
    }
};

} // namespace

static const bool s_filed = FileComponents<DatabaseComponentManager>();

} // namespace Vorl
