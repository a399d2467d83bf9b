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
    return Guard(
        [&] { return SerializerCustomizer( *this ).Serialize( type, name, storage, holding ); }, true );
}

bool SerializationArchive::SerializeObject( const Type& type, void* storage, const Holding& holding )
{
    return Guard( [&]
        { return SerializerCustomizer( *this ).Serialize( type, type.GetName(), storage, holding ); },
        false );
}

bool SerializationArchive::SerializeString( const char* name, UtfString& text )
{
    const bool isThere =
        Guard( [&] { return SerializePlainValue( TypeOf<UtfString>(), name, &text ); }, false );
    if ( !isThere && IsLoggingEnabled() )
        LogWithLocation( Message( "No text `", name, "` in ", GetPlace().c_str() ) );
    return isThere;
}

bool SerializationArchive::TrySerialize( const std::function<void()>& serialize )
{
    const auto serializePart = [&]
    {
        ++m_nestingDepth;
        serialize();
        --m_nestingDepth;
        return true;
    };
    return Guard( serializePart, true );
}

void SerializationArchive::SerializeFields( const Type& type, void* object )
{
    SerializerCustomizer( *this ).SerializeFields( type, object );
}

bool SerializationArchive::BeginValue( const char* name )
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
