#include <vorl/ogre/ImageCodecs.h>

#include <OgreImageCodec.h>
#include <OgreRoot.h>

namespace Vorl
{

namespace
{
/// What images are stored as, and a name that sorts behind them all: the library asks one codec after the
/// other whether it knows an image of unstated type.
constexpr const char* cTypes[] = {
    "bmp", "exr", "gif", "hdr", "jpeg", "jpg", "png", "psd", "tga", "tif", "tiff", "webp", "~" };
constexpr char cLast = '~';
} // namespace

/// Stands for the codec of a type until that is loaded.
class ImageCodecs::Stub final : public Ogre::ImageCodec
{
public:
    Stub( ImageCodecs& codecs, const char* type )
        : m_codecs( codecs )
        , m_type( type )
    {
        registerCodec( this );
    }

    Ogre::String getType() const override { return m_type; }

    void decode( const Ogre::DataStreamPtr& input, const Ogre::Any& output ) const override
    {
        m_codecs.Load();
        getCodec( m_type )->decode( input, output );
    }

    Ogre::DataStreamPtr encode( const Ogre::Any& input ) const override
    {
        m_codecs.Load();
        return getCodec( m_type )->encode( input );
    }

    void encodeToFile( const Ogre::Any& input, const Ogre::String& path ) const override
    {
        m_codecs.Load();
        getCodec( m_type )->encodeToFile( input, path );
    }

    Ogre::String magicNumberToFileExt( const char* start, std::size_t size ) const override
    {
        if ( m_type[0] != cLast || m_codecs.m_areLoaded )
            return {};
        m_codecs.Load();
        const Codec* codec = getCodec( const_cast<char*>( start ), size );
        return codec ? codec->getType() : Ogre::String();
    }

private:
    ImageCodecs& m_codecs;
    const Ogre::String m_type;
};

ImageCodecs::ImageCodecs()
{
    for ( const char* type : cTypes )
        m_stubs.push_back( MakeUnique<Stub>( *this, type ) );
}

ImageCodecs::~ImageCodecs()
{
    for ( const UniquePtr<Stub>& stub : m_stubs )
        if ( !m_areLoaded || stub->getType()[0] == cLast )
            Ogre::Codec::unregisterCodec( stub.get() );
}

void ImageCodecs::Load()
{
    m_areLoaded = true;
    // The last one stays: the library may be walking over the codecs and stand there.
    for ( const UniquePtr<Stub>& stub : m_stubs )
        if ( stub->getType()[0] != cLast )
            Ogre::Codec::unregisterCodec( stub.get() );
    Ogre::Root::getSingleton().loadPlugin( VORL_OGRE_PLUGINS "/Codec_FreeImage" );
}

} // namespace Vorl
