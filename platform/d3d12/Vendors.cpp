#include <platform/d3d12/Vendors.h>

#include <cstring>

D3D12::VendorLibraries& D3D12::GetVendorLibraries()
{
    static VendorLibraries s_libraries;
    return s_libraries;
}

void PIXBeginEvent( ID3D12GraphicsCommandList* list, UINT64 colour, const char* text )
{
    constexpr UINT cNarrowText = 1;
    list->BeginEvent( cNarrowText, text, UINT( std::strlen( text ) + 1 ) );
    if ( const auto& pix = D3D12::GetVendorLibraries().pix )
        pix->PIXBeginEvent( list, colour, text );
}

void PIXEndEvent( ID3D12GraphicsCommandList* list )
{
    list->EndEvent();
    if ( const auto& pix = D3D12::GetVendorLibraries().pix )
        pix->PIXEndEvent( list );
}
