#pragma once

#include <vorl/base/Vector.h>
#include <vorl/vfs/VfsListener.h>

namespace Vorl
{

/// Files as they are reported: their paths, and the records at the same positions.
struct VfsFileList
{
    VfsFileList() = default;

    VfsFileList( VfsNames names, VfsRecords records )
        : names( names.begin(), names.end() )
        , records( records.begin(), records.end() )
    {
    }

    void Add( UtfStringView name, const VfsFileMetaData& record )
    {
        names.push_back( name );
        records.push_back( record );
    }

    Vector<UtfString> names;
    Vector<VfsFileMetaData> records;
};

} // namespace Vorl
