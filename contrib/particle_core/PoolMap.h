#pragma once

#include <algorithm>
#include <span>

#include <contrib/particle_core/ParticleData.h>

#include <vorl/base/StringHash.h>
#include <vorl/memory/SharedPtr.h>

namespace ParticleCore
{

/// The copies of emitters, affectors, techniques or systems that a technique can emit, by the names of their
/// patterns. Taking and returning them allocates nothing.
template<class T>
class PoolMap
{
public:
    struct Entry
    {
        Vorl::StringHash name;
        std::shared_ptr<T> element;
    };

    T& addElement( Vorl::StringHash name, std::shared_ptr<T> element )
    {
        return *m_entries.emplace_back( Entry{ name, std::move( element ) } ).element;
    }

    /// A free one of that name, which lives from now on and comes last among the living; null when there is none.
    T* takeElement( Vorl::StringHash name )
    {
        const auto firstFree = m_entries.begin() + m_liveCount;
        const auto found = std::ranges::find( firstFree, m_entries.end(), name, &Entry::name );
        if ( found == m_entries.end() )
            return nullptr;
        std::iter_swap( firstFree, found );
        ++m_liveCount;
        return firstFree->element.get();
    }

    /// The living keep their order.
    void returnExpired()
    {
        std::size_t kept = 0;
        for ( std::size_t index = 0; index < m_liveCount; ++index )
            if ( !m_entries[index].element->expired )
                std::swap( m_entries[kept++], m_entries[index] );
        m_liveCount = kept;
    }

    /// Those that live when it is called.
    template<class Function>
    void visitLive( Function&& function ) const
    {
        for ( std::size_t index = 0, count = m_liveCount; index < std::min( count, m_liveCount ); ++index )
            function( *m_entries[index].element );
    }

    template<class Function>
    void visitAll( Function&& function ) const
    {
        for ( const Entry& entry : m_entries )
            function( *entry.element );
    }

    std::size_t getLiveCount() const { return m_liveCount; }

    std::size_t size() const { return m_entries.size(); }

private:
    Vector<Entry> m_entries; ///< the living first
    std::size_t m_liveCount = 0;
};

} // namespace ParticleCore
