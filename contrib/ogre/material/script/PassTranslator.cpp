#include <contrib/ogre/material/script/Keywords.h>
#include <contrib/ogre/material/script/SurfaceRows.h>
#include <contrib/ogre/material/script/Translators.h>

namespace Vorl
{

namespace
{

using enum ScriptError;
using Ogre::Pass;
using Factor = Ogre::SceneBlendFactor;

struct Target
{
    Pass& pass;
    PassRecord& record;

    operator Pass&() { return pass; }

    operator PassStencil&() { return record.stencil; }
};

/// Whether the colour is to come from the vertices.
bool TrackVertices( Pass& pass, const ScriptValues& values, Ogre::TrackVertexColourEnum colour )
{
    if ( values.node.values[0] != "vertexcolour" )
        return false;
    pass.setVertexColourTracking( pass.getVertexColourTracking() | colour );
    return true;
}

template<void ( Pass::*Setter )( const Ogre::ColourValue& ), Ogre::TrackVertexColourEnum Tracked>
void SetColour( Pass& pass, ScriptValues& values )
{
    if ( TrackVertices( pass, values, Tracked ) )
        return;
    if ( const auto colour = values.ReadColour() )
        ( pass.*Setter )( *colour );
    else
        values.node.Report( InvalidParameters, Tracked == Ogre::TVC_DIFFUSE ? "diffuse" : values.node.word,
            R"( requires 3 or 4 colour arguments, or a "vertexcolour" directive)" );
}

/// The shininess comes last.
void SetSpecular( Pass& pass, ScriptValues& values )
{
    const std::size_t count = values.node.values.size();
    if ( TrackVertices( pass, values, Ogre::TVC_SPECULAR ) )
        values.Read<std::string>();
    else if ( count < 4 )
        return values.Report( NumberExpected, "%w expects at least 4 arguments" );
    else if ( const auto colour = values.ReadColour( count - 1 ) )
        pass.setSpecular( *colour );
    else
        return values.Refuse( "%w must have first 3 arguments be a valid colour" );
    if ( !values.AtEnd() )
        pass.setShininess(
            values.ReadOr( pass.getShininess(), R"(%w does not support "%v" as its shininess)" ) );
}

void SetBlend( Pass& pass, ScriptValues& values )
{
    if ( values.node.values.size() == 1 )
    {
        if ( const auto type = values.Read<Ogre::SceneBlendType>() )
            return pass.setSceneBlending( *type );
        return values.Refuse( R"(%w does not support "%v" for argument 1)" );
    }
    const auto source = values.Read<Factor>();
    const auto destination = values.Read<Factor>();
    if ( !source || !destination )
        return values.Refuse( R"(%w does not support "%0" and "%1" as arguments)" );
    pass.setSceneBlending( *source, *destination );
}

void SetSeparateBlend( Pass& pass, ScriptValues& values )
{
    if ( values.node.values.size() == 3 )
        return values.Report( NumberExpected, "%w must have 2 or 4 arguments" );
    if ( values.node.values.size() == 4 )
    {
        const std::optional<Factor> factors[] = {
            values.Read<Factor>(), values.Read<Factor>(), values.Read<Factor>(), values.Read<Factor>() };
        if ( std::count( factors, factors + 4, std::nullopt ) > 0 )
            return values.Refuse( "one of the arguments to %w is not a valid scene blend factor directive" );
        return pass.setSeparateSceneBlending( *factors[0], *factors[1], *factors[2], *factors[3] );
    }
    const auto colour = values.Read<Ogre::SceneBlendType>();
    const auto alpha = values.Read<Ogre::SceneBlendType>();
    if ( colour && alpha )
        return pass.setSeparateSceneBlending( *colour, *alpha );
    values.Refuse(
        colour ? R"(%w does not support "%1" as argument 2)" : R"(%w does not support "%0" as argument 1)" );
    values.endsBlock = true;
}

void SetAlphaRejection( Pass& pass, ScriptValues& values )
{
    const auto function = values.Read<Ogre::CompareFunction>();
    if ( !function )
        return values.Refuse( "%v is not a valid CompareFunction" );
    const auto value = values.AtEnd() ? pass.getAlphaRejectValue() : values.Read<std::uint32_t>();
    if ( !value )
        return values.Refuse( "%v is not a valid integer" );
    pass.setAlphaRejectFunction( *function );
    pass.setAlphaRejectValue( std::uint8_t( *value ) );
}

void SetSorting( Pass& pass, ScriptValues& values )
{
    const bool isForced = values.node.values[0] == "force";
    const std::optional<bool> isSorted = isForced ? true : values.Read<bool>();
    if ( !isSorted )
        return values.Refuse( "%v must be boolean or force" );
    pass.setTransparentSortingEnabled( *isSorted );
    pass.setTransparentSortingForced( isForced );
}

void SetFog( Pass& pass, ScriptValues& values )
{
    const auto overrides = values.Read<bool>();
    if ( !overrides )
        return values.Refuse( "%v is not a valid boolean" );
    const auto mode = values.AtEnd() ? Ogre::FOG_NONE : values.Read<Ogre::FogMode>();
    if ( !mode )
        return values.Refuse( "%v is not a valid FogMode" );
    const auto colour = values.AtEnd() ? Ogre::ColourValue::White : values.ReadColour( 3 );
    if ( !colour )
        return values.Refuse( "%2 is not a valid colour" );
    float numbers[] = { 0.001f, 0, 1 }; // density, start, end
    values.endsBlock = !values.ReadNumbers<float>( numbers );
    if ( values.endsBlock )
        return values.Refuse( "%v is not a valid number" );
    pass.setFog( *overrides, *mode, *colour, numbers[0], numbers[1], numbers[2] );
}

template<int Channel>
void SetChannelWrite( Pass& pass, bool isWritten )
{
    bool channels[4];
    pass.getColourWriteEnabled( channels[0], channels[1], channels[2], channels[3] );
    channels[Channel] = isWritten;
    pass.setColourWriteEnabled( channels[0], channels[1], channels[2], channels[3] );
}

/// "once", "once_per_light [type]", "N", "N per_light [type]" or "N per_n_lights M [type]".
void SetIteration( Pass& pass, ScriptValues& values )
{
    const std::string first = *values.Read<std::string>();
    if ( first == "once" )
        return pass.setIteratePerLight( false );
    if ( first != "once_per_light" )
    {
        const auto count = ParseWord<std::uint32_t>( first );
        if ( !count )
            return values.Refuse();
        pass.setPassIterationCount( *count );
        const std::optional<std::string> unit = values.Read<std::string>();
        if ( unit == "per_n_lights" )
        {
            const auto lights = values.Read<std::uint32_t>();
            if ( !lights )
                return values.Report( NumberExpected, "%v is not a valid number" );
            pass.setLightCountPerIteration( *lights );
        }
        else if ( unit != "per_light" )
            return unit ? values.Refuse() : void();
    }
    if ( values.AtEnd() )
        pass.setIteratePerLight( true, false );
    else if ( const auto type = values.Read<Ogre::Light::LightTypes>() )
        pass.setIteratePerLight( true, true, *type );
    else
        values.Refuse( "%v is not a valid light type (point, directional, or spot)" );
}

void SetPointAttenuation( Pass& pass, bool on, std::optional<float> constant, std::optional<float> linear,
    std::optional<float> quadratic )
{
    pass.setPointAttenuation( on, constant.value_or( 0 ), linear.value_or( 1 ), quadratic.value_or( 0 ) );
}

constexpr PropertyForm cDiffuse{ NumberExpected, 4, "diffuse must have at most 4 arguments" };
constexpr PropertyForm cWrite =
    OneWord( "%v is not a valid boolean", "colour_write must have at most 1 argument" );
constexpr PropertyForm cStencilWord{ .whenTooFew = StringExpected, .tooFewEndsBlock = true };
constexpr PropertyForm cStencilNumber{ .whenTooFew = NumberExpected, .tooFewEndsBlock = true };
constexpr std::string_view cAtMostTwo = "%w must have at most 2 arguments";
constexpr std::string_view cAtMostFour = "%w must have at most 4 arguments";

constexpr PropertyRow<Target> cRows[] = {
    { "raytracing_feature", cSurfaceNumber,
        []( Target& target, const std::string& name )
        { target.record.raytracingFeature = IdString( name ); } },

    { "ambient", { NumberExpected, 4, "%w must have at most 4 parameters" },
        Use<SetColour<&Pass::setAmbient, Ogre::TVC_AMBIENT>>(), cForPrograms, "colour" },
    { "diffuse", cDiffuse, Use<SetColour<&Pass::setDiffuse, Ogre::TVC_DIFFUSE>>(), cForPrograms, "colour" },
    { "color", cDiffuse, Use<SetColour<&Pass::setDiffuse, Ogre::TVC_DIFFUSE>>(), "the same as `diffuse`",
        "colour" },
    { "emissive", { NumberExpected, 4, cAtMostFour },
        Use<SetColour<&Pass::setEmissive, Ogre::TVC_EMISSIVE>>(), cForPrograms, "colour" },
    { "specular", { NumberExpected, 5, "%w must have at most 5 arguments" }, Use<SetSpecular>(), cForPrograms,
        "colour, and the shininess as a number" },

    { "scene_blend", { StringExpected, 2, "%w supports at most 2 arguments" }, Use<SetBlend>(),
        "how it mixes with what is behind; anything but `replace` is drawn last, from far to near",
        "`add`, `modulate`, `colour_blend`, `alpha_blend` or `replace`, or two factors, for itself and for "
        "what is there, such as `src_alpha one`" },
    { "separate_scene_blend", { StringExpected, 4, "%w must have 2 or 4 arguments" }, Use<SetSeparateBlend>(),
        "", "the same for colour and alpha" },
    { "scene_blend_op", cOneValue, Call<&Pass::setSceneBlendingOperation>(), "" },
    { "separate_scene_blend_op",
        { StringExpected, 2, "%w must have 2 arguments", cOneValue.invalid, 2, "%w must have 2 arguments" },
        Call<&Pass::setSeparateSceneBlendingOperation>(), "", "the same for colour and alpha" },
    { "alpha_rejection", { StringExpected, 2, cAtMostTwo }, Use<SetAlphaRejection>() },
    { "alpha_to_coverage", cOneValue, Call<&Pass::setAlphaToCoverageEnabled>() },
    { "transparent_sorting", cOneValue, Use<SetSorting>() },
    { "colour_write", cWrite, []( Pass& pass, bool on ) { pass.setColourWriteEnabled( on ); }, "" },
    { "colour_write_r", cWrite, Use<SetChannelWrite<0>>(), "" },
    { "colour_write_g", cWrite, Use<SetChannelWrite<1>>(), "" },
    { "colour_write_b", cWrite, Use<SetChannelWrite<2>>(), "" },
    { "colour_write_a", cWrite, Use<SetChannelWrite<3>>(), "" },

    { "depth_check", cOneValue, Call<&Pass::setDepthCheckEnabled>(), "whether what is nearer hides it" },
    { "depth_write", cOneValue, Call<&Pass::setDepthWriteEnabled>(),
        "whether it hides what is behind it; `off` suits what one sees through" },
    { "depth_func", cOneValue, Call<&Pass::setDepthFunction>(), "" },
    { "depth_bias", { NumberExpected, 2, cAtMostTwo, R"(%w does not support "%v" for argument 1)" },
        []( Pass& pass, float bias, std::optional<float> slope )
        { pass.setDepthBias( bias, slope.value_or( 0 ) ); },
        "brings it nearer, the second where it is seen aslant", "a number or two" },
    { "iteration_depth_bias", cOneValue, Call<&Pass::setIterationDepthBias>() },

    { "check", cStencilWord, Assign<&PassStencil::check>(), "the stencil, as do the next ones" },
    { "comp_func", cStencilWord, Assign<&PassStencil::function>(), "" },
    { "ref_value", cStencilNumber, Assign<&PassStencil::reference>(), "" },
    { "mask", cStencilNumber, Assign<&PassStencil::mask>(), "" },
    { "fail_op", cStencilWord, Assign<&PassStencil::failOperation>(), "" },
    { "depth_fail_op", cStencilWord, Assign<&PassStencil::depthFailOperation>(), "" },
    { "pass_op", cStencilWord, Assign<&PassStencil::passOperation>(), "" },
    { "two_sided", cStencilWord, Assign<&PassStencil::twoSided>(), "" },

    { "cull_hardware", cOneValue, Call<&Pass::setCullingMode>(), "`none` shows triangles from both sides" },
    { "cull_software", cOneValue, Call<&Pass::setManualCullingMode>() },
    { "polygon_mode", cOneValue, Call<&Pass::setPolygonMode>(), "" },
    { "polygon_mode_overrideable", cOneValue, Call<&Pass::setPolygonModeOverrideable>() },
    { "normalise_normals", cOneValue, Call<&Pass::setNormaliseNormals>() },
    { "shading", cOneValue, Call<&Pass::setShadingMode>() },
    { "fog_override", { StringExpected, 8, "%w must have at most 8 arguments" }, Use<SetFog>() },

    { "lighting", cOneValue, Call<&Pass::setLightingEnabled>() },
    { "light_scissor", cOneValue, Call<&Pass::setLightScissoringEnabled>() },
    { "light_clip_planes", cOneValue, Call<&Pass::setLightClipPlanesEnabled>() },
    { "illumination_stage", OneWord( "%v is not a valid IlluminationStage" ),
        Call<&Pass::setIlluminationStage>() },
    { "max_lights", cOneValue, Call<&Pass::setMaxSimultaneousLights>() },
    { "start_light", cOneValue, Call<&Pass::setStartLight>() },
    { "iteration", { StringExpected }, Use<SetIteration>() },

    { "point_size", cOneValue, Call<&Pass::setPointSize>() },
    { "point_sprites", cOneValue, Call<&Pass::setPointSpritesEnabled>() },
    { "point_size_attenuation", { StringExpected, 4, cAtMostFour, cOneValue.invalid },
        Use<SetPointAttenuation>() },
    { "point_size_min", cOneValue, Call<&Pass::setPointMinSize>() },
    { "point_size_max", cOneValue, Call<&Pass::setPointMaxSize>() },
};

void TranslateReference( const ScriptNode& block, ProgramSlot& slot, ScriptHost& host )
{
    if ( block.name.empty() )
        return block.Report( ObjectNameExpected );
    const ProgramSlot* defaults = host.FindProgram( block.name );
    if ( !defaults )
        return block.Report( NonExistingObject );
    slot = *defaults;
    if ( slot.shader )
        TranslateParameters( block, slot, host );
}

/// False for what the table has to know.
bool TranslateChild( const ScriptNode& child, Target& target, ScriptHost& host )
{
    ScriptValues values( child );
    if ( const auto* row = FindSurfaceRow( child ) )
        row->Apply( target.record.surface, values );
    else if ( !child.isBlock )
        return false;
    else if ( const auto slot = ParseWord<PassSlot>( child.word ) )
        TranslateReference( child, target.record.GetSlot( *slot ), host );
    else if ( child.word == "texture_unit" )
        TranslateTextureUnit( child, target.pass );
    else
        return false;
    return true;
}

} // namespace

std::vector<PropertyNote> GetPassNotes()
{
    return GetNotes( cRows );
}

void TranslatePass( const ScriptNode& block, Ogre::Technique& technique, ScriptHost& host )
{
    Pass* pass = block.name.empty() ? nullptr : technique.getPass( block.name );
    if ( !pass )
        pass = technique.createPass();
    if ( !block.name.empty() )
        pass->setName( block.name );
    Target target{ *pass, PassRecord::Of( *pass ) };
    TranslateBlock( block, cRows, target,
        [&]( const ScriptNode& child ) { return TranslateChild( child, target, host ); } );
}

} // namespace Vorl
