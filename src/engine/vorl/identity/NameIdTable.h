#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include <vorl/base/StringHash.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

/// Gives names small numbers, so that a set of them fits into a mask. Names are told apart by their hashes and
/// stay for good. Any thread may add one while others look some up; looking takes no lock.
///
///     NameIdTable costs( 1, 32 );
///     const int water = *costs.GetOrAddId( "water" );
///     costs.ToText( 1u << water ); // "water"
///
/// What a full table or an unknown name means is up to the owner.
class NameIdTable
{
public:
    /// Ids run from the first to just below the end.
    NameIdTable( int firstId, int endId );
    NameIdTable( const NameIdTable& other );
    /// Not while others look.
    NameIdTable& operator=( const NameIdTable& other );

    /// A new name gets the lowest free id; none when the table is full.
    Optional<int> GetOrAddId( UtfStringView name );

    /// Files a name under an id of the caller's choice. False when the table has no such id, or the id or the
    /// name is taken by another.
    bool Add( int id, UtfStringView name );

    Optional<int> FindId( StringHash name ) const;

    /// Null for an id without a name.
    const UtfString* FindName( std::int64_t id ) const;

    /// Appends all names, in the order of their ids.
    void GetNames( Vector<UtfString>& names ) const;

    /// The names of a mask's bits with "|" between them; a bit without a name is left out.
    UtfString ToText( std::uint64_t mask ) const;

private:
    struct Slot
    {
        std::atomic<bool> isTaken = false; ///< set last; the rest never changes afterwards
        StringHash hash;
        UtfString name;
    };

    bool Take( int id, UtfStringView name );

    int m_firstId = 0;
    int m_endId = 0;
    std::unique_ptr<Slot[]> m_slots;
    std::mutex m_adding;
};

} // namespace Vorl
