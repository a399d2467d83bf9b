#pragma once

#include <atomic>
#include <mutex>
#include <typeindex>

#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// The one place where process-wide objects live, keyed by type. They are made on first request, from any
/// thread and also while static objects are constructed, and stay until the process is gone: static
/// destructors and late threads may still use them.
///
/// A singleton's accessor is one line, and costs one load after the first call:
///
///     TypeRegistry* GetTypeRegistry() { return GetSingleton<TypeRegistry>(); }
class SingletonFactory
{
public:
    static SingletonFactory* Instance();

    /// The process's T, made if need be.
    template<class T>
    T* GetOrCreate()
    {
        const std::lock_guard lock( m_mutex );
        if ( void* present = Find( typeid( T ) ) )
            return static_cast<T*>( present );
        return Make<T, T>();
    }

    /// Makes the process's T as an object of class U; that one exists already ends the run.
    template<class T, class U = T, class... Arguments>
    T* Create( Arguments&&... arguments )
    {
        const std::lock_guard lock( m_mutex );
        RequireAbsent( typeid( T ) );
        return Make<T, U>( std::forward<Arguments>( arguments )... );
    }

    /// The process's T; that there is none ends the run.
    template<class T>
    T* Get()
    {
        const std::lock_guard lock( m_mutex );
        return static_cast<T*>( Require( typeid( T ) ) );
    }

private:
    template<class T, class U, class... Arguments>
    T* Make( Arguments&&... arguments )
    {
        T* object =
            AllocateAndConstruct<U>( GetDefaultAllocatorCore(), std::forward<Arguments>( arguments )... );
        Add( typeid( T ), object );
        return object;
    }

    void* Find( std::type_index type ) const;
    void* Require( std::type_index type ) const;
    void RequireAbsent( std::type_index type ) const;
    void Add( std::type_index type, void* object );

    struct Entries;

    constexpr SingletonFactory() = default;

    mutable std::recursive_mutex m_mutex;
    Entries* m_entries = nullptr;
};

/// The process's T through a pointer that is asked first: after the first call no lock is taken.
template<class T>
T* GetSingleton()
{
    static constinit std::atomic<T*> known = nullptr;
    T* object = known.load( std::memory_order_acquire );
    if ( !object ) [[unlikely]]
    {
        object = SingletonFactory::Instance()->GetOrCreate<T>();
        known.store( object, std::memory_order_release );
    }
    return object;
}

} // namespace Vorl
