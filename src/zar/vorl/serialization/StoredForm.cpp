#include <vorl/serialization/StoredForm.h>

#include <algorithm>

#include <vorl/base/SmallVector.h>
#include <vorl/base/StringFormat.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializeNeeded.h>

namespace Vorl
{

namespace
{

class FormHash
{
public:
    std::uint32_t Get() const { return m_hash; }

    const SmallVector<const Type*, 32>& GetSeen() const { return m_seen; }

    void Add( const Type& type )
    {
        Mix( std::uint32_t( type.GetHash() ) );
        if ( std::ranges::find( m_seen, &type ) != m_seen.end() )
            return;
        m_seen.push_back( &type );
        Mix( type.GetCustomSerializer() != nullptr );
        if ( type.IsEnum() )
            Add( *type.GetEnumInfo().m_underlyingType );
        if ( const ContainerAccessor* const accessor = type.GetAccessor() )
        {
            Mix( accessor->GetValuePtrType() );
            for ( const Type* const valueType : accessor->GetValueTypes() )
                Add( *valueType );
        }
        for ( const Type* level = &type; level; level = level->GetBaseType() )
            for ( const auto& [key, field] : level->GetFields() )
                if ( field.IsStored() )
                {
                    Mix( StringHash( field.GetName() ).GetHash() );
                    Mix( field.GetPointerKind() );
                    Mix( field.GetFlags() & FF_INLINE );
                    Mix( field.GetCustomSerializer() != nullptr );
                    Add( *field.GetType() );
                }
    }

    void Mix( std::uint32_t value ) { m_hash = ( m_hash ^ value ) * 16777619u; }

private:
    std::uint32_t m_hash = StringHash::cEmptyText;
    SmallVector<const Type*, 32> m_seen;
};

std::uint32_t CountEnumerators( const Type& type )
{
    return std::uint32_t( type.GetEnumInfo().m_values.size() );
}

/// The form of a type. That of an enumeration has the names and numbers of so many of its lowest values.
std::uint32_t HashEntry( const Type& type, std::uint32_t enumeratorCount )
{
    FormHash hash;
    hash.Add( type );
    Vector<EnumInfo::Value> values = type.GetEnumInfo().m_values;
    std::ranges::stable_sort( values, {}, &EnumInfo::Value::value );
    values.resize( std::min<std::size_t>( values.size(), enumeratorCount ) );
    for ( const EnumInfo::Value& value : values )
    {
        hash.Mix( StringHash( value.name ).GetHash() );
        hash.Mix( std::uint32_t( value.value ) );
    }
    return hash.Get();
}

/// Objects of derived types may stand in fields, too. And enumerations change without their owners.
void AddWhatMayStandInFields( Vector<const Type*>& types )
{
    const Vector<const Type*> all = GetTypeRegistry().GetTypes();
    UnorderedSet<const Type*> known( types.begin(), types.end() );
    for ( std::size_t i = 0; i < types.size(); ++i ) // which grows
    {
        FormHash hash;
        hash.Add( *types[i] );
        for ( const Type* const base : hash.GetSeen() )
        {
            const bool hasDerived = base->IsSelfAware() && base->GetFlags() & TF_HAS_DERIVED;
            if ( !( hasDerived || CountEnumerators( *base ) > 0 ) || !known.insert( base ).second )
                continue;
            if ( !hasDerived )
                types.push_back( base );
            else
                for ( const Type* const type : all )
                    if ( type != base && type->HasBase( base ) && known.insert( type ).second )
                        types.push_back( type );
        }
    }
}

} // namespace

std::uint32_t HashStoredForm( const Type& type )
{
    FormHash hash;
    hash.Add( type );
    return hash.Get();
}

void SerializeForms( SerializationArchive& archive, Vector<const Type*> types )
{
    if ( !types.empty() )
        AddWhatMayStandInFields( types );
    Vector<UtfString> names;
    Vector<std::uint32_t> forms;
    Vector<std::uint32_t> enumeratorCounts;
    for ( const Type* const type : types )
    {
        names.push_back( type->GetName() );
        enumeratorCounts.push_back( CountEnumerators( *type ) );
        forms.push_back( HashEntry( *type, enumeratorCounts.back() ) );
    }
    SerializeNeeded( archive, names );
    SerializeNeeded( archive, forms );
    SerializeNeeded( archive, enumeratorCounts );
    if ( names.size() != forms.size() || names.size() != enumeratorCounts.size() )
        archive.Fail( "a type without a form" );
    for ( std::size_t i = 0; i < names.size(); ++i )
    {
        const Type* const type = GetTypeRegistry().FindTypeByName( names[i] );
        if ( !type )
            LogLostType( names[i] );
        else if ( forms[i] != HashEntry( *type, enumeratorCounts[i] ) )
            archive.Fail( StringFormat( "the %s of `%s` have changed since this was saved",
                enumeratorCounts[i] > 0 ? "values" : "fields", type->GetName() ) );
    }
}

void LogLostType( UtfStringView name )
{
    LogWithLocation( Message( "Every saved `", name, "` is lost: there is no such type here" ) );
}

} // namespace Vorl
