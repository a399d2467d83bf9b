#include <vorl/serialization/SerializationArchive.h>

#include <algorithm>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializerCustomizer.h>

namespace Vorl
{

namespace
{

/// The same for all elements of a container.
std::uint32_t HashWithoutPositions( UtfStringView message )
{
    std::uint32_t hash = StringHash::cEmptyText;
    bool isInPosition = false;
    for ( const char letter : message )
    {
        isInPosition = letter == '[' || ( isInPosition && letter != ']' );
        if ( !isInPosition )
            hash = ( hash ^ std::uint8_t( letter ) ) * 16777619u;
    }
    return hash;
}

} // namespace

void SerializationArchive::Recover( SerializeException& exception, int openValues, int nestingDepth )
{
    while ( m_openValues > openValues )
        EndValue( "" );
    m_nestingDepth = nestingDepth;
    if ( std::exchange( exception.isReported, true ) )
        return;
    ++m_failureCount;
    const std::uint32_t hash = HashWithoutPositions( exception.what() );
    if ( std::ranges::find( m_reported, hash ) != m_reported.end() )
        return;
    m_reported.push_back( hash );
    Assert( exception.what() );
}

bool SerializationArchive::SerializeNamedValue(
    const Type& type, const char* name, void* storage, const Holding& holding )
{
    const auto serialize = [&]
    {
        Ask( name, &type, holding.kind );
        return SerializerCustomizer( *this ).Serialize( type, name, storage, holding );
    };
    return Guard( serialize, true );
}

bool SerializationArchive::SerializeObject( const Type& type, void* storage, const Holding& holding )
{
    const auto serialize = [&]
    {
        Ask( type.GetName(), &type, holding.kind );
        return SerializerCustomizer( *this ).Serialize( type, type.GetName(), storage, holding );
    };
    return Guard( serialize, false );
}

bool SerializationArchive::SerializeString( const char* name, UtfString& text )
{
    const auto serialize = [&]
    {
        Ask( name, &TypeOf<UtfString>() );
        return SerializePlainValue( TypeOf<UtfString>(), name, &text );
    };
    const bool isThere = Guard( serialize, false );
    if ( !isThere && IsLoggingEnabled() )
        LogWithLocation( Message( "No text `", name, "` in ", GetPlace().c_str() ) );
    return isThere;
}

bool SerializationArchive::TrySerialize( const std::function<void()>& serialize, bool isNeeded )
{
    const auto serializePart = [&]
    {
        ++m_nestingDepth;
        serialize();
        --m_nestingDepth;
        return true;
    };
    return Guard( serializePart, isNeeded );
}

void SerializationArchive::SerializeFields( const Type& type, void* object )
{
    if ( m_asker.id != std::uint32_t( type.GetHash() ) ) // whose own fields are known
        Ask( type.GetName(), &type );
    SerializerCustomizer( *this ).SerializeFields( type, object );
}

bool SerializationArchive::BeginValue( const char* name )
{
    Ask( name, nullptr );
    return Open( name );
}

bool SerializationArchive::Open( const char* name )
{
    const bool isThere = OpenValue( name ); // what fails there is not open
    ++m_openValues;
    return isThere;
}

void SerializationArchive::EndValue( const char* )
{
    VORL_ASSERT( m_openValues > 0 );
    if ( m_openValues == 0 )
        return;
    --m_openValues;
    CloseValue();
}

void SerializationArchive::Fail( UtfStringView message, bool isPassed ) const
{
    SerializeException exception( GetPlace() + ": " + message );
    exception.isPassed = isPassed;
    throw exception;
}

} // namespace Vorl
