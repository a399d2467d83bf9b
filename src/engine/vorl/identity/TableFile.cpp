#include <vorl/identity/TableFile.h>

#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

PTree ReadTableFile( UtfStringView path )
{
    PTree tree;
    MemoryStream file;
    Vfs* const vfs = GetVfs();
    if ( !vfs || vfs->RequestAndWait( path, &file ).error != VfsError::None )
        LogWithLocation( Message( "There is no `", path, "`: only the names that code adds are known" ) );
    else if ( file.Seek( 0, SeekOrigin::Start ); !PTreeReaderKvp( tree ).Read( &file ) )
        LogWithLocation( Message( "`", path, "` cannot be read: only the names that code adds are known" ) );
    return tree;
}

} // namespace Vorl
