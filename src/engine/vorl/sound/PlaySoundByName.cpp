#include <vorl/sound/PlaySoundByName.h>

#include <vorl/math/Random.h>
#include <vorl/sound/SoundResources.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

SharedPtr<const SoundDef> ChooseSound( IdString name, bool isReported )
{
    if ( name.IsEmpty() )
        return nullptr;
    if ( SharedPtr<const SoundDef> sound = FindSoundDef( name ) )
        return sound;
    const Vector<SharedPtr<const SoundDef>> sounds = FindSoundsOfGroup( name );
    if ( !sounds.empty() )
        return sounds[Random::Instance().GetInt( 0, int( sounds.size() ) - 1 )];
    if ( isReported )
        SoundLog( "Sound definition not found or empty: ", name.GetString() );
    return nullptr;
}

SoundPlayId PlaySoundByName( IdString name, SoundPlayOptions options )
{
    SoundLibrary* library = GetSoundLibrary();
    SharedPtr<const SoundDef> sound = library ? ChooseSound( name ) : nullptr;
    if ( !sound )
        return 0;
    if ( !options.group )
        options.group = FindSoundGroup( sound->group );
    return library->Play( std::move( sound ), std::move( options ) );
}

} // namespace Vorl
