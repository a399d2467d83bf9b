#include <vorl/scene/DebugRenderableInjector.h>

#include <algorithm>

#include <vorl/base/SingletonFactory.h>

namespace Vorl
{

DebugRenderableInjector* GetDebugRenderableInjector()
{
    return GetSingleton<DebugRenderableInjector>();
}

void DebugRenderableInjector::Draw( SharedPtr<const Primitive> primitive, std::chrono::milliseconds lifetime )
{
    // Longer would not fit the clock.
    constexpr std::chrono::milliseconds cLongest = std::chrono::years( 100 );
    const Clock::time_point now = Clock::now();
    const std::lock_guard lock( m_mutex );
    if ( m_drawsUntilDropping-- == 0 )
        DropExpired( now );
    if ( m_queue.size() == cMaxPrimitives )
        m_queue.pop_front();
    m_queue.push_back( { std::move( primitive ), now + std::clamp( lifetime, {}, cLongest ) } );
}

void DebugRenderableInjector::DrawLine( const Math::Vector3& from, const Math::Vector3& to,
    const Math::Vector4& color, std::chrono::milliseconds lifetime )
{
    SharedPtr<LinePrimitive> line = MakeShared<LinePrimitive>();
    line->lineColor = color;
    line->p1 = from;
    line->p2 = to;
    Draw( std::move( line ), lifetime );
}

Vector<SharedPtr<const Primitive>> DebugRenderableInjector::GetPrimitives()
{
    const std::lock_guard lock( m_mutex );
    DropExpired( Clock::now() );
    Vector<SharedPtr<const Primitive>> primitives;
    primitives.reserve( m_queue.size() );
    for ( const Entry& entry : m_queue )
        primitives.push_back( entry.primitive );
    return primitives;
}

void DebugRenderableInjector::DropExpired( Clock::time_point now )
{
    m_queue.erase( std::remove_if( m_queue.begin(), m_queue.end(),
                       [now]( const Entry& entry ) { return entry.end <= now; } ),
        m_queue.end() );
    m_drawsUntilDropping =
        m_queue.size(); // so that the walks cost each shape the same, however many there are
}

} // namespace Vorl
