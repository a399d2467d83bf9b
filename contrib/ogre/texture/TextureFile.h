#pragma once

#include <functional>
#include <optional>
#include <string>

#include <OgreStringVector.h>

#include <contrib/ogre/texture/TextureLevels.h>

/// Turns texture files into plain levels, on any thread and without OgreLock:
///
///     const TextureLevels levels = ReadTextureFile( "reed.png", Ogre::TEX_TYPE_2D, readFile );
///
/// DDS files are taken as they are. Other pictures, which need the ImageCodecs, get their smaller levels here.
namespace Vorl
{

inline constexpr const char* cErrorTexture = "materials/textures/error.dds";
inline constexpr const char* cErrorCubeTexture = "materials/textures/error_cube.dds";
inline constexpr const char* cWhiteTexture = "materials/textures/white.dds"; ///< there is no file of it

/// The bytes of the file of that name, or nothing when there is none.
using FileReader = std::function<std::optional<std::string>( const std::string& name )>;

/// The files that a texture is read from. A cube that is no DDS file is six pictures: "sky.png" stands for
/// "sky_rt.png" and so on.
Ogre::StringVector ListTextureFiles( const std::string& name, Ogre::TextureType type );

/// What is missing or broken is reported, and gives the error texture.
TextureLevels ReadTextureFile( const std::string& name, Ogre::TextureType type, const FileReader& readFile );

/// ReadTextureFile, but it gives nothing in place of the error texture.
std::optional<TextureLevels> TryReadTextureFile(
    const std::string& name, Ogre::TextureType type, const FileReader& readFile );

/// Takes what one file holds. What is broken throws.
TextureLevels DecodeTextureFile( const std::string& name, std::string& bytes, bool withSmallerLevels );

/// The error texture, or the error cube: from its file, or made here where there is none.
TextureLevels ReadErrorTexture( Ogre::TextureType type, const FileReader& readFile );

} // namespace Vorl
