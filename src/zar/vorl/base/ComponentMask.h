#pragma once

#include <array>
#include <bit>
#include <cstdint>

namespace Vorl
{

/// A set of components: bit i stands for the component with the id i.
///
///     ForEachSetBit( mask, [&]( int id ) { m_owners[id] = system; } );
class ComponentMask
{
public:
    static constexpr std::size_t cSize = 256;

    /// The bits as numbers, the lowest first.
    using Words = std::array<std::uint64_t, cSize / 64>;

    constexpr ComponentMask() = default;

    constexpr explicit ComponentMask( const Words& words )
        : m_words( words )
    {
    }

    /// Changes one bit; a position outside the mask throws std::out_of_range.
    constexpr ComponentMask& Set( std::size_t position, bool value = true )
    {
        const std::uint64_t bit = Bit( position );
        std::uint64_t& word = m_words[position / 64];
        word = value ? word | bit : word & ~bit;
        return *this;
    }

    constexpr bool Test( std::size_t position ) const
    {
        const std::uint64_t bit = Bit( position );
        return ( m_words[position / 64] & bit ) != 0;
    }

    constexpr bool IsAll() const { return *this == ~ComponentMask(); }

    constexpr bool IsEmpty() const { return *this == ComponentMask(); }

    /// The number of bits that are set.
    constexpr int Count() const
    {
        int count = 0;
        for ( const std::uint64_t word : m_words )
            count += std::popcount( word );
        return count;
    }

    constexpr ComponentMask& operator&=( const ComponentMask& other )
    {
        for ( std::size_t i = 0; i < m_words.size(); ++i )
            m_words[i] &= other.m_words[i];
        return *this;
    }

    constexpr ComponentMask& operator|=( const ComponentMask& other )
    {
        for ( std::size_t i = 0; i < m_words.size(); ++i )
            m_words[i] |= other.m_words[i];
        return *this;
    }

    constexpr ComponentMask operator~() const
    {
        ComponentMask mask;
        for ( std::size_t i = 0; i < m_words.size(); ++i )
            mask.m_words[i] = ~m_words[i];
        return mask;
    }

    friend constexpr ComponentMask operator&( ComponentMask a, const ComponentMask& b ) { return a &= b; }

    friend constexpr ComponentMask operator|( ComponentMask a, const ComponentMask& b ) { return a |= b; }

    /// The compiler's own would call memcmp.
    constexpr bool operator==( const ComponentMask& other ) const
    {
        std::uint64_t difference = 0;
        for ( std::size_t i = 0; i < m_words.size(); ++i )
            difference |= m_words[i] ^ other.m_words[i];
        return difference == 0;
    }

    constexpr const Words& GetWords() const { return m_words; }

    /// Calls `function( id )` for every set bit, the lowest first. It works on a copy: what the function does
    /// to the caller's mask changes nothing.
    template<class Function>
    friend void ForEachSetBit( ComponentMask mask, Function&& function )
    {
        for ( int word = 0; word < int( mask.m_words.size() ); ++word )
            for ( std::uint64_t bits = mask.m_words[word]; bits != 0; bits &= bits - 1 )
                function( word * 64 + std::countr_zero( bits ) );
    }

private:
    static constexpr std::uint64_t Bit( std::size_t position )
    {
        if ( position >= cSize ) [[unlikely]]
            ThrowInvalidPosition();
        return std::uint64_t( 1 ) << ( position % 64 );
    }

    [[noreturn]] static void ThrowInvalidPosition();

    Words m_words{};
};

} // namespace Vorl
