#include <data_page/Materials.h>

#include <algorithm>
#include <iterator>

#include <data_page/Quote.h>

#include <contrib/ogre/material/AutoConstant.h>
#include <contrib/ogre/material/script/PropertyNote.h>

using namespace Vorl;

namespace DataPage
{

namespace
{

constexpr char cOpening[] = R"(## Materials

A `.material` file says how surfaces look, and a `.program` file which shaders draw them; either may hold both. They are scripts of OGRE, with a form of their own: values need no quotes, and each brace has a line to itself. Names count everywhere, whatever the file. A base stands behind a colon, as in `material dark_wood : crate_wood`; its blocks and those of the other count as the same by their places, so that the first `texture_unit` changes the first of the base, and an empty one leaves it as it is.

A material has a `technique`, that has a `pass`, and that names its programs and has a `texture_unit` for each picture:

)";

constexpr char cPrograms[] = R"(### Programs

A block begins with `vertex_program` or `fragment_program`, a name and `hlsl`. It has the path of its `source`, the function `entry_point`, the `target` (`vs_5_0` or `ps_5_0`) and `default_params`. A pass may set them anew where it names the program. Constants that many programs share stand in a block such as `shared_params bloom_shared_params`, each as `shared_param_named cBloomParams float4`.

)";

constexpr char cShaders[] =
    R"(The shaders are HLSL. [`place.hlsl`](../samples/game/data/materials/place.hlsl) and [`paint.hlsl`](../samples/game/data/materials/paint.hlsl) are those of the sample game.

- Matrices stand first: `mul( matrix, position )`. Positions are metres in the world; the depth goes from 0 to 1.
- Vertices of a `.mesh` have `POSITION`, `NORMAL` and `TEXCOORD0`, and with bones `BLENDINDICES` and `BLENDWEIGHT`. Particles have `POSITION`, their centre; `COLOR`; `TEXCOORD0`; and `TEXCOORD1`, the way from the centre to the corner: see [`spark.hlsl`](../samples/game/data/materials/spark.hlsl).
- `register( t0 )` and `register( s0 )` are the first `texture_unit` of the pass, `t1` and `s1` the next. Only fragment programs see pictures.
- `#include` takes a path like that of `source`.
- There are no hull and domain stages, no `AppendStructuredBuffer` and `ConsumeStructuredBuffer`, no arrays of structured buffers, no matrices of whole numbers or bools and no structs that inherit. `any`, `abs`, `lerp` and their like take the rows of a matrix, not the whole, and so does `*` between two that are not square. Braces fill a struct member by member, as in `{ { 0, 1 }, 2 }`.
- Shadow filters such as `SampleCmp` and `GatherCmp` need a `SamplerComparisonState`. It gives 1 where the value is not greater than that in the picture. What else stands in braces behind a sampler does not count: the `texture_unit` says it.
- A mesh throws shadows if its pass has `shadow_caster_vertex_program_ref` and `shadow_caster_fragment_program_ref`. The latter returns the depth, `SV_Position.z`. A unit with `content_type shadow` has that of the sun, and `texture_viewproj_matrix 0` leads from the world into it. Where a camera has no view for shadows, nothing lies in them.
- A single entity can have a constant of its own: from `renderable_custom_parameters` of its [`MeshDesc`](#meshdesc), or by `SetCustomParameter` in code.

)";

constexpr char cValues[] = R"(### What `param_named_auto` follows

An N is the number of a light, a shadow map or a texture unit, from 0; for names with `_array` it is how many. An S is a number of seconds, or a factor. Of the lights, the sun is the first. `fog_params` are the density, the start, the end, and 1 divided by the way between these two.

| type | values |
|---|---|
)";

std::string WriteTable( const char* title, const std::vector<PropertyNote>& notes )
{
    std::string text = std::string( "### " ) + title + "\n\n| key | takes | |\n|---|---|---|\n";
    std::string others;
    for ( const PropertyNote& note : notes )
        if ( note.meaning )
            text += "| `" + note.word + "` | " + note.takes + " | " + note.meaning + " |\n";
        else
            others += ( others.empty() ? "`" : ", `" ) + note.word + "`";
    return text + "\n" + ( others.empty() ? "" : "Read, but to no effect on meshes: " + others + ".\n\n" );
}

std::string WriteAutoConstants()
{
    constexpr std::pair<int, const char*> cTypes[] = { { 16, "`float4x4`" }, { 12, "`float3x4`, for bones" },
        { 4, "`float4`" }, { 3, "`float3`" }, { 2, "`float2`" }, { 1, "`float`" } };
    std::string text;
    for ( const auto& [count, type] : cTypes )
    {
        std::string names;
        for ( const AutoConstant& constant : GetAutoConstants() )
            if ( constant.valueCount == count )
                names.append( names.empty() ? "`" : ", `" )
                    .append( constant.name )
                    .append( constant.extra == AutoConstant::Extra::Index    ? " N`"
                             : constant.extra == AutoConstant::Extra::Factor ? " S`"
                                                                             : "`" );
        text += std::string( "| " ) + type + " | " + names + " |\n";
    }
    return text + "\n";
}

} // namespace

std::string WriteMaterials()
{
    std::vector<PropertyNote> ofPass = GetPassNotes();
    std::ranges::copy( GetSurfaceNotes(), std::back_inserter( ofPass ) );
    return cOpening + Quote( "game/data/materials/yard.material", { "material crate_wood" } ) +
           WriteTable( "`material`", GetMaterialNotes() ) + WriteTable( "`pass`", ofPass ) +
           WriteTable( "`texture_unit`", GetTextureUnitNotes() ) + cPrograms +
           Quote( "game/data/materials/surfaces.program", { "vertex_program rigid" } ) +
           Quote( "game/data/materials/surfaces.program", { "fragment_program lit" } ) + cShaders +
           WriteTable( "`default_params`, and where a pass names a program", GetParameterNotes() ) + cValues +
           WriteAutoConstants();
}

} // namespace DataPage
