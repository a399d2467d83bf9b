#pragma once

#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/input/InputListener.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

class GuiActionMapper;

/// What has been pressed and typed, in its order, and where the pointer was at it. In one slow frame somebody may go
/// down twice, drag a slider, click on a field, type, and go on to a button: all that counts as if there had been frames
/// in between.
class GuiTypedAhead final : public InputListener
{
public:
    /// A key that goes down, or a button of the pointer that goes up.
    struct Step
    {
        std::uint32_t key;
        bool isDown;
        Math::Vector2 pointer;
    };

    explicit GuiTypedAhead( const GuiActionMapper& mapper );
    ~GuiTypedAhead() override;

    /// Hears what has happened since the frame before, and forgets what has waited for long.
    void BeginFrame();

    /// Where the pointer was at the next step, or else is now. From (0, 0) at the top left to (1, 1).
    Math::Vector2 GetPointer() const;

    Optional<Step> TakeStep();

    /// Whether a step with that key is still to come.
    bool Awaits( std::uint32_t key ) const;

    /// What has followed the last step: all of it, for whoever begins an edit.
    Vector<InputEvent> TakeRest();

private:
    struct Event
    {
        InputEvent event;
        int frame;
        Optional<Step> step{};
    };

    /// A key of one device.
    struct Source
    {
        ControllerId controller;
        std::uint32_t key;
        bool isDown = false;
        bool isStep = false; ///< its last press was one
    };

    /// Whether a press or release is a step. What others hold at the same time is left to the mapper's actions: they
    /// know whom the player's stack hears, and are down until all have let go.
    bool IsStep( const ControllerId& controller, std::uint32_t key, bool isDown );

    void OnMouseMove( float x, float y, float, float ) override { m_pointer = { x, y }; }

    void OnKeyDown( const ControllerId& controller, std::uint32_t key ) override;
    void OnKeyUp( const ControllerId& controller, std::uint32_t key ) override;
    void OnText( const UtfString& first, const UtfString& second ) override;

    const GuiActionMapper& m_mapper;
    Vector<Event> m_events;
    Vector<Source> m_sources;
    Math::Vector2 m_pointer;
    int m_frame = 0;
};

} // namespace Vorl
