#pragma once

#include <vorl/gui/definition/GuiPolylineDef.h>
#include <vorl/gui/item/GuiImage.h>
#include <vorl/gui/item/GuiPlainShapes.h>

namespace Vorl
{

/// A line with a picture along it. Its points count from its top left corner, and it is as large as they reach.
class GuiPolyline : public GuiImage
{
public:
    GuiPolyline( const GuiPolylineDef& def, GuiScene& scene );

private:
    void BuildShape( GuiShape& shape ) override;

    GuiPolylineDefAbstract m_line;
    bool m_stretches;
};

/// A polyline in a plain colour.
class GuiPolylineNoTexture : public GuiItemNoTexture
{
public:
    GuiPolylineNoTexture( const GuiPolylineNoTextureDef& def, GuiScene& scene );

private:
    void BuildShape( GuiShape& shape ) override;

    GuiPolylineDefAbstract m_line;
};

} // namespace Vorl
