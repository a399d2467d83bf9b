#include <vorl/gui/item/GuiPoses.h>

#include <utility>

#include <vorl/report/Report.h>

namespace Vorl
{

void GuiPoses::BeginFrame()
{
    const int before = std::exchange( m_currentSet, 1 - m_currentSet );
    for ( const int slot : m_changedSlots )
        m_poses[2 * slot + m_currentSet] = m_poses[2 * slot + before];
    m_changedSlots.clear();
}

void GuiPoses::Set( int& slot, const GuiTransform& pose )
{
    if ( slot < 0 && m_freeSlots.empty() )
    {
        slot = int( m_poses.size() / 2 );
        m_poses.resize( m_poses.size() + 2 );
    }
    else if ( slot < 0 )
    {
        slot = m_freeSlots.back();
        m_freeSlots.pop_back();
    }
    if ( std::exchange( m_poses[2 * slot + m_currentSet], pose ) != pose )
        m_changedSlots.push_back( slot );
}

void GuiPoses::Release( int slot )
{
    if ( slot < 0 )
        return;
    m_poses[2 * slot] = m_poses[2 * slot + 1] = std::nullopt;
    m_freeSlots.push_back( slot );
}

int GuiPoses::GetIndex( int slot, int set ) const
{
    return slot >= 0 && ( set == 0 || set == 1 ) && m_poses[2 * slot + set] ? 2 * slot + set : -1;
}

Math::Matrix3 GuiPoses::Get( int index ) const
{
    if ( std::size_t( index ) >= m_poses.size() )
    {
        Assert( "idx < m_poses.capacity()" );
        return {};
    }
    const auto [x, y, origin] = m_poses[index].value_or( GuiTransform() );
    return Math::Matrix3::FromColumns( { x.x, x.y, 0 }, { y.x, y.y, 0 }, { origin.x, origin.y, 1 } );
}

} // namespace Vorl
