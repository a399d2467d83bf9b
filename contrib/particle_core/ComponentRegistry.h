#pragma once

#include <contrib/particle_core/ParticleData.h>

namespace ParticleCore
{

/// A new object of the filed type of that name, which has to derive from a base. Throws otherwise.
void* createComponent( UtfStringView typeName, Vorl::TypeHash base, UtfStringView kind );

/// Makes the components of one kind (emitters, affectors, observers, renderers, externs or behaviours). Its
/// factories are the types that have been filed with that kind as their base.
template<class T>
struct ComponentRegistry
{
    /// Throws Ogre::InvalidParametersException for a name that no such type has.
    static UniquePtr<T> create( UtfStringView typeName )
    {
        return UniquePtr<T>(
            static_cast<T*>( createComponent( typeName, Vorl::GetTypeHash<T>(), T::cKind ) ) );
    }

    /// Null for null.
    static UniquePtr<T> duplicate( const T* component )
    {
        return UniquePtr<T>( component ? static_cast<T*>( Vorl::CloneSelfAware( component ) ) : nullptr );
    }
};

} // namespace ParticleCore
