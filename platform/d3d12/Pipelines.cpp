#include <platform/d3d12/Pipelines.h>

#include <algorithm>

#include <strings.h>

#include <platform/hlsl/Shader.h>

namespace D3D12
{
namespace
{

std::string_view GetBytes( const D3D12_SHADER_BYTECODE& code )
{
    return { static_cast<const char*>( code.pShaderBytecode ), code.BytecodeLength };
}

std::optional<Hlsl::Shader> ReadCode( const D3D12_SHADER_BYTECODE& code, std::string_view kind )
{
    auto shader = Hlsl::ReadCode( GetBytes( code ) );
    return shader && shader->target.starts_with( kind ) ? shader : std::nullopt;
}

// These answer what is wrong with a program, if anything.

std::string FindUnwritten( const Hlsl::Shader& shader, const std::vector<Hlsl::Parameter>& written )
{
    for ( const Hlsl::Parameter& input : shader.inputs )
    {
        const auto isIt = [&]( const Hlsl::Parameter& output ) {
            return output.index == input.index &&
                   strcasecmp( output.semantic.c_str(), input.semantic.c_str() ) == 0;
        };
        if ( !input.semantic.starts_with( "SV_" ) && std::ranges::none_of( written, isIt ) )
            return "nothing writes " + input.semantic + std::to_string( input.index ) + ", which " +
                   shader.functions.front().name + " of " + shader.sourceName + " reads";
    }
    return {};
}

std::string FindUncovered( const Hlsl::Shader& shader, Gpu::Stage stage, ID3D12RootSignature* signature )
{
    const Hlsl::Function& function = shader.functions.front();
    for ( const Hlsl::Binding& binding : function.bindings )
    {
        const auto covers = [&]( const RootSignature::Parameter& parameter )
        {
            const Gpu::Argument& argument = parameter.argument;
            return parameter.IsVisibleIn( stage ) && parameter.space == binding.space &&
                   argument.kind == Gpu::GetRegister( binding.GetRegisterKind() ) &&
                   argument.slot <= binding.slot &&
                   binding.slot + binding.count <= argument.slot + argument.count;
        };
        if ( std::ranges::none_of( static_cast<RootSignature*>( signature )->parameters, covers ) )
            return "no root parameter covers " + binding.name + ", which " + function.name + " of " +
                   shader.sourceName + " reads";
    }
    return {};
}

Gpu::FixedState GetFixedState( const D3D12_GRAPHICS_PIPELINE_STATE_DESC& description )
{
    Gpu::FixedState state;
    state.SetBlend( description.BlendState.RenderTarget[0] );
    state.SetDepthStencil( description.DepthStencilState );
    state.SetRasterizer( description.RasterizerState );
    return state;
}

/// A state object, which is its own properties.
class RayPipeline final
    : public StateObject
    , public ID3D12StateObjectProperties
{
public:
    RayPipeline( const Parent& parent, const Gpu::Pipeline& pipeline, ID3D12RootSignature* global )
        : StateObject( parent, pipeline, global )
    {
        for ( UINT32 index = 0; const Gpu::Program& program : pipeline.rayPrograms )
            m_identifiers[program.name] = { id, index++ };
    }

    HRESULT QueryInterface( REFIID iid, void** object ) override
    {
        if ( iid != __uuidof( ID3D12StateObjectProperties ) )
            return StateObject::QueryInterface( iid, object );
        AddRef();
        *object = static_cast<ID3D12StateObjectProperties*>( this );
        return S_OK;
    }

    ULONG AddRef() override { return StateObject::AddRef(); }

    ULONG Release() override { return StateObject::Release(); }

    void* GetShaderIdentifier( LPCWSTR name ) override
    {
        const auto found = m_identifiers.find( Com::ToUtf8( name ) );
        return found == m_identifiers.end() ? nullptr : &found->second;
    }

    UINT64 GetShaderStackSize( LPCWSTR ) override { return 0; }

    UINT64 GetPipelineStackSize() override { return 0; }

    void SetPipelineStackSize( UINT64 ) override { Refuse( __func__ ); }

private:
    std::map<std::string, Gpu::ShaderIdentifier> m_identifiers;
};

template<class Description>
std::vector<const Description*> Collect(
    const D3D12_STATE_OBJECT_DESC& description, D3D12_STATE_SUBOBJECT_TYPE type )
{
    std::vector<const Description*> found;
    for ( const D3D12_STATE_SUBOBJECT& subobject :
        std::span( description.pSubobjects, description.NumSubobjects ) )
        if ( subobject.Type == type )
            found.push_back( static_cast<const Description*>( subobject.pDesc ) );
    return found;
}

/// The local root signature that is associated with an export; null when there is none.
const RootSignature* FindLocalSignature( const D3D12_STATE_OBJECT_DESC& description, std::wstring_view name )
{
    for ( const auto* association : Collect<D3D12_SUBOBJECT_TO_EXPORTS_ASSOCIATION>(
              description, D3D12_STATE_SUBOBJECT_TYPE_SUBOBJECT_TO_EXPORTS_ASSOCIATION ) )
        if ( const D3D12_STATE_SUBOBJECT& subobject = *association->pSubobjectToAssociate;
             subobject.Type == D3D12_STATE_SUBOBJECT_TYPE_LOCAL_ROOT_SIGNATURE &&
             std::count( association->pExports, association->pExports + association->NumExports, name ) )
            return static_cast<const RootSignature*>(
                static_cast<const D3D12_LOCAL_ROOT_SIGNATURE*>( subobject.pDesc )->pLocalRootSignature );
    return nullptr;
}

/// Answers what is wrong, if anything.
std::string AddExports( const D3D12_STATE_OBJECT_DESC& description, const D3D12_DXIL_LIBRARY_DESC& library,
    Gpu::Pipeline& pipeline )
{
    const auto shader = ReadCode( library.DXILLibrary, "lib_" );
    if ( !shader )
        return "the code is no library";
    for ( const D3D12_EXPORT_DESC& wanted : std::span( library.pExports, library.NumExports ) )
    {
        const auto function =
            std::ranges::find( shader->functions, Com::ToUtf8( wanted.Name ), &Hlsl::Function::name );
        if ( function == shader->functions.end() )
            return "the library does not export " + Com::ToUtf8( wanted.Name );
        Gpu::Program& program =
            pipeline.rayPrograms.emplace_back( *shader, *function, GetBytes( library.DXILLibrary ) );
        const RootSignature* local = FindLocalSignature( description, wanted.Name );
        for ( const RootSignature::Parameter& parameter :
            local ? std::span( local->parameters ) : std::span<const RootSignature::Parameter>() )
        {
            if ( !function->bindings.empty() &&
                 std::ranges::count( function->bindings, parameter.space, &Hlsl::Binding::space ) == 0 )
                return "the root signature of " + program.name + " is for another register space";
            program.recordArguments.push_back( parameter.argument );
        }
    }
    return {};
}

} // namespace

HRESULT CreatePipeline(
    const Parent& parent, const D3D12_GRAPHICS_PIPELINE_STATE_DESC& description, REFIID iid, void** object )
{
    const auto reject = [&]( const std::string& reason )
    { return Reject( parent.gpu, "CreateGraphicsPipelineState: " + reason ); };
    if ( !description.pRootSignature || description.NumRenderTargets > Gpu::cMaxTargets )
        return reject( "it has no root signature, or too many targets" );
    Gpu::Pipeline pipeline{ .fixed = GetFixedState( description ),
        .targetFormats = { description.RTVFormats, description.RTVFormats + description.NumRenderTargets },
        .depthFormat = description.DSVFormat };
    for ( const auto& element :
        std::span( description.InputLayout.pInputElementDescs, description.InputLayout.NumElements ) )
    {
        if ( element.InputSlot >= Gpu::cMaxVertexBuffers )
            return reject( "there is no such input slot" );
        pipeline.inputs.push_back( { element.SemanticName, element.SemanticIndex, element.Format,
            element.InputSlot, element.AlignedByteOffset } );
    }

    // Each stage reads what the one before it writes.
    std::vector<Hlsl::Parameter> written;
    for ( const Gpu::InputElement& element : pipeline.inputs )
        written.push_back( { element.semantic, element.index } );
    const std::tuple<Gpu::Stage, const D3D12_SHADER_BYTECODE&, std::string> stages[] = {
        { Gpu::Stage::Vertex, description.VS, "vs_" }, { Gpu::Stage::Geometry, description.GS, "gs_" },
        { Gpu::Stage::Pixel, description.PS, "ps_" } };
    for ( const auto& [stage, code, kind] : stages )
    {
        if ( code.BytecodeLength == 0 )
            continue;
        const auto shader = ReadCode( code, kind );
        if ( !shader )
            return reject( "the code is not for " + kind );
        std::string fault = FindUnwritten( *shader, written );
        if ( fault.empty() )
            fault = FindUncovered( *shader, stage, description.pRootSignature );
        if ( !fault.empty() )
            return reject( fault );
        pipeline.programs[std::size_t( stage )] = { *shader, shader->functions.front(), GetBytes( code ) };
        written = shader->outputs;
    }
    return Com::Create<PipelineState>(
        iid, object, parent, std::move( pipeline ), description.pRootSignature );
}

HRESULT CreatePipeline(
    const Parent& parent, const D3D12_COMPUTE_PIPELINE_STATE_DESC& description, REFIID iid, void** object )
{
    const auto shader = ReadCode( description.CS, "cs_" );
    if ( !shader || !description.pRootSignature )
        return Reject(
            parent.gpu, "CreateComputePipelineState: it has no compute shader or no root signature" );
    if ( const std::string fault = FindUncovered( *shader, Gpu::Stage::Compute, description.pRootSignature );
         !fault.empty() )
        return Reject( parent.gpu, "CreateComputePipelineState: " + fault );
    Gpu::Pipeline pipeline;
    pipeline.programs[std::size_t( Gpu::Stage::Compute )] = {
        *shader, shader->functions.front(), GetBytes( description.CS ) };
    return Com::Create<PipelineState>(
        iid, object, parent, std::move( pipeline ), description.pRootSignature );
}

HRESULT CreatePipeline(
    const Parent& parent, const D3D12_STATE_OBJECT_DESC& description, REFIID iid, void** object )
{
    const auto reject = [&]( const std::string& reason )
    { return Reject( parent.gpu, "CreateStateObject: " + reason ); };
    const auto globals =
        Collect<D3D12_GLOBAL_ROOT_SIGNATURE>( description, D3D12_STATE_SUBOBJECT_TYPE_GLOBAL_ROOT_SIGNATURE );
    if ( !parent.gpu.card.rayTracing )
        return reject( "the card traces no rays" );
    if ( globals.size() != 1 ||
         Collect<void>( description, D3D12_STATE_SUBOBJECT_TYPE_RAYTRACING_SHADER_CONFIG ).empty() ||
         Collect<void>( description, D3D12_STATE_SUBOBJECT_TYPE_RAYTRACING_PIPELINE_CONFIG ).empty() )
        return reject( "it needs a global root signature and both configurations" );

    Gpu::Pipeline pipeline;
    for ( const auto* library :
        Collect<D3D12_DXIL_LIBRARY_DESC>( description, D3D12_STATE_SUBOBJECT_TYPE_DXIL_LIBRARY ) )
        if ( const std::string fault = AddExports( description, *library, pipeline ); !fault.empty() )
            return reject( fault );

    // A hit group is taken for its any-hit shader, or else for its closest-hit shader.
    for ( const auto* group :
        Collect<D3D12_HIT_GROUP_DESC>( description, D3D12_STATE_SUBOBJECT_TYPE_HIT_GROUP ) )
    {
        const std::string shader = Com::ToUtf8(
            group->AnyHitShaderImport ? group->AnyHitShaderImport : group->ClosestHitShaderImport );
        const auto found = std::ranges::find( pipeline.rayPrograms, shader, &Gpu::Program::name );
        if ( found == pipeline.rayPrograms.end() )
            return reject( "a hit group names '" + shader + "', which is not exported" );
        pipeline.rayPrograms.emplace_back( Gpu::Program( *found ) ).name =
            Com::ToUtf8( group->HitGroupExport );
    }
    return Com::Create<RayPipeline>( iid, object, parent, pipeline, globals[0]->pGlobalRootSignature );
}

} // namespace D3D12
