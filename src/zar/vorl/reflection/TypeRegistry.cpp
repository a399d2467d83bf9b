#include <vorl/reflection/TypeRegistry.h>

#include <algorithm>

#include <boost/core/demangle.hpp>

#include <vorl/base/SingletonFactory.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

template<class... Types>
void CreateTypes( TypeRegistry& registry )
{
    ( registry.EditType<Types>(), ... );
}

bool HaveOneName( const TypeFacts& left, const TypeFacts& right )
{
    return UtfStringView( left.name ) == right.name;
}

/// `long` and `long long` are one type to files.
bool IsNumber( const TypeFacts& facts )
{
    return !facts.isClass && !facts.underlying;
}

/// Whether its name is joined from those of its parts. Two of one name are no fault unless their parts are one.
bool IsComposite( const TypeFacts& facts )
{
    return facts.container || facts.describeWhenMade;
}

void ReportNamesakes( const Type& first, const Type& second )
{
    if ( HaveOneName( first.GetFacts(), second.GetFacts() ) && IsComposite( first.GetFacts() ) &&
         IsComposite( second.GetFacts() ) )
        return;
    const auto name = []( const Type& type )
    { return boost::core::demangle( type.GetFacts().info->name() ); };
    Assert( Message( "ERROR: `", name( first ).c_str(), "` (", first.GetPlace().file_name(), ") and `",
        name( second ).c_str(), "` (", second.GetPlace().file_name(),
        ") are one type to files: rename one, or give it another name with VORL_TYPE_NAME" ) );
}

} // namespace

TypeRegistry::TypeRegistry()
{
    CreateTypes<char, unsigned char, short, unsigned short, int, unsigned, float, double, bool, char16_t,
        std::uint64_t, signed char, std::int64_t>( *this );
}

TypeRegistry::~TypeRegistry() = default;

Type* TypeRegistry::Find( const TypeFacts& facts ) const
{
    const Entry* found = m_types.Find( std::uint64_t( facts.hash ),
        [&]( const Entry& entry )
        {
            const TypeFacts& known = entry.type->GetFacts();
            return &known == &facts ||
                   ( IsNumber( known ) && IsNumber( facts ) && HaveOneName( known, facts ) );
        } );
    return found ? found->type.get() : nullptr;
}

const Type* TypeRegistry::FindType( TypeHash hash ) const
{
    const Entry* found =
        m_types.Find( std::uint64_t( hash ), []( const Entry& entry ) { return entry.ownsHash; } );
    return found ? found->type.get() : nullptr;
}

const Type* TypeRegistry::FindTypeByName( UtfStringView name ) const
{
    return FindType( ToTypeHash( name ) );
}

Type& TypeRegistry::EditType( const TypeFacts& facts, std::source_location place )
{
    if ( Type* const present = Find( facts ) )
        return *present;
    auto made = std::make_unique<Type>( *this, facts, place ); // without the lock: it asks for its parts
    Type& type = *made;
    FinishTypeRegistration( type );

    std::unique_lock lock( m_mutex );
    if ( Type* const present = Find( facts ) )
        return *present;
    const Type* const namesake = FindType( facts.hash );
    m_types.Add( std::uint64_t( facts.hash ), { !namesake, std::move( made ) } );
    lock.unlock();

    if ( namesake )
        ReportNamesakes( *namesake, type );
    return type;
}

void TypeRegistry::Register( const TypeFacts& facts, Describer describe )
{
    Type& type = EditType( facts );
    if ( facts.describeWhenMade )
        return;
    FinishTypeRegistration( type );
    type.Describe( describe );
    FinishTypeRegistration( type );
}

bool TypeRegistry::BeginRegistration( TypeHash hash )
{
    const std::lock_guard lock( m_mutex );
    const bool isFirst = std::ranges::count( m_registered, hash ) == 0;
    if ( isFirst )
        m_registered.push_back( hash );
    return isFirst;
}

void TypeRegistry::FinishTypeRegistration( Type& type )
{
    if ( !type.GetFields().empty() )
        type.AddFlags( TF_SEALED );
}

Vector<const Type*> TypeRegistry::GetTypes() const
{
    Vector<const Type*> types;
    m_types.Visit( [&]( const Entry& entry ) { types.push_back( entry.type.get() ); } );
    std::ranges::sort( types, {}, []( const Type* type ) { return UtfStringView( type->GetName() ); } );
    return types;
}

TypeRegistry& GetTypeRegistry()
{
    return *GetSingleton<TypeRegistry>();
}

} // namespace Vorl
