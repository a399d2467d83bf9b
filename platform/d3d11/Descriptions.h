#pragma once

#include <platform/dxgi/Dxgi.h>

// The numbers and records of D3D11.h.

// clang-format off
inline constexpr UINT D3D11_SDK_VERSION = 7;

enum D3D11_USAGE { D3D11_USAGE_DEFAULT, D3D11_USAGE_IMMUTABLE, D3D11_USAGE_DYNAMIC, D3D11_USAGE_STAGING };
enum D3D11_MAP { D3D11_MAP_READ = 1, D3D11_MAP_WRITE, D3D11_MAP_READ_WRITE, D3D11_MAP_WRITE_DISCARD, D3D11_MAP_WRITE_NO_OVERWRITE };

inline constexpr UINT D3D11_BIND_VERTEX_BUFFER = 0x1;
inline constexpr UINT D3D11_BIND_INDEX_BUFFER = 0x2;
inline constexpr UINT D3D11_BIND_CONSTANT_BUFFER = 0x4;
inline constexpr UINT D3D11_BIND_SHADER_RESOURCE = 0x8;
inline constexpr UINT D3D11_BIND_RENDER_TARGET = 0x20;
inline constexpr UINT D3D11_BIND_DEPTH_STENCIL = 0x40;
inline constexpr UINT D3D11_BIND_UNORDERED_ACCESS = 0x80;
inline constexpr UINT D3D11_CPU_ACCESS_WRITE = 0x10000;
inline constexpr UINT D3D11_CPU_ACCESS_READ = 0x20000;
inline constexpr UINT D3D11_RESOURCE_MISC_GENERATE_MIPS = 0x1;
inline constexpr UINT D3D11_RESOURCE_MISC_TEXTURECUBE = 0x4;
inline constexpr UINT D3D11_RESOURCE_MISC_BUFFER_STRUCTURED = 0x40;
inline constexpr UINT D3D11_CLEAR_DEPTH = 0x1;
inline constexpr UINT D3D11_CLEAR_STENCIL = 0x2;
inline constexpr UINT D3D11_DSV_READ_ONLY_DEPTH = 0x1;
inline constexpr UINT D3D11_REQ_CONSTANT_BUFFER_ELEMENT_COUNT = 4096;

// Resources.

struct D3D11_BUFFER_DESC { UINT ByteWidth; D3D11_USAGE Usage; UINT BindFlags, CPUAccessFlags, MiscFlags, StructureByteStride; };
struct D3D11_TEXTURE1D_DESC { UINT Width, MipLevels, ArraySize; DXGI_FORMAT Format; D3D11_USAGE Usage; UINT BindFlags, CPUAccessFlags, MiscFlags; };
struct D3D11_TEXTURE2D_DESC { UINT Width, Height, MipLevels, ArraySize; DXGI_FORMAT Format; DXGI_SAMPLE_DESC SampleDesc; D3D11_USAGE Usage; UINT BindFlags, CPUAccessFlags, MiscFlags; };
struct D3D11_TEXTURE3D_DESC { UINT Width, Height, Depth, MipLevels; DXGI_FORMAT Format; D3D11_USAGE Usage; UINT BindFlags, CPUAccessFlags, MiscFlags; };

struct D3D11_SUBRESOURCE_DATA { const void* pSysMem; UINT SysMemPitch, SysMemSlicePitch; };
struct D3D11_MAPPED_SUBRESOURCE { void* pData; UINT RowPitch, DepthPitch; };
struct D3D11_BOX { UINT left, top, front, right, bottom, back; };

// Views. Of the members after the dimension, only the one that it names counts.

/// Both have the numbers of D3D_SRV_DIMENSION, but no cubes; the second no multisampled kinds either.
enum D3D11_RTV_DIMENSION : int {};
enum D3D11_UAV_DIMENSION : int { D3D11_UAV_DIMENSION_BUFFER = D3D_SRV_DIMENSION_BUFFER };
enum D3D11_DSV_DIMENSION { D3D11_DSV_DIMENSION_TEXTURE2D = 3, D3D11_DSV_DIMENSION_TEXTURE2DMS = 5 };

struct D3D11_SHADER_RESOURCE_VIEW_DESC
{
    DXGI_FORMAT Format;
    D3D_SRV_DIMENSION ViewDimension;
    struct { UINT FirstElement, NumElements; } Buffer;
    struct { UINT MostDetailedMip, MipLevels; } Texture1D, Texture2D, Texture3D, TextureCube;
    struct { UINT MostDetailedMip, MipLevels, FirstArraySlice, ArraySize; } Texture2DArray;
    struct { UINT FirstArraySlice, ArraySize; } Texture2DMSArray;
};

