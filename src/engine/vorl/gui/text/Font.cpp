#include <vorl/gui/text/Font.h>

#include <fstream>
#include <sstream>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H

namespace Vorl
{

static std::atomic<std::uint32_t> s_lastSerial = 0;

/// What text gets that names no font, in place of whatever a system prefers: so it looks alike everywhere.
static constexpr const char* cOwnFont = "DejaVu Sans";

/// What such text has as its font.
static constexpr UtfStringView cUnnamedFont = "arial";

/// Or a letter of a broken font, or of a size that no screen has, would take gigabytes.
static bool IsDrawable( const FT_Outline& outline )
{
    constexpr FT_Pos cMostPixels = 4096, cUnitsInPixel = 64;
    FT_BBox box;
    FT_Outline_Get_CBox( &outline, &box );
    return std::max( box.xMax - box.xMin, box.yMax - box.yMin ) <= cMostPixels * cUnitsInPixel;
}

Font::Font( UtfStringView name )
    : SelfAware( name )
    , m_serial( ++s_lastSerial )
{
}

Font::~Font()
{
    if ( m_library )
        FT_Done_FreeType( m_library );
}

bool Font::Open( UtfStringView bytes, int faceIndex )
{
    if ( m_face )
        FT_Done_Face( std::exchange( m_face, nullptr ) );
    m_glyphs.clear();
    m_bytes = bytes;
    return ( m_library || FT_Init_FreeType( &m_library ) == 0 ) &&
           FT_New_Memory_Face( m_library, reinterpret_cast<const FT_Byte*>( m_bytes.data() ),
               FT_Long( m_bytes.size() ), faceIndex, &m_face ) == 0 &&
           FT_IS_SCALABLE( m_face ) && m_face->units_per_EM > 0;
}

SharedPtr<Font> Font::OpenSystemFont( UtfStringView name )
{
    using Pattern = std::unique_ptr<FcPattern, decltype( &FcPatternDestroy )>;
    const std::unique_ptr<FcConfig, decltype( &FcConfigDestroy )> config(
        FcInitLoadConfigAndFonts(), &FcConfigDestroy );
    const Pattern wanted( FcPatternCreate(), &FcPatternDestroy );
    if ( !config || !wanted )
        return nullptr;
    const auto want = [&]( const UtfString& family )
    { FcPatternAddString( wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>( family.c_str() ) ); };
    if ( name != cUnnamedFont )
        want( name );
    want( cOwnFont );
    FcPatternAddBool( wanted.get(), FC_SCALABLE, FcTrue );
    FcConfigSubstitute( config.get(), wanted.get(), FcMatchPattern );
    FcDefaultSubstitute( wanted.get() );
    FcResult result;
    const Pattern nearest( FcFontMatch( config.get(), wanted.get(), &result ), &FcPatternDestroy );
    FcChar8* path = nullptr;
    if ( !nearest || FcPatternGetString( nearest.get(), FC_FILE, 0, &path ) != FcResultMatch )
        return nullptr;
    if ( FcChar8* family = nullptr;
         name != cUnnamedFont && IsLoggingEnabled() &&
         FcPatternGetString( nearest.get(), FC_FAMILY, 0, &family ) == FcResultMatch &&
         FcStrCmpIgnoreCase( family, reinterpret_cast<const FcChar8*>( UtfString( name ).c_str() ) ) != 0 )
        LogWithLocation( Message( "ERROR: there is no font '", name, "'; '",
            reinterpret_cast<const char*>( family ), "' stands in for it" ) );
    int faceIndex = 0;
    FcPatternGetInteger( nearest.get(), FC_INDEX, 0, &faceIndex );

    std::ostringstream bytes;
    bytes << std::ifstream( reinterpret_cast<const char*>( path ), std::ios::binary ).rdbuf();
    const auto font = MakeShared<Font>( name );
    return font->Open( bytes.view(), faceIndex ) ? font : nullptr;
}

float Font::GetAscender() const
{
    return float( m_face->ascender ) / m_face->units_per_EM;
}

float Font::GetLineHeight() const
{
    return float( m_face->height ) / m_face->units_per_EM;
}

Font::Glyph Font::GetGlyph( char32_t character )
{
    if ( const auto found = m_glyphs.find( character ); found != m_glyphs.end() )
        return found->second;
    const FT_UInt index = FT_Get_Char_Index( m_face, character );
    FT_Fixed advance = 0;
    FT_Get_Advance( m_face, index, FT_LOAD_NO_SCALE, &advance );
    return m_glyphs[character] = { index, float( advance ) / m_face->units_per_EM };
}

float Font::GetKerning( std::uint32_t left, std::uint32_t right ) const
{
    FT_Vector kerning{};
    FT_Get_Kerning( m_face, left, right, FT_KERNING_UNSCALED, &kerning );
    return float( kerning.x ) / m_face->units_per_EM;
}

GlyphBitmap Font::Render( std::uint32_t glyph, int pixelSize, bool asDistanceField )
{
    if ( FT_Set_Pixel_Sizes( m_face, 0, FT_UInt( pixelSize ) ) != 0 ||
         FT_Load_Glyph( m_face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP ) != 0 ||
         !IsDrawable( m_face->glyph->outline ) ||
         FT_Render_Glyph( m_face->glyph, asDistanceField ? FT_RENDER_MODE_SDF : FT_RENDER_MODE_NORMAL ) != 0 )
        return {};
    const FT_Bitmap& drawn = m_face->glyph->bitmap;
    GlyphBitmap bitmap{ int( drawn.width ), int( drawn.rows ),
        { float( m_face->glyph->bitmap_left ), -float( m_face->glyph->bitmap_top ) }, {} };
    for ( int y = 0; y < bitmap.height; ++y )
    {
        const std::uint8_t* row = drawn.buffer + y * drawn.pitch;
        bitmap.pixels.insert( bitmap.pixels.end(), row, row + bitmap.width );
    }
    return bitmap;
}

} // namespace Vorl
