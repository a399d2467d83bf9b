#pragma once

#include <platform/d3d12/Child.h>

namespace D3D12
{

/// Root views, and tables of one range each.
class RootSignature final : public Child<ID3D12RootSignature>
{
public:
    /// A serialized root signature is an array of these.
    struct Parameter
    {
        Gpu::Argument argument;
        UINT space = 0;
        D3D12_SHADER_VISIBILITY visibility = D3D12_SHADER_VISIBILITY_ALL;

        bool IsVisibleIn( Gpu::Stage stage ) const;
    };

    RootSignature( const Parent& parent, const void* serialized, SIZE_T size );

    std::vector<Parameter> parameters;
};

} // namespace D3D12
