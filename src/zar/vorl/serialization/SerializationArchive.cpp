#include <vorl/serialization/SerializationArchive.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializerCustomizer.h>

namespace Vorl
{

/// Reports what the call throws, unless a call inside it has done so, and goes back to where it began.
template<class Call>
bool SerializationArchive::Guard( Call call, bool passOn )
{
    const int openValues = m_openValues;
    const int nestingDepth = m_nestingDepth;
    try
    {
        return call();
    }
    catch ( SerializeException& exception )
    {
        while ( m_openValues > openValues )
            EndValue( "" );
        m_nestingDepth = nestingDepth;
        if ( !std::exchange( exception.isReported, true ) )
            Assert( exception.what() );
        if ( passOn && m_nestingDepth > 0 )
            throw;
        return false;
    }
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

void SerializationArchive::Fail( UtfStringView message ) const
{
    throw SerializeException( GetPlace() + ": " + message );
}

} // namespace Vorl
