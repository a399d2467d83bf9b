#pragma once

#include <vorl/action/ActionMapper.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/input/InputListener.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

/// What has followed the first press of a frame, and where the pointer was at it. In one slow frame somebody may click
/// on a field, type, and go on to a button: the click is the field's, and so are the letters.
class GuiTypedAhead final : public InputListener
{
public:
    GuiTypedAhead();
    ~GuiTypedAhead() override;

    /// Forgets the frame before, and hears this one. A press that the mapper gets a frame later is kept for that.
    void BeginFrame( const ActionMapper& mapper );

    /// Who begins an edit later has not pressed anything for it.
    void EndFrame();

    Vector<InputEvent> Take() { return std::exchange( m_events, {} ); }

    /// Where the pointer was when it clicked; nothing when it has not. From (0, 0) at the top left to (1, 1).
    const Optional<Math::Vector2>& GetClickPlace() const { return m_clickPlace; }

private:
    void OnMouseMove( float x, float y, float, float ) override { m_pointer = { x, y }; }

    void OnKeyDown( const ControllerId& controller, std::uint32_t key ) override;
    void OnKeyUp( const ControllerId& controller, std::uint32_t key ) override;
    void OnText( const UtfString& first, const UtfString& second ) override;
    void Note( InputEvent event );

    Vector<InputEvent> m_events;
    Math::Vector2 m_pointer;
    Optional<Math::Vector2> m_clickPlace;
    std::uint32_t m_press = 0; ///< the key of the first
    bool m_waits = false;      ///< the mapper has yet to get that
};

} // namespace Vorl
