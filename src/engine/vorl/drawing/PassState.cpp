#include <vorl/drawing/PassState.h>

#include <OgreMaterial.h>
#include <OgreTechnique.h>

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/render/HlslProgram.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

Ogre::BlendStateDesc DescribeBlending( const Ogre::ColourBlendState& blend )
{
    return { .sourceFactor = blend.sourceFactor,
        .destFactor = blend.destFactor,
        .operation = blend.operation,
        .separateAlpha = blend.sourceFactorAlpha != blend.sourceFactor ||
                         blend.destFactorAlpha != blend.destFactor || blend.alphaOperation != blend.operation,
        .sourceFactorAlpha = blend.sourceFactorAlpha,
        .destFactorAlpha = blend.destFactorAlpha,
        .alphaOperation = blend.alphaOperation,
        .writeRed = blend.writeR,
        .writeGreen = blend.writeG,
        .writeBlue = blend.writeB,
        .writeAlpha = blend.writeA };
}

Ogre::StencilAction ToAction( Ogre::StencilOperation operation )
{
    using namespace Ogre;
    using enum StencilAction;
    constexpr std::pair<StencilOperation, StencilAction> cActions[] = { { SOP_ZERO, Zero },
        { SOP_REPLACE, Replace }, { SOP_INCREMENT, Increment }, { SOP_DECREMENT, Decrement },
        { SOP_INCREMENT_WRAP, IncrementWrap }, { SOP_DECREMENT_WRAP, DecrementWrap },
        { SOP_INVERT, Invert } };
    for ( const auto& [known, action] : cActions )
        if ( known == operation )
            return action;
    return Keep;
}

Ogre::DepthStencilStateDesc DescribeDepth( const Ogre::Pass& pass, const PassStencil& stencil )
{
    return { .depthCheck = pass.getDepthCheckEnabled(),
        .depthWrite = pass.getDepthWriteEnabled(),
        .depthFunction = pass.getDepthFunction(),
        .stencil = stencil.check,
        .twoSided = stencil.twoSided,
        .stencilMask = std::uint8_t( stencil.mask ),
        .stencilFunction = stencil.function,
        .stencilFail = ToAction( stencil.failOperation ),
        .stencilPass = ToAction( stencil.passOperation ),
        .stencilDepthFail = ToAction( stencil.depthFailOperation ) };
}

Ogre::SamplerDesc DescribeSampler( const Ogre::Sampler& sampler )
{
    return { .minFilter = sampler.getFiltering( Ogre::FT_MIN ),
        .magFilter = sampler.getFiltering( Ogre::FT_MAG ),
        .mipFilter = sampler.getFiltering( Ogre::FT_MIP ),
        .maxAnisotropy = sampler.getAnisotropy(),
        .borderColour = sampler.getBorderColour(),
        .compareFunction =
            sampler.getCompareEnabled() ? sampler.getCompareFunction() : Ogre::CMPF_ALWAYS_FAIL,
        .addressU = sampler.getAddressingMode().u,
        .addressV = sampler.getAddressingMode().v,
        .addressW = sampler.getAddressingMode().w };
}

/// A mirrored thing shows its triangles from the other side.
Ogre::CullingMode GetCulling( const Ogre::Pass& pass, bool isMirrored )
{
    const Ogre::CullingMode mode = pass.getCullingMode();
    if ( !isMirrored || mode == Ogre::CULL_NONE )
        return mode;
    return mode == Ogre::CULL_CLOCKWISE ? Ogre::CULL_ANTICLOCKWISE : Ogre::CULL_CLOCKWISE;
}

/// A material's depth bias brings things nearer; that of a pipeline takes them away.
Ogre::PipelineStateDesc DescribeStates( const PassRecord& record, bool isMirrored )
{
    const Ogre::Pass& pass = record.GetPass();
    std::vector<Ogre::SamplerDesc> samplers;
    for ( const Ogre::TextureUnitState* unit : pass.getTextureUnitStates() )
        samplers.push_back( DescribeSampler( *unit->getSampler() ) );
    return Ogre::PipelineStateDesc( DescribeBlending( pass.getBlendState() ),
        { pass.getPolygonMode(), GetCulling( pass, isMirrored ), -pass.getDepthBiasConstant(),
            -pass.getDepthBiasSlopeScale() },
        DescribeDepth( pass, record.stencil ), std::move( samplers ) );
}

