#include <vorl/entity/SnapshotSizeReport.h>

#include <vorl/io/CompressedZStdStream.h>
#include <vorl/io/CopyStream.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/reflection/Type.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

SnapshotSizeReport::SnapshotSizeReport( SeekableStream* stream )
    : m_stream( IsLoggingEnabled() ? stream : nullptr )
{
    if ( m_stream )
        m_start = m_sectionStart = m_stream->Tell();
}

void SnapshotSizeReport::AddSection( const Type& type )
{
    if ( !m_stream )
        return;
    const std::int64_t end = m_stream->Tell();
    const std::int64_t size = end - m_sectionStart;
    MemoryStream compressed;
    {
        CompressedZStdStream compressing( &compressed, CompressedStreamMode::COMPRESS, 3 );
        m_stream->Seek( m_sectionStart, SeekOrigin::Start );
        CopyStream( compressing, *m_stream, size );
        m_stream->Seek( end, SeekOrigin::Start );
    }
    m_records.push_back( { &type, size, compressed.GetSize() } );
    m_sectionStart = end;
}

void SnapshotSizeReport::Log()
{
    if ( !m_stream )
        return;
    std::ranges::stable_sort( m_records, std::greater(), &ComponentSizeRecord::compressedSize );
    LogWithLocation( "------WORLD SNAPSHOP------" );
    LogWithLocation( Message( "Snapshot size: ", ( m_stream->Tell() - m_start ) / 1024,
        " [kB], stream size: ", m_stream->GetSize() / 1024, " [kB]" ) );
    for ( const ComponentSizeRecord& record : m_records )
        LogWithLocation( Message( record.type->GetName(), ": ", record.size / 1024, " [kB], compressed ",
            record.compressedSize / 1024, "[kB]" ) );
    LogWithLocation( "------WORLD SNAPSHOP------" );
}

} // namespace Vorl
