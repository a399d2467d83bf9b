#pragma once

#include <contrib/ogre/material/UnitRecord.h>
#include <vorl/resource/ReloadWatch.h>
#include <vorl/material/Texture.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

/// Every picture file is a texture. One that a script wants read in another way is a further texture, so that no
/// material's wishes change what another one shows.
class TexturePlugin final : public ResourcePluginOf<Texture>
{
public:
    TexturePlugin();

    /// The name of the texture that a file, or the six files of a cube, give with these options. While one of
    /// them is missing, it is the name of that file.
    std::string GetVariantName( const Ogre::StringVector& files, const TextureOptions& options );

private:
    struct Variant
    {
        Ogre::StringVector files;
        TextureOptions options;
    };

    void OnStart( ResourceManager& manager, Vfs& vfs ) override;
    void OnShutdown() override;

    void OnFilesChanged( VfsNames paths ) override { m_watch.OnFilesChanged( paths ); }

    bool Prepare( Texture& texture, MemoryStream& file ) override;

    ReloadWatch m_watch{ GetTypeHash<Texture>() };
    std::mutex m_mutex; ///< guards the variants
    UnorderedMap<StringHash, Variant> m_variants;
};

} // namespace Vorl
