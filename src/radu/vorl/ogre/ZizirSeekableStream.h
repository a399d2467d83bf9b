#pragma once

#include <vorl/memory/SharedPtr.h>

#include <OgreDataStream.h>

namespace Vorl
{

class SeekableStream;

/// Lets the rendering library read an engine stream, from the stream's beginning on:
///
///     image.load( Ogre::DataStreamPtr( new ZizirSeekableStream( "", stream ) ), "" );
class ZizirSeekableStream final : public Ogre::DataStream
{
public:
    /// The name is for the library's messages.
    ZizirSeekableStream( const Ogre::String& name, SharedPtr<SeekableStream> stream );
    ~ZizirSeekableStream() override;

    std::size_t read( void* buffer, std::size_t count ) override;
    void skip( long count ) override;
    void seek( std::size_t position ) override;
    std::size_t tell() const override;
    bool eof() const override;
    void close() override;

private:
    SharedPtr<SeekableStream> m_stream; ///< null once it is closed
};

} // namespace Vorl
