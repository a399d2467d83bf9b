#include <contrib/ogre/d3d12/D3D12RootSignature.h>

#include <OgreException.h>

#include <contrib/ogre/d3d12/D3D12Result.h>
#include <contrib/ogre/render/HashCombine.h>
#include <platform/com/Blob.h>
#include <vorl/log/DeveloperBox.h>
#include <vorl/report/Debugger.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

#include <directx/d3dx12.h>

namespace Ogre
{
namespace
{

using Stage = D3D12RootLayout::Stage;

struct GroupKind
{
    D3D12_ROOT_PARAMETER_TYPE type;
    D3D12_DESCRIPTOR_RANGE_TYPE range = {};
};

constexpr GroupKind cGroupKinds[] = {
    { D3D12_ROOT_PARAMETER_TYPE_CBV },
    { D3D12_ROOT_PARAMETER_TYPE_DESCRIPTOR_TABLE, D3D12_DESCRIPTOR_RANGE_TYPE_SAMPLER },
    { D3D12_ROOT_PARAMETER_TYPE_SRV },
    { D3D12_ROOT_PARAMETER_TYPE_DESCRIPTOR_TABLE, D3D12_DESCRIPTOR_RANGE_TYPE_SRV },
    { D3D12_ROOT_PARAMETER_TYPE_UAV },
    { D3D12_ROOT_PARAMETER_TYPE_DESCRIPTOR_TABLE, D3D12_DESCRIPTOR_RANGE_TYPE_UAV },
    { D3D12_ROOT_PARAMETER_TYPE_SRV },
};

/// By stage.
constexpr D3D12_SHADER_VISIBILITY cVisibilities[] = { D3D12_SHADER_VISIBILITY_VERTEX,
    D3D12_SHADER_VISIBILITY_PIXEL, D3D12_SHADER_VISIBILITY_GEOMETRY, D3D12_SHADER_VISIBILITY_ALL,
    D3D12_SHADER_VISIBILITY_ALL };

constexpr auto cNoTessellation = D3D12_ROOT_SIGNATURE_FLAG_DENY_HULL_SHADER_ROOT_ACCESS |
                                 D3D12_ROOT_SIGNATURE_FLAG_DENY_DOMAIN_SHADER_ROOT_ACCESS;

[[noreturn]] void refuse( const std::string& reason )
{
    OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "Not Supported : " + reason, "D3D12RootLayout" );
}

/// What a program of the graphics pipeline may not have.
void checkGraphicsProgram( const BindingCounts& counts, Stage stage )
{
    checkGraphicsBindings( counts );
    if ( counts.buffers != 0 && stage != Stage::Vertex )
        refuse( stage == Stage::Geometry ? "buffer SRV not supported"
                                         : "buffer SRV not supported (Graphics Root Signature)" );
}

[[noreturn]] void reportFailure( const std::string& name, const std::string& errors )
{
    const auto answer = Vorl::ShowAssertDialog( Vorl::DeveloperBoxKind::Assertion,
        Vorl::Message( "Failed to compile root signature: ", name ), errors.c_str(), "" );
    if ( answer == Vorl::DeveloperBoxAnswer::Break )
        Vorl::BreakIntoDebugger();
    if ( answer == Vorl::DeveloperBoxAnswer::Abort )
        Vorl::Abort( errors.c_str(), false );
    OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR,
        "Cannot assemble D3D12 high-level shader " + name + " Errors:\n" + errors,
        "D3D12RootSignature::loadFromSource" );
}

} // namespace

void D3D12RootLayout::add( Group group, Stage stage, UINT count, UINT firstRegister )
{
    const bool table = cGroupKinds[group].type == D3D12_ROOT_PARAMETER_TYPE_DESCRIPTOR_TABLE;
    m_indices[group][std::size_t( stage )] = { UINT( m_parameters.size() ), count };
    for ( UINT index = 0; index < ( table ? std::min( count, 1u ) : count ); ++index )
        m_parameters.push_back( { group, stage, firstRegister + index, table ? count : 0 } );
    if ( m_parameters.size() > cMaxParameters )
        refuse(
            "a program binds more than fits into " + std::to_string( cMaxParameters ) + " root parameters" );
}

D3D12RootLayout D3D12RootLayout::forGraphics(
    const BindingCounts* vertex, const BindingCounts* geometry, const BindingCounts* fragment )
{
    D3D12RootLayout layout;
    layout.m_flags = D3D12_ROOT_SIGNATURE_FLAG_ALLOW_INPUT_ASSEMBLER_INPUT_LAYOUT | cNoTessellation;
    const auto admit = [&]( const BindingCounts* counts, Stage stage, D3D12_ROOT_SIGNATURE_FLAGS denial )
    {
        if ( counts )
            checkGraphicsProgram( *counts, stage );
        else
            layout.m_flags |= denial;
        return counts ? *counts : BindingCounts();
    };
    const BindingCounts vs =
        admit( vertex, Stage::Vertex, D3D12_ROOT_SIGNATURE_FLAG_DENY_VERTEX_SHADER_ROOT_ACCESS );
    const BindingCounts fs =
        admit( fragment, Stage::Fragment, D3D12_ROOT_SIGNATURE_FLAG_DENY_PIXEL_SHADER_ROOT_ACCESS );
    const BindingCounts gs =
        admit( geometry, Stage::Geometry, D3D12_ROOT_SIGNATURE_FLAG_DENY_GEOMETRY_SHADER_ROOT_ACCESS );

    layout.add( ConstantBuffers, Stage::Vertex, vs.constantBuffers );
    layout.add( Buffers, Stage::Vertex, vs.buffers, vs.textures );
    layout.add( ConstantBuffers, Stage::Fragment, fs.constantBuffers );
    layout.add( ConstantBuffers, Stage::Geometry, gs.constantBuffers );
    layout.add( TextureTable, Stage::Vertex, vs.textures );
    layout.add( SamplerTable, Stage::Vertex, vs.samplers );
    layout.add( TextureTable, Stage::Geometry, gs.textures );
    layout.add( SamplerTable, Stage::Geometry, gs.samplers );
    layout.add( SamplerTable, Stage::Fragment, fs.samplers );
    layout.add( TextureTable, Stage::Fragment, fs.textures );
    return layout;
}

