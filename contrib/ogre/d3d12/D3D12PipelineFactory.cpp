#include <contrib/ogre/d3d12/D3D12PipelineFactory.h>

#include <contrib/ogre/d3d12/D3D12Gpu.h>
#include <contrib/ogre/render/HashCombine.h>
#include <contrib/ogre/render/HlslProgram.h>
#include <contrib/ogre/render/StateTables.h>
#include <platform/com/WideText.h>
#include <vorl/base/StringHash.h>

#include <directx/d3dx12.h>

namespace Ogre
{
namespace
{

/// Each any-hit export is a hit group of its own: "anyhitOpaque" is "hitgroupOpaque".
constexpr std::string_view cAnyHit = "anyhit";
constexpr std::string_view cHitGroup = "hitgroup";

constexpr const char* cPrograms = "these programs together";

constexpr UINT cPayloadSize = 8;
constexpr UINT cAttributeSize = 8;
constexpr UINT cRecursionDepth = 1;

const HlslCode& getCode( const HlslProgram& program )
{
    if ( !program.getCode() )
        OGRE_EXCEPT( Exception::ERR_INVALID_STATE, "The program " + program.getName() + " is not loaded",
            "D3D12PipelineFactory" );
    return *program.getCode();
}

const BindingCounts* getBindings( const HlslProgram* program )
{
    return program ? &getCode( *program ).bindings : nullptr;
}

D3D12_SHADER_BYTECODE getBytecode( const HlslProgram* program )
{
    return program
               ? D3D12_SHADER_BYTECODE{ getCode( *program ).bytes.data(), getCode( *program ).bytes.size() }
               : D3D12_SHADER_BYTECODE();
}

String getName( const HlslProgram* program )
{
    return program ? program->getName() : String();
}

D3D12_PRIMITIVE_TOPOLOGY_TYPE getTopologyType( DrawOperation::Type type )
{
    if ( type == RenderOperation::OT_POINT_LIST )
        return D3D12_PRIMITIVE_TOPOLOGY_TYPE_POINT;
    const bool lines = type == RenderOperation::OT_LINE_LIST || type == RenderOperation::OT_LINE_STRIP;
    return lines ? D3D12_PRIMITIVE_TOPOLOGY_TYPE_LINE : D3D12_PRIMITIVE_TOPOLOGY_TYPE_TRIANGLE;
}

/// Also tells the state which slots that takes.
Vorl::Vector<D3D12_INPUT_ELEMENT_DESC> describeInputLayout(
    const HlslProgram* program, const VertexDeclaration* declaration, D3D12PipelineState& state )
{
    Vorl::Vector<D3D12_INPUT_ELEMENT_DESC> elements;
    if ( !program )
        return elements;
    for ( const HlslCode::Parameter& input : getCode( *program ).inputs )
    {
        if ( input.generated )
            continue;
        const VertexElement* element =
            declaration ? findVertexElement( *declaration, input.semantic, input.index ) : nullptr;
        if ( !element )
            OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR,
                "Unable to set D3D12 vertex declarationBound shader name: " + program->getName() +
                    ", which reads " + input.semantic + std::to_string( input.index ),
                "D3D12InputLayout::D3D12InputLayout" );
        const UINT slot = element->getSource();
        if ( slot >= D3D12PipelineState::cMaxInputSlots )
            OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "m_inputLayoutMaxSlot < OGRE_MAX_INPUT_SLOTS",
                "D3D12InputLayout::D3D12InputLayout" );
        elements.push_back( { input.semantic.c_str(), input.index,
            getVertexElementFormat( element->getType() ), slot, UINT( element->getOffset() ) } );
        state.inputSlots |= 1u << slot;
        state.vertexSizes[slot] = UINT( declaration->getVertexSize( element->getSource() ) );
    }
    return elements;
}

} // namespace

ID3D12RootSignature* D3D12PipelineFactory::getRootSignature(
    const D3D12RootLayout& layout, const String& name )
{
    ComPtr<ID3D12RootSignature>& signature = m_rootSignatureMap[layout.getHash()];
    if ( !signature )
    {
        signature = layout.createRootSignature( m_gpu.getD3D12Device(), name );
        signature->SetName( Com::ToWide( name ).c_str() );
    }
    return signature.Get();
}

