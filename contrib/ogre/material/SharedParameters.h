#pragma once

#include <atomic>
#include <mutex>
#include <span>
#include <vector>

#include <vorl/base/IdString.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// Named constants that many programs read: a "shared_params" block. Any thread may write them.
///
///     if ( const auto set = FindSharedParameters( "bloom_shared_params" ) )
///         set->SetNamedConstant( "cBloomParams", std::array{ 0.0f, 0.5f, 1.0f, 0.25f } );
class SharedParameters
{
public:
    static constexpr std::size_t cMostBytes = 64 * 1024;

    /// What a script says of a constant.
    struct Definition
    {
        IdString name;
        bool isInteger = false;
        Vector<std::uint32_t> values; ///< the bits of all that it holds
    };

    /// The values of a constant, which those who read it hold on to.
    struct Constant
    {
        Constant( bool integer, std::size_t count );

        const bool isInteger;
        std::vector<std::atomic<std::uint32_t>> values;
        bool isWritten = false; ///< by the game; under the set's lock
    };

    explicit SharedParameters( IdString name )
        : m_name( name )
    {
    }

    IdString GetName() const { return m_name; }

    /// Gives it these constants in place of those that it has. What the game has written stays.
    void Define( std::span<const Definition> definitions );

    /// No more than the constant holds, and in its kind of number. An unknown name is passed over.
    void SetNamedConstant( StringHash name, std::span<const float> values );
    void SetNamedConstant( StringHash name, std::span<const std::int32_t> values );

    /// Null when there is none.
    SharedPtr<const Constant> Find( StringHash name ) const;

    /// A copy of its values; empty when there is none.
    Vector<float> GetNamedConstant( StringHash name ) const;

private:
    template<class Number>
    void Set( StringHash name, std::span<const Number> values );

    const IdString m_name;
    mutable std::mutex m_mutex;
    UnorderedMap<StringHash, SharedPtr<Constant>> m_constants;
};

/// The bits by which a constant of floats or of integers holds a number.
std::uint32_t ToConstantBits( double number, bool isInteger );

} // namespace Vorl
