#include <vorl/reflection/TypeRegistry.h>

#include <algorithm>

#include <vorl/base/SingletonFactory.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

namespace
{

template<class... Types>
void CreateTypes( TypeRegistry& registry )
{
    ( registry.EditType<Types>(), ... );
}

} // namespace

TypeRegistry::TypeRegistry()
{
    CreateTypes<char, unsigned char, short, unsigned short, int, unsigned, float, double, bool, char16_t,
        std::uint64_t, signed char, std::int64_t>( *this );
}

TypeRegistry::~TypeRegistry() = default;

const Type* TypeRegistry::FindType( TypeHash hash ) const
{
    return Find( hash );
}

const Type* TypeRegistry::FindTypeByName( UtfStringView name ) const
{
    return Find( ToTypeHash( name ) );
}

Type* TypeRegistry::Find( TypeHash hash ) const
{
    const Entry* entry = m_buckets[std::size_t( hash ) % cBucketCount].load( std::memory_order_acquire );
    while ( entry && entry->hash != hash )
        entry = entry->next;
    return entry ? entry->type.get() : nullptr;
}

Type& TypeRegistry::AddType( std::unique_ptr<Type> type )
{
    const TypeHash hash = type->GetHash();
    FinishTypeRegistration( *type );
    const std::lock_guard lock( m_mutex );
    if ( Type* const present = Find( hash ) )
        return *present;
    std::atomic<const Entry*>& bucket = m_buckets[std::size_t( hash ) % cBucketCount];
    const Entry& entry = m_types.emplace_back( hash, std::move( type ), bucket.load() );
    bucket.store( &entry, std::memory_order_release );
    return *entry.type;
}

bool TypeRegistry::BeginRegistration( TypeHash hash )
{
    const std::lock_guard lock( m_mutex );
    return m_registered.insert( hash ).second;
}

void TypeRegistry::FinishTypeRegistration( Type& type )
{
    if ( !type.GetFields().empty() )
        type.AddFlags( TF_SEALED );
}

Vector<const Type*> TypeRegistry::GetTypes() const
{
    Vector<const Type*> types;
    {
        const std::lock_guard lock( m_mutex );
        types.reserve( m_types.size() );
        for ( const Entry& entry : m_types )
            types.push_back( entry.type.get() );
    }
    std::ranges::sort( types, {}, []( const Type* type ) { return UtfStringView( type->GetName() ); } );
    return types;
}

TypeRegistry& GetTypeRegistry()
{
    return *GetSingleton<TypeRegistry>();
}

} // namespace Vorl
