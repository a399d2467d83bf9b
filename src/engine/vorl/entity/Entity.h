#pragma once

#include <compare>
#include <cstdint>

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The handle of an entity: where its record stands, and which of the entities that have stood there it
/// means. A handle of a removed entity is recognised by its generation and finds nothing.
class Entity
{
public:
    static constexpr std::uint32_t cIndexBits = 22;
    static constexpr std::uint32_t cMaxCount = 1u << cIndexBits;

    /// The invalid handle.
    constexpr Entity() = default;

    constexpr explicit Entity( std::uint32_t id )
        : m_id( id )
    {
    }

    constexpr Entity( std::uint32_t index, std::uint8_t generation )
        : m_id( index | std::uint32_t( generation ) << cIndexBits )
    {
    }

    constexpr bool IsValid() const { return m_id != 0xFFFFFFFF; }

    constexpr std::uint32_t GetIndex() const { return m_id & ( cMaxCount - 1 ); }

    /// All ten bits above the index; the stores use the lower eight.
    constexpr std::uint32_t GetGeneration() const { return m_id >> cIndexBits; }

    constexpr std::uint32_t GetId() const { return m_id; }

    constexpr std::uint32_t GetHash() const { return m_id; }

    constexpr auto operator<=>( const Entity& ) const = default;

    static void Describe( TypeBuilder<Entity>& type );

private:
    std::uint32_t m_id = 0xFFFFFFFF;
};

} // namespace Vorl
