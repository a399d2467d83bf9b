#pragma once

#include <vorl/gui/definition/GuiShapeDefs.h>
#include <vorl/gui/item/GuiItem.h>

namespace Vorl
{

/// The base of the items that are drawn in plain colours.
class GuiItemNoTexture : public GuiItem
{
public:
    GuiItemNoTexture( const GuiItemNoTextureDef& def, GuiScene& scene )
        : GuiItem( def, scene )
        , m_material( def.GetMaterial() )
    {
    }

    static void Describe( TypeBuilder<GuiItemNoTexture>& type );

protected:
    IdString m_material;
};

/// A ring that fills the item's box, and takes hits only on itself.
class GuiSolidRing : public GuiItemNoTexture
{
public:
    GuiSolidRing( const GuiSolidRingDef& def, GuiScene& scene );

    static void Describe( TypeBuilder<GuiSolidRing>& type );

private:
    void BuildShape( GuiShape& shape ) override;
    bool IsInShape( Math::Vector2 local ) const override;

    float m_hole; ///< the inner radius as a part of the outer one
};

/// A rectangle with round or cut corners and a border. The item's colour is that of its inside alone.
class GuiQuad : public GuiItemNoTexture
{
public:
    GuiQuad( const GuiQuadDef& def, GuiScene& scene );

private:
    void BuildShape( GuiShape& shape ) override;

    /// The corners all around, so far inside the edge.
    void AddOutline( GuiShape& shape, float inset, Color color ) const;

    float m_cornerRadius;
    bool m_hasCutCorners;
    Color m_borderColor;
    float m_borderWidth;
};

} // namespace Vorl
