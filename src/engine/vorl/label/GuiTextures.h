#pragma once

#include <vorl/base/Map.h>
#include <vorl/gui/GuiDrawList.h>
#include <vorl/label/GuiPrograms.h>

namespace Vorl
{

class Material;
class Texture;

/// Finds what the runs of draw lists are painted with: the first texture unit of their material, or its diffuse colour
/// where that shows nothing; without such a material, the picture file of that name; for text, its page of glyphs,
/// which it puts on the card. It follows edits to the files.
class GuiTextures
{
public:
    struct Brush
    {
        GuiPaint paint = GuiPaint::Plain;
        const Ogre::TexturePtr* texture = nullptr; ///< null when there is none; good until Sweep
        Color tint = Color::White;

        bool operator==( const Brush& ) const = default;
    };

    ~GuiTextures();

    /// The time is for materials whose frames follow each other by themselves.
    Brush Find( const GuiDrawRun& run, float seconds );

    /// Lets go of the pictures that nobody has asked for since the last call, and of the pages that have ended.
    void Sweep();

private:
    struct Picture
    {
        SharedPtr<Material> material;
        SharedPtr<Texture> file;
        bool isUsed = false;
    };

    struct Page
    {
        std::weak_ptr<const GlyphPage> source;
        Ogre::TexturePtr texture;
    };

    const Picture& FindPicture( IdString name );
    const Ogre::TexturePtr& FindPage( const SharedPtr<const GlyphPage>& page );

    Map<StringHash, Picture> m_pictures;
    Map<const GlyphPage*, Page> m_pages;
};

} // namespace Vorl
