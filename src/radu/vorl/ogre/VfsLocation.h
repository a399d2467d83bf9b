#pragma once

#include <OgreArchive.h>

namespace Vorl
{

class Vfs;

/// All files of the engine's file system as a resource location of the rendering library. They are known there
/// by their whole path, with "/" between the parts.
class VfsLocation final : public Ogre::Archive
{
public:
    VfsLocation( const Ogre::String& name, const Ogre::String& type, Vfs* vfs );

    bool isCaseSensitive() const override { return true; }

    void load() override {}

    void unload() override {}

    /// Null when there is no such file.
    Ogre::DataStreamPtr open( const Ogre::String& name, bool readOnly ) const override;

    // Folders are not listed.
    Ogre::StringVectorPtr list( bool recursive, bool dirs ) const override;
    Ogre::FileInfoListPtr listFileInfo( bool recursive, bool dirs ) const override;
    Ogre::StringVectorPtr find( const Ogre::String& pattern, bool recursive, bool dirs ) const override;
    Ogre::FileInfoListPtr findFileInfo(
        const Ogre::String& pattern, bool recursive, bool dirs ) const override;
    bool exists( const Ogre::String& name ) const override;

    /// No time, but another value after every change.
    time_t getModifiedTime( const Ogre::String& name ) const override;

private:
    Vfs* m_vfs;
};

} // namespace Vorl
