#pragma once

#include <functional>

#include <vorl/world/System.h>

namespace Vorl
{

/// A function as a system.
///
///     auto& wind = world.AddSystem<LambdaSystem>( "wind", [&]( float deltaTime ) { ... } );
///     wind.SetAccess( world.GetSignature<SailComponent>(), {} );
///     wind.RunAfter( "WeatherSystem" );
class LambdaSystem final : public System
{
public:
    /// The name is not copied.
    LambdaSystem( const char* name, std::function<void( float deltaTime )> function )
        : m_name( name )
        , m_function( std::move( function ) )
    {
    }

    using System::RunAfter;
    using System::SetAccess;

    const char* GetName() const override { return m_name; }

    void Update( float deltaTime ) override { m_function( deltaTime ); }

private:
    const char* m_name;
    std::function<void( float )> m_function;
};

} // namespace Vorl
