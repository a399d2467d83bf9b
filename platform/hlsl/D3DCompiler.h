#pragma once

#include <platform/hlsl/Reflection.h>

// The older shader compiler, for the shader models 4 and 5.

inline constexpr UINT D3DCOMPILE_PACK_MATRIX_ROW_MAJOR = 1 << 3;
inline constexpr UINT D3DCOMPILE_PACK_MATRIX_COLUMN_MAJOR = 1 << 4;
inline constexpr UINT D3DCOMPILE_ENABLE_BACKWARDS_COMPATIBILITY = 1 << 12;

/// `macros` ends with a pair of nulls. `errors` gets a blob only when it fails.
HRESULT D3DCompile( const void* source, SIZE_T size, const char* sourceName, const D3D_SHADER_MACRO* macros,
    ID3DInclude* include, const char* entryPoint, const char* target, UINT flags, UINT effectFlags,
    ID3DBlob** code, ID3DBlob** errors );

/// Answers an ID3D12ShaderReflection.
HRESULT D3DReflect( const void* code, SIZE_T size, REFIID iid, void** reflection );

HRESULT D3DCreateBlob( SIZE_T size, ID3DBlob** blob );
