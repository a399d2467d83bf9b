#pragma once

#include <vorl/data/Database.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The named values of an entity. The requests of DatabaseRequests.h set them; copies have their own.
///
///     world.GetOrCreateComponent<DatabaseComponent>( ent )->GetDatabase().Set( "ammo", 12 );
class DatabaseComponent
{
public:
    DatabaseComponent() = default;
    DatabaseComponent( const DatabaseComponent& other );
    DatabaseComponent( DatabaseComponent&& ) = default;
    DatabaseComponent& operator=( const DatabaseComponent& other );
    DatabaseComponent& operator=( DatabaseComponent&& ) = default;

    /// It keeps its address while the component moves. One that was moved from has an empty one.
    Database& GetDatabase();
    const Database& GetDatabase() const;

    /// For those who go on with it when the component may be gone.
    SharedPtr<Database> ShareDatabase();

    static void Describe( TypeBuilder<DatabaseComponent>& type );

private:
    SharedPtr<Database> m_database = MakeShared<Database>();
};

} // namespace Vorl
