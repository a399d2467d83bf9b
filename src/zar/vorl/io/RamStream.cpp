#include <vorl/io/RamStream.h>

#include <cstring>

#include <vorl/report/Report.h>

namespace Vorl
{

RamStream::RamStream( MemoryStream&& bytes )
{
    m_size = bytes.GetSize();
    m_bytes = MakeShared<MemoryStream>( std::move( bytes ) );
}

std::int64_t RamStream::Write( const void*, std::int64_t )
{
    VORL_ASSERT( !"Not implemented" );
    return 0;
}

void RamStream::ReadData( void* buffer, std::int64_t count )
{
    std::memcpy( buffer, m_bytes->GetData() + m_position, std::size_t( count ) );
}

} // namespace Vorl
