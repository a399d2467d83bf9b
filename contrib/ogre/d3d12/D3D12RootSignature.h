#pragma once

#include <array>
#include <map>

#include <contrib/ogre/material/ProgramStage.h>
#include <contrib/ogre/render/HlslCode.h>
#include <platform/d3d12/D3D12.h>
#include <vorl/base/Vector.h>

namespace Ogre
{

/// The root parameters for what programs bind, and which of them serve what. Shaders declare none themselves: their
/// textures take t0 upward, and buffers and then acceleration structures follow; unordered textures take u0 upward,
/// and unordered buffers follow.
class D3D12RootLayout
{
public:
    using Stage = Vorl::ProgramStage;

    static constexpr std::size_t cMaxParameters = 32;

    enum Group
    {
        ConstantBuffers,
        SamplerTable,
        Buffers,
        TextureTable,
        BufferUavs,
        TextureUavTable,
        AccelerationStructures,
        GroupCount
    };

    /// One table of so many descriptors, or so many root views in a row.
    struct Parameters
    {
        UINT first = 0;
        UINT count = 0;
    };

    /// Programs that are absent are null. What the engine cannot bind to them throws.
    static D3D12RootLayout forGraphics(
        const BindingCounts* vertex, const BindingCounts* geometry, const BindingCounts* fragment );
    static D3D12RootLayout forCompute( const BindingCounts& counts );
    /// Of one export, in the order of its shader records; without one, the empty layout of the whole library.
    static D3D12RootLayout forRays( const BindingCounts* exported );

    const Parameters& get( Group group, Stage stage ) const { return m_indices[group][std::size_t( stage )]; }

    D3D12_ROOT_SIGNATURE_FLAGS getFlags() const { return m_flags; }

    /// Equal for layouts that can share a root signature.
    std::uint64_t getHash() const;

    /// Throws, after telling the developer, when Direct3D refuses it. `name` is that of the programs.
    ComPtr<ID3D12RootSignature> createRootSignature( ID3D12Device& device, const std::string& name ) const;

private:
    struct Parameter
    {
        Group group;
        Stage stage;
        UINT firstRegister;
        UINT descriptors; ///< of a table
    };

    void add( Group group, Stage stage, UINT count, UINT firstRegister = 0 );

    D3D12_ROOT_SIGNATURE_FLAGS m_flags = D3D12_ROOT_SIGNATURE_FLAG_NONE;
    UINT m_space = 0;
    Vorl::Vector<Parameter> m_parameters;
    std::array<std::array<Parameters, 5>, GroupCount> m_indices{};
};

} // namespace Ogre
