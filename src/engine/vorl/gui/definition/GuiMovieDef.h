#pragma once

#include <vorl/gui/definition/GuiDef.h>

namespace Vorl
{

/// An item that plays the film of a material.
class GuiMovieDef : public GuiDefKind<GuiMovieDef, GuiDef>
{
public:
    static constexpr const char* cKind = "movie";
    static GuiKeys<GuiMovieDef> GetKeys();

    using GuiDefKind::GuiDefKind;
    GuiMovieDef();

    void CollectMaterials( Vector<UtfString>& materials ) const override { materials.push_back( material ); }

    UtfString material;
    std::uint32_t precached_frames = 8;
    bool repeat = false;
    bool start_paused = false;
    float decoder_priority = 1;
    bool mem_stream = false;
};

} // namespace Vorl
