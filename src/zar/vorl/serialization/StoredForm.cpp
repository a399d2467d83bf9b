#include <vorl/serialization/StoredForm.h>

#include <algorithm>
#include <numeric>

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

/// A hash of the name and number of each value of an enumeration; none for other types.
Vector<std::uint32_t> HashEnumerators( const Type& type )
{
    Vector<std::uint32_t> hashes;
    for ( const EnumInfo::Value& value : type.GetEnumInfo().m_values )
    {
        FormHash hash;
        hash.Mix( StringHash( value.name ).GetHash() );
        hash.Mix( std::uint32_t( value.value ) );
        hashes.push_back( hash.Get() );
    }
    return hashes;
}

/// Enumerations change without their owners. And a container is made when it is first asked for, which may come late
/// where this is read: its parts stand for it.
Vector<const Type*> FindCheckedTypes( const Vector<const Type*>& types )
{
    Vector<const Type*> checked;
    UnorderedSet<const Type*> known;
    for ( const Type* const type : types )
    {
        FormHash hash;
        hash.Add( *type );
        for ( const Type* const part : hash.GetSeen() ) // itself first
            if ( part->IsFiled() &&
                 ( part == type || !type->IsFiled() || !part->GetEnumInfo().m_values.empty() ) &&
                 known.insert( part ).second )
                checked.push_back( part );
    }
    return checked;
}

} // namespace

std::uint32_t HashStoredForm( const Type& type )
{
    FormHash hash;
    hash.Add( type );
    return hash.Get();
}

void CheckForm( SerializationArchive& archive, const Type& type, const SavedForm& saved )
{
    const Vector<std::uint32_t> present = HashEnumerators( type );
    const auto isPresent = [&]( std::uint32_t enumerator )
    { return std::ranges::find( present, enumerator ) != present.end(); };
    if ( saved.hash != HashStoredForm( type ) || !std::ranges::all_of( saved.enumerators, isPresent ) )
        archive.Fail( StringFormat( "the %s of `%s` have changed since this was saved",
            saved.enumerators.empty() ? "fields" : "values", type.GetName() ) );
}

Vector<SavedForm> SerializeForms( SerializationArchive& archive, const Vector<const Type*>& types )
{
    Vector<UtfString> names;
    Vector<std::uint32_t> forms;
    Vector<std::uint32_t> enumeratorCounts;
    Vector<std::uint32_t> enumerators; // of all types, one after the other
    for ( const Type* const type : FindCheckedTypes( types ) )
    {
        const Vector<std::uint32_t> own = HashEnumerators( *type );
        names.push_back( type->GetName() );
        forms.push_back( HashStoredForm( *type ) );
        enumeratorCounts.push_back( std::uint32_t( own.size() ) );
        enumerators.insert( enumerators.end(), own.begin(), own.end() );
    }
    SerializeNeeded( archive, names );
    SerializeNeeded( archive, forms );
    SerializeNeeded( archive, enumeratorCounts );
    SerializeNeeded( archive, enumerators );
    if ( names.size() != forms.size() || names.size() != enumeratorCounts.size() ||
         std::accumulate( enumeratorCounts.begin(), enumeratorCounts.end(), std::uint64_t( 0 ) ) !=
             enumerators.size() )
        archive.Fail( "a type without a form" );
    Vector<SavedForm> missing;
    if ( !archive.IsLoading() )
        return missing;
    const std::uint32_t* own = enumerators.data();
    for ( std::size_t i = 0; i < names.size(); own += enumeratorCounts[i++] )
    {
        SavedForm saved{ std::move( names[i] ), forms[i], { own, own + enumeratorCounts[i] } };
        if ( const Type* const type = GetTypeRegistry().FindTypeByName( saved.name ) )
            CheckForm( archive, *type, saved );
        else
            missing.push_back( std::move( saved ) );
    }
    return missing;
}

void LogLostType( UtfStringView name )
{
    LogWithLocation( Message( "Every saved `", name, "` is lost: there is no such type here" ) );
}

} // namespace Vorl
