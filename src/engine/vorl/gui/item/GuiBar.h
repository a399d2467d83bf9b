#pragma once

#include <vorl/gui/definition/GuiBarDef.h>
#include <vorl/gui/item/GuiImage.h>

namespace Vorl
{

/// Segments that follow each other, each as long as its part of the whole:
///
///     health->SetValues( { 0.75f, 0.25f } );
class GuiBar : public GuiImage
{
public:
    GuiBar( const GuiBarDef& def, GuiScene& scene );

    const Vector<float>& GetValues() const { return m_values; }

    void SetValues( Vector<float> values );

    GuiBarDef::Direction GetDirection() const { return m_direction; }

    static void Describe( TypeBuilder<GuiBar>& type );

private:
    bool SetProperty( UtfStringView key, const ValueVariant& value ) override;
    void BuildShape( GuiShape& shape ) override;

    Vector<float> m_values;
    GuiBarDef::Direction m_direction;
    bool m_hasStrips;
    bool m_repeats;
};

/// A sector of a picture from the top on, clockwise unless its angle is negative.
class GuiCircleBar : public GuiImage
{
public:
    GuiCircleBar( const GuiCircleBarDef& def, GuiScene& scene );

    void SetAngle( float degrees );

private:
    bool SetProperty( UtfStringView key, const ValueVariant& value ) override;
    void BuildShape( GuiShape& shape ) override;

    float m_angle;
};

} // namespace Vorl
