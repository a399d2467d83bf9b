#pragma once

#include <string>

/// The values one after the other as they are in memory, for binary files that tests make by hand.
template<class... Values>
std::string Bytes( Values... values )
{
    return ( std::string( reinterpret_cast<const char*>( &values ), sizeof values ) + ... );
}
