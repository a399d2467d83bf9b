#include <vorl/serialization/BinarySerializer.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include <vorl/base/IdString.h>
#include <vorl/base/StringFormat.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/PodText.h>
#include <vorl/serialization/SerializeNeeded.h>

namespace Vorl
{

namespace
{

bool HoldsText( const Type& type )
{
    const TypeHash hash = type.GetHash();
    return hash == GetTypeHash<UtfString>() || hash == GetTypeHash<UtfString::Storage>() ||
           hash == GetTypeHash<WideString>() || hash == GetTypeHash<IdString>();
}

} // namespace

BinarySerializer::BinarySerializer( MemoryStream& stream, Mode mode )
    : SerializationArchive( mode )
    , m_stream( stream )
{
    m_blocks.push_back( { cInline, stream.Tell(), stream.GetSize() } );
}

TypeHash BinarySerializer::GetTypeHash() const
{
    return Vorl::GetTypeHash<BinarySerializer>();
}

void BinarySerializer::Write( const void* data, std::size_t size )
{
    m_stream.Write( data, std::int64_t( size ) );
}

const char* BinarySerializer::Read( std::size_t size )
{
    if ( size > std::size_t( GetRest() ) )
        Fail( "the data ends too early" );
    const char* const data = m_stream.GetData() + m_stream.Tell();
    m_stream.Seek( std::int64_t( size ), SeekOrigin::Current );
    return data;
}

std::uint32_t BinarySerializer::ReadSize()
{
    std::uint32_t size;
    std::memcpy( &size, Read( sizeof( size ) ), sizeof( size ) );
    if ( size > GetRest() )
        Fail( StringFormat( "%u bytes or elements are more than the data holds", size ) );
    return size;
}

bool BinarySerializer::OpenValue( const char* name )
{
    Block block{ name, m_stream.Tell(), m_stream.Tell() };
    const bool isThere = !IsLoading() || GetRest() > 0;
    if ( name == cInline )
        block.end = m_blocks.back().end;
    else if ( !IsLoading() )
    {
        const std::uint32_t unknownSize = 0;
        Write( &unknownSize, sizeof( unknownSize ) );
        block.begin = m_stream.Tell();
    }
    else if ( isThere )
        block.end = ReadSize() + m_stream.Tell();
    m_blocks.push_back( block );
    return isThere;
}

void BinarySerializer::CloseValue()
{
    const Block block = m_blocks.back();
    m_blocks.pop_back();
    if ( block.name == cInline )
        return;
    if ( IsLoading() )
    {
        m_stream.Seek( block.end, SeekOrigin::Start );
        return;
    }
    const std::uint32_t size = std::uint32_t( m_stream.Tell() - block.begin );
    std::memcpy( m_stream.GetData() + block.begin - sizeof( size ), &size, sizeof( size ) );
}

void BinarySerializer::SkipValue()
{
    if ( GetRest() > 0 )
        Read( ReadSize() );
}

std::uint32_t BinarySerializer::SerializeElementCount( std::uint32_t count )
{
    if ( IsLoading() )
        return GetRest() > 0 ? ReadSize() : 0;
    Write( &count, sizeof( count ) );
    return count;
}

bool BinarySerializer::SerializePlainValue( const Type& type, const char*, void* value )
{
    if ( IsLoading() && GetRest() <= 0 )
        return false;
    if ( HoldsText( type ) )
    {
        if ( IsLoading() )
        {
            const std::uint32_t size = ReadSize();
            TextToPod( value, type, UtfStringView( Read( size ), size ) );
            return true;
        }
        UtfStringView text;
        PodBuffer buffer;
        PodToView( text, buffer, type, value );
        SerializeElementCount( std::uint32_t( text.size() ) );
        Write( text.data(), text.size() );
        return true;
    }
    if ( !IsLoading() )
    {
        Write( value, type.GetSize() );
        return true;
    }
    const char* const data = Read( type.GetSize() );
    if ( type.GetHash() == Vorl::GetTypeHash<bool>() && std::uint8_t( *data ) > 1 )
        Fail( "a bool is neither 0 nor 1" );
    std::memcpy( value, data, type.GetSize() );
    return true;
}

bool BinarySerializer::SerializeBytes( const char* name, Vector<std::uint8_t>& bytes )
{
    const bool isThere = BeginValue( name );
    if ( !IsLoading() )
        Write( bytes.data(), bytes.size() );
    else if ( isThere )
    {
        const std::size_t size = std::size_t( GetRest() );
        const char* const data = Read( size );
        bytes.assign( data, data + size );
    }
    EndValue( name );
    return isThere;
}

bool BinarySerializer::SerializeNull( bool isNull )
{
    if ( IsLoading() )
        return *Read( 1 ) == 0;
    const bool isThere = !isNull;
    Write( &isThere, 1 );
    return isNull;
}

const Type* BinarySerializer::SerializeElementType( const Type* type )
{
    TypeHash hash = type ? type->GetHash() : TypeHash::None;
    if ( !IsLoading() )
    {
        Write( &hash, sizeof( hash ) );
        if ( m_requests && m_requests->objectTypes.insert( type ).second )
            m_requests->types.push_back( type );
        return type;
    }
    std::memcpy( &hash, Read( sizeof( hash ) ), sizeof( hash ) );
    type = GetTypeRegistry().FindType( hash );
    if ( !type )
    {
        SkipValue();
        const SavedForm* const missing = m_requests ? m_requests->FindMissing( hash ) : nullptr;
        Fail( "Can not find amorphic type: `" +
                  ( missing ? missing->name : StringFormat( "%08X", std::uint32_t( hash ) ) ) + "`",
            true );
    }
    return type;
}

void BinarySerializer::ExpectElement( const Type& type )
{
    if ( GetRest() <= 0 )
        Fail( StringFormat( "the data ends where a `%s` belongs", type.GetName() ) );
}

const SavedForm* BinarySerializer::Requests::FindMissing( TypeHash type ) const
{
    const auto found =
        std::ranges::find( missing, type, []( const SavedForm& saved ) { return ToTypeHash( saved.name ); } );
    return found == missing.end() ? nullptr : &*found;
}

class BinarySerializer::RequestsScope
{
public:
    RequestsScope( BinarySerializer& archive, Requests& requests )
        : m_archive( archive )
        , m_outer( std::exchange( archive.m_requests, &requests ) )
    {
    }

