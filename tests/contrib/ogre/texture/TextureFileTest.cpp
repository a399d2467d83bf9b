#include <map>
#include <random>

#include <OgreImage.h>
#include <OgreLogManager.h>
#include <OgreRoot.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <support/Bytes.h>
#include <support/ReportRecorder.h>

#include <contrib/ogre/texture/TextureFile.h>
#include <vorl/ogre/ImageCodecs.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct Dds
{
    std::string GetBytes( std::size_t pixelBytes ) const
    {
        std::uint32_t words[37] = { 0x20534444, 124, depth ? 0x800000u : 0, height, width, 0, depth, levels };
        words[19] = 32;
        words[20] = 4;
        std::memcpy( &words[21], code, 4 );
        words[28] = caps2;
        std::ranges::copy( extended, words + 32 );
        std::string bytes(
            reinterpret_cast<const char*>( words ), code == std::string( "DX10" ) ? 148 : 128 );
        for ( std::size_t index = 0; index < pixelBytes; ++index )
            bytes += char( index );
        return bytes;
    }

    const char* code;
    std::uint32_t width, height, levels;
    std::uint32_t depth = 0;
    std::uint32_t caps2 = 0;
    std::array<std::uint32_t, 4> extended{}; ///< format, dimension, flags, slices
};

std::string FromHex( std::string_view digits )
{
    std::string bytes;
    for ( ; !digits.empty(); digits.remove_prefix( 2 ) )
        bytes += char( std::stoi( std::string( digits.substr( 0, 2 ) ), nullptr, 16 ) );
    return bytes;
}

/// With a blank in the middle.
std::string ToHex( const std::vector<std::uint8_t>& bytes )
{
    std::string digits;
    for ( std::size_t index = 0; index < bytes.size(); ++index )
    {
        constexpr const char* cDigits = "0123456789abcdef";
        digits += index == bytes.size() / 2 ? " " : "";
        digits += { cDigits[bytes[index] / 16], cDigits[bytes[index] % 16] };
    }
    return digits;
}

struct TextureFile : Test
{
    TextureFile()
    {
        log.createLog( "", true, false, true );
        root.emplace( "", "", "" );
        ImageCodecs::Load();
    }

    /// Its columns are black and of that red in turn.
    static std::string MakePng( std::uint32_t width, std::uint32_t height, float red = 1 )
    {
        Ogre::Image image( Ogre::PF_BYTE_RGB, width, height );
        for ( std::uint32_t y = 0; y < height; ++y )
            for ( std::uint32_t x = 0; x < width; ++x )
                image.setColourAt( Ogre::ColourValue( x % 2 ? 0 : red, 0, 0 ), x, y, 0 );
        return image.encode( "png" )->getAsString();
    }

    TextureLevels Read( const std::string& name, Ogre::TextureType type = Ogre::TEX_TYPE_2D ) const
    {
        return ReadTextureFile( name, type,
            [this]( const std::string& file )
            { return files.contains( file ) ? std::optional( files.at( file ) ) : std::nullopt; } );
    }

    static bool IsMadeInCode( const TextureLevels& texture )
    {
        return texture.width == 8 && texture.bytes.at( 0 ) == 0xFF && texture.bytes.at( 2 ) == 0xFF;
    }

    ReportRecorder reports;
    Ogre::LogManager log;
    std::optional<Ogre::Root> root;
    std::map<std::string, std::string> files;
};

} // namespace

