#include <algorithm>
#include <cstring>

#include <strings.h>

#include <platform/d3d11/Context.h>
#include <platform/hlsl/Shader.h>

namespace D3D11
{
namespace
{

std::optional<Hlsl::Shader> ReadCode( const void* code, SIZE_T size, std::string_view kind )
{
    auto shader = Hlsl::ReadCode( { static_cast<const char*>( code ), size } );
    return shader && shader->target.starts_with( kind ) ? shader : std::nullopt;
}

std::optional<Gpu::Program> ReadProgram( const void* code, SIZE_T size, std::string_view kind )
{
    const std::optional<Hlsl::Shader> shader = ReadCode( code, size, kind );
    return shader ? std::optional<Gpu::Program>( std::in_place, *shader, shader->functions.front(),
                        std::string_view( static_cast<const char*>( code ), size ) )
                  : std::nullopt;
}

using DeviceObject = Dxgi::Object<ID3D11Device2, ID3D11Device1, ID3D11Device>;

/// All versions of the device, and what else it is.
class Device final
    : public DeviceObject
    , public IDXGIDevice1
    , public ID3D11InfoQueue
    , public Dxgi::IPresenter
{
public:
    explicit Device( std::shared_ptr<Driver> driver )
        : m_driver( std::move( driver ) )
    {
    }

    HRESULT QueryInterface( REFIID iid, void** object ) override
    {
        if ( iid == __uuidof( IDXGIDevice ) || iid == __uuidof( IDXGIDevice1 ) )
            *object = static_cast<IDXGIDevice1*>( this );
        else if ( iid == __uuidof( ID3D11InfoQueue ) && Gpu::GetMachine().debugLayerInstalled )
            *object = static_cast<ID3D11InfoQueue*>( this );
        else if ( iid == __uuidof( Dxgi::IPresenter ) )
            *object = static_cast<IPresenter*>( this );
        else
            return DeviceObject::QueryInterface( iid, object );
        AddRef();
        return S_OK;
    }

    // clang-format off
    ULONG AddRef() override { return DeviceObject::AddRef(); }
    ULONG Release() override { return DeviceObject::Release(); }

    HRESULT CreateShaderResourceView( ID3D11Resource* resource, const D3D11_SHADER_RESOURCE_VIEW_DESC* description, ID3D11ShaderResourceView** view ) override { return CreateView( __func__, resource, ViewInfo::Of( *description ), view ); }
    HRESULT CreateRenderTargetView( ID3D11Resource* resource, const D3D11_RENDER_TARGET_VIEW_DESC* description, ID3D11RenderTargetView** view ) override { return CreateView( __func__, resource, ViewInfo::Of( *description ), view ); }
    HRESULT CreateDepthStencilView( ID3D11Resource* resource, const D3D11_DEPTH_STENCIL_VIEW_DESC* description, ID3D11DepthStencilView** view ) override { return CreateView( __func__, resource, ViewInfo::Of( *description ), view ); }
    HRESULT CreateUnorderedAccessView( ID3D11Resource* resource, const D3D11_UNORDERED_ACCESS_VIEW_DESC* description, ID3D11UnorderedAccessView** view ) override { return CreateView( __func__, resource, ViewInfo::Of( *description ), view ); }

    HRESULT CreateVertexShader( const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11VertexShader** shader ) override { return CreateShader( __func__, Gpu::Stage::Vertex, ReadProgram( code, size, "vs_" ), shader ); }
    HRESULT CreatePixelShader( const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11PixelShader** shader ) override { return CreateShader( __func__, Gpu::Stage::Pixel, ReadProgram( code, size, "ps_" ), shader ); }
    HRESULT CreateGeometryShader( const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11GeometryShader** shader ) override { return CreateShader( __func__, Gpu::Stage::Geometry, ReadProgram( code, size, "gs_" ), shader ); }
    HRESULT CreateComputeShader( const void* code, SIZE_T size, ID3D11ClassLinkage*, ID3D11ComputeShader** shader ) override { return CreateShader( __func__, Gpu::Stage::Compute, ReadProgram( code, size, "cs_" ), shader ); }

    HRESULT CreateQuery( const D3D11_QUERY_DESC*, ID3D11Query** query ) override { return Create<Query>( __func__, query ); }
    HRESULT CreateDeferredContext( UINT, ID3D11DeviceContext** context ) override { return Create<Context>( "CreateDeferredContext", context, Context::Deferred ); }
    HRESULT CreateDeferredContext1( UINT, ID3D11DeviceContext1** context ) override { return Create<Context>( "CreateDeferredContext", context, Context::Deferred ); }
    HRESULT CreateDeferredContext2( UINT, ID3D11DeviceContext2** context ) override { return Create<Context>( "CreateDeferredContext", context, Context::Deferred ); }

    HRESULT GetDeviceRemovedReason() override { return m_driver->gpu->card.lost ? DXGI_ERROR_DEVICE_HUNG : S_OK; }
    Gpu::Queue& GetQueue() override { return m_driver->queue; }
    UINT64 GetNumStoredMessages() override { return GetOwnMessages().size(); }
    void ClearStoredMessages() override { m_driver->gpu->ClearMessages( std::this_thread::get_id() ); }

    // clang-format on

    HRESULT CreateBuffer(
        const D3D11_BUFFER_DESC* wanted, const D3D11_SUBRESOURCE_DATA* data, ID3D11Buffer** buffer ) override
    {
        ResourceInfo info = Describe( *wanted, { .width = wanted->ByteWidth } );
        info.stride = wanted->StructureByteStride;
        return CreateResource( __func__, info, data, buffer );
    }

    HRESULT CreateTexture1D( const D3D11_TEXTURE1D_DESC* wanted, const D3D11_SUBRESOURCE_DATA* data,
        ID3D11Texture1D** texture ) override
    {
        return CreateResource( __func__,
            Describe( *wanted, { Gpu::Shape::Texture1D, {}, wanted->Format, wanted->Width, 1, 1,
                                   wanted->ArraySize, wanted->MipLevels } ),
            data, texture );
    }

    HRESULT CreateTexture2D( const D3D11_TEXTURE2D_DESC* wanted, const D3D11_SUBRESOURCE_DATA* data,
        ID3D11Texture2D** texture ) override
    {
        ResourceInfo info =
            Describe( *wanted, { Gpu::Shape::Texture2D, {}, wanted->Format, wanted->Width, wanted->Height, 1,
                                   wanted->ArraySize, wanted->MipLevels } );
        info.samples = wanted->SampleDesc.Count;
        return CreateResource( __func__, info, data, texture );
    }

    HRESULT CreateTexture3D( const D3D11_TEXTURE3D_DESC* wanted, const D3D11_SUBRESOURCE_DATA* data,
        ID3D11Texture3D** texture ) override
    {
        return CreateResource( __func__,
            Describe( *wanted, { Gpu::Shape::Texture3D, {}, wanted->Format, wanted->Width, wanted->Height,
                                   wanted->Depth, 1, wanted->MipLevels } ),
            data, texture );
    }

    HRESULT CreateInputLayout( const D3D11_INPUT_ELEMENT_DESC* given, UINT count, const void* code,
        SIZE_T size, ID3D11InputLayout** layout ) override
    {
        std::vector<Gpu::InputElement> elements;
        for ( const D3D11_INPUT_ELEMENT_DESC& element : std::span( given, count ) )
            elements.push_back( { element.SemanticName, element.SemanticIndex, element.Format,
                element.InputSlot, element.AlignedByteOffset } );
        const auto isFed = [&]( const Hlsl::Parameter& input )
        {
            return input.systemValue != D3D_NAME_UNDEFINED ||
                   std::ranges::any_of( elements,
                       [&]( const Gpu::InputElement& element )
                       {
                           return element.index == input.index && element.slot < Gpu::cMaxVertexBuffers &&
                                  strcasecmp( element.semantic.c_str(), input.semantic.c_str() ) == 0;
                       } );
        };
        const std::optional<Hlsl::Shader> shader = ReadCode( code, size, "vs_" );
        if ( !shader || !std::ranges::all_of( shader->inputs, isFed ) )
            return m_driver->Reject( "CreateInputLayout: the elements do not feed that vertex shader" );
        return CreatePart(
            __func__, layout, [elements]( Gpu::Pipeline& pipeline ) { pipeline.inputs = elements; } );
    }

    HRESULT CreateBlendState( const D3D11_BLEND_DESC* description, ID3D11BlendState** state ) override
    {
        return CreatePart( __func__, state,
            [blend = description->RenderTarget[0]]( Gpu::Pipeline& pipeline )
            { pipeline.fixed.SetBlend( blend ); } );
    }

    HRESULT CreateDepthStencilState(
        const D3D11_DEPTH_STENCIL_DESC* description, ID3D11DepthStencilState** state ) override
    {
        return CreatePart( __func__, state,
            [depth = *description]( Gpu::Pipeline& pipeline ) { pipeline.fixed.SetDepthStencil( depth ); } );
    }

    HRESULT CreateRasterizerState(
        const D3D11_RASTERIZER_DESC* description, ID3D11RasterizerState** state ) override
    {
        return CreatePart( __func__, state,
            [rasterizer = *description]( Gpu::Pipeline& pipeline )
            { pipeline.fixed.SetRasterizer( rasterizer ); } );
    }

    HRESULT CreateSamplerState( const D3D11_SAMPLER_DESC* description, ID3D11SamplerState** state ) override
    {
        return Create<View<ID3D11SamplerState>>(
            __func__, state, Gpu::Descriptor::DescribeSampler( *description ), nullptr );
    }

    HRESULT CheckFeatureSupport( D3D11_FEATURE feature, void* data, UINT ) override
    {
        const Gpu::Card& card = m_driver->gpu->card;
        if ( feature == D3D11_FEATURE_THREADING )
            *static_cast<D3D11_FEATURE_DATA_THREADING*>( data ) = { card.driverCommandLists };
        else
            *static_cast<D3D11_FEATURE_DATA_D3D11_OPTIONS*>( data ) = { card.constantBufferOffsets };
        return m_driver->gpu->Enter( __func__ );
    }

    HRESULT GetAdapter( IDXGIAdapter** adapter ) override
    {
        const HRESULT result = Gpu::GetMachine().TakeFailure( __func__ );
        *adapter = FAILED( result ) ? nullptr : Dxgi::CreateAdapter( m_driver->gpu->card ).Detach();
        return result;
    }

    ComPtr<IUnknown> WrapBackBuffer( std::shared_ptr<Gpu::Resource> buffer, DXGI_USAGE usage ) override
    {
        ResourceInfo info{ buffer->description };
        info.bindFlags = ( usage & DXGI_USAGE_RENDER_TARGET_OUTPUT ? D3D11_BIND_RENDER_TARGET : 0 ) |
                         ( usage & DXGI_USAGE_UNORDERED_ACCESS ? D3D11_BIND_UNORDERED_ACCESS : 0 );
        return Com::Make<Resource<ID3D11Texture2D>>( m_driver, info, std::move( buffer ) );
    }

    HRESULT GetMessage( UINT64 index, D3D11_MESSAGE* message, SIZE_T* size ) override
    {
        const std::vector<std::string> texts = GetOwnMessages();
        if ( index >= texts.size() )
            return E_INVALIDARG;
        const SIZE_T needed = sizeof( D3D11_MESSAGE ) + texts[index].size() + 1;
        if ( std::exchange( *size, needed ) < needed || !message )
            return message ? DXGI_ERROR_MORE_DATA : S_FALSE;
        *message = { D3D11_MESSAGE_SEVERITY_ERROR,
            std::strcpy( reinterpret_cast<char*>( message + 1 ), texts[index].c_str() ) };
        return S_OK;
    }

private:
    template<class Description>
    static ResourceInfo Describe( const Description& description, Gpu::ResourceDesc shape )
    {
        shape.heap = description.Usage == D3D11_USAGE_STAGING ? Gpu::Heap::Readback : Gpu::Heap::Card;
        return { shape, description.Usage, description.BindFlags, description.CPUAccessFlags,
            description.MiscFlags };
    }

    template<class Class, class Interface, class... Arguments>
    HRESULT Create( const char* function, Interface** object, Arguments&&... arguments )
    {
        const HRESULT result = m_driver->gpu->Enter( function );
        *object = FAILED( result )
                      ? nullptr
                      : Com::Make<Class>( m_driver, std::forward<Arguments>( arguments )... ).Detach();
        return result;
    }

    template<class Interface>
    HRESULT CreateResource( const char* function, const ResourceInfo& info,
        const D3D11_SUBRESOURCE_DATA* data, Interface** resource )
    {
        if ( const char* fault = info.FindFault( data ) )
            return m_driver->Reject( function + std::string( ": " ) + fault );
        const std::shared_ptr<Gpu::Resource> memory = m_driver->gpu->CreateResource( info.shape );
        if ( !memory )
            return E_OUTOFMEMORY;
        for ( UINT subresource = 0; data && subresource < memory->subresources.size(); ++subresource )
            Fill( *memory, subresource, data[subresource] );
        return Create<Resource<Interface>>( function, resource, info, memory );
    }

    template<class Interface>
    HRESULT CreateView(
        const char* function, ID3D11Resource* resource, const ViewInfo& info, Interface** view )
    {
        const Storage& storage = Storage::Of( resource );
        if ( const char* fault = info.FindFault( storage.info ) )
            return m_driver->Reject( function + std::string( ": " ) + fault );
        return Create<View<Interface>>( function, view, info.Describe( storage ), resource );
    }

    template<class Interface>
    HRESULT CreatePart( const char* function, Interface** object, PipelinePart part )
    {
        return Create<Part<Interface>>( function, object, std::move( part ) );
    }

    template<class Interface>
    HRESULT CreateShader( const char* function, Gpu::Stage stage, const std::optional<Gpu::Program>& program,
        Interface** shader )
    {
        if ( !program )
            return m_driver->Reject( function + std::string( ": the code is not for that stage" ) );
        return CreatePart( function, shader,
            [stage, program = *program]( Gpu::Pipeline& pipeline )
            { pipeline.programs[std::size_t( stage )] = program; } );
    }

    std::vector<std::string> GetOwnMessages() const
    {
        std::vector<std::string> texts;
        for ( Gpu::Device::Message& message : m_driver->gpu->GetMessages() )
            if ( message.thread == std::this_thread::get_id() )
                texts.push_back( std::move( message.text ) );
        return texts;
    }

    const std::shared_ptr<Driver> m_driver;
};

Gpu::Card* FindHardware()
{
    auto& cards = Gpu::GetMachine().cards;
    const auto card = std::ranges::find( cards, false, &Gpu::Card::software );
    return card != cards.end() ? &*card : nullptr;
}

} // namespace
} // namespace D3D11

