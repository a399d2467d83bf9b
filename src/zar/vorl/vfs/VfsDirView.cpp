#include <vorl/vfs/VfsDirView.h>

#include <vorl/io/Path.h>

namespace Vorl
{

namespace
{
StringHash HashPath( UtfStringView path )
{
    return path.find( '/' ) == UtfStringView::npos ? StringHash( path ) : StringHash( ToNativePath( path ) );
}
} // namespace

const VfsFileMetaData* VfsDirView::Find( UtfStringView path ) const
{
    const auto found = m_index.find( HashPath( path ) );
    return found == m_index.end() ? nullptr : &m_records[found->second];
}

const UtfString* VfsDirView::FindName( UtfStringView path ) const
{
    const auto found = m_index.find( HashPath( path ) );
    return found == m_index.end() ? nullptr : &m_names[found->second];
}

bool VfsDirView::Insert( UtfStringView path, const VfsFileMetaData& record )
{
    if ( !m_index.emplace( HashPath( path ), m_names.size() ).second )
        return false;
    m_names.push_back( ToNativePath( path ) );
    m_records.push_back( record );
    return true;
}

bool VfsDirView::Erase( UtfStringView path )
{
    const auto found = m_index.find( HashPath( path ) );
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
    const auto found = m_index.find( HashPath( path ) );
    if ( found == m_index.end() )
        return false;
    m_records[found->second] = record;
    return true;
}

} // namespace Vorl
