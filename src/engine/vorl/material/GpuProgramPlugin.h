#pragma once

#include <vorl/material/GpuProgram.h>
#include <vorl/resource/ReloadWatch.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

struct ProgramDeclaration;
struct ScriptNode;

/// Keeps the programs and the shared sets that scripts declare. It has no files of its own: MaterialPlugin reads the
/// scripts and hands it their blocks. An edit with a fault leaves in use what was there before.
class GpuProgramPlugin final : public ResourcePluginOf<GpuProgram>
{
public:
    /// Takes a block if it declares a program or a set, in place of an earlier one of its name. The set is there at
    /// once; the program is translated when it is loaded.
    bool Declare( const SharedPtr<const ScriptNode>& block );

    /// Null when there is no such set.
    SharedPtr<SharedParameters> FindSharedParameters( StringHash name ) const;

private:
    class Host;

    using Block = SharedPtr<const ScriptNode>;

    struct Declaration
    {
        Block latest;
        Block faultless; ///< the latest that nothing was wrong with; null when there is none
    };

    struct SharedSet
    {
        SharedPtr<SharedParameters> parameters;
        bool isFaultless = false;
    };

    void OnStart( ResourceManager& manager, Vfs& vfs ) override;
    void OnShutdown() override;

    void OnFilesChanged( VfsNames paths ) override { m_watch.OnFilesChanged( paths ); }

    bool Prepare( GpuProgram& program, MemoryStream& ) override;
    void DeclareSet( const ScriptNode& block );
    /// Fills an empty program. False when something in its block is wrong, or when it does not compile.
    bool Make( GpuProgram& program, const ScriptNode& block );
    void Compile( GpuProgram& program, const ProgramDeclaration& declaration );
    /// Whether a program is the other one, or delegates to it, however indirectly.
    bool LeadsTo( const std::string& name, const std::string& other ) const;
    void ChooseDelegate( GpuProgram& program, const ProgramDeclaration& declaration );

    ResourceManager* m_manager = nullptr;
    ReloadWatch m_watch{ GetTypeHash<GpuProgram>() };
    mutable std::mutex m_mutex; ///< guards the two tables
    UnorderedMap<StringHash, Declaration> m_declarations;
    UnorderedMap<StringHash, SharedSet> m_sets;
};

/// The shared set of a name in the application's resource manager; null when there is none.
SharedPtr<SharedParameters> FindSharedParameters( StringHash name );

} // namespace Vorl
