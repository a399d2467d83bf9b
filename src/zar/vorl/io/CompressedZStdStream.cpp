#include <vorl/io/CompressedZStdStream.h>

#include <algorithm>

#include <zstd.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/report/Report.h>

namespace Vorl
{

struct CompressedZStdStream::Implementation
{
    Implementation( IOStream* stream, CompressedStreamMode mode, int level )
        : m_stream( stream )
        , m_mode( mode )
    {
        if ( mode == CompressedStreamMode::COMPRESS )
        {
            m_compressor = ZSTD_createCStream();
            ZSTD_CCtx_setParameter(
                m_compressor, ZSTD_c_compressionLevel, std::min( level, ZSTD_maxCLevel() ) );
            m_input.Reserve( std::int64_t( ZSTD_CStreamInSize() ) );
            m_output.Reserve( std::int64_t( ZSTD_CStreamOutSize() ) );
        }
        else
        {
            m_decompressor = ZSTD_createDStream();
            m_input.Reserve( std::int64_t( ZSTD_DStreamInSize() ) );
        }
    }

    ~Implementation()
    {
        ZSTD_freeCStream( m_compressor );
        ZSTD_freeDStream( m_decompressor );
    }

    /// Whether zstd was content.
    bool Check( std::size_t result )
    {
        if ( !ZSTD_isError( result ) )
            return true;
        m_failed = true;
        if ( IsLoggingEnabled() )
            LogWithLocation( ZSTD_getErrorName( result ) );
        return false;
    }

    /// Compresses what has been collected and hands it on.
    void Compress( ZSTD_EndDirective directive )
    {
        ZSTD_inBuffer input{ m_input.GetData(), std::size_t( m_input.GetSize() ), 0 };
        std::size_t left = 0;
        do
        {
            ZSTD_outBuffer output{ m_output.GetData(), std::size_t( m_output.GetCapacity() ), 0 };
            left = ZSTD_compressStream2( m_compressor, &output, &input, directive );
            if ( !Check( left ) )
                return;
            const std::int64_t wrote = m_stream->Write( output.dst, std::int64_t( output.pos ) );
            VORL_ASSERT( wrote == std::int64_t( output.pos ) );
            if ( wrote != std::int64_t( output.pos ) )
            {
                m_failed = true;
                return;
            }
        } while ( directive == ZSTD_e_end ? left != 0 : input.pos < input.size );
        m_input.Clear();
    }

    IOStream* m_stream;
    CompressedStreamMode m_mode;
    MemoryStream m_input;
    MemoryStream m_output;
    ZSTD_CStream* m_compressor = nullptr;
    ZSTD_DStream* m_decompressor = nullptr;
    bool m_failed = false;
    bool m_insideFrame = false;
};

CompressedZStdStream::CompressedZStdStream( IOStream* stream, CompressedStreamMode mode, int level )
    : m_implementation( MakeUnique<Implementation>( stream, mode, level ) )
{
}

CompressedZStdStream::~CompressedZStdStream()
{
    if ( m_implementation->m_mode == CompressedStreamMode::COMPRESS && !m_implementation->m_failed )
        m_implementation->Compress( ZSTD_e_end );
}

std::int64_t CompressedZStdStream::Read( void* buffer, std::int64_t count )
{
    Implementation& self = *m_implementation;
    if ( self.m_mode != CompressedStreamMode::DECOMPRESS )
        VORL_ABORT( "m_mode == CompressedStreamMode::DECOMPRESS" );

    MemoryStream& input = self.m_input;
    ZSTD_outBuffer output{ buffer, std::size_t( std::max<std::int64_t>( count, 0 ) ), 0 };
    while ( output.pos < output.size && !self.m_failed )
    {
        if ( input.Tell() == input.GetSize() )
        {
            input.Resize( input.GetCapacity() );
            input.Resize( self.m_stream->Read( input.GetData(), input.GetCapacity() ) );
            input.Seek( 0, SeekOrigin::Start );
            if ( input.GetSize() == 0 )
            {
                self.m_failed = self.m_insideFrame;
                if ( self.m_failed && IsLoggingEnabled() )
                    LogWithLocation( "The compressed data ends too early" );
                break;
            }
        }
        ZSTD_inBuffer source{ input.GetData(), std::size_t( input.GetSize() ), std::size_t( input.Tell() ) };
        const std::size_t left = ZSTD_decompressStream( self.m_decompressor, &output, &source );
        input.Seek( std::int64_t( source.pos ), SeekOrigin::Start );
        self.m_insideFrame = self.Check( left ) && left != 0;
    }
    return std::int64_t( output.pos );
}

std::int64_t CompressedZStdStream::Write( const void* buffer, std::int64_t count )
{
    Implementation& self = *m_implementation;
    VORL_ASSERT( self.m_mode == CompressedStreamMode::COMPRESS );
    if ( self.m_mode != CompressedStreamMode::COMPRESS )
        return 0;

    std::int64_t taken = 0;
    while ( taken < count && !self.m_failed )
    {
        const std::int64_t room = self.m_input.GetCapacity() - self.m_input.GetSize();
        const std::int64_t chunk =
            self.m_input.Write( static_cast<const char*>( buffer ) + taken, std::min( count - taken, room ) );
        if ( self.m_input.GetSize() == self.m_input.GetCapacity() )
            self.Compress( ZSTD_e_continue );
        if ( !self.m_failed )
            taken += chunk;
    }
    return taken;
}

} // namespace Vorl