template<class Dimension>
struct D3D11_WRITING_VIEW_DESC
{
    DXGI_FORMAT Format;
    Dimension ViewDimension;
    struct { UINT FirstElement, NumElements; } Buffer;
    struct { UINT MipSlice; } Texture1D, Texture2D;
    struct { UINT MipSlice, FirstArraySlice, ArraySize; } Texture2DArray;
    struct { UINT FirstArraySlice, ArraySize; } Texture2DMSArray;
    struct { UINT MipSlice, FirstWSlice, WSize; } Texture3D;
};
using D3D11_RENDER_TARGET_VIEW_DESC = D3D11_WRITING_VIEW_DESC<D3D11_RTV_DIMENSION>;
using D3D11_UNORDERED_ACCESS_VIEW_DESC = D3D11_WRITING_VIEW_DESC<D3D11_UAV_DIMENSION>;

struct D3D11_DEPTH_STENCIL_VIEW_DESC { DXGI_FORMAT Format; D3D11_DSV_DIMENSION ViewDimension; UINT Flags; };

// States. Their values have the numbers that they have in Direct3D 12.

enum D3D11_BLEND : int {};
enum D3D11_BLEND_OP : int {};
enum D3D11_COMPARISON_FUNC : int {};
enum D3D11_STENCIL_OP : int {};
enum D3D11_DEPTH_WRITE_MASK : int {};
enum D3D11_FILL_MODE : int {};
enum D3D11_CULL_MODE : int {};
enum D3D11_FILTER : int {};
enum D3D11_TEXTURE_ADDRESS_MODE : int {};

struct D3D11_RENDER_TARGET_BLEND_DESC
{
    BOOL BlendEnable;
    D3D11_BLEND SrcBlend, DestBlend;
    D3D11_BLEND_OP BlendOp;
    D3D11_BLEND SrcBlendAlpha, DestBlendAlpha;
    D3D11_BLEND_OP BlendOpAlpha;
    UINT8 RenderTargetWriteMask;
};
struct D3D11_BLEND_DESC { D3D11_RENDER_TARGET_BLEND_DESC RenderTarget[8]; };

struct D3D11_DEPTH_STENCILOP_DESC { D3D11_STENCIL_OP StencilFailOp, StencilDepthFailOp, StencilPassOp; D3D11_COMPARISON_FUNC StencilFunc; };
struct D3D11_DEPTH_STENCIL_DESC
{
    BOOL DepthEnable;
    D3D11_DEPTH_WRITE_MASK DepthWriteMask;
    D3D11_COMPARISON_FUNC DepthFunc;
    BOOL StencilEnable;
    UINT8 StencilReadMask, StencilWriteMask;
    D3D11_DEPTH_STENCILOP_DESC FrontFace, BackFace;
};

struct D3D11_RASTERIZER_DESC { D3D11_FILL_MODE FillMode; D3D11_CULL_MODE CullMode; BOOL FrontCounterClockwise; INT DepthBias; float SlopeScaledDepthBias; BOOL ScissorEnable; };

struct D3D11_SAMPLER_DESC
{
    D3D11_FILTER Filter;
    D3D11_TEXTURE_ADDRESS_MODE AddressU, AddressV, AddressW;
    UINT MaxAnisotropy;
    D3D11_COMPARISON_FUNC ComparisonFunc;
    float BorderColor[4];
    float MaxLOD;
};

struct D3D11_INPUT_ELEMENT_DESC { const char* SemanticName; UINT SemanticIndex; DXGI_FORMAT Format; UINT InputSlot, AlignedByteOffset; };

struct D3D11_VIEWPORT { float TopLeftX, TopLeftY, Width, Height, MinDepth, MaxDepth; };
using D3D11_RECT = Win32::RECT;

// The device.

enum D3D11_FEATURE { D3D11_FEATURE_THREADING = 0, D3D11_FEATURE_D3D11_OPTIONS = 5 };
struct D3D11_FEATURE_DATA_THREADING { BOOL DriverCommandLists; };
struct D3D11_FEATURE_DATA_D3D11_OPTIONS { BOOL ConstantBufferOffsetting; };

enum D3D11_QUERY { D3D11_QUERY_EVENT };
struct D3D11_QUERY_DESC { D3D11_QUERY Query; };

enum D3D11_MESSAGE_SEVERITY { D3D11_MESSAGE_SEVERITY_ERROR = 1, D3D11_MESSAGE_SEVERITY_WARNING };
struct D3D11_MESSAGE { D3D11_MESSAGE_SEVERITY Severity; const char* pDescription; };

// clang-format on
