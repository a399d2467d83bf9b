#include <vorl/video/VideoTextureManager.h>

#include <OgreHardwarePixelBuffer.h>
#include <OgreMaterialManager.h>
#include <OgreRoot.h>
#include <OgreTechnique.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/PassRecord.h>
#include <vorl/ogre/OgreResourceGroup.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/video/VideoDataStream.h>

namespace Ogre
{

namespace
{

using Vorl::Message;
using Vorl::OgreLock;
using Vorl::ProfilerScope;

constexpr float cLongestStep = 0.3f;
constexpr int cFramesInFlight = 2;
constexpr PixelFormat cFormat = PF_X8R8G8B8;
constexpr std::uint32_t cBlackTexel = 0x80808000;

void LogInfo( const char* text, std::source_location location = std::source_location::current() )
{
    if ( Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation( text, location );
}

void ReportUnplayable( const Theora::VideoClip& clip, std::string_view reason )
{
    Vorl::Assert( Message( "ERROR: The video '", clip.getName(), "' of the material '", clip.getTag(),
        "' cannot be played: ", reason ) );
}

const char* GetGroup()
{
    constexpr const char* cOurs = Vorl::OgreResourceGroup::cName;
    return ResourceGroupManager::getSingleton().resourceGroupExists( cOurs ) ? cOurs : RGN_DEFAULT;
}

/// A black one. Needs OgreLock.
TexturePtr CreateVideoTexture( std::uint32_t width, std::uint32_t height, const String& name )
{
    const TexturePtr texture = TextureManager::getSingleton().createManual(
        name, GetGroup(), TEX_TYPE_2D, width, height, 1, 0, cFormat, TU_DYNAMIC_WRITE_ONLY_DISCARDABLE );
    if ( texture->getFormat() != cFormat )
        LogInfo( "ERROR: Texture format is not PF_X8R8G8B8 which is what was requested!" );
    std::vector<std::uint32_t> black( std::size_t( width ) * height, cBlackTexel );
    texture->getBuffer()->blitFromMemory( PixelBox( width, height, 1, cFormat, black.data() ) );
    return texture;
}

/// Needs OgreLock.
void LeaveManager( const TexturePtr& texture )
{
    TextureManager* textures = TextureManager::getSingletonPtr();
    if ( texture && textures && textures->getByHandle( texture->getHandle() ) )
        textures->remove( texture );
}

/// The first pass of a material, if that has a texture unit.
Pass* FindVideoPass( const String& name )
{
    const MaterialPtr material = MaterialManager::getSingleton().getByName( name, RGN_AUTODETECT );
    if ( !material || material->getTechniques().empty() || material->getTechnique( 0 )->getPasses().empty() )
        return nullptr;
    Pass* pass = material->getTechnique( 0 )->getPass( 0 );
    return pass->getTextureUnitStates().empty() ? nullptr : pass;
}

void Show( Pass& pass, const TexturePtr& texture )
{
    Vorl::PassRecord::Of( pass ).SetTextures( 0, { texture } );
    TextureUnitState& unit = *pass.getTextureUnitStates().front();
    unit.setTextureFiltering( FO_LINEAR, FO_LINEAR, FO_NONE );
    unit.setTextureAddressingMode( TAM_CLAMP );
    unit.setTextureTransform( Matrix4::IDENTITY );
}

} // namespace

VideoTextureManager::VideoTextureManager( int threadCount, Vorl::Vfs* vfs )
    : VideoClipManager( threadCount )
    , mVfs( vfs )
    , mTextureSource( [this]( const String& material ) { bindTexture( material ); } )
{
    LogInfo( Message( "Theora workers thread count: ", threadCount ) );
    const OgreLock lock;
    Root::getSingleton().addFrameListener( this );
}

VideoTextureManager::~VideoTextureManager()
{
    stopWorkers();
    const OgreLock lock;
    Root::getSingleton().removeFrameListener( this );
    for ( const auto& [material, texture] : mClipTextures )
        LeaveManager( texture );
    LeaveManager( mBlackTexture );
    mClipTextures.clear();
    mTexturesToRelease.clear();
    mBlackTexture.reset();
}

VideoTextureManager* VideoTextureManager::getSingletonPtr()
{
    return dynamic_cast<VideoTextureManager*>( VideoClipManager::getSingletonPtr() );
}

std::unique_ptr<Theora::VideoDataSource> VideoTextureManager::openDataSource(
    const std::string& name, bool preload )
{
    return std::make_unique<VideoDataStream>( mVfs, name, preload );
}

VideoTextureManager::ClipPtr VideoTextureManager::createClip( const String& material, bool preload )
{
    const ClipPtr clip = createVideoClip( mTextureSource.getFile( material ), 0, false, preload );
    clip->setTag( material );
    const std::lock_guard lock( mRequestsMutex );
    mPendingClips.push_back( clip );
    return clip;
}

void VideoTextureManager::destroyClip( ClipPtr clip )
{
    if ( !clip )
        return;
    clip->pause();
    const std::lock_guard lock( mRequestsMutex );
    mClipsToDestroy.push_back( std::move( clip ) );
}

std::optional<std::pair<int, int>> VideoTextureManager::findVideoSize( const String& material )
{
    const String file = mTextureSource.getFile( material );
    if ( file.empty() )
        return std::nullopt;
    try
    {
        const ClipPtr clip = createVideoClip( file, 0, false, false );
        clip->load();
        return std::pair( clip->getWidth(), clip->getHeight() );
    }
    catch ( const std::exception& )
    {
        return std::nullopt; // reported when it is to be played
    }
}

bool VideoTextureManager::frameStarted( const FrameEvent& event )
{
    const ProfilerScope zone( "VideoTextureManager::frameStarted" );
    if ( !mTexturesToRelease.empty() )
    {
        const OgreLock lock;
        for ( auto& [texture, frames] : mTexturesToRelease )
            --frames;
        std::erase_if( mTexturesToRelease, []( const auto& entry ) { return entry.second < 0; } );
    }
    if ( !mBlackTexture )
    {
        const OgreLock lock;
        mBlackTexture = CreateVideoTexture( 1, 1, cPlaceholderName );
        for ( const String& material : mTextureSource.getMaterials() )
            bindTexture( material );
    }
    update( event.timeSinceLastFrame < cLongestStep ? event.timeSinceLastFrame : cLongestStep );
    destroyClips();
    initClips();

    const ProfilerScope uploadZone( "VideoTextureMgr::frameStarted_2" );
    getActiveClips( mClips );
    for ( const ClipPtr& clip : mClips )
        upload( clip );
    mClips.clear();
    return true;
}

void VideoTextureManager::destroyClips()
{
    const ProfilerScope zone( "VideoTextureMgr::frameStarted_destroyClips" );
    std::unique_lock lock( mRequestsMutex );
    const std::vector<ClipPtr> requests = std::exchange( mClipsToDestroy, {} );
    lock.unlock();
    for ( const ClipPtr& clip : requests )
    {
        const bool isPaused = clip->isPaused();
        if ( isLogging )
            LogInfo( Message( "frameStarted: Destroy Clip: ", clip->getName(),
                " state=", isPaused ? "paused" : "NOT PAUSED" ) );
        if ( isLogging && !isPaused )
            LogInfo( "... SKIPING!" );
        if ( !isPaused )
            continue;
        destroyVideoClip( clip );
        lock.lock();
        std::erase( mPendingClips, clip );
        lock.unlock();
        releaseClipTexture( *clip );
    }
}

void VideoTextureManager::initClips()
{
    const ProfilerScope zone( "VideoTextureMgr::frameStarted_initClips" );
    std::unique_lock lock( mRequestsMutex );
    std::vector<ClipPtr> clips = std::exchange( mPendingClips, {} );
    lock.unlock();
    for ( ; !clips.empty(); clips.pop_back() )
        try
        {
            init( clips.back() );
        }
        catch ( const std::exception& exception )
        {
            ReportUnplayable( *clips.back(), exception.what() );
            releaseClipTexture( *clips.back() );
        }
}

void VideoTextureManager::init( const ClipPtr& clip )
{
    const ProfilerScope zone( "VideoTextureMgr::init_clip" );
    try
    {
        clip->load();
    }
    catch ( const std::exception& exception )
    {
        if ( clip->isDone() )
            throw;
        ReportUnplayable( *clip, exception.what() ); // it is tried again
        return activate( clip );
    }
    provideTexture( *clip, clip->getWidth(), clip->getHeight() );
    {
        const OgreLock lock;
        if ( !FindVideoPass( clip->getTag() ) )
            Vorl::Assert( Message( "ERROR: The material '", clip->getTag(),
                "' has no first texture unit to show its video in" ) );
    }
    activate( clip );
}

void VideoTextureManager::provideTexture(
    const Theora::VideoClip& clip, std::uint32_t width, std::uint32_t height )
{
    const String material = clip.getTag();
    const OgreLock lock;
    const auto found = mClipTextures.find( material );
    if ( found == mClipTextures.end() || found->second->getWidth() != width ||
         found->second->getHeight() != height )
    {
        retireTexture( material );
        mClipTextures.emplace(
            material, CreateVideoTexture( width, height, clip.getName() + '#' + material ) );
    }
    bindTexture( material );
}

void VideoTextureManager::upload( const ClipPtr& clip )
{
    if ( const Theora::VideoFrame* frame = clip->isPaused() ? nullptr : clip->getNextFrame() )
    {
        const PixelBox texels(
            frame->width, frame->height, 1, cFormat, const_cast<std::uint8_t*>( frame->texels.data() ) );
        const String material = clip->getTag();
        if ( const auto found = mClipTextures.find( material );
             found == mClipTextures.end() || found->second->getBuffer()->getSize() != texels.getSize() )
            provideTexture( *clip, frame->width, frame->height );
        mClipTextures[material]->getBuffer()->blitFromMemory( texels );
        clip->popFrame();
    }
    if ( const std::optional<std::string> error = clip->takeError() )
    {
        ReportUnplayable( *clip, *error );
        if ( !clip->isDone() )
            return; // it is tried again
        destroyVideoClip( clip );
        releaseClipTexture( *clip );
    }
}

void VideoTextureManager::releaseClipTexture( const Theora::VideoClip& clip )
{
    const String material = clip.getTag();
    std::vector<ClipPtr> others;
    getActiveClips( others );
    {
        const std::lock_guard lock( mRequestsMutex );
        others.insert( others.end(), mPendingClips.begin(), mPendingClips.end() );
    }
    if ( std::ranges::count( others, material, &Theora::VideoClip::getTag ) > 0 )
        return;

    const OgreLock lock;
    const auto texture = mClipTextures.find( material );
    Pass* pass = texture == mClipTextures.end() ? nullptr : FindVideoPass( material );
    if ( pass && Vorl::PassRecord::Of( *pass ).units.front().GetTexture() == texture->second )
        Show( *pass, mBlackTexture );
    retireTexture( material );
}

// The card may still be drawing with it.
void VideoTextureManager::retireTexture( const String& material )
{
    if ( const auto entry = mClipTextures.extract( material ) )
    {
        LeaveManager( entry.mapped() );
        mTexturesToRelease.emplace_back( entry.mapped(), cFramesInFlight );
    }
}

void VideoTextureManager::bindTexture( const String& material )
{
    Pass* pass = FindVideoPass( material );
    if ( !pass )
        return;
    if ( const auto found = mClipTextures.find( material ); found != mClipTextures.end() )
        Show( *pass, found->second );
    else if ( mBlackTexture && !Vorl::PassRecord::Of( *pass ).units.front().GetTexture() )
        Show( *pass, mBlackTexture );
}

} // namespace Ogre