D3D12_GPU_DESCRIPTOR_HANDLE D3D12PipelineFactory::getSamplerTable(
    const PipelineStateDesc& desc, UINT needed )
{
    // A program with more samplers than its description gets plain ones for the rest.
    const std::span<const SamplerDesc> samplers = desc.getSamplers();
    const UINT count = std::max( UINT( samplers.size() ), needed );
    D3D12_GPU_DESCRIPTOR_HANDLE& table = m_samplerTableMap[hashCombine( desc.getSamplerHash(), count )];
    if ( table.ptr )
        return table;

    D3D12DescriptorHeaps& heaps = m_gpu.getDescriptorHeaps();
    D3D12DescriptorHeaps::Range range =
        heaps.allocateDescriptorRange( D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER, count );
    for ( UINT index = 0; index < count; ++index )
    {
        const auto sampler =
            describeSampler<D3D12_SAMPLER_DESC>( index < samplers.size() ? samplers[index] : SamplerDesc() );
        m_gpu.getD3D12Device().CreateSampler( &sampler, range.cpu );
        range.cpu.ptr += heaps.getIncrementSize( D3D12_DESCRIPTOR_HEAP_TYPE_SAMPLER );
    }
    return table = range.gpu;
}

std::unique_ptr<D3D12PipelineState> D3D12PipelineFactory::begin( PipelineState::Type type,
    D3D12RootLayout layout, const String& name, const PipelineStateDesc& desc,
    std::span<const BindingCounts* const> programs )
{
    auto state = std::make_unique<D3D12PipelineState>( type, std::move( layout ) );
    UINT samplers = 0;
    for ( const BindingCounts* counts : programs )
        if ( counts )
        {
            samplers = std::max( samplers, counts->samplers );
            state->textureCount = std::max( state->textureCount, counts->textures );
        }
    state->rootSignature = getRootSignature( state->layout, name );
    state->samplerTable = getSamplerTable( desc, samplers );
    return state;
}

std::unique_ptr<D3D12PipelineState> D3D12PipelineFactory::createGraphics( const PipelineStateDesc& desc,
    const GraphicsPrograms& programs, const VertexDeclaration* declaration, const DrawTarget* target,
    DrawOperation::Type operationType )
{
    using enum D3D12RootLayout::Stage;
    const std::array bindings{
        getBindings( programs.vertex ), getBindings( programs.geometry ), getBindings( programs.fragment ) };
    auto state = begin(
        programs.geometry ? PipelineState::Type::GraphicsWithGeometry : PipelineState::Type::Graphics,
        D3D12RootLayout::forGraphics( bindings[0], bindings[1], bindings[2] ),
        getName( programs.vertex ) + ' ' + getName( programs.geometry ) + ' ' + getName( programs.fragment ),
        desc, bindings );
    state->requiresAdjacency = programs.geometry && programs.geometry->isAdjacencyInfoRequired();
    state->textureState = D3D12_RESOURCE_STATE_PIXEL_SHADER_RESOURCE;
    if ( state->layout.get( D3D12RootLayout::TextureTable, Vertex ).count ||
         state->layout.get( D3D12RootLayout::TextureTable, Geometry ).count )
        state->textureState |= D3D12_RESOURCE_STATE_NON_PIXEL_SHADER_RESOURCE;

    const auto inputs = describeInputLayout( programs.vertex, declaration, *state );
    D3D12_GRAPHICS_PIPELINE_STATE_DESC description{ .pRootSignature = state->rootSignature.Get(),
        .VS = getBytecode( programs.vertex ),
        .PS = getBytecode( programs.fragment ),
        .GS = getBytecode( programs.geometry ),
        .BlendState = describeBlend<D3D12_BLEND_DESC>( desc.getBlendState() ),
        .SampleMask = ~0u,
        .RasterizerState = describeRasterizer<D3D12_RASTERIZER_DESC>( desc.getRasterizerState() ),
        .DepthStencilState = describeDepthStencil<D3D12_DEPTH_STENCIL_DESC>( desc.getDepthStencilState() ),
        .InputLayout = { inputs.data(), UINT( inputs.size() ) },
        .PrimitiveTopologyType = getTopologyType( operationType ),
        .SampleDesc = { 1, 0 } };
    if ( target )
    {
        description.NumRenderTargets = UINT( target->getColourFormats().size() );
        std::ranges::copy( target->getColourFormats(), description.RTVFormats );
        description.DSVFormat =
            target->getDepthBuffer() ? target->getDepthBuffer()->getFormat() : DXGI_FORMAT_UNKNOWN;
    }
    checkRefusal( m_gpu.getD3D12Device(),
        m_gpu.getD3D12Device().CreateGraphicsPipelineState(
            &description, IID_PPV_ARGS( &state->pipelineObject ) ),
        cPrograms );
    return state;
}

