#include <vorl/data/Database.h>

#include <algorithm>

#include <vorl/base/RunningScript.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void Database::Set( UtfStringView key, ValueVariant value )
{
    const std::size_t index = FindIndex( key );
    if ( index < m_keys.size() )
    {
        m_values[index] = std::move( value );
        return;
    }
    m_values.push_back( std::move( value ) );
    m_hashes.push_back( StringHash::CalcHash( key ) );
    m_keys.push_back( key );
}

const ValueVariant* Database::FindValueByHash( StringHash key ) const
{
    const auto found = std::find( m_hashes.begin(), m_hashes.end(), key.GetHash() );
    return found == m_hashes.end() ? nullptr : &m_values[found - m_hashes.begin()];
}

bool Database::RemoveKey( UtfStringView key )
{
    const std::size_t index = FindIndex( key );
    if ( index == m_keys.size() )
        return false;
    m_values.erase( m_values.begin() + index );
    m_hashes.erase( m_hashes.begin() + index );
    m_keys.erase( m_keys.begin() + index );
    return true;
}

std::size_t Database::FindIndex( UtfStringView key ) const
{
    const std::uint32_t hash = StringHash::CalcHash( key );
    auto found = m_hashes.begin();
    // Different keys may share a hash.
    while ( ( found = std::find( found, m_hashes.end(), hash ) ) != m_hashes.end() )
    {
        if ( m_keys[found - m_hashes.begin()] == key )
            break;
        ++found;
    }
    return found - m_hashes.begin();
}

void Database::ReportMissing( UtfStringView key )
{
    Optional<ReadingScope> scope;
    if ( const RunningScript* const script = RunningScript::GetInnermost() )
        scope.emplace( script->GetName().GetString() );
    Assert( Message( "ERROR: the database has no such value: '", key, "'" ) );
}

} // namespace Vorl