    ~RequestsScope() { m_archive.m_requests = m_outer; }

private:
    BinarySerializer& m_archive;
    Requests* const m_outer;
};

void BinarySerializer::SerializeChecked( const std::function<void()>& serialize, Vector<const Type*> types )
{
    const AskerScope descriptions( *this, 0 );
    Requests requests;
    const auto serializeValues = [&]
    {
        const RequestsScope scope( *this, requests );
        BeginValue( "values" );
        serialize();
        EndValue( "values" );
    };
    if ( !IsLoading() )
    {
        serializeValues();
        for ( const Type* const type : requests.types )
            if ( std::ranges::find( types, type ) == types.end() )
                types.push_back( type );
        SerializeForms( *this, types );
        Vector<std::uint32_t> hashes( requests.hashes.begin(), requests.hashes.end() );
        std::ranges::sort( hashes );
        return SerializeNeeded( *this, hashes );
    }
    const std::int64_t begin = m_stream.Tell();
    SkipValue();
    requests.missing = SerializeForms( *this, {} );
    Vector<std::uint32_t> hashes;
    SerializeNeeded( *this, hashes );
    requests.hashes.insert( hashes.begin(), hashes.end() );
    const std::int64_t end = m_stream.Tell();
    m_stream.Seek( begin, SeekOrigin::Start );
    {
        std::optional<SalvageScope> whole; // takes less time, where all types are there
        if ( requests.missing.empty() )
            whole.emplace( *this, false, AcceptsParts() );
        serializeValues();
    }
    m_stream.Seek( end, SeekOrigin::Start );
    for ( const SavedForm& saved : requests.missing )
        if ( !GetTypeRegistry().FindTypeByName( saved.name ) && m_lostTypes.insert( saved.name ).second )
            LogLostType( saved.name );
}

void BinarySerializer::OnAsked( const char* name, const Type* type, PointerKind kind )
{
    if ( !m_requests || ( IsLoading() && GetRest() <= 0 ) )
        return;
    const bool isOwn = std::strcmp( name, m_asker.ownName ) == 0;
    const std::uint32_t nameHash = isOwn ? 0 : StringHash( name ).GetHash();
    std::uint32_t hash = m_asker.id;
    for ( const std::uint32_t part : { m_asker.lastName, nameHash,
              std::uint32_t( type ? type->GetHash() : TypeHash::None ), std::uint32_t( kind ) } )
        hash = ( hash ^ part ) * 16777619u;
    hash |= 1; // none is 0, which stands for no recent one

    std::uint32_t& recent = m_requests->recent[hash % m_requests->recent.size()];
    if ( recent != hash )
    {
        if ( IsLoading() && m_requests->hashes.count( hash ) == 0 )
            Fail( StringFormat(
                "`%s` is not what was saved here: the code that stores it has changed", name ) );
        if ( const SavedForm* const saved = type ? m_requests->FindMissing( type->GetHash() ) : nullptr )
            CheckForm( *this, *type, *saved );
        if ( !IsLoading() && m_requests->hashes.insert( hash ).second && type )
            m_requests->types.push_back( type );
        recent = hash;
    }
    m_asker.lastName = nameHash;
}

UtfString BinarySerializer::GetPlace() const
{
    UtfString place;
    for ( const Block& block : m_blocks )
        if ( block.name != cInline )
            place += UtfString( block.name ) + ".";
    return place + StringFormat( "byte [%lld]", static_cast<long long>( m_stream.Tell() ) );
}

} // namespace Vorl
