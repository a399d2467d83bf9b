#pragma once

#include <atomic>

#include <platform/hlsl/Reflection.h>

// The newer shader compiler, for shader model 6 and ray-tracing libraries. It comes in a library of its own,
// which Hlsl::LoadDxCompiler stands for.

inline constexpr UINT32 DXC_PART_DXIL = 0x4C495844;

inline constexpr CLSID CLSID_DxcCompiler = Com::MakeGuid( "DxcCompiler" );
inline constexpr CLSID CLSID_DxcLibrary = Com::MakeGuid( "DxcLibrary" );
inline constexpr CLSID CLSID_DxcContainerReflection = Com::MakeGuid( "DxcContainerReflection" );

struct DxcDefine
{
    LPCWSTR Name;
    LPCWSTR Value;
};

struct IDxcBlob : IUnknown
{
    virtual void* GetBufferPointer() = 0;
    virtual SIZE_T GetBufferSize() = 0;
};

struct IDxcBlobEncoding : IDxcBlob
{
};

struct IDxcIncludeHandler : IUnknown
{
    /// The name is that of the directive with "./" in front. In an included file, that file's folder is tried first.
    virtual HRESULT LoadSource( LPCWSTR name, IDxcBlob** source ) = 0;
};

struct IDxcLibrary : IUnknown
{
    virtual HRESULT CreateBlobWithEncodingFromPinned(
        const void* bytes, UINT32 size, UINT32 codePage, IDxcBlobEncoding** blob ) = 0;
    virtual HRESULT CreateBlobWithEncodingOnHeapCopy(
        const void* bytes, UINT32 size, UINT32 codePage, IDxcBlobEncoding** blob ) = 0;
};

struct IDxcOperationResult : IUnknown
{
    virtual HRESULT GetStatus( HRESULT* status ) = 0;
    virtual HRESULT GetResult( IDxcBlob** code ) = 0;
    virtual HRESULT GetErrorBuffer( IDxcBlobEncoding** errors ) = 0;
};

struct IDxcCompiler2 : IUnknown
{
    /// Of the arguments it heeds "-Zpr" and "-Zi". With the latter, code that compiles has a debug blob, whose
    /// name the caller gives to CoTaskMemFree.
    virtual HRESULT CompileWithDebug( IDxcBlob* source, LPCWSTR sourceName, LPCWSTR entryPoint,
        LPCWSTR target, LPCWSTR* arguments, UINT32 argumentCount, const DxcDefine* defines,
        UINT32 defineCount, IDxcIncludeHandler* include, IDxcOperationResult** result, LPWSTR* debugName,
        IDxcBlob** debugBlob ) = 0;
};

struct IDxcContainerReflection : IUnknown
{
    virtual HRESULT Load( IDxcBlob* code ) = 0;
    virtual HRESULT FindFirstPartKind( UINT32 kind, UINT32* part ) = 0;
    /// Answers an ID3D12LibraryReflection for a library, else an ID3D12ShaderReflection.
    virtual HRESULT GetPartReflection( UINT32 part, REFIID iid, void** reflection ) = 0;
};

COM_IDENTIFY( IDxcBlob )
COM_IDENTIFY( IDxcBlobEncoding )
COM_IDENTIFY( IDxcIncludeHandler )
COM_IDENTIFY( IDxcLibrary )
COM_IDENTIFY( IDxcOperationResult )
COM_IDENTIFY( IDxcCompiler2 )
COM_IDENTIFY( IDxcContainerReflection )

using DxcCreateInstanceProc = HRESULT ( * )( REFCLSID name, REFIID iid, void** object );

void CoTaskMemFree( void* memory );

namespace Hlsl
{

/// Tests can take the library away.
inline std::atomic<bool> g_dxCompilerInstalled = true;

/// The function DxcCreateInstance of "dxcompiler.dll"; null when that is missing.
DxcCreateInstanceProc LoadDxCompiler();

} // namespace Hlsl
