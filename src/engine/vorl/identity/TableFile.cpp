#include <vorl/identity/TableFile.h>

#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/report/Report.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

TableFile::TableFile( UtfStringView path )
    : m_scope( path )
{
    MemoryStream file;
    Vfs* const vfs = GetVfs();
    if ( !vfs || vfs->RequestAndWait( path, &file ).error != VfsError::None )
        LogWithLocation( "The file is missing: only the names that code adds are known" );
    else if ( file.Seek( 0, SeekOrigin::Start ); !PTreeReaderKvp( *this ).Read( &file ) )
        LogWithLocation( "The file cannot be read: only the names that code adds are known" );
}

} // namespace Vorl
