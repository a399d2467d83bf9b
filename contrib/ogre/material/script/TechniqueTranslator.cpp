#include <OgreMaterial.h>

#include <contrib/ogre/material/script/Keywords.h>
#include <contrib/ogre/material/script/PropertyTable.h>
#include <contrib/ogre/material/script/Translators.h>

namespace Vorl
{

namespace
{

using enum ScriptError;
using Ogre::Technique;

Technique::IncludeOrExclude ReadRule( ScriptValues& values )
{
    return values.ReadOr( Technique::EXCLUDE, R"(%w cannot accept "%v" as first argument)" );
}

void AddVendorRule( Technique& technique, ScriptValues& values )
{
    const Technique::IncludeOrExclude rule = ReadRule( values );
    const Ogre::GPUVendor vendor = Ogre::RenderSystemCapabilities::vendorFromString( values.node.values[1] );
    if ( vendor != Ogre::GPU_UNKNOWN )
        technique.addGPUVendorRule( vendor, rule );
}

void AddDeviceRule( Technique& technique, ScriptValues& values )
{
    const Technique::IncludeOrExclude rule = ReadRule( values );
    const std::string pattern = *values.Read<std::string>();
    const bool isCaseSensitive =
        !values.AtEnd() &&
        values.ReadOr( false, R"(%w third argument must be "true", "false", "yes", "no", "on", or "off")" );
    technique.addGPUDeviceNameRule( pattern, rule, isCaseSensitive );
}

constexpr PropertyForm cOneName =
    OneWord( R"(%w cannot accept argument "%v")", "%w only supports 1 argument" );
constexpr PropertyForm cMaterialName = OneWord( "", "%w only accepts 1 argument" );

constexpr PropertyRow<Technique> cRows[] = {
    { "scheme", cOneName, Call<&Technique::setSchemeName>() },
    { "lod_index", cOneName, Call<&Technique::setLodIndex>() },
    { "shadow_caster_material", cMaterialName,
        []( Technique& technique, const std::string& name ) { technique.setShadowCasterMaterial( name ); } },
    { "shadow_receiver_material", cMaterialName,
        []( Technique& technique, const std::string& name )
        { technique.setShadowReceiverMaterial( name ); } },
    { "gpu_vendor_rule", { StringExpected, 2, "%w must have 2 arguments", "", 2, "%w must have 2 arguments" },
        Use<AddVendorRule>() },
    { "gpu_device_rule",
        { StringExpected, 3, "%w must have at most 3 arguments", "", 2, "%w must have at least 2 arguments" },
        Use<AddDeviceRule>() },
};

} // namespace

void TranslateTechnique( const ScriptNode& block, Ogre::Material& material, ScriptHost& host )
{
    Technique* technique = block.name.empty() ? nullptr : material.getTechnique( block.name );
    if ( !technique )
        technique = material.createTechnique();
    technique->setName( block.name );
    TranslateBlock( block, cRows, *technique,
        [&]( const ScriptNode& child )
        {
            const bool isPass = child.isBlock && child.word == "pass";
            if ( isPass )
                TranslatePass( child, *technique, host );
            return isPass;
        } );
}

} // namespace Vorl
