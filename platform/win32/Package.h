#pragma once

#include <cstdint>

namespace Win32
{

inline constexpr int ERROR_INSUFFICIENT_BUFFER = 122;
inline constexpr int APPMODEL_ERROR_NO_PACKAGE = 15700;

/// The identity of the application package that the process belongs to. It answers the size needed with
/// ERROR_INSUFFICIENT_BUFFER, or that there is no package.
int GetCurrentPackageId( std::uint32_t* bufferLength, std::uint8_t* buffer );

/// Lets the process belong to a package, or to none as at its start.
void SetHasPackage( bool hasPackage );

} // namespace Win32