std::unique_ptr<D3D12PipelineState> D3D12PipelineFactory::createCompute(
    const PipelineStateDesc& desc, const HlslProgram& program )
{
    const std::array bindings{ getBindings( &program ) };
    auto state = begin( PipelineState::Type::Compute, D3D12RootLayout::forCompute( *bindings[0] ),
        program.getName(), desc, bindings );
    const D3D12_COMPUTE_PIPELINE_STATE_DESC description{
        state->rootSignature.Get(), getBytecode( &program ) };
    checkRefusal( m_gpu.getD3D12Device(),
        m_gpu.getD3D12Device().CreateComputePipelineState(
            &description, IID_PPV_ARGS( &state->pipelineObject ) ),
        cPrograms );
    return state;
}

std::unique_ptr<D3D12PipelineState> D3D12PipelineFactory::createRayTracing(
    const PipelineStateDesc& desc, const HlslProgram& library )
{
    std::array<const BindingCounts*, cExportKinds.size()> exports;
    std::ranges::transform( getCode( library ).exports, exports.begin(),
        []( const auto& counts ) { return counts ? &*counts : nullptr; } );
    auto state = begin( PipelineState::Type::RayTracing, D3D12RootLayout::forRays( nullptr ),
        library.getName() + "_global", desc, exports );

    CD3DX12_STATE_OBJECT_DESC description( D3D12_STATE_OBJECT_TYPE_RAYTRACING_PIPELINE );
    auto* code = description.CreateSubobject<CD3DX12_DXIL_LIBRARY_SUBOBJECT>();
    const D3D12_SHADER_BYTECODE bytecode = getBytecode( &library );
    code->SetDXILLibrary( &bytecode );
    description.CreateSubobject<CD3DX12_RAYTRACING_SHADER_CONFIG_SUBOBJECT>()->Config(
        cPayloadSize, cAttributeSize );
    description.CreateSubobject<CD3DX12_RAYTRACING_PIPELINE_CONFIG_SUBOBJECT>()->Config( cRecursionDepth );
    description.CreateSubobject<CD3DX12_GLOBAL_ROOT_SIGNATURE_SUBOBJECT>()->SetRootSignature(
        state->rootSignature.Get() );

    Vorl::Vector<String> recordNames{ "raygeneration", "miss" };
    for ( std::size_t kind = 0; kind < exports.size(); ++kind )
    {
        if ( !exports[kind] )
            continue;
        const String name = cExportKinds[kind];
        const std::wstring wideName = Com::ToWide( name );
        code->DefineExport( wideName.c_str() );
        auto* local = description.CreateSubobject<CD3DX12_LOCAL_ROOT_SIGNATURE_SUBOBJECT>();
        local->SetRootSignature(
            getRootSignature( D3D12RootLayout::forRays( exports[kind] ), library.getName() + '_' + name ) );
        auto* association = description.CreateSubobject<CD3DX12_SUBOBJECT_TO_EXPORTS_ASSOCIATION_SUBOBJECT>();
        association->SetSubobjectToAssociate( *local );
        association->AddExport( wideName.c_str() );
        if ( name.starts_with( cAnyHit ) )
        {
            recordNames.push_back( String( cHitGroup ) + name.substr( cAnyHit.size() ) );
            auto* group = description.CreateSubobject<CD3DX12_HIT_GROUP_SUBOBJECT>();
            group->SetHitGroupExport( Com::ToWide( recordNames.back() ).c_str() );
            group->SetHitGroupType( D3D12_HIT_GROUP_TYPE_TRIANGLES );
            group->SetAnyHitShaderImport( wideName.c_str() );
        }
    }

    ComPtr<ID3D12Device5> device;
    ComPtr<ID3D12StateObjectProperties> properties;
    checkHResult( m_gpu.getD3D12Device().QueryInterface( IID_PPV_ARGS( &device ) ) );
    checkRefusal( m_gpu.getD3D12Device(),
        device->CreateStateObject( description, IID_PPV_ARGS( &state->stateObject ) ), cPrograms );
    checkHResult( state->stateObject.As( &properties ) );
    for ( const String& name : recordNames )
        if ( const void* identifier = properties->GetShaderIdentifier( Com::ToWide( name ).c_str() ) )
            state->shaderIdentifiers[Vorl::StringHash::CalcHash( name )] = identifier;
    return state;
}

} // namespace Ogre
