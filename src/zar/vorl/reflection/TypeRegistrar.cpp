#include <vorl/reflection/TypeRegistrar.h>

#include <algorithm>

#include <vorl/base/Map.h>
#include <vorl/base/SingletonFactory.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// Follows what is stored with described types, and reports each unfiled struct once.
class FilingCheck
{
public:
    void CheckParts( const Type& type )
    {
        if ( type.GetCustomSerializer() || type.GetFlags() & TF_NO_LAYOUT_CHECK ||
             !m_seen.insert( &type ).second )
            return;
        if ( const ContainerAccessor* accessor = type.GetAccessor();
             accessor && accessor->GetValuePtrType() != PT_RAW )
            for ( const Type* element : accessor->GetValueTypes() )
                Check( *element, type, "an element" );
        if ( type.GetBaseType() )
            Check( *type.GetBaseType(), type, "the base" );
        for ( const auto& [key, field] : type.GetFields() )
            if ( field.IsStored() && !field.GetCustomSerializer() && field.GetPointerKind() != PT_RAW )
                Check( *field.GetType(), type, Message( "the field `", field.GetName(), "`" ) );
    }

private:
    void Check( const Type& part, const Type& owner, const char* role )
    {
        if ( !part.IsStruct() || part.IsDescribed() || part.GetAccessor() || part.GetCustomSerializer() )
            CheckParts( part );
        else if ( m_seen.insert( &part ).second )
            Assert( Message( "ERROR: `", part.GetName(), "` is stored as ", role, " of `", owner.GetName(),
                "`, but nobody filed it: name it in FileTypes" ) );
    }

    FlatSet<const Type*> m_seen;
};

} // namespace

TypeRegistrar::TypeRegistrar() = default;
TypeRegistrar::~TypeRegistrar() = default;

bool TypeRegistrar::registerType( TypeHash hash, Callback callback )
{
    if ( IsTaken( hash ) )
        return true;
    m_filings.push_back( { hash, callback } );
    return false;
}

void TypeRegistrar::File( const TypeFacts& facts, Describer describe, std::source_location place )
{
    IsTaken( facts.hash );
    m_filings.push_back( { facts.hash, nullptr, &facts, describe, place } );
}

bool TypeRegistrar::IsTaken( TypeHash hash ) const
{
    if ( std::ranges::find( m_filings, hash, &Filing::hash ) == m_filings.end() )
        return false;
    Assert( "ERROR: possible type collision!" );
    return true;
}

void TypeRegistrar::RunAll( TypeRegistry& registry )
{
    // The filed types come first, so that each has its name, and is known by the place where it was filed.
    for ( const Filing& filing : m_filings )
        if ( filing.facts )
            registry.EditType( *filing.facts, filing.place );

    bool anyNew = false;
    for ( const Filing& filing : m_filings )
    {
        if ( filing.facts ? registry.EditType( *filing.facts ).IsDescribed()
                          : !registry.BeginRegistration( filing.hash ) )
            continue;
        if ( filing.facts )
            registry.Register( *filing.facts, filing.describe );
        else
            filing.callback( registry );
        anyNew = true;
    }
    if ( !anyNew )
        return;

    FilingCheck check;
    for ( const Type* type : registry.GetTypes() )
        if ( type->IsFiled() )
            check.CheckParts( *type );
}

TypeRegistrar& GetTypeRegistrar()
{
    return *GetSingleton<TypeRegistrar>();
}

} // namespace Vorl
