#pragma once

#include <vorl/vfs/VfsFileList.h>

namespace Vorl
{

/// Hears only of files with certain extensions. Letter case counts.
class VfsExtensionListener : public VfsListener
{
public:
    /// The extensions without their point; the empty one stands for files without a point in their path.
    explicit VfsExtensionListener( const Vector<UtfString>& extensions );

    void NotifyFilesRemoved( VfsNames names ) override;
    void NotifyFilesAdded( VfsNames names, VfsRecords records ) override;
    void NotifyFilesModified( VfsNames names, VfsRecords records ) override;

private:
    /// Those with one of the extensions. There are no records of removed files.
    VfsFileList Select( VfsNames names, VfsRecords records ) const;

    Vector<StringHash> m_extensions;
};

} // namespace Vorl
