#pragma once

#include <cstddef>
#include <stdexcept>
#include <string>
#include <string_view>

#include <assimp/scene.h>

#include "Fbx.h"

/// From the parser's values to ours.
namespace Fbx
{

[[noreturn]] inline void ThrowDamaged( const char* what )
{
    throw std::runtime_error( std::string( "it is damaged (" ) + what + ")" );
}

/// Refuses infinities and what is no number among values that consist of floats.
template<class T>
void CheckNumbers( const T* values, std::size_t count )
{
    const float* numbers = reinterpret_cast<const float*>( values );
    // Adding up products with 0 finds them without a branch for each number.
    float check = 0;
    for ( std::size_t i = 0; i < count * sizeof( T ) / sizeof( float ); ++i )
        check += numbers[i] * 0;
    if ( check != 0 )
        ThrowDamaged( "it has values that are no numbers" );
}

inline std::string_view View( const aiString& text )
{
    return { text.data, text.length };
}

inline Matrix ToMatrix( const aiMatrix4x4& m )
{
    CheckNumbers( &m, 1 );
    return { m.a1, m.a2, m.a3, m.a4, m.b1, m.b2, m.b3, m.b4, m.c1, m.c2, m.c3, m.c4, m.d1, m.d2, m.d3, m.d4 };
}

inline Vector3 ToVector( const aiVector3D& v )
{
    return { v.x, v.y, v.z };
}

} // namespace Fbx
