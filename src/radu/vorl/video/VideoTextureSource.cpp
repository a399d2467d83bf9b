#include <vorl/video/VideoTextureSource.h>

#include <OgreExternalTextureSourceManager.h>
#include <OgreMaterial.h>
#include <OgreMaterialManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/ExternalTextures.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

namespace
{

/// The library can be given a source, but has no way to take one back.
struct SourceManager : ExternalTextureSourceManager
{
    static void Remove( ExternalTextureSourceManager& manager, const ExternalTextureSource* source )
    {
        std::erase_if( manager.*&SourceManager::mTextureSystems,
            [&]( const auto& entry ) { return entry.second == source; } );
        manager.*& SourceManager::mCurrExternalTextureSource = nullptr;
    }
};

} // namespace

VideoTextureSource::VideoTextureSource( std::function<void( const String& )> onDefined )
    : mOnDefined( std::move( onDefined ) )
{
    mPluginName = mDictionaryName = "VideoPlugin";
    setTextureTecPassStateLevel( 0, 0, 0 );

    const Vorl::OgreLock lock;
    ExternalTextureSourceManager::getSingleton().setExternalTextureSource( cType, this );
    for ( auto materials = MaterialManager::getSingleton().getResourceIterator();
          materials.hasMoreElements(); )
        Vorl::DefineExternalTextures( static_cast<const Material&>( *materials.getNext() ) );
}

VideoTextureSource::~VideoTextureSource()
{
    const Vorl::OgreLock lock;
    if ( auto* manager = ExternalTextureSourceManager::getSingletonPtr() )
        SourceManager::Remove( *manager, this );
}

String VideoTextureSource::getFile( const String& material ) const
{
    const std::lock_guard lock( mMaterialFilesMutex );
    const auto found = mMaterialFiles.find( material );
    return found == mMaterialFiles.end() ? String() : found->second;
}

StringVector VideoTextureSource::getMaterials() const
{
    const std::lock_guard lock( mMaterialFilesMutex );
    StringVector materials;
    for ( const auto& [material, file] : mMaterialFiles )
        materials.push_back( material );
    return materials;
}

bool VideoTextureSource::initialise()
{
    if ( mInitialised )
        return false;
    addBaseParams();
    mInitialised = true;
    return true;
}

void VideoTextureSource::createDefinedTexture( const String& material, const String& )
{
    std::unique_lock lock( mMaterialFilesMutex );
    if ( mInputFileName.empty() )
    {
        mMaterialFiles.erase( material );
        lock.unlock();
        return Vorl::Assert(
            Vorl::Message( "ERROR: The texture_source of the material '", material, "' has no filename" ) );
    }
    mMaterialFiles[material] = mInputFileName;
    lock.unlock();
    mOnDefined( material );
}

void VideoTextureSource::destroyAdvancedTexture( const String& material, const String& )
{
    std::unique_lock lock( mMaterialFilesMutex );
    const bool hadFile = mMaterialFiles.erase( material ) > 0;
    lock.unlock();
    if ( hadFile && Vorl::IsLoggingEnabled() )
        Vorl::LogWithLocation( Vorl::Message( "Destroying ogg_video texture on material: ", material ) );
}

} // namespace Ogre