TEST( TextureFormats, LeadToTheCardAndBack )
{
    using namespace Ogre;
    const std::tuple<PixelFormat, DXGI_FORMAT, PixelFormat> cases[] = {
        { PF_A8R8G8B8, DXGI_FORMAT_B8G8R8A8_UNORM, PF_A8R8G8B8 },
        { PF_R8G8B8A8, DXGI_FORMAT_R8G8B8A8_UNORM, PF_A8B8G8R8 },
        { PF_R8G8B8, DXGI_FORMAT_R8G8B8A8_UNORM, PF_A8B8G8R8 },
        { PF_FLOAT32_RGB, DXGI_FORMAT_R32G32B32A32_FLOAT, PF_FLOAT32_RGBA },
        { PF_A2B10G10R10, DXGI_FORMAT_R10G10B10A2_UNORM, PF_A2B10G10R10 },
        { PF_DXT2, DXGI_FORMAT_BC2_UNORM, PF_DXT3 }, { PF_DXT4, DXGI_FORMAT_BC3_UNORM, PF_DXT5 } };
    for ( const auto& [asked, card, back] : cases )
    {
        EXPECT_EQ( ToDxgiFormat( GetClosestSupportedPixelFormat( asked ) ), card );
        EXPECT_EQ( ToPixelFormat( card ), back );
    }
    for ( int number = 1; number < PF_COUNT; ++number )
    {
        const PixelFormat made = GetClosestSupportedPixelFormat( PixelFormat( number ) );
        const TextureLayout layout{ .format = ToDxgiFormat( made ), .width = 12, .height = 8 };
        EXPECT_EQ( layout.GetBytes(), PixelUtil::getMemorySize( 12, 8, 1, made ) )
            << PixelUtil::getFormatName( made );
    }
}

TEST_F( TextureFile, TakesDdsFilesOfEveryKindWholeOrNotAtAll )
{
    constexpr std::uint32_t cRgba = DXGI_FORMAT_R8G8B8A8_UNORM;
    const std::tuple<Dds, Ogre::TextureType, std::uint32_t, std::size_t> cases[] = {
        { { "DXT1", 8, 8, 4 }, Ogre::TEX_TYPE_2D, 1, 32 + 3 * 8 },
        { { "DXT5", 6, 2, 0 }, Ogre::TEX_TYPE_2D, 1, 32 },
        { { "DXT1", 4, 4, 1, 0, 0xFE00 }, Ogre::TEX_TYPE_CUBE_MAP, 6, 48 },
        { { "DX10", 2, 2, 2, 0, 0, { cRgba, 3, 0, 6 } }, Ogre::TEX_TYPE_2D_ARRAY, 6, 6 * 20 },
        { { "DX10", 1, 1, 1, 0, 0, { cRgba, 3, 4, 2 } }, Ogre::TEX_TYPE_CUBE_MAP, 12, 48 },
        { { "DX10", 2, 2, 2, 2, 0, { cRgba, 4, 0, 1 } }, Ogre::TEX_TYPE_3D, 1, 36 },
        { { "DX10", 4, 1, 1, 0, 0, { cRgba, 2, 0, 1 } }, Ogre::TEX_TYPE_1D, 1, 16 },
        { { "DX10", 4, 4, 1, 0, 0, { DXGI_FORMAT_BC1_TYPELESS, 3, 0, 1 } }, Ogre::TEX_TYPE_2D, 1, 8 },
        { { "DX10", 2, 1, 1, 0, 0, { DXGI_FORMAT_R8G8B8A8_TYPELESS, 3, 0, 1 } }, Ogre::TEX_TYPE_2D, 1, 8 } };
    for ( const auto& [dds, type, layers, size] : cases )
    {
        files["named.png"] = dds.GetBytes( size );
        const TextureLevels texture = Read( "named.png" );
        EXPECT_EQ( texture.type, type );
        EXPECT_EQ( texture.layers, layers );
        EXPECT_TRUE(
            texture.format != DXGI_FORMAT_BC1_TYPELESS && texture.format != DXGI_FORMAT_R8G8B8A8_TYPELESS );
        EXPECT_EQ( texture.Get( layers - 1, texture.levels - 1 ).back(), size - 1 );

        files["short.dds"] = dds.GetBytes( size - 1 );
        EXPECT_TRUE( IsMadeInCode( Read( "short.dds" ) ) );
        EXPECT_EQ( reports.TakeAssertions(),
            Texts{ "ERROR: The texture 'short.dds' cannot be read: it is cut off" } );
    }
}

TEST_F( TextureFile, SurvivesDamagedHeaders )
{
    std::mt19937 random( 1 );
    const std::string whole = Dds{ "DX10", 4, 4, 3, 0, 0, { DXGI_FORMAT_R8_UNORM, 3, 0, 2 } }.GetBytes( 42 );
    for ( int round = 0; round < 150; ++round )
    {
        std::string& bytes = files["a.dds"] = whole;
        for ( const std::size_t word : { 2, 3, 4, 6, 7, 32, 33, 34, 35 } )
            if ( random() % 6 == 0 )
                bytes[word * 4 + random() % 4] = char( random() );
        const TextureLevels texture = Read( "a.dds" );
        EXPECT_TRUE( texture.IsPossible() );
        EXPECT_EQ( texture.bytes.size(), texture.GetBytes() );
        EXPECT_EQ( reports.TakeAssertions().size(), IsMadeInCode( texture ) );
    }
}

