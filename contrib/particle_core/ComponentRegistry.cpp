#include <contrib/particle_core/ComponentRegistry.h>

#include <OgreException.h>
#include <OgreString.h>

#include <vorl/reflection/Type.h>
#include <vorl/reflection/TypeRegistry.h>

namespace ParticleCore
{

void* createComponent( UtfStringView typeName, Vorl::TypeHash baseHash, UtfStringView kind )
{
    const Vorl::Type* type = Vorl::GetTypeRegistry().FindTypeByName( typeName );
    const Vorl::Type* base = Vorl::GetTypeRegistry().FindType( baseHash );
    if ( type && base && type != base && type->HasBase( base ) )
        return type->ToBase( Vorl::CreateObject( *type ).release(), *base );
    Ogre::String word( kind );
    Ogre::StringUtil::toLowerCase( word );
    OGRE_EXCEPT( Ogre::Exception::ERR_INVALIDPARAMS, "PC: Cannot find requested " + word + " type.",
        "ParticleSystemManager::create" + Ogre::String( kind ) );
}

} // namespace ParticleCore
