#include <contrib/ogre/material/script/Keywords.h>
#include <contrib/ogre/material/script/PropertyTable.h>
#include <contrib/ogre/material/script/Translators.h>

namespace Vorl
{

namespace
{

using enum ScriptError;
using Unit = Ogre::TextureUnitState;

struct Target
{
    Unit& unit;
    UnitRecord& record;

    operator Unit&() { return unit; }

    operator UnitRecord&() { return record; }
};

void NameTextures( UnitRecord& unit, Ogre::StringVector names, float duration )
{
    unit.content = UnitRecord::Content::Named;
    unit.textureNames = std::move( names );
    unit.duration = duration;
}

std::size_t LimitFrames( std::size_t count, const ScriptNode& place )
{
    if ( count > UnitRecord::cMostFrames )
        place.Report( InvalidParameters, "an animation has at most ", UnitRecord::cMostFrames, " frames" );
    return std::min( count, UnitRecord::cMostFrames );
}

void SetTexture( UnitRecord& unit, ScriptValues& values )
{
    const std::string name = *values.Read<std::string>();
    if ( name.empty() )
        return values.Refuse( "\"\" is not a valid texture name" );
    TextureOptions options;
    while ( const std::optional<std::string> word = values.Read<std::string>() )
        if ( const auto type = ParseWord<Ogre::TextureType>( *word ) )
            options.type = *type;
        else if ( word == "unlimited" )
            options.mipmaps = Ogre::MIP_UNLIMITED;
        else if ( word == "gamma" )
            options.hardwareGamma = true;
        else if ( const auto mipmaps = ParseWord<int>( *word ) )
            options.mipmaps = *mipmaps;
        else
            options.format = Ogre::PixelUtil::getFormatFromName( *word, true );
    NameTexture( unit, name );
    unit.options = options;
}

void SetAnimation( UnitRecord& unit, ScriptValues& values )
{
    const std::vector<std::string>& words = values.node.values;
    const auto count = ParseWord<std::uint32_t>( words[1] );
    const auto duration = ParseWord<float>( count ? words[2] : words.back() );
    if ( !duration )
        return values.node.Report( NumberExpected,
            count
                ? "anim_texture short form requires a texture name, number of frames, and animation duration"
                : words.back() + " is not supported for the duration argument" );
    if ( count )
        NameFrames( unit, words[0], *count, *duration, values.node );
    else
        NameTextures( unit, { words.begin(), words.begin() + LimitFrames( words.size() - 1, values.node ) },
            *duration );
    unit.options.type = Ogre::TEX_TYPE_2D;
}

/// "combinedUVW" and "separateUV" give the same: shaders read cubes by direction.
void SetCube( UnitRecord& unit, ScriptValues& values )
{
    const std::vector<std::string>& words = values.node.values;
    if ( words.size() != 2 && words.size() != 7 )
        return values.Report( FewerParametersExpected, "%w must have at most 7 arguments" );
    NameTextures( unit, { words.begin(), words.end() - 1 }, 0 );
    unit.options.type = Ogre::TEX_TYPE_CUBE_MAP;
}

void SetContent( Target& target, ScriptValues& values )
{
    using enum UnitRecord::Content;
    const auto content = values.Read<UnitRecord::Content>();
    if ( !content )
        return values.Refuse(
            R"(%v is not a valid content type (must be "named" or "shadow" or "compositor"))" );
    target.record.content = *content;
    target.unit.setContentType( content == Shadow       ? Unit::CONTENT_SHADOW
                                : content == Compositor ? Unit::CONTENT_COMPOSITOR
                                                        : Unit::CONTENT_NAMED );
    if ( content != Named )
        target.record.textureNames.clear();

    const std::vector<std::string>& words = values.node.values;
    if ( content == Shared && words.size() == 1 )
        values.Refuse( "%w shared must have an additional 1 parameters" );
    else if ( content == Shared )
        target.record.sharedTextureName = IdString( words[1] );
    else if ( content == Compositor && words.size() == 2 )
        values.Refuse( "%w compositor must have an additional 2 or 3 parameters" );
    else if ( content == Compositor && words.size() > 2 )
        target.unit.setCompositorReference( words[1], words[2],
            words.size() == 4
                ? ScriptValues( values.node, 3 ).ReadOr( 0u, "%v is not a valid integer argument" )
                : 0 );
}

void SetBinding( Target& target, UnitRecord::Binding binding )
{
    target.record.binding = binding;
    target.unit.setBindingType(
        binding == UnitRecord::Binding::Vertex ? Unit::BT_VERTEX : Unit::BT_FRAGMENT );
}

constexpr std::string_view cOrdinals[] = { "first", "second", "third" };

template<class T>
T ReadChoice( ScriptValues& values, int place, T fallback, std::string_view choices )
{
    return values.ReadOr( fallback,
        Message( "%v not supported as ", cOrdinals[place], " argument (must be ", choices, ")" ).View() );
}

void SetAddressing( Unit& unit, ScriptValues& values )
{
    const auto read = [&]( int place, Ogre::TextureAddressingMode fallback )
    {
        return values.AtEnd()
                   ? fallback
                   : ReadChoice( values, place, fallback, R"("wrap", "clamp", "mirror", or "border")" );
    };
    const auto u = read( 0, Ogre::TAM_WRAP );
    const auto v = read( 1, u );
    unit.setTextureAddressingMode( u, v, read( 2, u ) );
}

void SetFiltering( Unit& unit, ScriptValues& values )
{
    if ( values.node.values.size() == 3 )
        for ( int place = 0; const Ogre::FilterType type : { Ogre::FT_MIN, Ogre::FT_MAG, Ogre::FT_MIP } )
            unit.setTextureFiltering( type, ReadChoice( values, place++, Ogre::FO_NONE,
                                                R"("none", "point", "linear", or "anisotropic")" ) );
    else if ( values.node.values.size() != 1 )
        values.Report( FewerParametersExpected, "%w must have either 1 or 3 arguments" );
    else if ( const auto filtering = values.Read<Ogre::TextureFilterOptions>() )
        unit.setTextureFiltering( *filtering );
    else
        values.Refuse(
            R"(%v not supported as first argument (must be "none", "bilinear", "trilinear", or "anisotropic"))" );
}

/// "colour_op_ex" and "alpha_op_ex", which are set whatever is wrong with their values.
void SetOperation( Unit& unit, ScriptValues& values )
{
    const bool isAlpha = values.node.word == "alpha_op_ex";
    const auto operation = values.ReadOr( Ogre::LBX_ADD,
        R"(%v is not a valid first argument (must be "source1", "source2", "modulate", "modulate_x2", )"
        R"("modulate_x4", "add", "add_signed", "add_smooth", "subtract", "blend_diffuse_alpha", )"
        R"("blend_texture_alpha", "blend_current_alpha", "blend_manual", "dotproduct", or "blend_diffuse_colour"))" );
    Ogre::LayerBlendSource sources[] = { Ogre::LBS_CURRENT, Ogre::LBS_TEXTURE };
    for ( int i = 0; i < 2; ++i )
        sources[i] = values.ReadOr( sources[i],
            Message( "%v is not a valid ", cOrdinals[i + 1],
                R"( argument (must be "src_current", "src_texture", "src_diffuse", "src_specular", or "src_manual"))" )
                .View() );

    float factor = 0;
    constexpr std::string_view cNoFactor = "valid number expected when blend_manual is used";
    if ( operation == Ogre::LBX_BLEND_MANUAL && values.AtEnd() )
        values.Report(
            NumberExpected, isAlpha ? cNoFactor : "fourth argument expected when blend_manual is used" );
    else if ( operation == Ogre::LBX_BLEND_MANUAL )
        factor = values.ReadOr( factor, isAlpha ? cNoFactor : "%v is not a valid number argument" );

    constexpr std::string_view cNoColour = "valid colour expected when src_manual is used";
    Ogre::ColourValue colours[] = { Ogre::ColourValue::White, Ogre::ColourValue::White };
    float alphas[2] = {};
    for ( int i = 0; i < 2; ++i )
        if ( sources[i] != Ogre::LBS_MANUAL )
            continue;
        else if ( values.AtEnd() )
            values.Report( NumberExpected, cNoColour );
        else if ( isAlpha )
            alphas[i] = values.ReadOr( 0.0f, cNoColour );
        else if ( const auto colour = values.ReadColour( 3 ) )
            colours[i] = *colour;
        else
            values.Refuse( cNoColour );

    if ( isAlpha )
        unit.setAlphaOperation( operation, sources[0], sources[1], alphas[0], alphas[1], factor );
    else
        unit.setColourOperationEx( operation, sources[0], sources[1], colours[0], colours[1], factor );
}

void SetFallback( Unit& unit, ScriptValues& values )
{
    if ( values.node.values.size() == 2 )
    {
        const auto source = values.Read<Ogre::SceneBlendFactor>();
        const auto destination = values.Read<Ogre::SceneBlendFactor>();
        if ( !source || !destination )
            return values.Refuse( "arguments must be valid scene blend factors" );
        return unit.setColourOpMultipassFallback( *source, *destination );
    }
    const auto type = values.Read<Ogre::SceneBlendType>();
    if ( !type )
        return values.Refuse( "argument must be a valid scene blend type (add, modulate, colour_blend, "
                              "alpha_blend, or replace)" );
    // In the order of the library's SceneBlendType.
    constexpr std::pair<Ogre::SceneBlendFactor, Ogre::SceneBlendFactor> cFactors[] = {
        { Ogre::SBF_SOURCE_ALPHA, Ogre::SBF_ONE_MINUS_SOURCE_ALPHA },
        { Ogre::SBF_SOURCE_COLOUR, Ogre::SBF_ONE_MINUS_SOURCE_COLOUR },
        { Ogre::SBF_ONE, Ogre::SBF_ONE },
        { Ogre::SBF_DEST_COLOUR, Ogre::SBF_ZERO },
        { Ogre::SBF_ONE, Ogre::SBF_ZERO },
    };
    unit.setColourOpMultipassFallback( cFactors[*type].first, cFactors[*type].second );
}

void SetEnvironmentMap( Unit& unit, ScriptValues& values )
{
    if ( ParseWord<bool>( values.node.values[0] ) == false )
        unit.setEnvironmentMap( false );
    else if ( const auto type = values.Read<Unit::EnvMapType>() )
        unit.setEnvironmentMap( true, *type );
    else
        values.Refuse(
            R"(%v is not a valid argument (must be "off", "spherical", "planar", "cubic_reflection", or "cubic_normal"))" );
}

void SetWave( Unit& unit, ScriptValues& values )
{
    const auto type = values.ReadOr( Unit::TT_ROTATE,
        R"(%v is not a valid transform type (must be "scroll_x", "scroll_y", "scale_x", "scale_y", or "rotate"))" );
    const auto wave = values.ReadOr( Ogre::WFT_SINE,
        R"(%v is not a valid waveform type (must be "sine", "triangle", "square", "sawtooth", or "inverse_sawtooth"))" );
    float numbers[4] = {}; // base, frequency, phase, amplitude
    bool areNumbers = true;
    for ( float& number : numbers )
        areNumbers &= values.ReadNumbers( std::span( &number, 1 ) );
    if ( !areNumbers )
        values.Refuse( "arguments 3, 4, 5, and 6 must be valid numbers; received %2, %3, %4, %5" );
    unit.setTransformAnimation( type, wave, numbers[0], numbers[1], numbers[2], numbers[3] );
}

void SetTransform( Unit& unit, ScriptValues& values )
{
    Ogre::Matrix4 matrix = Ogre::Matrix4::IDENTITY;
    for ( std::size_t row = 0; row < 4; ++row )
        if ( !values.ReadNumbers( std::span( matrix[row], 4 ) ) )
            return values.Refuse();
    unit.setTextureTransform( matrix );
}

constexpr PropertyForm TwoNumbers( std::string_view invalid )
{
    return { NumberExpected, 2, "%w must have at most 2 arguments", invalid };
}

constexpr PropertyForm cScroll = TwoNumbers( "%0 and/or %1 is invalid; both must be numbers" );
constexpr PropertyForm cRotate = OneNumber( "%v is not a valid number value" );
constexpr const char* cForMatrix = "for programs, in `texture_matrix`";
constexpr std::string_view cAtLeastThree = "%w must have at least 3 arguments";

constexpr PropertyRow<Target> cRows[] = {
    { "texture", { StringExpected, 5, "%w must have at most 5 arguments" }, Use<SetTexture>(), "",
        "path of a picture, as in `materials/noise.png`; `cubic` behind it for one with six sides" },
    { "anim_texture", { .whenTooFew = StringExpected, .least = 3 }, Use<SetAnimation>(), "",
        "paths of pictures, and the seconds in which all are shown" },
    { "cubic_texture", { StringExpected }, Use<SetCube>(), "",
        "paths of the pictures towards X, -X, Y, -Y, Z and -Z, and `separateUV`" },
    { "texture_alias", OneWord( "" ), Assign<&UnitRecord::alias>(), "for `set_texture_alias`" },
    { "content_type", { NumberExpected, 4, "%w must have at most 4 arguments" }, Use<SetContent>(),
        "in place of a picture: the next of the shadow maps, of which the sun's is the first, or one that "
        "the scene has, such as `skybox`",
        "`shadow`, or `shared` and a name" },
    { "binding_type", OneNumber( R"(%v is not a valid binding type (must be "vertex" or "fragment"))" ),
        Use<SetBinding>() },
    { "tex_coord_set", OneWord( "%v is not supported as an integer argument" ),
        Call<&Unit::setTextureCoordSet>() },

    { "tex_address_mode", { StringExpected }, Use<SetAddressing>(),
        "beyond the edges; up to three, for each direction", "`wrap`, `clamp`, `mirror`, `border`" },
    { "tex_border_colour", { .whenTooFew = NumberExpected, .invalid = "%w only accepts a colour argument" },
        Call<&Unit::setTextureBorderColour>(), "" },
    { "filtering", { StringExpected }, Use<SetFiltering>(), "",
        "`none`, `bilinear`, `trilinear`, `anisotropic`" },
    { "max_anisotropy", OneNumber( "%v is not a valid integer argument" ),
        Call<&Unit::setTextureAnisotropy>(), "" },
    { "mipmap_bias", OneNumber( "%v is not a valid number argument" ), Call<&Unit::setTextureMipmapBias>() },

    { "colour_op",
        OneNumber( R"(%v is not a valid argument (must be "replace", "add", "modulate", or "alpha_blend"))" ),
        Call<&Unit::setColourOperation>() },
    { "colour_op_ex", { StringExpected, 10, "%w must have at most 10 arguments", "", 3, cAtLeastThree },
        Use<SetOperation>() },
    { "alpha_op_ex", { StringExpected, 6, "%w must have at most 6 arguments", "", 3, cAtLeastThree },
        Use<SetOperation>() },
    { "colour_op_multipass_fallback",
        { StringExpected, 2, "colour_op_multiplass_fallback must have at most 2 arguments" },
        Use<SetFallback>() },

    { "env_map", OneWord( "" ), Use<SetEnvironmentMap>() },
    { "scroll", cScroll, Call<&Unit::setTextureScroll>(), cForMatrix, "2 numbers" },
    { "scroll_anim", cScroll, Call<&Unit::setScrollAnimation>(), cForMatrix, "2 numbers" },
    { "rotate", cRotate,
        []( Unit& unit, float degrees ) { unit.setTextureRotate( Ogre::Degree( degrees ) ); }, cForMatrix },
    { "rotate_anim", cRotate, Call<&Unit::setRotateAnimation>(), cForMatrix },
    { "scale", TwoNumbers( "first and second arguments must both be valid number values (received %0, %1)" ),
        Call<&Unit::setTextureScale>(), cForMatrix, "2 numbers" },
    { "wave_xform", { NumberExpected, 6, "%w must have at most 6 arguments", "", 6 }, Use<SetWave>(),
        cForMatrix,
        "`scroll_x`, `scroll_y`, `scale_x`, `scale_y` or `rotate`, then `sine`, `triangle`, `square`, "
        "`sawtooth` or `inverse_sawtooth`, then base, frequency, phase and height" },
    { "transform", { .whenTooFew = NumberExpected, .least = 0 }, Use<SetTransform>(), cForMatrix,
        "16 numbers" },
};

void ReadExternalSource( const ScriptNode& block, UnitRecord::ExternalSource& source )
{
    const std::string& type = block.values.empty() ? block.name : block.values[0];
    if ( type.empty() )
        return block.Report( StringExpected, "texture_source requires a type value" );
    source = { type };
    for ( const ScriptNode& child : block.children )
        if ( child.isBlock )
            child.ReportUnknown();
        else
            source.parameters.emplace_back( child.word, child.JoinValues() );
}

} // namespace

std::vector<PropertyNote> GetTextureUnitNotes()
{
    return GetNotes( cRows );
}

void NameTexture( UnitRecord& unit, const std::string& name )
{
    NameTextures( unit, { name }, 0 );
}

void NameFrames(
    UnitRecord& unit, const std::string& name, std::size_t count, float duration, const ScriptNode& place )
{
    const std::size_t dot = std::min( name.rfind( '.' ), name.size() );
    Ogre::StringVector names( LimitFrames( count, place ), name );
    for ( std::size_t frame = 0; frame < names.size(); ++frame )
        names[frame].insert( dot, '_' + std::to_string( frame ) );
    NameTextures( unit, std::move( names ), duration );
}

void TranslateTextureUnit( const ScriptNode& block, Ogre::Pass& pass )
{
    Unit* unit = block.name.empty() ? nullptr : pass.getTextureUnitState( block.name );
    if ( !unit )
        unit = pass.createTextureUnitState();
    Target target{ *unit, PassRecord::Of( pass ).GetUnit( *unit ) };
    if ( !block.name.empty() )
        unit->setName( block.name );
    if ( target.record.alias.empty() )
        target.record.alias = block.name;
    TranslateBlock( block, cRows, target,
        [&]( const ScriptNode& child )
        {
            const bool isSource = child.isBlock && child.word == "texture_source";
            if ( isSource && ( pass.getIndex() > 0 || pass.getTextureUnitStateIndex( unit ) > 0 ) )
                child.Report( InvalidParameters,
                    "only the first texture_unit of the first pass can show a texture_source" );
            else if ( isSource )
                ReadExternalSource( child, target.record.externalSource );
            return isSource;
        } );
}

} // namespace Vorl