TEST_F( TextureFile, GivesPicturesTheirSmallerLevels )
{
    files = { { "wall.png", MakePng( 300, 200 ) }, { "line.png", MakePng( 1, 16 ) } };
    const TextureLevels wall = Read( "wall.png" );
    ASSERT_EQ( wall.levels, 7u );
    EXPECT_EQ( wall.GetLevel( 6 ).width, 4u );
    EXPECT_THAT( std::vector( wall.bytes.begin(), wall.bytes.begin() + 4 ), ElementsAre( 255, 0, 0, 255 ) );
    EXPECT_NEAR( wall.Get( 0, 1 )[40], 127, 1 );
    EXPECT_EQ( Read( "line.png" ).levels, 1u );
}

TEST_F( TextureFile, TakesPicturesWholeOrNotAtAll )
{
    for ( const std::string kind : { "png", "jpg", "tga", "bmp", "exr" } )
    {
        Ogre::Image image( kind == "exr" ? Ogre::PF_FLOAT32_RGB : Ogre::PF_BYTE_RGB, 33, 70 );
        for ( std::uint32_t pixel = 0; pixel < 33 * 70; ++pixel )
            image.setColourAt( Ogre::ColourValue( float( pixel % 7 ) / 7, 0, 0 ), pixel % 33, pixel / 33, 0 );
        const std::string name = "a." + kind;
        const std::string whole = files[name] = image.encode( kind )->getAsString();
        EXPECT_EQ( Read( name ).width, 33u ) << name;
        for ( const std::size_t percent : { 1, 10, 50, 90 } )
        {
            files[name] = whole.substr( 0, whole.size() * percent / 100 );
            EXPECT_TRUE( IsMadeInCode( Read( name ) ) ) << name << ' ' << percent;
            EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( name ) ) );
        }
    }

    // Three texels wide, and packed in runs.
    using namespace std::string_literals;
    files = { { "runs.TGA", "\0\0\12\0\0\0\0\0\0\0\0\0\3\0\2\0\30\0\202abc\200def\1ghijkl"s },
        { "runs.psd", "8BPS\0\1\0\0\0\0\0\0\0\3\0\0\0\1\0\0\0\3\0\10\0\3"s + std::string( 12, '\0' ) +
                          "\0\1\0\2\0\2\0\2\376r\376g\376b"s } };
    for ( auto& [name, bytes] : files )
    {
        EXPECT_EQ( Read( name ).width, 3u ) << name;
        bytes.pop_back();
        EXPECT_TRUE( IsMadeInCode( Read( name ) ) ) << name;
        EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "it is cut off" ) ) );
    }
}

TEST_F( TextureFile, RefusesDepthHugeSizesAndRowsThatUnpackToMore )
{
    using namespace std::string_literals;
    std::string png = MakePng( 4, 4 );
    png.replace( 16, 8, "\0\0\x9C\x40\0\0\x9C\x40"s );
    const std::string psd = "8BPS\0\1\0\0\0\0\0\0\0\3\0\0\0\1\0\0\0\3\0\10\0\3"s + std::string( 12, '\0' ) +
                            "\0\1\0\2\0\2\0\2\376r\376g\375b"s;
    files = { { "depth.dds", Dds{ "DX10", 1, 1, 1, 0, 0, { DXGI_FORMAT_D32_FLOAT, 3, 0, 1 } }.GetBytes( 4 ) },
        { "huge.png", png }, { "huge.jpg", "\xFF\xD8\xFF\xC0\0\x0B\x08\x9C\x40\x9C\x40\1\1\x11\0\xFF\xD9"s },
        { "huge.hdr", "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 40000 +X 40000\n"s }, { "rows.psd", psd } };
    const std::pair<const char*, const char*> cases[] = { { "depth.dds", "its format is not supported" },
        { "huge.png", "no texture can have its size" }, { "huge.jpg", "no texture can have its size" },
        { "huge.hdr", "no texture can have its size" },
        { "rows.psd", "its rows are not as long as it says" } };
    for ( const auto& [name, reason] : cases )
    {
        EXPECT_TRUE( IsMadeInCode( Read( name ) ) ) << name;
        EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( reason ) ) ) << name;
    }
}

