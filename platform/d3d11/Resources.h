#pragma once

#include <optional>

#include <platform/d3d11/Child.h>

namespace D3D11
{

/// What the descriptions of buffers and of all kinds of textures say.
struct ResourceInfo
{
    /// Why there cannot be such a resource, or null.
    const char* FindFault( bool hasData ) const;

    Gpu::ResourceDesc shape;
    D3D11_USAGE usage = D3D11_USAGE_DEFAULT;
    UINT bindFlags = 0;
    UINT cpuAccess = 0;
    UINT miscFlags = 0;
    UINT stride = 0; ///< of a structured buffer
    UINT samples = 1;
};

/// A buffer or a texture, apart from its interface.
class Storage
{
public:
    static Storage& Of( ID3D11Resource* resource ) { return dynamic_cast<Storage&>( *resource ); }

    /// One subresource in memory that the processor writes, for the queue to copy from.
    struct Upload
    {
        std::shared_ptr<Gpu::Resource> memory;
        std::uint64_t lastUse = 0;
    };

    const ResourceInfo info;
    const std::shared_ptr<Gpu::Resource> memory;

    // The rest is the immediate context's.

    std::uint64_t lastCopy = 0;  ///< into it or out of it
    std::optional<UINT> mapped;  ///< the subresource
    std::vector<Upload> uploads; ///< of a dynamic resource; the last is the newest
    const std::byte* newest = nullptr; ///< what was written last; null when a copy into the resource followed

protected:
    Storage( const ResourceInfo& info, std::shared_ptr<Gpu::Resource> memory )
        : info( info )
        , memory( std::move( memory ) )
    {
    }

    virtual ~Storage() = default;
};

template<class Interface>
class Resource final
    : public Child<Interface>
    , public Storage
{
public:
    Resource(
        std::shared_ptr<Driver> driver, const ResourceInfo& info, std::shared_ptr<Gpu::Resource> memory )
        : Child<Interface>( std::move( driver ) )
        , Storage( info, std::move( memory ) )
    {
    }

    ~Resource() override
    {
        this->driver->Retire( memory );
        for ( const Upload& upload : uploads )
            this->driver->Retire( upload.memory );
    }

    HRESULT SetPrivateData( REFGUID kind, UINT size, const void* data ) override
    {
        if ( kind == WKPDID_D3DDebugObjectName )
            this->driver->gpu->SetName( *memory, { static_cast<const char*>( data ), size } );
        return S_OK;
    }
};

using Buffer = Resource<ID3D11Buffer>;

/// Fills a subresource from the caller's rows.
void Fill( Gpu::Resource& resource, UINT subresource, const D3D11_SUBRESOURCE_DATA& data );

/// What the descriptions of all kinds of views say.
struct ViewInfo
{
    static ViewInfo Of( const D3D11_SHADER_RESOURCE_VIEW_DESC& description );
    static ViewInfo Of( const D3D11_RENDER_TARGET_VIEW_DESC& description );
    static ViewInfo Of( const D3D11_UNORDERED_ACCESS_VIEW_DESC& description );
    static ViewInfo Of( const D3D11_DEPTH_STENCIL_VIEW_DESC& description );

    /// Why the resource cannot have such a view, or null.
    const char* FindFault( const ResourceInfo& resource ) const;
    Gpu::Descriptor Describe( const Storage& resource ) const;

    UINT bindFlag;
    DXGI_FORMAT format;
    D3D_SRV_DIMENSION dimension;
    UINT firstLevel = 0;
    UINT levels = 1;
    UINT first = 0; ///< slice, or element of a buffer
    UINT count = 1;
    bool readOnly = false;
};

} // namespace D3D11
