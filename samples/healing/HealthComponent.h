#pragma once

#include <samples/healing/Remedy.h>
#include <vorl/resource/ResourceHandle.h>

/// What an entity can bear, and what mends it.
struct HealthComponent
{
    Vorl::ResourceHandle<Remedy> remedy;
    float points = 100;

    static void Describe( Vorl::TypeBuilder<HealthComponent>& type );
};
