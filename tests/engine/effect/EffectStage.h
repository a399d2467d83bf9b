#pragma once

#include "EffectWorlds.h"

#include <engine/component/WorldFixture.h>

#include <vorl/component/EffectRequests.h>

namespace Vorl
{

/// A world with effects and fades, whose frames are eighths of a second.
struct EffectStage : WorldFixture
{
    EffectStage() { AddEffectSystems( world ); }

    void Run( int frames = 1 ) { RunFrames( world, frames ); }

    /// The blueprints of the effects that an entity lists, in the order of their names.
    Texts EffectsOf( Entity owner ) const
    {
        Texts names;
        for ( const EffectInstance& effect : world.GetComponent<EffectComponent>( owner )->effects )
            names.push_back( IdString::GetString( effect.blueprint.GetHash() ) );
        std::ranges::sort( names );
        return names;
    }

    /// The one entity of a blueprint.
    Entity The( UtfStringView blueprint ) const
    {
        const std::vector<Entity> found = FindAll( world, blueprint );
        if ( found.size() != 1 )
            throw std::runtime_error( std::to_string( found.size() ) + " of " + std::string( blueprint ) );
        return found[0];
    }

    Math::Transform PlaceOf( UtfStringView blueprint ) { return TransformOf( The( blueprint ) ).world; }
};

} // namespace Vorl
