#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <vector>

/// What all cooked bytes share: a header with `magic`, `version` and a `checksum` of all that follows it, and
/// then arrays.
namespace physx::detail
{

inline std::uint32_t Checksum( std::span<const char> bytes )
{
    std::uint32_t hash = 0x811C9DC5;
    for ( char byte : bytes )
        hash = ( hash ^ std::uint8_t( byte ) ) * 16777619;
    return hash;
}

template<class Header>
constexpr std::size_t cChecksumEnd = offsetof( Header, checksum ) + sizeof( Header::checksum );

template<class Header, class... Elements>
std::vector<char> Cook( Header header, std::span<Elements>... arrays )
{
    std::vector<char> out;
    const auto append = [&]( const void* data, std::size_t size )
    { out.insert( out.end(), static_cast<const char*>( data ), static_cast<const char*>( data ) + size ); };
    append( &header, sizeof( header ) );
    ( append( arrays.data(), arrays.size_bytes() ), ... );
    header.checksum = Checksum( std::span( out ).subspan( cChecksumEnd<Header> ) );
    std::memcpy( out.data(), &header, sizeof( header ) );
    return out;
}

/// Takes the header off the front; none if the bytes are of another kind or damaged.
template<class Header>
std::optional<Header> TakeHeader( std::span<const char>& cooked )
{
    Header header;
    if ( cooked.size() < sizeof( header ) )
        return {};
    std::memcpy( &header, cooked.data(), sizeof( header ) );
    if ( header.magic != Header().magic || header.version != Header().version ||
         header.checksum != Checksum( cooked.subspan( cChecksumEnd<Header> ) ) )
        return {};
    cooked = cooked.subspan( sizeof( header ) );
    return header;
}

/// Takes an array off the front; empty if the bytes are too few.
template<class Element>
std::vector<Element> TakeArray( std::span<const char>& cooked, std::uint64_t count )
{
    if ( count == 0 || count > cooked.size() / sizeof( Element ) )
        return {};
    std::vector<Element> array( count );
    std::memcpy( array.data(), cooked.data(), count * sizeof( Element ) );
    cooked = cooked.subspan( count * sizeof( Element ) );
    return array;
}

} // namespace physx::detail
