// The global operators new and delete of the whole process: the libraries that it links use them too.

#include <new>

#include <vorl/memory/GlobalAllocator.h>

namespace
{

void* Allocate( std::size_t size, std::align_val_t alignment = std::align_val_t( 16 ) )
{
    return Vorl::GetGlobalAllocator().Allocate( size, std::size_t( alignment ) );
}

void* AllocateOrThrow( std::size_t size, std::align_val_t alignment = std::align_val_t( 16 ) )
{
    // An object of size 0 needs an address of its own.
    if ( void* memory = Allocate( size ? size : 1, alignment ) ) [[likely]]
        return memory;
    throw std::bad_alloc();
}

void Deallocate( void* pointer )
{
    Vorl::GetGlobalAllocator().Deallocate( pointer );
}

} // namespace

// An operator and its array form.
#define VORL_OPERATORS( RESULT, NAME, PARAMETERS, BODY )                                                     \
    RESULT operator NAME PARAMETERS                                                                          \
    {                                                                                                        \
        BODY;                                                                                                \
    }                                                                                                        \
    RESULT operator NAME[] PARAMETERS                                                                        \
    {                                                                                                        \
        BODY;                                                                                                \
    }

// clang-format off
VORL_OPERATORS( void*, new, ( std::size_t size ), return AllocateOrThrow( size ) )
VORL_OPERATORS( void*, new, ( std::size_t size, std::align_val_t alignment ), return AllocateOrThrow( size, alignment ) )
VORL_OPERATORS( void*, new, ( std::size_t size, const std::nothrow_t& ) noexcept, return Allocate( size ) )
VORL_OPERATORS( void*, new, ( std::size_t size, std::align_val_t alignment, const std::nothrow_t& ) noexcept, return Allocate( size, alignment ) )

VORL_OPERATORS( void, delete, ( void* pointer ) noexcept, Deallocate( pointer ) )
VORL_OPERATORS( void, delete, ( void* pointer, std::size_t ) noexcept, Deallocate( pointer ) )
VORL_OPERATORS( void, delete, ( void* pointer, std::align_val_t ) noexcept, Deallocate( pointer ) )
VORL_OPERATORS( void, delete, ( void* pointer, std::size_t, std::align_val_t ) noexcept, Deallocate( pointer ) )
VORL_OPERATORS( void, delete, ( void* pointer, const std::nothrow_t& ) noexcept, Deallocate( pointer ) )
VORL_OPERATORS( void, delete, ( void* pointer, std::align_val_t, const std::nothrow_t& ) noexcept, Deallocate( pointer ) )
// clang-format on
