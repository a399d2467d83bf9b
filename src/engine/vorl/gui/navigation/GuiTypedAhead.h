#pragma once

#include <vorl/base/Vector.h>
#include <vorl/input/InputListener.h>

namespace Vorl
{

/// What has followed the first press of a frame. Where that begins the edit of a field, letters that came with it in
/// one slow frame are the field's.
class GuiTypedAhead final : public InputListener
{
public:
    GuiTypedAhead();
    ~GuiTypedAhead() override;

    /// Forgets the frame before, and hears this one.
    void BeginFrame();

    Vector<InputEvent> Take() { return std::exchange( m_events, {} ); }

private:
    void OnKeyDown( const ControllerId& controller, std::uint32_t key ) override;
    void OnKeyUp( const ControllerId& controller, std::uint32_t key ) override;
    void OnText( const UtfString& first, const UtfString& second ) override;
    void Note( InputEvent event );

    Vector<InputEvent> m_events;
    bool m_hasPress = false;
};

} // namespace Vorl
