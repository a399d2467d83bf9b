#include <vorl/ogre/VfsLocation.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/ogre/ZizirSeekableStream.h>
#include <vorl/vfs/Vfs.h>

#include <OgreString.h>

namespace Vorl
{

VfsLocation::VfsLocation( const Ogre::String& name, const Ogre::String& type, Vfs* vfs )
    : Archive( name, type )
    , m_vfs( vfs )
{
}

Ogre::DataStreamPtr VfsLocation::open( const Ogre::String& name, bool ) const
{
    const SharedPtr<MemoryStream> file = MakeShared<MemoryStream>();
    if ( m_vfs->RequestAndWait( name, file.get() ).error != VfsError::None )
        return nullptr;
    return std::make_shared<ZizirSeekableStream>( name, file );
}

Ogre::FileInfoListPtr VfsLocation::findFileInfo(
    const Ogre::String& pattern, bool recursive, bool dirs ) const
{
    const auto found = std::make_shared<Ogre::FileInfoList>();
    const SharedPtr<const VfsDirView> files = m_vfs->GetDirectoryStructure();
    for ( std::size_t i = 0; i < files->GetSize() && !dirs; ++i )
    {
        Ogre::FileInfo info;
        info.archive = this;
        info.filename = files->GetNames()[i].c_str();
        std::replace( info.filename.begin(), info.filename.end(), '\\', '/' );
        Ogre::StringUtil::splitFilename( info.filename, info.basename, info.path );
        info.compressedSize = info.uncompressedSize = files->GetRecords()[i].size;
        // A pattern without a folder stands for files in all of them.
        const bool isForAll = pattern.find( '/' ) == Ogre::String::npos;
        if ( ( recursive || info.path.empty() ) &&
             Ogre::StringUtil::match( isForAll ? info.basename : info.filename, pattern ) )
            found->push_back( info );
    }
    return found;
}

Ogre::StringVectorPtr VfsLocation::find( const Ogre::String& pattern, bool recursive, bool dirs ) const
{
    const auto names = std::make_shared<Ogre::StringVector>();
    const Ogre::FileInfoListPtr found = findFileInfo( pattern, recursive, dirs );
    for ( const Ogre::FileInfo& info : *found )
        names->push_back( info.filename );
    return names;
}

Ogre::StringVectorPtr VfsLocation::list( bool recursive, bool dirs ) const
{
    return find( "*", recursive, dirs );
}

Ogre::FileInfoListPtr VfsLocation::listFileInfo( bool recursive, bool dirs ) const
{
    return findFileInfo( "*", recursive, dirs );
}

bool VfsLocation::exists( const Ogre::String& name ) const
{
    return m_vfs->GetDirectoryStructure()->Find( name );
}

time_t VfsLocation::getModifiedTime( const Ogre::String& name ) const
{
    const SharedPtr<const VfsDirView> files = m_vfs->GetDirectoryStructure();
    const VfsFileMetaData* record = files->Find( name );
    return record ? time_t( record->stamp ) : 0;
}

} // namespace Vorl
