#pragma once

#include <map>
#include <set>

#include <vorl/material/Material.h>
#include <vorl/resource/ReloadWatch.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

class GpuProgramPlugin;
class TexturePlugin;
struct ScriptNode;

/// Reads the scripts, ".material" and ".program" files, as soon as they are known, so that every name in them is. A
/// material is translated when it is loaded, and again when anything that it is made of changes. An edit with a fault
/// leaves the look in use that the material had before.
class MaterialPlugin final : public ResourcePluginOf<Material>
{
public:
    MaterialPlugin();

private:
    class Builder;

    using Block = SharedPtr<const ScriptNode>;
    using Blocks = std::map<std::string, Block, std::less<>>;

    void OnStart( ResourceManager& manager, Vfs& vfs ) override;
    void OnShutdown() override;
    void OnFilesChanged( VfsNames paths ) override;
    Optional<Vector<UtfString>> ListResources( UtfStringView path, MemoryStream& file ) override;
    bool Prepare( Material& material, MemoryStream& ) override;

    /// Answers the materials of a script, and hands on its programs and sets. Throws when it cannot be read.
    Blocks ReadScript( const std::string& path, const std::string& text );
    void Declare( const Block& block );
    Block FindBlock( UtfStringView name );
    Block FindErrorBlock( UtfStringView name );

    /// The latest one that nothing was wrong with; null when there is none.
    Block FindFaultlessBlock( UtfStringView name );
    void NoteFaultlessBlock( const Block& block, bool isFaultless );

    ResourceManager* m_manager = nullptr;
    Vfs* m_vfs = nullptr;
    GpuProgramPlugin* m_programs = nullptr;
    TexturePlugin* m_textures = nullptr;
    ReloadWatch m_watch{ GetTypeHash<Material>() };
    bool m_isReadingImporters = false; ///< of the file system's thread

    std::mutex m_errorMutex;
    Blocks m_errorBlocks; ///< those that need no file

    std::mutex m_mutex;                                       ///< guards the tables
    std::map<std::string, Blocks> m_scripts;                  ///< the materials, by file and name
    Blocks m_faultless;                                       ///< of the materials that have been made
    std::map<std::string, std::set<std::string>> m_importers; ///< by the file that they import
};

} // namespace Vorl
