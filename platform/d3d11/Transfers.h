#pragma once

#include <platform/d3d11/Resources.h>

namespace D3D11
{

/// What the immediate context does. Each call hands its commands to the card's queue at once.
class Transfers
{
public:
    explicit Transfers( Driver& driver )
        : m_driver( driver )
    {
    }

    HRESULT Map( Storage& resource, UINT subresource, D3D11_MAP type, D3D11_MAPPED_SUBRESOURCE& mapped );
    void Unmap( Storage& resource, UINT subresource );
    void Copy( Storage& to, Storage& from );
    void Copy( Storage& to, UINT toSubresource, UINT x, UINT y, UINT z, Storage& from, UINT fromSubresource,
        const D3D11_BOX* box );
    void Update(
        Storage& texture, UINT subresource, const D3D11_BOX* box, const D3D11_SUBRESOURCE_DATA& data );
    void GenerateMips( const Storage& texture );

private:
    /// Memory that the card is done with becomes the newest upload. False when there is none to be had.
    bool Rename( Storage& resource, UINT subresource, bool keepContents );

    bool MayCopy( const Storage& to, const Storage& from ) const;
    std::uint64_t Submit( const Gpu::Commands::Any& command );

    Driver& m_driver;
};

} // namespace D3D11
