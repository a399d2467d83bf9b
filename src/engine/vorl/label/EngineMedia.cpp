#include <vorl/label/EngineMedia.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/PassRecord.h>
#include <vorl/gui/GuiMedia.h>
#include <vorl/gui/definition/GuiMovieDef.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/material/Material.h>
#include <vorl/sound/PlaySoundByName.h>
#include <vorl/video/VideoTextureManager.h>

namespace Vorl
{

namespace
{

using Ogre::VideoTextureManager;

class Film final : public GuiClip
{
public:
    Film( VideoTextureManager& videos, const GuiMovieDef& def )
        : m_clip( videos.createClip( def.material.c_str(), def.mem_stream ) )
    {
        m_clip->setAutoRestart( def.repeat );
        m_clip->setNumPrecachedFrames( int( def.precached_frames ) );
        m_clip->setPriority( def.decoder_priority );
        if ( !def.start_paused )
            m_clip->play();
    }

    // The player may have ended before the interface.
    ~Film() override
    {
        if ( VideoTextureManager* videos = VideoTextureManager::getSingletonPtr() )
            videos->destroyClip( m_clip );
    }

    void Play() override { m_clip->play(); }

    void Pause() override { m_clip->pause(); }

    bool Repeats() const override { return m_clip->getAutoRestart(); }

    bool IsDone() const override { return m_clip->isDone(); }

private:
    const VideoTextureManager::ClipPtr m_clip;
};

UniquePtr<GuiClip> OpenFilm( const GuiMovieDef& def )
{
    // Only a loaded material has told the player of its file.
    if ( !ResourceManager::Instance()->Load<Material>( def.material.View() ) )
        return nullptr;
    if ( VideoTextureManager* videos = VideoTextureManager::getSingletonPtr() )
        return MakeUnique<Film>( *videos, def );
    Assert( Message( "ERROR: there is no video player for the film of '", def.material.View(), "'" ) );
    return nullptr;
}

/// What its first texture unit shows. A material without a texture is one pixel of its colour.
GuiPicture GetPicture( const Material& material )
{
    const OgreLock lock;
    const auto passes = material.GetPasses();
    if ( passes.empty() || passes[0]->units.empty() || !passes[0]->units[0].GetTexture() )
        return { Math::Vector2( 1 ) };
    const auto& frames = passes[0]->units[0].frames;
    return { { float( frames[0]->getWidth() ), float( frames[0]->getHeight() ) }, int( frames.size() ) };
}

Optional<GuiPicture> FindPicture( IdString name )
{
    const SharedPtr<Material> material = ResourceManager::Instance()->LoadOnce<Material>( name, false );
    if ( !material )
        return FindPictureFile( name );
    // A film has no texture before it plays.
    if ( VideoTextureManager* videos = VideoTextureManager::getSingletonPtr() )
        if ( const auto size = videos->findVideoSize( std::string( UtfStringView( name.GetString() ) ) ) )
            return GuiPicture{ { float( size->first ), float( size->second ) } };
    return GetPicture( *material );
}

} // namespace

void UseEngineMedia( GuiMedia& media )
{
    media.findPicture = &FindPicture;
    media.openClip = &OpenFilm;
    media.playSound = []( UtfStringView name ) { PlaySoundByName( name ); };
}

} // namespace Vorl
