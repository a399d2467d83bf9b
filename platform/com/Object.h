#pragma once

#include <atomic>
#include <utility>

#include <platform/com/Com.h>

namespace Com
{

/// How many objects are alive, so that tests can tell whether any was left behind.
inline std::atomic<int> g_liveObjects = 0;

/// Counts the references to an implementation of `Interface`, and answers for it and for those `Older` ones
/// that it derives from:
///
///     class Compiler : public Com::Object<IDxcCompiler2, IDxcCompiler> { ... };
///     return Com::Make<Compiler>()->QueryInterface( iid, object );
template<class Interface, class... Older>
class Object : public Interface
{
public:
    Object( const Object& ) = delete;
    Object& operator=( const Object& ) = delete;

    HRESULT QueryInterface( REFIID iid, void** object ) override
    {
        *object = nullptr;
        if ( iid != __uuidof( IUnknown ) && iid != __uuidof( Interface ) &&
             ( ( iid != __uuidof( Older ) ) && ... ) )
            return E_NOINTERFACE;
        AddRef();
        *object = static_cast<Interface*>( this );
        return S_OK;
    }

    ULONG AddRef() override { return ++m_references; }

    ULONG Release() override
    {
        const ULONG left = --m_references;
        if ( left == 0 )
            delete this;
        return left;
    }

protected:
    Object() { ++g_liveObjects; }

    virtual ~Object() { --g_liveObjects; }

private:
    std::atomic<ULONG> m_references = 1;
};

template<class Class, class... Arguments>
ComPtr<Class> Make( Arguments&&... arguments )
{
    ComPtr<Class> object;
    object.Attach( new Class( std::forward<Arguments>( arguments )... ) );
    return object;
}

/// Makes an object and hands it out as the interface that was asked for.
template<class Class, class... Arguments>
HRESULT Create( REFIID iid, void** object, Arguments&&... arguments )
{
    return Make<Class>( std::forward<Arguments>( arguments )... )->QueryInterface( iid, object );
}

} // namespace Com