D3D12RootLayout D3D12RootLayout::forCompute( const BindingCounts& counts )
{
    D3D12RootLayout layout;
    layout.m_flags = cNoTessellation | D3D12_ROOT_SIGNATURE_FLAG_DENY_VERTEX_SHADER_ROOT_ACCESS |
                     D3D12_ROOT_SIGNATURE_FLAG_DENY_GEOMETRY_SHADER_ROOT_ACCESS |
                     D3D12_ROOT_SIGNATURE_FLAG_DENY_PIXEL_SHADER_ROOT_ACCESS;
    layout.add( ConstantBuffers, Stage::Compute, counts.constantBuffers );
    layout.add( SamplerTable, Stage::Compute, counts.samplers );
    layout.add( TextureTable, Stage::Compute, counts.textures );
    layout.add( TextureUavTable, Stage::Compute, counts.textureUavs );
    layout.add( Buffers, Stage::Compute, counts.buffers, counts.textures );
    layout.add( BufferUavs, Stage::Compute, counts.bufferUavs, counts.textureUavs );
    return layout;
}

D3D12RootLayout D3D12RootLayout::forRays( const BindingCounts* exported )
{
    D3D12RootLayout layout;
    if ( !exported )
        return layout;
    const BindingCounts& counts = *exported;
    layout.m_flags = D3D12_ROOT_SIGNATURE_FLAG_LOCAL_ROOT_SIGNATURE;
    layout.m_space = counts.registerSpace;
    layout.add( ConstantBuffers, Stage::RayTracing, counts.constantBuffers );
    layout.add( SamplerTable, Stage::RayTracing, counts.samplers );
    layout.add( TextureUavTable, Stage::RayTracing, counts.textureUavs );
    layout.add( BufferUavs, Stage::RayTracing, counts.bufferUavs, counts.textureUavs );
    layout.add( TextureTable, Stage::RayTracing, counts.textures );
    layout.add( Buffers, Stage::RayTracing, counts.buffers, counts.textures );
    layout.add( AccelerationStructures, Stage::RayTracing, counts.accelerationStructures,
        counts.textures + counts.buffers );
    return layout;
}

std::uint64_t D3D12RootLayout::getHash() const
{
    std::uint64_t hash = hashCombine( 0, m_flags, m_space );
    for ( const Parameter& parameter : m_parameters )
        hash = hashCombine(
            hash, parameter.group, parameter.stage, parameter.firstRegister, parameter.descriptors );
    return hash;
}

ComPtr<ID3D12RootSignature> D3D12RootLayout::createRootSignature(
    ID3D12Device& device, const std::string& name ) const
{
    std::array<D3D12_ROOT_PARAMETER1, cMaxParameters> parameters;
    std::array<D3D12_DESCRIPTOR_RANGE1, cMaxParameters> ranges;
    for ( std::size_t index = 0; index < m_parameters.size(); ++index )
    {
        const auto& [group, stage, firstRegister, descriptors] = m_parameters[index];
        // Compute programs write buffers between the recording and the running of those that read them.
        const bool changes = group == BufferUavs || group == Buffers;
        parameters[index] = { .ParameterType = cGroupKinds[group].type,
            .ShaderVisibility = cVisibilities[std::size_t( stage )] };
        ranges[index] = { cGroupKinds[group].range, descriptors, 0, m_space, D3D12_DESCRIPTOR_RANGE_FLAG_NONE,
            D3D12_DESCRIPTOR_RANGE_OFFSET_APPEND };
        if ( descriptors != 0 )
            parameters[index].DescriptorTable = { 1, &ranges[index] };
        else
            parameters[index].Descriptor = { firstRegister, m_space,
                changes ? D3D12_ROOT_DESCRIPTOR_FLAG_DATA_STATIC_WHILE_SET_AT_EXECUTE
                        : D3D12_ROOT_DESCRIPTOR_FLAG_DATA_STATIC };
    }

    D3D12_FEATURE_DATA_ROOT_SIGNATURE version{ D3D_ROOT_SIGNATURE_VERSION_1_1 };
    if ( FAILED( device.CheckFeatureSupport( D3D12_FEATURE_ROOT_SIGNATURE, &version, sizeof( version ) ) ) )
        version.HighestVersion = D3D_ROOT_SIGNATURE_VERSION_1_0;
    const CD3DX12_VERSIONED_ROOT_SIGNATURE_DESC description(
        UINT( m_parameters.size() ), parameters.data(), 0, nullptr, m_flags );
    ComPtr<ID3DBlob> serialized, errors;
    if ( FAILED( D3DX12SerializeVersionedRootSignature(
             &description, version.HighestVersion, &serialized, &errors ) ) )
        reportFailure( name, std::string( Com::GetBytes( errors.Get() ) ) );

    ComPtr<ID3D12RootSignature> signature;
    checkHResult( device.CreateRootSignature(
        0, serialized->GetBufferPointer(), serialized->GetBufferSize(), IID_PPV_ARGS( &signature ) ) );
    return signature;
}

} // namespace Ogre
