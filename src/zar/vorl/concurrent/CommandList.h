#pragma once

#include <atomic>
#include <cstddef>
#include <new>
#include <utility>

namespace Vorl
{

/// What a CommandList does whatever its commands act on.
class CommandListBase
{
public:
    CommandListBase() = default;
    /// What has not been played is dropped.
    ~CommandListBase();

    CommandListBase( const CommandListBase& ) = delete;
    CommandListBase& operator=( const CommandListBase& ) = delete;

    bool IsEmpty() const { return !m_newest.load( std::memory_order_relaxed ); }

protected:
    /// Stands before a command. The size leads to the next one.
    struct alignas( 16 ) Header
    {
        std::size_t size;
        void ( *play )(
            void* command, void* target ); ///< calls the command if there is a target; destroys it
    };

    /// Room for a command, with a header that does nothing yet.
    Header* Allocate( std::size_t size );
    void PlayAll( void* target );

    void Exchange( CommandListBase& other ) { m_newest = other.m_newest.exchange( m_newest ); }

private:
    /// Memory for many commands, which lie one after the other behind it.
    struct alignas( 16 ) Block;
    class BlockChain;

    std::atomic<Block*> m_newest = nullptr;
};

/// Functions of any size that wait to be called with a target, in the order of their recording. Any number of
/// threads may record at once, without a lock; one thread at a time plays, while nobody records.
///
///     CommandList<World> commands;
///     commands.Record( [ent]( World& world ) { world.RemoveEntity( ent ); } );
///     commands.Play( world );
template<class Target>
class CommandList : public CommandListBase
{
public:
    /// Returns the copy of the function that is kept until it is played.
    template<class Command>
    Command& Record( Command command )
    {
        static_assert( alignof( Command ) <= alignof( Header ) );
        Header* const header = Allocate( sizeof( Command ) );
        Command* const place = ::new ( header + 1 ) Command( std::move( command ) );
        header->play = &PlayOne<Command>;
        return *place;
    }

    /// Calls and forgets the commands, and those that they record. What one throws is reported.
    void Play( Target& target ) { PlayAll( &target ); }

    /// While nobody records in either.
    void Swap( CommandList& other ) { Exchange( other ); }

private:
    template<class Command>
    static void PlayOne( void* command, void* target )
    {
        struct Ending
        {
            Command& command;

            ~Ending() { command.~Command(); }
        } const ending{ *static_cast<Command*>( command ) };

        if ( target )
            ending.command( *static_cast<Target*>( target ) );
    }
};

} // namespace Vorl
