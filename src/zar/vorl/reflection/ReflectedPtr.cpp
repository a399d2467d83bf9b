#include <vorl/reflection/ReflectedPtr.h>

#include <new>

#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

template<class Construct>
ReflectedPtr MakeObject( const Type& type, Construct construct )
{
    AllocatorCore* core = GetDefaultAllocatorCore();
    const auto free = [core]( void* memory ) { core->Deallocate( memory ); };
    std::unique_ptr<void, decltype( free )> memory(
        core->Allocate( type.GetSize(), type.GetAlignment() ), free );
    if ( !memory )
        throw std::bad_alloc();
    construct( memory.get() );
    return ReflectedPtr( memory.release(), ReflectedDeleter{ &type } );
}

} // namespace

void ReflectedDeleter::operator()( void* object ) const
{
    type->GetOperations().destroy( object );
    GetDefaultAllocatorCore()->Deallocate( object );
}

ReflectedPtr CreateObject( const Type& type )
{
    return MakeObject( type, type.GetOperations().construct );
}

ReflectedPtr CloneObject( const Type& type, const void* src )
{
    VORL_ASSERT( src );
    if ( !src )
        return {};
    return MakeObject( type, [&]( void* memory ) { type.GetOperations().copyConstruct( memory, src ); } );
}

void CopyInto( void* dst, const Type& type, const void* src )
{
    VORL_ASSERT( dst != nullptr );
    VORL_ASSERT( src );
    if ( !dst || !src || dst == src )
        return;
    type.GetOperations().destroy( dst );
    type.GetOperations().copyConstruct( dst, src );
}

void MoveInto( void* dst, const Type& type, void* src )
{
    type.GetOperations().destroy( dst );
    type.GetOperations().moveConstruct( dst, src );
}

SelfAwareType* CloneSelfAware( const SelfAwareType* src )
{
    VORL_ASSERT( src );
    if ( !src )
        return nullptr;
    const Type* type = GetTypeRegistry().FindType( src->GetTypeHash() );
    VORL_ASSERT( type );
    if ( !type )
        return nullptr;
    if ( typeid( *src ) != *type->GetFacts().info )
    {
        Assert( Message( "ERROR: a class that passes for `", type->GetName(),
            "` cannot be copied: derive it through SelfAware" ) );
        return nullptr;
    }
    const TypeOperations& operations = type->GetOperations();
    const void* whole = operations.fromSelfAware( const_cast<SelfAwareType*>( src ) );
    return operations.toSelfAware( CloneObject( *type, whole ).release() );
}

} // namespace Vorl
