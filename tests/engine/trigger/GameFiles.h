#pragma once

#include <filesystem>
#include <fstream>

#include <support/TemporaryFolder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsScope.h>

namespace Vorl
{

/// The tables and blueprints of a small game, as the process's files. The tables are read only once in a
/// process, so all tests have the same.
class GameFiles
{
public:
    explicit GameFiles( bool hasTypes = true )
    {
        std::filesystem::create_directory( m_folder / "scripts" );
        std::filesystem::copy( BLUEPRINTS, m_folder / "" );
        std::ofstream( m_folder / "scripts/collision_matrix.kvp" ) << "unit \"\"\ndebris \"\"\n";
        std::ofstream( m_folder / "scripts/teams.kvp" )
            << "teams\n{\nplayer\nenemy\nraider enemy\n}\nrelations\n{\nhostility\n{\nplayer enemy\n}\n}";
        if ( hasTypes )
            std::ofstream( m_folder / "scripts/types.kvp" ) << "types\n{\nunit\nbuilding\n}";
        m_vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( m_folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &m_vfs );
    }

    ~GameFiles() { ResourceManager::Instance()->Shutdown(); }

private:
    TemporaryFolder m_folder;
    Vfs m_vfs;
    VfsScope m_scope{ m_vfs };
};

} // namespace Vorl
