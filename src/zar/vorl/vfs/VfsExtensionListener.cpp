#include <vorl/vfs/VfsExtensionListener.h>

#include <algorithm>

namespace Vorl
{

VfsExtensionListener::VfsExtensionListener( const Vector<UtfString>& extensions )
{
    for ( const UtfString& extension : extensions )
        m_extensions.push_back( StringHash( extension ) );
}

VfsFileList VfsExtensionListener::Select( VfsNames names, VfsRecords records ) const
{
    VfsFileList selection;
    for ( std::size_t i = 0; i < names.size(); ++i )
    {
        // Of the whole path: what lies in a folder with a point in its name is no file of a plain extension.
        const UtfStringView path = names[i];
        const std::size_t point = path.rfind( '.' );
        const StringHash extension( point == UtfStringView::npos ? "" : path.substr( point + 1 ) );
        if ( std::find( m_extensions.begin(), m_extensions.end(), extension ) == m_extensions.end() )
            continue;
        selection.names.push_back( names[i] );
        if ( !records.empty() )
            selection.records.push_back( records[i] );
    }
    return selection;
}

void VfsExtensionListener::NotifyFilesRemoved( VfsNames names )
{
    if ( const VfsFileList files = Select( names, {} ); !files.names.empty() )
        OnFilesRemoved( files.names );
}

void VfsExtensionListener::NotifyFilesAdded( VfsNames names, VfsRecords records )
{
    if ( const VfsFileList files = Select( names, records ); !files.names.empty() )
        OnFilesAdded( files.names, files.records );
}

void VfsExtensionListener::NotifyFilesModified( VfsNames names, VfsRecords records )
{
    if ( const VfsFileList files = Select( names, records ); !files.names.empty() )
        OnFilesModified( files.names, files.records );
}

} // namespace Vorl
