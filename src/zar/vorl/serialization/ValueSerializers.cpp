#include <bitset>
#include <limits>

#include <vorl/base/LogicTimer.h>
#include <vorl/base/StringFormat.h>
#include <vorl/data/Database.h>
#include <vorl/data/PTree.h>
#include <vorl/math/Aabb.h>
#include <vorl/math/Aabb2.h>
#include <vorl/math/Frustum.h>
#include <vorl/math/Matrix4.h>
#include <vorl/math/Random.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeInstanceHolder.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

// How the types of lower modules are stored that have no fields, or more than their fields tell.

namespace Vorl
{

namespace
{

using Archive = SerializationArchive;

/// Eight digits, the highest bit first.
bool SerializeBits( Archive& archive, std::bitset<8>& bits, const char* name )
{
    const auto read = [&]( UtfStringView text )
    {
        if ( text.find_first_not_of( "01" ) != text.npos )
            archive.Fail(
                StringFormat( "`%s` under `%s` is no row of bits", UtfString( text ).c_str(), name ) );
        bits = std::bitset<8>( text.data(), std::min<std::size_t>( text.size(), 8 ) );
    };
    return SerializeText(
        archive, name, [&] { return UtfString( bits.to_string().c_str() ); }, read );
}

bool SerializeFrustum( Archive& archive, Math::Frustum& frustum )
{
    for ( unsigned i = 0; i < Math::Frustum::PLANE_COUNT; ++i )
        archive.Serialize( StringFormat( "p%u", i ).c_str(), frustum.planes[i] );
    return true;
}

/// Files may give the text itself, as in "group fire".
bool SerializeStringHash( Archive& archive, StringHash& hash )
{
    if ( const UtfStringView text = archive.TakeText(); !text.empty() )
        hash = text;
    else
        archive.Serialize( "hash", hash.m_hash );
    return true;
}

/// Column by column. One that is missing is read as zeros.
bool SerializeMatrix( Archive& archive, Math::Matrix4& matrix )
{
    for ( int i = 0; i < 4; ++i )
    {
        Math::Vector4 column = archive.IsLoading() ? Math::Vector4() : matrix.GetColumn( i );
        archive.Serialize( StringFormat( "c%d", i ).c_str(), column );
        matrix.SetColumn( i, column );
    }
    return true;
}

bool SerializeRectangle( Archive& archive, Math::Aabb2& box )
{
    archive.Serialize( "min", box.min );
    archive.Serialize( "max", box.max );
    return true;
}

bool SerializeBox( Archive& archive, Math::Aabb& box )
{
    Math::Vector3 min = box.GetMin();
    Math::Vector3 max = box.GetMax();
    archive.Serialize( "min", min );
    archive.Serialize( "max", max );
    if ( archive.IsLoading() )
        box = Math::Aabb::FromCorners( min, max );
    return true;
}

bool SerializeRandom( Archive& archive, Random& random )
{
    return SerializeText(
        archive, "state", [&] { return random.GetState(); },
        [&]( UtfStringView state ) { random.SetState( state ); } );
}

/// A time of the logic clock as its distance from now, since the clock begins anew with each run.
void SerializeLogicTime( Archive& archive, const char* name, std::int64_t& time, std::int64_t now )
{
    // What lies beyond the clock's range stays at its end.
    using Limits = std::numeric_limits<std::int64_t>;
    std::int64_t distance = std::max( time, Limits::min() + now ) - now;
    if ( archive.Serialize( name, distance ) && archive.IsLoading() )
        time = std::min( distance, Limits::max() - now ) + now;
}

bool SerializeLogicTimer( Archive& archive, LogicTimer& timer )
{
    const std::int64_t now = LogicTimer::Now();
    SerializeLogicTime( archive, "start", timer.start, now );
    SerializeLogicTime( archive, "limit", timer.limit, now );
    return true;
}

bool SerializeBytes( Archive& archive, Vector<std::uint8_t>& bytes, const char* name )
{
    archive.SerializeBytes( name, bytes );
    return true;
}

bool SerializeHolder( Archive& archive, TypeInstanceHolder& holder )
{
    TypeHash hash = holder.GetHash();
    if ( !archive.Serialize( "typehash", hash ) )
        return true;
    const Type* const holderType = GetTypeRegistry().FindType( hash );
    if ( hash == TypeHash::None ) // an empty holder, which is no reason to lose what is stored around it
    {
        if ( archive.IsLoading() )
            holder = {};
        else
            VORL_ASSERT( holderType );
        return true;
    }
    if ( !holderType || !holderType->GetOperations().constructible )
    {
        const auto fail = [&]
        { archive.Fail( StringFormat( "no type for a value has the hash %u", std::uint32_t( hash ) ) ); };
        if ( archive.IsText() || !archive.IsLoading() )
            fail();
        // It may be a container, which nobody has asked for in this run. The holder's entry ends behind it.
        archive.TrySerialize( fail, false );
        return true;
    }
    if ( !archive.IsLoading() )
        return archive.SerializeNamedValue( *holderType, holderType->GetName(), holder.Get().value );
    ReflectedPtr value = CreateObject( *holderType );
    if ( archive.SerializeNamedValue( *holderType, holderType->GetName(), value.get() ) )
        holder = TypeInstanceHolder( std::move( value ) );
    return true;
}

/// A child of a tree: the name first.
bool SerializeChild( Archive& archive, std::pair<UtfString, PTree>& child )
{
    archive.Serialize( "first", child.first );
    archive.Serialize( "second", child.second );
    return true;
}

/// The entries of one type, each under its key.
template<class T>
bool SerializeEntries( Archive& archive, const char* name, const Database& source, Database& target )
{
    const bool isThere = archive.BeginValue( name );
    if ( isThere )
    {
        const Vector<UtfString> keys = source.GetKeys<T>();
        const std::uint32_t count = archive.SerializeElementCount( std::uint32_t( keys.size() ) );
        for ( std::uint32_t i = 0; i < count; ++i )
        {
            UtfString key = archive.IsLoading() ? UtfString() : keys[i];
            if ( !archive.IsText() )
                archive.Serialize( "key", key );
            else if ( archive.IsLoading() )
            {
                const char* const name = archive.NextChildName();
                if ( !name ) // a name with a zero byte inside was taken for that of a later entry
                    break;
                key = name;
            }
            T value = archive.IsLoading() ? T() : *source.Find<T>( key );
            if ( archive.Serialize( key.c_str(), value ) && archive.IsLoading() )
                target.Set( key, std::move( value ) );
        }
    }
    archive.EndValue( name );
    return isThere;
}

bool SerializeDatabase( Archive& archive, Database& database )
{
    Database read;
    bool isThere = SerializeEntries<UtfString>( archive, "Strings", database, read );
    isThere |= SerializeEntries<float>( archive, "Floats", database, read );
    isThere |= SerializeEntries<int>( archive, "Integers", database, read );
    isThere |= SerializeEntries<Math::Vector3>( archive, "Vectors", database, read );
    if ( archive.IsLoading() && isThere )
        database = std::move( read );
    return true;
}

template<class T, auto serializer>
void Attach( TypeRegistry& registry, std::uint32_t flags = 0 )
{
    TypeBuilder<T>( registry.EditType<T>() ).template Serializer<serializer>().Flags( flags );
}

void AttachAll( TypeRegistry& registry )
{
    Attach<std::bitset<8>, &SerializeBits>( registry, TF_SELF_NAMED );
    Attach<IdString, &SerializeIdString>( registry, TF_SELF_NAMED );
    Attach<Vector<std::uint8_t>, &SerializeBytes>( registry, TF_SELF_NAMED );
    Attach<StringHash, &SerializeStringHash>( registry );
    Attach<Math::Frustum, &SerializeFrustum>( registry );
    Attach<Math::Matrix4, &SerializeMatrix>( registry );
    Attach<Math::Aabb, &SerializeBox>( registry );
    Attach<Math::Aabb2, &SerializeRectangle>( registry );
    Attach<Random, &SerializeRandom>( registry );
    Attach<LogicTimer, &SerializeLogicTimer>( registry );
    Attach<TypeInstanceHolder, &SerializeHolder>( registry );
    Attach<Database, &SerializeDatabase>( registry );
    Attach<std::pair<UtfString, PTree>, &SerializeChild>( registry );
}

const bool s_filed = GetTypeRegistrar().registerType( ToTypeHash( "ValueSerializers" ), &AttachAll );

} // namespace

} // namespace Vorl