HRESULT D3D11CreateDevice( IDXGIAdapter* adapter, D3D_DRIVER_TYPE type, void*, UINT,
    const D3D_FEATURE_LEVEL* levels, UINT levelCount, UINT, ID3D11Device** device, D3D_FEATURE_LEVEL* level,
    ID3D11DeviceContext** context )
{
    using namespace D3D11;
    if ( const HRESULT failure = Gpu::GetMachine().TakeFailure( __func__ ) )
        return failure;
    Gpu::Card* const card = adapter ? Dxgi::FindCard( adapter ) : FindHardware();
    if ( !card || !card->direct3D11 || card->lost )
        return DXGI_ERROR_UNSUPPORTED;
    if ( ( type == D3D_DRIVER_TYPE_UNKNOWN ) != ( adapter != nullptr ) || levelCount == 0 ||
         ( !card->direct3D11_1 && std::count( levels, levels + levelCount, D3D_FEATURE_LEVEL_11_1 ) > 0 ) )
        return E_INVALIDARG;

    const auto driver = std::make_shared<Driver>( *card );
    if ( device )
        *device = Com::Make<Device>( driver ).Detach();
    if ( level )
        *level = levels[0];
    if ( context )
        *context = Com::Make<Context>( driver, Context::Immediate ).Detach();
    return S_OK;
}
