#include <vorl/gui/definition/GuiMovieDef.h>

#include <vorl/gui/definition/GuiImageDef.h>
#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiMovieDef>();

namespace
{

struct FrameCount : GuiForm::Plain
{
    static void Read( UtfStringView text, std::uint32_t& count )
    {
        count = std::uint32_t( std::max( ReadGuiNumber<int>( text ), 0 ) );
    }
};

} // namespace

GuiKeys<GuiMovieDef> GuiMovieDef::GetKeys()
{
    using Def = GuiMovieDef;
    static constexpr GuiKey<Def> cRows[] = { Key<&Def::material>( "material", GuiImageDef::cDefaultMaterial ),
        Key<&Def::precached_frames, FrameCount>( "precache", "8" ).Field( "precached_frames" ),
        Key<&Def::repeat, GuiForm::TrueIfOne>( "repeat", "1" ),
        Key<&Def::start_paused, GuiForm::TrueIfOne>( "paused", "0" ).Field( "start_paused" ),
        Key<&Def::decoder_priority>( "decoder_priority", "1" ),
        Key<&Def::mem_stream, GuiForm::StrictBool>( "mem_stream", "0" ).IfChanged() };
    return cRows;
}

GuiMovieDef::GuiMovieDef()
    : material( GuiImageDef::cDefaultMaterial )
{
}

} // namespace Vorl
