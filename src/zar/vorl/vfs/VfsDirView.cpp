#include <vorl/vfs/VfsDirView.h>

#include <algorithm>

#include <vorl/io/Path.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
StringHash HashPath( UtfStringView path )
{
    return path.find( '/' ) == UtfStringView::npos ? StringHash( path ) : StringHash( ToNativePath( path ) );
}

/// Whether it is the path as it is listed, or the same with the other separator.
bool IsSamePath( UtfStringView path, UtfStringView listed )
{
    const auto isSame = []( char left, char right )
    { return left == right || ( left == '/' && right == '\\' ); };
    return std::ranges::equal( path, listed, isSame );
}
} // namespace

VfsDirView::Index::const_iterator VfsDirView::FindEntry( UtfStringView path ) const
{
    const auto found = m_index.find( HashPath( path ) );
    return found == m_index.end() || IsSamePath( path, m_names[found->second] ) ? found : m_index.end();
}

const VfsFileMetaData* VfsDirView::Find( UtfStringView path ) const
{
    const auto found = FindEntry( path );
    return found == m_index.end() ? nullptr : &m_records[found->second];
}

const UtfString* VfsDirView::FindName( UtfStringView path ) const
{
    const auto found = FindEntry( path );
    return found == m_index.end() ? nullptr : &m_names[found->second];
}

bool VfsDirView::Insert( UtfStringView path, const VfsFileMetaData& record )
{
    const auto [entry, isNew] = m_index.emplace( HashPath( path ), m_names.size() );
    if ( !isNew )
    {
        if ( const UtfString& listed = m_names[entry->second]; !IsSamePath( path, listed ) )
            Assert( Message( "ERROR: `", path, "` is left out: it has the hash of `", listed.View(),
                "`. Give one of them another name" ) );
        return false;
    }
    m_names.push_back( ToNativePath( path ) );
    m_records.push_back( record );
    return true;
}

bool VfsDirView::Erase( UtfStringView path )
{
    const auto found = FindEntry( path );
    if ( found == m_index.end() )
        return false;
    const std::uint64_t position = found->second;
    m_index.erase( found );
    if ( position + 1 != m_names.size() )
    {
        m_names[position] = std::move( m_names.back() );
        m_records[position] = m_records.back();
        m_index[StringHash( m_names[position] )] = position;
    }
    m_names.pop_back();
    m_records.pop_back();
    return true;
}

bool VfsDirView::UpdateRecord( UtfStringView path, const VfsFileMetaData& record )
{
    const auto found = FindEntry( path );
    if ( found == m_index.end() )
        return false;
    m_records[found->second] = record;
    return true;
}

} // namespace Vorl
