#include <platform/d3d11/Context.h>

#include <platform/com/WideText.h>

namespace D3D11
{
namespace
{

constexpr UINT cConstantSize = 16;
constexpr UINT cConstantsPerStep = 16;

class CommandList final : public Child<ID3D11CommandList>
{
public:
    CommandList(
        std::shared_ptr<Driver> driver, std::shared_ptr<Gpu::CommandList> commands, std::vector<Hold> holds )
        : Child( std::move( driver ) )
        , commands( std::move( commands ) )
        , m_holds( std::move( holds ) )
    {
    }

    ~CommandList() override { driver->GiveBack( commands ); }

    const std::shared_ptr<Gpu::CommandList> commands;

private:
    const std::vector<Hold> m_holds;
};

} // namespace

class Context::Turn
{
public:
    explicit Turn( Context& context )
        : m_context( context )
    {
        if ( context.m_kind != Immediate )
            context.driver->Reject(
                "A deferred context was asked for what only the immediate one does here" );
        if ( context.m_users++ != 0 )
            context.driver->Reject( "Two threads use the immediate context at once" );
    }

    ~Turn() { --m_context.m_users; }

    Transfers* operator->() const { return &m_context.m_transfers; }

private:
    Context& m_context;
};

Context::Context( std::shared_ptr<Driver> driver, Kind kind )
    : Child( driver )
    , m_kind( kind )
    , m_transfers( *driver )
    , m_list( driver->TakeList() )
{
}

void Context::SetPipeline()
{
    if ( m_kind != Deferred )
        driver->Reject( "The immediate context was asked for what only deferred ones do here" );
    m_list->Add( Gpu::Commands::SetPipeline{ driver->FindPipeline( m_parts ) } );
    m_pipelineIsSet = true;
}

void Context::OMSetDepthStencilState( ID3D11DepthStencilState* state, UINT stencilReference )
{
    SetPart( PipelineParts::DepthStencil, state );
    m_list->Add( Gpu::Commands::SetStencilReference{ stencilReference } );
}

Gpu::Elements Context::UseBuffer( ID3D11Buffer* object, UINT bindFlag, std::uint64_t offset, UINT stride )
{
    if ( !object )
        return {};
    const Buffer& buffer = Keep( static_cast<Buffer&>( *object ) );
    if ( buffer.info.bindFlags & bindFlag && offset < buffer.info.shape.width )
        return { buffer.memory->GetAddress() + offset, buffer.info.shape.width - offset, stride };
    driver->Reject( "A buffer was bound as what it was not made for, or beyond its end" );
    return {};
}

void Context::SetConstants( Gpu::Stage stage, UINT slot, std::span<ID3D11Buffer* const> buffers,
    const UINT* firsts, const UINT* sizes )
{
    const Gpu::Card& card = driver->gpu->card;
    for ( UINT index = 0; index < buffers.size(); ++index )
    {
        if ( firsts && ( !card.constantBufferOffsets || firsts[index] % cConstantsPerStep != 0 ||
                           sizes[index] % cConstantsPerStep != 0 ||
                           sizes[index] > D3D11_REQ_CONSTANT_BUFFER_ELEMENT_COUNT ) )
            return void( driver->Reject( "The card cannot bind that range of constants" ) );
        ID3D11Buffer* const former =
            std::exchange( m_constants[std::size_t( stage )].at( slot + index ), buffers[index] );
        if ( former == buffers[index] && !card.driverCommandLists )
            continue;
        const Gpu::Address address = UseBuffer( buffers[index], D3D11_BIND_CONSTANT_BUFFER,
            firsts ? std::uint64_t( firsts[index] ) * cConstantSize : 0, 0 )
                                         .address;
        m_list->Add( Gpu::Commands::Bind{ stage, Gpu::Register::Constants, slot + index,
            { .kind = address ? Gpu::Descriptor::OfBuffer : Gpu::Descriptor::Null,
                .address = address,
                .size = firsts ? sizes[index] * cConstantSize : 0 } } );
    }
}

void Context::IASetVertexBuffers(
    UINT slot, UINT count, ID3D11Buffer* const* buffers, const UINT* strides, const UINT* offsets )
{
    if ( slot + count > Gpu::cMaxVertexBuffers )
        return void( driver->Reject( "IASetVertexBuffers: there is no such slot" ) );
    for ( UINT index = 0; index < count; ++index )
        m_list->Add( Gpu::Commands::SetVertexBuffer{ slot + index,
            UseBuffer( buffers[index], D3D11_BIND_VERTEX_BUFFER, offsets[index], strides[index] ) } );
}

void Context::IASetIndexBuffer( ID3D11Buffer* buffer, DXGI_FORMAT format, UINT offset )
{
    m_list->Add( Gpu::Commands::SetIndexBuffer{
        UseBuffer( buffer, D3D11_BIND_INDEX_BUFFER, offset, Gpu::GetBlock( format ).bytes ) } );
}

void Context::OMSetRenderTargets(
    UINT count, ID3D11RenderTargetView* const* views, ID3D11DepthStencilView* depth )
{
    if ( count > Gpu::cMaxTargets )
        return void( driver->Reject( "OMSetRenderTargets: there are too many" ) );
    m_list->Add( Gpu::Commands::UnbindTargets{} );
    for ( UINT slot = 0; slot < count; ++slot )
        m_list->Add( Gpu::Commands::SetTarget{ slot, UseView( views[slot] ) } );
    m_list->Add( Gpu::Commands::SetDepthTarget{ UseView( depth ) } );
}

void Context::ClearRenderTargetView( ID3D11RenderTargetView* view, const float* colour )
{
    m_list->Add( Gpu::Commands::Clear{
        UseView( view ), { colour[0], colour[1], colour[2], colour[3] }, 0xF, Gpu::RenderTarget } );
}

void Context::ClearDepthStencilView( ID3D11DepthStencilView* view, UINT flags, float depth, UINT8 stencil )
{
    m_list->Add(
        Gpu::Commands::Clear{ UseView( view ), { depth, float( stencil ) }, flags, Gpu::DepthWrite } );
}

void Context::BeginEventInt( LPCWSTR label, INT )
{
    m_list->BeginEvent( Com::ToUtf8( label ) );
}

HRESULT Context::FinishCommandList( BOOL, ID3D11CommandList** list )
{
    const std::size_t holdCount = m_holds.size();
    ComPtr<CommandList> finished = Com::Make<CommandList>(
        driver, std::exchange( m_list, driver->TakeList() ), std::exchange( m_holds, {} ) );
    m_holds.reserve( holdCount );
    m_parts = {};
    m_pipelineIsSet = false;
    m_constants = {};
    const HRESULT result = driver->gpu->Enter( __func__ );
    *list = FAILED( result ) ? nullptr : finished.Detach();
    return result;
}

HRESULT Context::Map(
    ID3D11Resource* resource, UINT subresource, D3D11_MAP type, UINT, D3D11_MAPPED_SUBRESOURCE* mapped )
{
    return Turn( *this )->Map( Storage::Of( resource ), subresource, type, *mapped );
}

void Context::Unmap( ID3D11Resource* resource, UINT subresource )
{
    Turn( *this )->Unmap( Storage::Of( resource ), subresource );
}

void Context::CopyResource( ID3D11Resource* to, ID3D11Resource* from )
{
    Turn( *this )->Copy( Storage::Of( to ), Storage::Of( from ) );
}

void Context::CopySubresourceRegion( ID3D11Resource* to, UINT toSubresource, UINT x, UINT y, UINT z,
    ID3D11Resource* from, UINT fromSubresource, const D3D11_BOX* box )
{
    Turn( *this )->Copy(
        Storage::Of( to ), toSubresource, x, y, z, Storage::Of( from ), fromSubresource, box );
}

void Context::UpdateSubresource( ID3D11Resource* texture, UINT subresource, const D3D11_BOX* box,
    const void* data, UINT rowPitch, UINT slicePitch )
{
    Turn( *this )->Update( Storage::Of( texture ), subresource, box, { data, rowPitch, slicePitch } );
}

void Context::GenerateMips( ID3D11ShaderResourceView* view )
{
    Turn( *this )->GenerateMips(
        Storage::Of( static_cast<View<ID3D11ShaderResourceView>*>( view )->resource.Get() ) );
}

HRESULT Context::GetData( ID3D11Query* query, void*, UINT, UINT )
{
    const Turn turn( *this );
    if ( !driver->Poll( static_cast<Query*>( query )->mark ) )
        return S_FALSE;
    driver->Sweep();
    return driver->gpu->Enter( __func__ );
}

void Context::ExecuteCommandList( ID3D11CommandList* list, BOOL )
{
    const Turn turn( *this );
    driver->Submit( static_cast<CommandList*>( list )->commands );
}

} // namespace D3D11