TEST_F( TextureFile, GivesFourChannelsWhateverAToolStores )
{
    // The chunks of pictures with two texels, as one tool writes them by default.
    const auto png = []( const std::string& chunks )
    {
        return FromHex(
            "89504e470d0a1a0a0000000d494844520000000200000001" + chunks + "0000000049454e44ae426082" );
    };
    using Masks = std::array<std::uint32_t, 4>;
    const auto bmp = []( std::uint32_t headerSize, std::uint16_t bits, std::uint32_t packing, Masks masks,
                         const std::string& palette, const std::string& pixels )
    {
        const std::uint32_t begin = 14 + headerSize + std::uint32_t( palette.size() );
        std::string header = Bytes( headerSize, 2, 1, std::uint16_t( 1 ), bits, packing,
            std::uint32_t( pixels.size() ), 0, 0, std::uint32_t( palette.size() / 4 ), 0, masks );
        header.resize( headerSize );
        return "BM" + Bytes( std::uint32_t( begin + pixels.size() ), 0, begin ) + header + palette + pixels;
    };
    const auto dds = []( std::uint32_t kind, std::uint32_t bits, Masks masks, const std::string& pixels ) {
        return Dds{ "\0\0\0", 2, 1, 1 }.GetBytes( 0 ).replace( 80, 28, Bytes( kind, 0, bits, masks ) ) +
               pixels;
    };
    const auto tga = []( const std::string& pixels )
    { return FromHex( "00000200000000000000000002000100" ) + "\x20\x08" + pixels; };
    constexpr Masks cUsual{ 0xFF0000, 0xFF00, 0xFF, 0xFF000000 };
    const std::string greys = FromHex( "000000005555550055555500ffffff00" );

    const std::tuple<const char*, std::string, const char*> cases[] = {
        { "grey.png", png( "0800000000d14920560000000b49444154789c6308fd0f0001ac0155db6ffdd0" ),
            "555555ff ffffffff" },
        { "clear_grey.png",
            png( "0800000000d14920560000000274524e5300556d9268430000000b49444154789c6308fd0f0001ac0155"
                 "db6ffdd0" ),
            "55555500 ffffffff" },
        { "clear_white.png",
            png( "0100000000dc5942270000000274524e5300010194fdae0000000a49444154789c63700000004200412937f4e"
                 "f" ),
            "000000ff ffffff00" },
        { "list_of_greys.png",
            png( "0103000000ceecedc900000006504c5445000000ffffffa5d99fdd0000000174524e5380ad5e5b460000000a"
                 "49444154789c63700000004200412937f4ef" ),
            "00000080 ffffffff" },
        { "heights.png", png( "100000000081d9fc150000000d49444154789c631032f9ff1f0003e602452e429675" ),
            "341234123412ffff ffffffffffffffff" },
        { "clear_height.png",
            png( "100000000081d9fc150000000274524e5300007693cd380000000d4944415408d76360606064000000070002303"
                 "18b"
                 "fd" ),
            "0000000000000000 000100010001ffff" },
        { "newer.bmp", bmp( 124, 24, 0, {}, "", FromHex( "0302010605040000" ) ), "010203ff 040506ff" },
        { "newer_alpha.bmp", bmp( 124, 32, 3, cUsual, "", FromHex( "0302010406050408" ) ),
            "01020304 04050608" },
        { "alpha_first.bmp",
            bmp( 108, 32, 3, { 0xFF000000, 0xFF0000, 0xFF00, 0xFF }, "", FromHex( "0403020108060504" ) ),
            "01020304 04050608" },
        { "newer_palette.bmp", bmp( 124, 8, 1, {}, greys, FromHex( "0101010300000001" ) ),
            "555555ff ffffffff" },
        { "unused.bmp", bmp( 40, 32, 0, {}, "", FromHex( "0302010006050400" ) ), "010203ff 040506ff" },
        { "unused.tga", tga( FromHex( "0302010006050400" ) ), "010203ff 040506ff" },
        { "colours.dds", dds( 0x40, 24, { 0xFF0000, 0xFF00, 0xFF, 0 }, FromHex( "030201060504" ) ),
            "010203ff 040506ff" },
        { "grey.dds", dds( 0x20000, 8, { 0xFF, 0, 0, 0 }, "\x55\x66" ), "555555ff 666666ff" },
        { "grey_alpha.dds", dds( 0x20001, 16, { 0xFF, 0, 0, 0xFF00 }, FromHex( "55016602" ) ),
            "55555501 66666602" },
    };
    for ( const auto& [name, bytes, texels] : cases )
    {
        files[name] = bytes;
        EXPECT_EQ( ToHex( Read( name ).bytes ), texels ) << name;
    }

    files["odd_colours.bmp"] = bmp( 124, 16, 3, { 0xF00, 0xF0, 0xF, 0xF000 }, "", "abcd" );
    files["grey_alpha.tga"] = FromHex( "0000030000000000000000000200010010085501ff02" );
    for ( const char* name : { "odd_colours.bmp", "grey_alpha.tga" } )
        EXPECT_TRUE( IsMadeInCode( Read( name ) ) ) << name;
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "its colours have other widths" ), HasSubstr( "it has greys with alpha" ) ) );
}

