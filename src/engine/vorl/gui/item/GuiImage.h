#pragma once

#include <vorl/gui/GuiMedia.h>
#include <vorl/gui/definition/GuiImageDef.h>
#include <vorl/gui/item/GuiItem.h>

namespace Vorl
{

/// Shows one frame of a material's picture, that of its image index, and is as large as that. Without a picture it
/// shows that of the error material, or nothing.
class GuiImage : public GuiItem
{
public:
    GuiImage( const GuiImageDef& def, GuiScene& scene );

    void SetMaterial( IdString material );

    static void Describe( TypeBuilder<GuiImage>& type );

protected:
    void BuildShape( GuiShape& shape ) override;

    /// A run with the picture; nothing where there is none.
    Optional<GuiDrawRun> GetPictureRun() const;

    Math::Vector2 GetPictureSize() const { return m_picture ? m_picture->size : Math::Vector2(); }

private:
    IdString m_material; ///< the one that is shown
    IdString m_errorMaterial;
    Optional<GuiPicture> m_picture;
};

} // namespace Vorl
