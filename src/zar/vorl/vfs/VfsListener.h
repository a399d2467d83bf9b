#pragma once

#include <vorl/base/ArrayView.h>
#include <vorl/base/UtfString.h>
#include <vorl/vfs/VfsFileMetaData.h>

namespace Vorl
{

/// Paths of files with "\" between their parts, and the records at the same positions.
using VfsNames = ArrayView<const UtfString>;
using VfsRecords = ArrayView<const VfsFileMetaData>;

/// Is told, on the file system's thread, which files have appeared, changed and gone. It is registered with
/// Vfs::AddListener:
///
///     struct TableListener : VfsExtensionListener
///     {
///         TableListener() : VfsExtensionListener( { "csv" } ) {}
///         void OnFilesModified( VfsNames names, VfsRecords ) override { ... }
///     };
///
/// Derived classes implement the On functions. The Notify functions are where everything arrives; a listener
/// that wants a choice of it overrides them.
class VfsListener
{
public:
    virtual ~VfsListener() = default;

    /// Around all that is told of one change.
    virtual void OnBeginChanges() {}

    virtual void OnFilesRemoved( VfsNames ) {}

    virtual void OnFilesAdded( VfsNames, VfsRecords ) {}

    virtual void OnFilesModified( VfsNames, VfsRecords ) {}

    virtual void OnEndChanges() {}

    virtual void NotifyFilesRemoved( VfsNames names ) { OnFilesRemoved( names ); }

    virtual void NotifyFilesAdded( VfsNames names, VfsRecords records ) { OnFilesAdded( names, records ); }

    virtual void NotifyFilesModified( VfsNames names, VfsRecords records )
    {
        OnFilesModified( names, records );
    }
};

} // namespace Vorl
