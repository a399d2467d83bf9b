#pragma once

#include <chrono>
#include <mutex>

#include <vorl/base/Deque.h>
#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/scene/DebugPrimitives.h>

namespace Vorl
{

/// Takes shapes from any thread, and has them for a debug renderer until their time is over.
///
///     GetDebugRenderableInjector()->DrawLine( from, to, red, std::chrono::seconds( 2 ) );
class DebugRenderableInjector
{
public:
    /// Beyond so many, the oldest give way.
    static constexpr std::size_t cMaxPrimitives = 200'000;

    void Draw( SharedPtr<const Primitive> primitive, std::chrono::milliseconds lifetime );

    void DrawLine( const Math::Vector3& from, const Math::Vector3& to, const Math::Vector4& color,
        std::chrono::milliseconds lifetime );

    /// Those that are to be seen now, the oldest first.
    Vector<SharedPtr<const Primitive>> GetPrimitives();

private:
    using Clock = std::chrono::steady_clock;

    struct Entry
    {
        SharedPtr<const Primitive> primitive;
        Clock::time_point end;
    };

    void DropExpired( Clock::time_point now );

    std::mutex m_mutex;
    Deque<Entry> m_queue;
    std::size_t m_drawsUntilDropping = 0;
};

DebugRenderableInjector* GetDebugRenderableInjector();

} // namespace Vorl
