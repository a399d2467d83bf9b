#include <vorl/identity/TableFile.h>

#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/report/Report.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

static MemoryStream Load( UtfStringView path )
{
    MemoryStream file;
    Vfs* const vfs = GetVfs();
    if ( !vfs || vfs->RequestAndWait( path, &file ).error != VfsError::None )
        LogWithLocation( Message( "There is no `", path, "`: only the names that code adds are known" ) );
    file.Seek( 0, SeekOrigin::Start );
    return file;
}

TableFile::TableFile( UtfStringView path )
    : TableFile( path, Load( path ) )
{
}

TableFile::TableFile( UtfStringView path, MemoryStream file )
    : m_scope( path )
{
    if ( !PTreeReaderKvp( *this ).Read( &file ) )
        LogWithLocation( "The file cannot be read: only the names that code adds are known" );
}

} // namespace Vorl
