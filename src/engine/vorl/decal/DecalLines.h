#pragma once

#include <vorl/scene/DebugRenderableInjector.h>

/// The lines that "decal_debug" asks for.
namespace Vorl
{

inline constexpr Math::Vector4 cDecalGreen{ 0, 0.502f, 0, 1 };
inline constexpr Math::Vector4 cDecalYellow{ 1, 1, 0, 1 };

inline void DrawDecalLine( const Math::Vector3& from, const Math::Vector3& to, const Math::Vector4& color )
{
    GetDebugRenderableInjector()->DrawLine( from, to, color, std::chrono::seconds( 15 ) );
}

} // namespace Vorl
