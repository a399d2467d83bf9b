#pragma once

#include <vorl/gui/definition/GuiDef.h>

namespace Vorl
{

/// An item that shows the picture of a material; bars and textured lines derive from it.
class GuiImageDef : public GuiDefKind<GuiImageDef, GuiDef>
{
public:
    static constexpr const char* cKind = "image";
    static constexpr const char* cDefaultMaterial = "gui/default";
    static GuiKeys<GuiImageDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    GuiImageDef() { material = error_material = cDefaultMaterial; }

    void CollectMaterials( Vector<UtfString>& materials ) const override;

    IdString material;
    IdString error_material; ///< shown where the first has no picture
};

/// The base of the items that are drawn in plain colours.
class GuiItemNoTextureDef : public GuiDefKind<GuiItemNoTextureDef, GuiDef>
{
public:
    enum class MaterialMode : std::uint8_t
    {
        Normal,
        Stencil
    };

    static constexpr const char* cKind = cUnsupported;
    static GuiKeys<GuiItemNoTextureDef> GetKeys();

    using GuiDefKind::GuiDefKind;

    SharedPtr<GuiDef> Clone() const override { return nullptr; }

    void CollectMaterials( Vector<UtfString>& materials ) const override;

    /// The built-in material of the mode.
    const char* GetMaterial() const;

    MaterialMode material_mode = MaterialMode::Normal;
};

} // namespace Vorl
