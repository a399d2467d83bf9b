#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/vfs/VfsFileMetaData.h>

namespace Vorl
{

/// A listing of files: their paths with "\" between the parts, and a record of each. Files are found by the
/// hash of their path, which may be given with either separator; two paths with one hash are one entry.
class VfsDirView
{
public:
    /// The record of a file, or null.
    const VfsFileMetaData* Find( UtfStringView path ) const;

    /// The path as it is listed, or null.
    const UtfString* FindName( UtfStringView path ) const;

    /// False, and nothing has changed, when there is an entry already.
    bool Insert( UtfStringView path, const VfsFileMetaData& record );

    /// False when there is no such entry. The last one takes its place.
    bool Erase( UtfStringView path );

    /// False when there is no such entry.
    bool UpdateRecord( UtfStringView path, const VfsFileMetaData& record );

    std::size_t GetSize() const { return m_names.size(); }

    /// The paths, and the records at the same positions.
    const Vector<UtfString>& GetNames() const { return m_names; }

    const Vector<VfsFileMetaData>& GetRecords() const { return m_records; }

private:
    Vector<UtfString> m_names;
    Vector<VfsFileMetaData> m_records;
    UnorderedMap<StringHash, std::uint64_t> m_index; ///< positions by the hashes of the paths
};

} // namespace Vorl
