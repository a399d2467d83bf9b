#include <OgreTechnique.h>
#include <gmock/gmock.h>

#include <contrib/ogre/material/AutoParamDataSource.h>
#include <contrib/ogre/material/TestLibrary.h>
#include <contrib/ogre/material/script/ProgramDeclaration.h>
#include <contrib/ogre/material/script/ScriptParser.h>
#include <contrib/ogre/material/script/Translators.h>
#include <support/ReportRecorder.h>

using namespace Vorl;

namespace
{

using Floats = std::vector<float>;
using Cases = std::initializer_list<std::pair<std::string, std::string>>;

struct MaterialScript
    : testing::Test
    , ScriptHost
{
    ~MaterialScript() override { Ogre::MaterialManager::getSingleton().remove( material ); }

    std::vector<ScriptNode> Parse( const std::string& text )
    {
        return ParseScript( "a", text,
            [&]( const std::string& file )
            { return imports.contains( file ) ? std::optional( imports[file] ) : std::nullopt; } );
    }

    std::string GetRefusal( const std::string& text )
    {
        try
        {
            Parse( text );
            return "";
        }
        catch ( const std::exception& exception )
        {
            return exception.what();
        }
    }

    void Translate( const std::string& text )
    {
        TranslateMaterial( Parse( text ).at( 0 ), *material, record, *this );
    }

    /// What it is given begins in the line 2.
    PassRecord& TranslateInPass( const std::string& text )
    {
        Translate( "material m { technique { pass {\n" + text + "\n} } }" );
        return GetPass();
    }

    PassRecord& GetPass( unsigned short index = 0 )
    {
        return PassRecord::Of( *material->getTechnique( 0 )->getPass( index ) );
    }

    void ExpectErrors( const std::string& before, const std::string& after, Cases cases )
    {
        for ( const auto& [text, error] : cases )
        {
            Translate( before + "\n" + text + "\n" + after );
            EXPECT_EQ( reports.TakeAssertions(), Texts{ "a(2): " + error } ) << text;
        }
    }

    const ProgramSlot* FindProgram( const std::string& name ) override
    {
        if ( name == "p" && !program.program )
        {
            const auto block = Parse( "raytracing_program p test {\nincludes_instance_data true\n}" ).at( 0 );
            const Ogre::GpuProgramPtr made = ProgramDeclaration::Read( block )->Create( Ogre::RGN_DEFAULT );
            made->setSource( "float tint 1 4 1 float pair 1 2 1 float m 2 2 1 float lights 1 4 2" );
            made->load();
            program = ProgramSlot( made );
        }
        return name == "p" ? &program : nullptr;
    }

    SharedPtr<const SharedParameters> FindSharedSet( const std::string& ) override { return nullptr; }

    ReportRecorder reports;
    TestLibrary library;
    std::map<std::string, std::string> imports;
    Ogre::MaterialPtr material = Ogre::MaterialManager::getSingleton().create( "m", Ogre::RGN_DEFAULT );
    MaterialRecord record;
    ProgramSlot program;
};

} // namespace

