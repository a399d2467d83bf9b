#pragma once

#include <new>
#include <utility>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Serves from as many pages as are needed. A page is an allocator of its own over one region; it is made
/// when no other has room, and released with its last block. For one thread at a time.
///
///     PagedAllocator<LinearAllocator<>> frame( 131072 );
///     ... frame.Allocate( size ) ...
///     frame.FreeAllPages();
template<class Page>
class PagedAllocator
{
public:
    using Layout = typename Page::Layout;

    /// Pages and their records come from the source.
    explicit PagedAllocator( const Layout& layout, Allocator* source = GetDefaultAllocatorCore() )
        : m_layout( layout )
        , m_source( source )
    {
    }

    PagedAllocator( PagedAllocator&& other ) noexcept
        : m_layout( other.m_layout )
        , m_source( other.m_source )
        , m_first( std::exchange( other.m_first, nullptr ) )
    {
    }

    PagedAllocator& operator=( PagedAllocator&& ) = delete;

    ~PagedAllocator() { FreeAllPages(); }

    /// Null when the size does not fit into a page, or when there is no memory for another one.
    void* Allocate( std::size_t size, std::size_t alignment = 1 )
    {
        if ( !m_layout.Fits( size ) )
            return nullptr;
        Node** link = &m_first;
        for ( ; *link; link = &( *link )->next )
            if ( void* block = ( *link )->Allocate( size, alignment ) )
                return block;
        void* memory = m_source->Allocate( sizeof( Node ) );
        if ( !memory )
            return nullptr;
        *link = ::new ( memory ) Node( m_layout, m_source );
        void* block = ( *link )->Allocate( size, alignment );
        if ( !block )
            Release( link );
        return block;
    }

    /// Takes a block back; false when it is in none of the pages, or the page refuses it.
    bool Deallocate( void* pointer )
    {
        Node** link = &m_first;
        while ( *link && !( *link )->page.Owns( pointer ) )
            link = &( *link )->next;
        if ( !*link || !( *link )->page.Deallocate( pointer ) )
            return false;
        if ( --( *link )->allocCount == 0 )
            Release( link );
        return true;
    }

    bool Owns( const void* pointer ) const
    {
        const Node* node = m_first;
        while ( node && !node->page.Owns( pointer ) )
            node = node->next;
        return node;
    }

    /// Releases every page, whatever is still in use there. No destructor runs.
    void FreeAllPages()
    {
        while ( m_first )
            Release( &m_first );
    }

protected:
    template<class Function>
    void ForEachPage( Function function )
    {
        for ( Node* node = m_first; node; node = node->next )
            function( node->page );
    }

private:
    struct Node
    {
        Node( const Layout& layout, Allocator* source )
            : page( layout, source )
        {
        }

        void* Allocate( std::size_t size, std::size_t alignment )
        {
            void* block = page.Allocate( size, alignment );
            allocCount += block != nullptr;
            return block;
        }

        Node* next = nullptr;
        std::size_t allocCount = 0;
        Page page;
    };

    void Release( Node** link )
    {
        Node* node = *link;
        *link = node->next;
        node->~Node();
        m_source->Deallocate( node );
    }

    Layout m_layout;
    Allocator* m_source;
    Node* m_first = nullptr;
};

} // namespace Vorl
