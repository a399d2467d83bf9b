#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Variant.h>
#include <vorl/math/Vector2.h>
#include <vorl/resource/Resource.h>

struct FT_FaceRec_;
struct FT_LibraryRec_;

namespace Vorl
{

/// A glyph as pixels of 8 bits, row after row.
struct GlyphBitmap
{
    int width = 0;
    int height = 0;
    Math::Vector2 corner; ///< the top left one, from the pen on the base line; y runs down
    Vector<std::uint8_t> pixels;
};

/// A face from a .ttf, .otf or .ttc file, named by that without folder and extension. Its measures are those at a size
/// of 1. Once it is loaded, one thread at a time uses it.
class Font final : public SelfAware<Font, Resource>
{
public:
    struct Glyph
    {
        std::uint32_t index = 0; ///< 0 is what the face shows for characters that it lacks
        float advance = 0;
    };

    explicit Font( UtfStringView name );
    ~Font() override;

    /// Takes what a file holds; false when that is no scalable font.
    bool Open( UtfStringView bytes, int faceIndex = 0 );

    /// The system's font that comes nearest to a name, and "DejaVu Sans" for "arial"; null when it has none at all.
    static SharedPtr<Font> OpenSystemFont( UtfStringView name );

    /// No other font of the process ever has this number.
    std::uint32_t GetSerial() const { return m_serial; }

    float GetAscender() const;
    float GetLineHeight() const;
    Glyph GetGlyph( char32_t character );

    /// What is added to the advance of one glyph when the other follows it.
    float GetKerning( std::uint32_t left, std::uint32_t right ) const;

    /// Empty for a glyph that shows nothing or cannot be drawn. In a distance field 128 is the edge.
    GlyphBitmap Render( std::uint32_t glyph, int pixelSize, bool asDistanceField );

private:
    const std::uint32_t m_serial;
    UtfString m_bytes;
    FT_LibraryRec_* m_library = nullptr; ///< its own, since fonts are loaded side by side
    FT_FaceRec_* m_face = nullptr;
    UnorderedMap<std::uint32_t, Glyph> m_glyphs;
};

} // namespace Vorl
