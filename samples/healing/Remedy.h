#pragma once

#include <vorl/resource/Resource.h>

/// Each ".remedy" file is one, known by its name.
struct Remedy : Vorl::SelfAware<Remedy, Vorl::Resource>
{
    using SelfAware::SelfAware;

    float strength = 1; ///< points in a second

    static void Describe( Vorl::TypeBuilder<Remedy>& type );
};
