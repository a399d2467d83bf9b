#pragma once

#include <platform/gpu/Descriptor.h>

namespace Hlsl
{
struct Function;
struct Shader;
struct Spirv;
} // namespace Hlsl

namespace Gpu::Vulkan
{
class PipelineVariants;
}

namespace Gpu
{

using PipelineId = std::uint32_t;

/// Rays take their arguments from the compute stage, and from their records.
enum class Stage : std::uint8_t
{
    Vertex,
    Pixel,
    Geometry,
    Compute
};
inline constexpr std::size_t cStageCount = 4;

/// The registers b, t, u and s.
enum class Register : std::uint8_t
{
    Constants,
    Read,
    Unordered,
    Sampler
};
inline constexpr std::size_t cRegisterKinds = 4;

constexpr Register GetRegister( char letter )
{
    return Register( std::string_view( "btus" ).find( letter ) );
}

inline constexpr unsigned cRegisterCount = 32;

/// Registers that are filled by one address: that of a buffer, or of a table of descriptors.
struct Argument
{
    Register kind = Register::Constants;
    bool table = false;
    unsigned slot = 0;
    unsigned count = 1;
};

/// A shader, or an export of a library, with the registers that it reads and writes.
struct Program
{
    struct Need
    {
        std::string variable;
        Register kind = Register::Constants;
        unsigned slot = 0;
        unsigned constantBytes = 0;
        bool structure = false;
        ViewKind view = ViewKind::Unknown; ///< of textures and typed buffers; other buffers have none
    };

    Program() = default;
    Program( const Hlsl::Shader& shader, const Hlsl::Function& function, std::string_view code );

    std::string sourceName;
    std::string name; ///< of the entry point, export or hit group; empty where a stage has no program
    std::vector<Need> needs;
    std::vector<Argument> recordArguments; ///< what follows its identifier in a shader record
    bool countsVertices = false;
    std::size_t codeHash = 0;
    std::shared_ptr<const Hlsl::Spirv> spirv; ///< copies share it
};

struct InputElement
{
    std::string semantic;
    unsigned index = 0;
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    unsigned slot = 0;
    unsigned offset = 0;
};

/// What is not programmed, in the numbers that both versions of Direct3D use. Depth is never clipped, but clamped to
/// the viewport; a scissor always applies; and all targets blend alike.
struct FixedState
{
    struct Blend
    {
        int source = 0;
        int destination = 0;
        int operation = 0;

        bool operator==( const Blend& ) const = default;
    };

    struct Stencil
    {
        int function = 0;
        int fail = 0;
        int depthFail = 0;
        int pass = 0;

        bool operator==( const Stencil& ) const = default;
    };

    // From the descriptions of either version, whose members have the same names.

    void SetBlend( const auto& target )
    {
        blending = target.BlendEnable;
        colour = { target.SrcBlend, target.DestBlend, target.BlendOp };
        alpha = { target.SrcBlendAlpha, target.DestBlendAlpha, target.BlendOpAlpha };
        writeMask = target.RenderTargetWriteMask;
    }

    void SetDepthStencil( const auto& description )
    {
        depthTest = description.DepthEnable;
        depthWrite = description.DepthWriteMask != 0;
        depthFunction = description.DepthFunc;
        stencil = description.StencilEnable;
        stencilReadMask = description.StencilReadMask;
        stencilWriteMask = description.StencilWriteMask;
        for ( const auto& [side, given] : { std::pair( &frontStencil, &description.FrontFace ),
                  std::pair( &backStencil, &description.BackFace ) } )
            *side = {
                given->StencilFunc, given->StencilFailOp, given->StencilDepthFailOp, given->StencilPassOp };
    }

    void SetRasterizer( const auto& description )
    {
        fillMode = description.FillMode;
        cullMode = description.CullMode;
        frontCounterClockwise = description.FrontCounterClockwise;
        depthBias = description.DepthBias;
        slopeScaledDepthBias = description.SlopeScaledDepthBias;
    }

    bool blending = false;
    Blend colour;
    Blend alpha;
    unsigned writeMask = 0;

    bool depthTest = false;
    bool depthWrite = false;
    int depthFunction = 0;

    bool stencil = false;
    unsigned stencilReadMask = 0;
    unsigned stencilWriteMask = 0;
    Stencil frontStencil;
    Stencil backStencil;

    int fillMode = 0;
    int cullMode = 0;
    bool frontCounterClockwise = false;
    int depthBias = 0;
    float slopeScaledDepthBias = 0;

    bool operator==( const FixedState& ) const = default;
};

struct Pipeline
{
    const Program& GetProgram( Stage stage ) const { return programs[std::size_t( stage )]; }

    std::array<Program, cStageCount> programs;
    std::vector<Program> rayPrograms; ///< exports and hit groups
    std::vector<InputElement> inputs;
    FixedState fixed;
    std::vector<DXGI_FORMAT> targetFormats;
    DXGI_FORMAT depthFormat = DXGI_FORMAT_UNKNOWN;

    mutable std::shared_ptr<Vulkan::PipelineVariants> variants; ///< once something was drawn with it
};

/// How a shader record begins. Zeros stand for no program.
struct ShaderIdentifier
{
    PipelineId pipeline = 0;
    std::uint32_t program = 0; ///< among the ray programs
    std::array<std::uint32_t, 6> unused{};
};

} // namespace Gpu
