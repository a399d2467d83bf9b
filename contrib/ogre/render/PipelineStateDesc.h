#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include <OgreBlendMode.h>
#include <OgreColourValue.h>
#include <OgreCommon.h>

namespace Vorl
{
class ShaderProgram;
}

namespace Ogre
{

struct BlendStateDesc
{
    std::uint64_t getHash() const;

    SceneBlendFactor sourceFactor = SBF_ONE;
    SceneBlendFactor destFactor = SBF_ZERO;
    SceneBlendOperation operation = SBO_ADD;
    bool separateAlpha = false; ///< else the next three do not count
    SceneBlendFactor sourceFactorAlpha = SBF_ONE;
    SceneBlendFactor destFactorAlpha = SBF_ZERO;
    SceneBlendOperation alphaOperation = SBO_ADD;
    bool writeRed = true;
    bool writeGreen = true;
    bool writeBlue = true;
    bool writeAlpha = true;
};

struct RasterizerStateDesc
{
    std::uint64_t getHash() const;

    PolygonMode polygonMode = PM_SOLID;
    CullingMode cullingMode = CULL_CLOCKWISE;
    float depthBiasConstant = 0;
    float depthBiasSlopeScale = 0;
};

/// The library's StencilOperation, which only comes with all of its render system.
enum class StencilAction : std::uint8_t
{
    Keep,
    Zero,
    Replace,
    Increment,
    Decrement,
    IncrementWrap,
    DecrementWrap,
    Invert
};

/// The reference value of the stencil is set on the context.
struct DepthStencilStateDesc
{
    std::uint64_t getHash() const;

    bool depthCheck = true;
    bool depthWrite = true;
    CompareFunction depthFunction = CMPF_LESS_EQUAL;
    bool stencil = false;
    bool twoSided = false; ///< else back faces never pass the stencil test
    std::uint8_t stencilMask = 0xFF;
    CompareFunction stencilFunction = CMPF_ALWAYS_PASS;
    StencilAction stencilFail = StencilAction::Keep;
    StencilAction stencilPass = StencilAction::Keep;
    StencilAction stencilDepthFail = StencilAction::Keep;
};

struct SamplerDesc
{
    std::uint64_t getHash() const;

    FilterOptions minFilter = FO_LINEAR;
    FilterOptions magFilter = FO_LINEAR;
    FilterOptions mipFilter = FO_POINT;
    std::uint32_t maxAnisotropy = 1;
    ColourValue borderColour{ 0, 0, 0, 1 };
    CompareFunction compareFunction = CMPF_ALWAYS_FAIL; ///< this one means that nothing is compared
    TextureAddressingMode addressU = TAM_WRAP;
    TextureAddressingMode addressV = TAM_WRAP;
    TextureAddressingMode addressW = TAM_WRAP;
};

/// What a pipeline state is made of. It hashes its states when it gets them, so make it once and keep it:
///
///     PipelineStateDesc desc( blend, rasterizer, depthStencil, { SamplerDesc() } );
///     desc.vertexProgram = ...;
///     context.setPipelineState( backend.createPipelineState( desc, declaration, &target, type ) );
class PipelineStateDesc
{
public:
    static constexpr std::size_t cMaxSamplers = 16;

    /// Samplers beyond the last unit are reported and left out.
    explicit PipelineStateDesc( const BlendStateDesc& blend = {}, const RasterizerStateDesc& rasterizer = {},
        const DepthStencilStateDesc& depthStencil = {}, std::vector<SamplerDesc> samplers = {} );

    const BlendStateDesc& getBlendState() const { return m_blendState; }

    const RasterizerStateDesc& getRasterizerState() const { return m_rasterizerState; }

    const DepthStencilStateDesc& getDepthStencilState() const { return m_depthStencilState; }

    std::span<const SamplerDesc> getSamplers() const { return m_samplers; }

    /// The same, but with samplers that compare at these units, a bit for each. Those that don't say how give 1 for
    /// what is not greater than in the texture, as shadow maps are read.
    PipelineStateDesc withComparisons( std::uint32_t units ) const;

    std::uint64_t getStateHash() const { return m_stateHash; }

    std::uint64_t getSamplerHash() const { return m_samplerHash; }

    // Loaded programs of the render system in use, or null.
    const Vorl::ShaderProgram* vertexProgram = nullptr;
    const Vorl::ShaderProgram* geometryProgram = nullptr;
    const Vorl::ShaderProgram* fragmentProgram = nullptr;

private:
    BlendStateDesc m_blendState;
    RasterizerStateDesc m_rasterizerState;
    DepthStencilStateDesc m_depthStencilState;
    std::vector<SamplerDesc> m_samplers;
    std::uint64_t m_stateHash;
    std::uint64_t m_samplerHash = 0;
};

/// Programs and states that a context binds with one call. It belongs to the render system, never changes, and
/// serves any number of threads.
class PipelineState
{
public:
    enum class Type
    {
        Graphics,
        GraphicsWithGeometry,
        Compute,
        RayTracing
    };

    virtual ~PipelineState() = default;

    Type getType() const { return m_type; }

    bool isGraphics() const { return m_type < Type::Compute; }

protected:
    explicit PipelineState( Type type )
        : m_type( type )
    {
    }

private:
    const Type m_type;
};

} // namespace Ogre