TEST_F( TextureFile, ShowsPicturesOfSixteenBitsWithoutAlphaAsSolid )
{
    using namespace std::string_literals;
    const auto makeTga = []( char alphaBits )
    { return "\0\0\2"s + std::string( 9, '\0' ) + "\1\0\1\0\20"s + alphaBits + "\xFF\x7F"s; };
    const std::string bmp = "BM\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\1\0\0\0\1\0\x10\0"s +
                            std::string( 24, '\0' ) + "\xFF\x7F\0\0"s;
    files = { { "solid.tga", makeTga( 0 ) }, { "solid.bmp", bmp } };
    for ( const char* name : { "solid.tga", "solid.bmp" } )
    {
        const TextureLevels texture = Read( name );
        EXPECT_THAT( texture.bytes, ElementsAre( 255, 255, 255, 255 ) ) << name;
    }
}

TEST_F( TextureFile, MakesCubesOfSixPictures )
{
    int face = 0;
    for ( const std::string suffix : { "_rt", "_lf", "_up", "_dn", "_fr", "_bk" } )
        files["v1.0/sky" + suffix] = MakePng( 4, 4, float( face++ ) / 5 );
    const TextureLevels sky = Read( "v1.0/sky", Ogre::TEX_TYPE_CUBE_MAP );
    for ( face = 0; face < 6; ++face )
        EXPECT_NEAR( sky.Get( face, 0 )[0], face * 51, 1 );

    // Many tools store what is all black as greys.
    Ogre::Image black( Ogre::PF_L8, 4, 4 );
    black.setTo( Ogre::ColourValue::Black );
    files["v1.0/sky_dn"] = black.encode( "png" )->getAsString();
    EXPECT_THAT(
        Read( "v1.0/sky", Ogre::TEX_TYPE_CUBE_MAP ).Get( 3, 0 ).first( 4 ), ElementsAre( 0, 0, 0, 255 ) );

    files["v1.0/sky_up"] = MakePng( 2, 2 );
    const TextureLevels broken = Read( "v1.0/sky", Ogre::TEX_TYPE_CUBE_MAP );
    EXPECT_TRUE( IsMadeInCode( broken ) );
    EXPECT_EQ( broken.layers, 6u );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "'v1.0/sky_up'" ) ) );
}

TEST_F( TextureFile, ShowsTheErrorTextureForWhatIsMissingOrBroken )
{
    files = { { cErrorTexture, Dds{ "DXT1", 4, 4, 1 }.GetBytes( 8 ) }, { "empty.png", "" },
        { "text.png", "no picture at all" }, { "text.dds", "no picture at all" },
        { "half.png", MakePng( 64, 64 ).substr( 0, 60 ) }, { "wide.png", MakePng( 20000, 2 ) } };
    for ( const char* name : { "missing.png", "empty.png", "text.png", "text.dds", "half.png", "wide.png" } )
    {
        EXPECT_EQ( Read( name ).format, DXGI_FORMAT_BC1_UNORM ) << name;
        EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( name ) ) );
    }
}
