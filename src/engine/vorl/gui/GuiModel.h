#pragma once

#include <algorithm>

#include <vorl/base/Map.h>
#include <vorl/data/Database.h>

namespace Vorl
{

/// The values that the bindings and texts of a screen show. What is set here is on the screen with the next frame:
///
///     const auto model = MakeShared<GuiModel>();
///     manager.OpenScreen( "shop", model );
///     model->Set( "gold", 120 );
class GuiModel
{
public:
    void Set( UtfStringView key, ValueVariant value )
    {
        if ( const ValueVariant* old = m_values.FindValueByHash( key ); old && *old == value )
            return;
        m_values.Set( key, std::move( value ) );
        ++m_changeCount;
    }

    /// False when there is no such key.
    bool RemoveKey( UtfStringView key )
    {
        const bool wasThere = m_values.RemoveKey( key );
        m_changeCount += wasThere;
        return wasThere;
    }

    /// Whether something that screens have looked for is another among these values; true before the first change.
    bool Differs( const Database& values ) const
    {
        const auto isSame = [&]( StringHash key )
        {
            const ValueVariant *old = m_values.FindValueByHash( key ), *next = values.FindValueByHash( key );
            return old && next ? *old == *next : old == next;
        };
        return m_changeCount == 0 || !std::ranges::all_of( m_lookedFor, isSame );
    }

    /// Takes all these values in place of the present ones.
    void Assign( const Database& values )
    {
        m_values = values; // into the memory that it has
        ++m_changeCount;
    }

    /// Null when there is no such key.
    const ValueVariant* Find( StringHash key ) const
    {
        m_lookedFor.insert( key );
        return m_values.FindValueByHash( key );
    }

    std::uint64_t GetChangeCount() const { return m_changeCount; }

private:
    Database m_values;
    mutable FlatSet<StringHash> m_lookedFor;
    std::uint64_t m_changeCount = 0;
};

} // namespace Vorl
