#include <vorl/config/Config.h>

#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

void Config::Set( UtfStringView name, UtfStringView value )
{
    m_listeners.ForEach( [&]( const Listeners::Callback& listener ) { listener( name, value ); } );
    const std::lock_guard lock( m_treeMutex );
    m_tree.Put( name, value );
}

PTree Config::GetTree() const
{
    const std::lock_guard lock( m_treeMutex );
    return m_tree;
}

Config* GetConfig()
{
    return GetSingleton<Config>();
}

} // namespace Vorl
