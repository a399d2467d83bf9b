#pragma once

#include <platform/hlsl/Reflection.h>
#include <platform/hlsl/Shader.h>

namespace Hlsl
{

/// Hands out the ID3D12LibraryReflection of a library or the ID3D12ShaderReflection of a shader.
HRESULT CreateReflection( Shader shader, REFIID iid, void** reflection );

} // namespace Hlsl