TEST_F( MaterialScript, IsRefusedWholeWithTheLineOfItsFault )
{
    imports["b"] = "import * from \"a\"";
    EXPECT_EQ( GetRefusal( "material a {\n}\nmaterial b\n{\ntechnique {\n}" ),
        "a(4): syntax error: \"{\" is never closed" );
    EXPECT_EQ( GetRefusal( "material a {\n}\n}" ), "a(3): syntax error: \"}\" closes nothing" );
    EXPECT_EQ(
        GetRefusal( std::string( 200'000, '{' ) ), "a(1): syntax error: blocks are nested too deeply" );
    EXPECT_EQ( GetRefusal( "import * from \"b\"" ), "b(1): syntax error: the imports of \"a\" never end" );
    EXPECT_EQ( GetRefusal( "// {\n/* } */ material \"{\" {\n}" ), "" );
}

TEST_F( MaterialScript, SurvivesBasesThatLeadInACircle )
{
    for ( const char* text : { "material a : a {\ntechnique {\n}\n}",
              "material a : b {\n}\nmaterial b : a {\n}", "material a {\ntechnique t : a {\n}\n}" } )
        EXPECT_THAT( GetRefusal( text ), testing::HasSubstr( "is its own base" ) ) << text;
}

TEST_F( MaterialScript, IsRefusedWhereTheLibraryWouldCrashOrDropTheRest )
{
    imports["base"] = "abstract material base {\n}";
    std::string doubling;
    for ( int i = 0; i < 30; ++i )
        doubling += Message( "abstract pass p", i + 1, " : p", i, " p", i, " {\n}\n" ).View();
    const std::pair<std::string, const char*> cases[] = {
        { "material a {\nset $x \"$y\"\nset $y \"1 $x\"\nglow $x\n}",
            "a(3): syntax error: \"$x\" is its own value" },
        { "import bass from \"base\"", "a(1): syntax error: there is no \"bass\" in \"base\"" },
        { "material a {\n}\n\"\nmaterial b {\n}", "a(3): syntax error: a quotation is never closed" },
        { "material a {\n}\n/*\nmaterial b {\n}", "a(3): syntax error: a comment is never closed" },
        { "material a {\n$x {\n}\n}", "a brace belongs to no block" },
        { doubling, "bases are nested too deeply" },
    };
    for ( const auto& [text, refusal] : cases )
        EXPECT_THAT( GetRefusal( text ), testing::HasSubstr( refusal ) ) << text;
    EXPECT_EQ( GetRefusal( "import base from \"base\"\nmaterial a : base {\n}" ), "" );
}

TEST_F( MaterialScript, MayHaveAByteOrderMarkAndWordsNextToBraces )
{
    Translate( "\xEF\xBB\xBFmaterial m {lod_strategy Distance\ntechnique {pass {glow 2}}}" );
    EXPECT_EQ( GetPass().surface.glow, 2 );
}

TEST_F( MaterialScript, TakesBasesAndVariablesFromImports )
{
    imports["base"] = "abstract material base {\ntechnique {\npass {\nglow $glow\n}\n}\n}";
    Translate( "import * from \"base\"\nmaterial m : base {\nset $glow 7\n}" );
    EXPECT_EQ( GetPass().surface.glow, 7 );
}

TEST_F( MaterialScript, HasTheLastWordOverItsPasses )
{
    Translate( R"(material m {
        glow 3
        color 0.5 0.5 0.5
        gbuffer on
        render_group 300
        set_texture_alias skin rock.png 2 0.5
        set_texture_alias skin other.png
        set_texture_alias skni other.png
        technique t { pass p {
            glow 2
            alpha 0.25
            texture_unit skin { }
        } }
        technique t {
            pass p { outline 1 0 0 }
            pass { }
        }
    })" );
    EXPECT_EQ(
        reports.TakeLines(), Texts{ "a(8): no texture_unit of \"m\" has the texture_alias \"skni\"" } );
    ASSERT_EQ( material->getNumTechniques(), 1 );
    ASSERT_EQ( material->getTechnique( 0 )->getNumPasses(), 2 );
    EXPECT_EQ( GetPass().surface.glow, 3 );
    EXPECT_EQ( GetPass().surface.alpha, 0.25f );
    EXPECT_EQ( GetPass().surface.outline, Ogre::ColourValue::Red );
    EXPECT_EQ( GetPass( 1 ).GetPass().getDiffuse(), Ogre::ColourValue( 0.5f, 0.5f, 0.5f ) );
    EXPECT_EQ( GetPass().units[0].textureNames, ( Texts{ "rock_0.png", "rock_1.png" } ) );
    EXPECT_TRUE( record.isGBuffer && !record.isLocked );
    EXPECT_EQ( record.ChooseRenderGroup( 50 ), 44 );
    EXPECT_EQ( record.ChooseRenderGroup( 80 ), 80 );

    const Ogre::MaterialPtr copy = Ogre::MaterialManager::getSingleton().create( "copy", Ogre::RGN_DEFAULT );
    CopyMaterial( *material, copy );
    const PassRecord* copied = PassRecord::Find( *copy->getTechnique( 0 )->getPass( 0 ) );
    ASSERT_TRUE( copied && copied != &GetPass() );
    EXPECT_EQ( copied->surface.alpha, 0.25f );
}

TEST_F( MaterialScript, SetsUpPassesAndUnits )
{
    const PassRecord& pass = TranslateInPass( R"(
        raytracing_feature vegetation
        scene_blend alpha_blend
        specular 1 0 0 20
        colour_write off
        colour_write_g on
        comp_func less
        ref_value 3 4
        alpha_rejection greater 128
        iteration 2 per_n_lights 3 spot
        texture_unit {
            texture a.dds 2darray 4 gamma pf_a8r8g8b8
            tex_address_mode clamp wrap
            filtering linear linear point
            scroll_anim 0.25 0
        }
        texture_unit {
            content_type shared skybox
            binding_type compute
        }
        mask
        glow 9)" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "a(22): number expected: mask" } );
    EXPECT_EQ( pass.surface.glow, 1 ); // a stencil word without a value ends the block
    EXPECT_EQ( pass.raytracingFeature, IdString( "vegetation" ) );
    EXPECT_EQ( pass.stencil.function, Ogre::CMPF_LESS );
    EXPECT_EQ( pass.stencil.reference, 3u );
    const Ogre::ColourBlendState& blend = pass.GetPass().getBlendState();
    EXPECT_EQ( blend.sourceFactor, Ogre::SBF_SOURCE_ALPHA );
    EXPECT_TRUE( blend.writeG && !blend.writeR && !blend.writeA );
    EXPECT_EQ( pass.GetPass().getShininess(), 20 );
    EXPECT_EQ( pass.GetPass().getAlphaRejectValue(), 128 );
    EXPECT_EQ( pass.GetPass().getLightCountPerIteration(), 3 );

    const Ogre::TextureUnitState& unit = *pass.GetPass().getTextureUnitState( 0 );
    EXPECT_EQ(
        pass.units[0].options, ( TextureOptions{ Ogre::TEX_TYPE_2D_ARRAY, 4, Ogre::PF_A8R8G8B8, true } ) );
    EXPECT_EQ( unit.getTextureAddressingMode().v, Ogre::TAM_WRAP );
    EXPECT_EQ( unit.getTextureAddressingMode().w, Ogre::TAM_CLAMP );
    EXPECT_EQ( unit.getTextureFiltering( Ogre::FT_MIP ), Ogre::FO_POINT );
    EXPECT_EQ( GetTextureTransform( unit, 1 ).rows[0].w, 0.75f );
    EXPECT_EQ( pass.units[1].sharedTextureName, IdString( "skybox" ) );
    EXPECT_EQ( pass.units[1].binding, UnitRecord::Binding::Compute );
}

TEST_F( MaterialScript, GivesProgramsTheirValues )
{
    const PassRecord& pass = TranslateInPass( R"(
        shadow_caster_fragment_program_ref p {
            param_named_auto tint TIME 2
            param_named_auto unused world_matrix
            param_named_auto pair time
            param_indexed 1 float 7
            param_named m matrix4x4 1 2 0 0 3 4
            instanced_param_named colour float4 0.5
            param_named float float 1 // stands in its source, as a constant that it does not use
        })" );
    EXPECT_EQ( reports.TakeLines(), Texts{ "a(5): the program \"p\" has no \"unused\"" } );
    EXPECT_FALSE( pass.GetSlot( PassSlot::Fragment ).program );
    const ProgramSlot& slot = pass.GetSlot( PassSlot::ShadowCasterFragment );
    ASSERT_TRUE( slot.shader );
    EXPECT_EQ( slot.shader->getStage(), ProgramStage::RayTracing );
    EXPECT_TRUE( slot.shader->isInstanceDataIncluded() );
    AutoParamDataSource source;
    source.frame.time = 3;
    EXPECT_EQ(
        FillFloats( slot.parameters, source, 14 ), ( Floats{ 6, 0, 0, 0, 7, 0, 0, 0, 1, 3, 0, 0, 2, 4 } ) );
    EXPECT_EQ( slot.parameters.GetInstancedConstant().value, Math::Vector4( 0.5f, 0, 0, 0 ) );
    EXPECT_EQ( FillFloats( program.parameters, source, 1 ), Floats{ 0 } );
}

TEST_F( MaterialScript, ReportsEachFaultInOneLine )
{
    const std::string invalid = "invalid parameters: ";
    ExpectErrors( "", "",
        { { "material m Brick :base { }", invalid + "nothing is done with \"Brick :base\" after the name m: "
                                                    "put names with blanks in quotes, and a "
                                                    "blank on either side of the colon before a base" } } );
    ExpectErrors( "material m {", "}",
        {
            { "glitter 1", "unknown error: token \"glitter\" is not recognized" },
            { "pass { }", "unknown error: token \"pass\" is not recognized" },
            { "nonsense { }", "unknown error: token \"nonsense\" is not recognized" },
            { "outline", "number expected: outline" },
            { "diffuse vertexcolour", invalid + "diffuse requires 3 or 4 colour arguments" },
            { "deform 1 2 3", "fewer parameters expected: deform must have at most 2 argument" },
            { "render_group -1", invalid + "render_group argument must be an unsigned int8 type" },
            { "technique { lod_index x }", invalid + "lod_index cannot accept argument \"x\"" },
        } );
    ExpectErrors( "material m { technique { pass {", "} } }",
        {
            { "colour_write_a 1", invalid + "1 is not a valid boolean" },
            { "illumination_stage decal", invalid + "decal is not a valid IlluminationStage" },
            { "vertex_program_ref q { }", "reference to a non existing object: vertex_program_ref q" },
        } );
    ExpectErrors( "material m { technique { pass { texture_unit {", "} } } }",
        {
            { "texture \"\"", invalid + "\"\" is not a valid texture name" },
            { "anim_texture a.png 30000000 1", invalid + "an animation has at most 4096 frames" },
            { "content_type shared", invalid + "content_type shared must have an additional 1 parameters" },
            { "filtering point point",
                "fewer parameters expected: filtering must have either 1 or 3 arguments" },
            { "scroll 1 x", invalid + "1 and/or x is invalid; both must be numbers" },
            { "wave_xform rotate sine x 2 3 4",
                invalid + "arguments 3, 4, 5, and 6 must be valid numbers; received x, 2, 3, 4" },
            { "colour_op_ex source1 src_manual src_current 1 1",
                invalid + "valid colour expected when src_manual is used" },
            { "alpha_op_ex blend_manual src_texture src_current",
                "number expected: valid number expected when blend_manual is used" },
        } );
    ExpectErrors( "material m { technique { pass { vertex_program_ref p {", "} } } }",
        {
            { "param_named tint float1000000000 1",
                invalid + "float1000000000 is more than the 4 values that tint holds" },
            { "param_named nobody float 1", invalid + "setting of constant failed" },
            { "param_indexed x float 1\nunread", "number expected: parameter index expected" },
            { "param_named_auto tint light_positoin", invalid + "param_named_auto tint light_positoin" },
            { "param_named_auto tint light_position",
                "number expected: extra parameters required by constant definition light_position" },
            { "param_named_auto lights light_position_array 9",
                invalid + "9 is more than the 2 elements that lights holds" },
            { "instanced_param_named a float3 1",
                invalid + "instanced_param_named properties support float4 only" },
            { "shared_params_ref sky", invalid + "sky" },
        } );
    ExpectErrors( "material m { technique { pass { texture_unit { } texture_unit {", "} } } }",
        { { "texture_source ogg_video { }",
            invalid + "only the first texture_unit of the first pass can show a texture_source" } } );
}

TEST_F( MaterialScript, NamesATargetForEachProgram )
{
    const std::string invalid = "invalid parameters: ";
    for ( const auto& [property, error] :
        {
            std::pair( "target ps_5_0", std::string() ),
            { "target ps_6_0", "" },
            { "target ps_5.0", "a(2): " + invalid + "there is no target \"ps_5.0\" for a fragment_program" },
            { "target vs_5_0", "a(2): " + invalid + "there is no target \"vs_5_0\" for a fragment_program" },
            { "", "a(1): " + invalid + "the program \"p\" has no target, such as vs_5_0 or ps_5_0" },
        } )
    {
        const auto block = Parse( "fragment_program p hlsl {\n" + std::string( property ) + "\n}" ).at( 0 );
        EXPECT_EQ( ProgramDeclaration::Read( block ).has_value(), error.empty() );
        EXPECT_EQ( reports.TakeAssertions(), error.empty() ? Texts() : Texts{ error } );
    }
}

TEST_F( MaterialScript, ReadsOnBehindANumberThatIsNone )
{
    TranslateInPass( "texture_unit {\nwave_xform rotate sine x 2 3 4\n}" );
    const auto& effects = GetPass().GetPass().getTextureUnitState( 0 )->getEffects();
    ASSERT_EQ( effects.size(), 1u );
    const Ogre::TextureUnitState::TextureEffect& wave = effects.begin()->second;
    EXPECT_EQ(
        std::tuple( wave.base, wave.frequency, wave.phase, wave.amplitude ), std::tuple( 0, 2, 3, 4 ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST_F( MaterialScript, DefinesSharedSetsWithinTheirLimit )
{
    const auto definitions = TranslateSharedParameters( Parse( R"(shared_params s {
        shared_param_named a float2 [2] 1 2 3
        shared_param_named a int
        shared_param_named b float4 [1000000000]
        shared_param_named c matrix5x2
        shared_param_named d sampler2D
    })" )
                                                            .at( 0 ) );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "a(2): invalid parameters: Wrong number of values supplied for parameter type",
            "a(3): invalid parameters: Constant entry with name 'a' already exists. ",
            "a(4): invalid parameters: b does not fit: a set holds at most 65536 bytes",
            "a(5): invalid parameters: invalid parameter type" } ) );
    ASSERT_EQ( definitions.size(), 2u );
    EXPECT_EQ( definitions[0].values.size(), 4u );
    EXPECT_EQ( definitions[1].values.size(), 4u );
}