bool ReadsHistory( const ProgramSlot& slot )
{
    return slot.parameters.HasAutoConstant( *FindAutoConstant( "prev_world_matrix" ) ) ||
           slot.parameters.HasAutoConstant( *FindAutoConstant( "prev_world_matrix_array_3x4" ) );
}

std::uint32_t GetTexturesRead( const ProgramSlot& fragment )
{
    const auto* program = dynamic_cast<const Ogre::HlslProgram*>( fragment.shader );
    return program && program->getCode() ? program->getCode()->texturesRead : 0;
}

void SetPrograms(
    PassState& state, const ProgramSlot& vertex, const ProgramSlot& geometry, const ProgramSlot& fragment )
{
    if ( !vertex.shader || ( geometry.program && !geometry.shader ) ||
         ( fragment.program && !fragment.shader ) )
        return;
    state.vertex = &vertex;
    state.geometry = geometry.shader ? &geometry : nullptr;
    state.fragment = fragment.shader ? &fragment : nullptr;
    state.desc.vertexProgram = vertex.shader;
    state.desc.geometryProgram = geometry.shader;
    state.desc.fragmentProgram = fragment.shader;
    state.isInstanced = vertex.shader->isInstanceDataIncluded();
    state.texturesRead = GetTexturesRead( fragment );
    state.readsHistory = ReadsHistory( vertex ) || ReadsHistory( geometry ) || ReadsHistory( fragment );
}

struct StatesOfSide
{
    StatesOfSide( const PassRecord& pass, bool isMirrored )
    {
        static constinit std::atomic<std::uint32_t> s_count = 0;
        forCameras = forShadows = { .number = s_count++,
            .isTransparent = pass.GetPass().isTransparent(),
            .desc = DescribeStates( pass, isMirrored ) };
        using enum PassSlot;
        SetPrograms( forCameras, pass.GetSlot( Vertex ), pass.GetSlot( Geometry ), pass.GetSlot( Fragment ) );
        SetPrograms( forShadows, pass.GetSlot( ShadowCasterVertex ), ProgramSlot(),
            pass.GetSlot( ShadowCasterFragment ) );
    }

    PassState forCameras;
    PassState forShadows;
};

struct PassStates final : PassRecord::DrawData
{
    explicit PassStates( const PassRecord& pass )
        : usual( pass, false )
        , mirrored( pass, true )
        , isToBeReported( !usual.forCameras.vertex && !usual.forShadows.vertex )
    {
    }

    const StatesOfSide usual;
    const StatesOfSide mirrored;
    std::atomic<bool> isToBeReported;
    std::atomic<bool> hasReportedRefusal = false;
    std::atomic<bool> hasToldOfTexture = false;
};

PassStates& GetStates( const PassRecord& pass )
{
    return pass.GetDrawData<PassStates>( [&] { return MakeUnique<PassStates>( pass ); } );
}

const Ogre::String& GetMaterialName( const PassRecord& pass )
{
    return pass.GetPass().getParent()->getParent()->getName();
}

void ReportPass( const PassRecord& pass, const char* fault )
{
    Assert( Message( "A pass of the material ", GetMaterialName( pass ), fault ) );
}

} // namespace

const PassState& PassState::Of( const PassRecord& pass, bool isShadowView, bool isMirrored )
{
    PassStates& states = GetStates( pass );
    if ( states.isToBeReported.load( std::memory_order_relaxed ) && states.isToBeReported.exchange( false ) )
        ReportPass( pass, " is not drawn: it has no programs that can run" );
    const StatesOfSide& side = isMirrored ? states.mirrored : states.usual;
    return isShadowView ? side.forShadows : side.forCameras;
}

void PassState::ReportRefusal( const PassRecord& pass )
{
    if ( !GetStates( pass ).hasReportedRefusal.exchange( true ) )
        ReportPass( pass, " is left out of some draws: its programs do not go with them" );
}

void PassState::ReportLackingTexture( const PassRecord& pass, std::size_t unit )
{
    if ( !GetStates( pass ).hasToldOfTexture.exchange( true ) )
        LogWithLocation( Message( "A program of the material ", GetMaterialName( pass ),
            " reads texture unit ", unit, ", for which there is no texture" ) );
}

} // namespace Vorl
