#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/vfs/VfsFileMetaData.h>

namespace Vorl
{

/// A listing of files: their paths with "\" between the parts, and a record of each. Files are found by the
/// hash of their path, which may be given with either separator. Of two paths with one hash only the first is
/// listed.
class VfsDirView
{
public:
    /// The record of a file, or null.
    const VfsFileMetaData* Find( UtfStringView path ) const;

    /// The path as it is listed, or null.
    const UtfString* FindName( UtfStringView path ) const;

    /// False, and nothing has changed, when there is an entry already. That of another path is reported.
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
    using Index = UnorderedMap<StringHash, std::uint64_t>;

    Index::const_iterator FindEntry( UtfStringView path ) const;

    Vector<UtfString> m_names;
    Vector<VfsFileMetaData> m_records;
    Index m_index; ///< positions by the hashes of the paths
};

} // namespace Vorl
