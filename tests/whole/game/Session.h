#pragma once

#include <gmock/gmock.h>

#include <platform/gpu/Work.h>
#include <platform/pads/Host.h>
#include <samples/game/code/Game.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

/// The sample game with a test at the pad. Its frames have a fixed step, and come only when the test asks for them.
class Session : public Yard::Game
{
public:
    static constexpr int cFramesPerSecond = 50;

    using Script = std::function<void( Session& )>;

    Session( Yard::GameOptions options, Script script );

    /// Runs frames, and mixes their sound.
    void Wait( int frames );

    /// Whether it comes true within so many frames.
    bool WaitUntil( const std::function<bool()>& condition, int frames = 10 * cFramesPerSecond );

    /// Presses buttons of the pad, and lets go.
    void Press( std::uint16_t buttons );

    /// Holds the left stick so that the player goes to that place; false when it is not reached in some seconds.
    bool WalkTo( float x, float z );

    /// The entities made from a blueprint; see also FindNamed.
    std::vector<Vorl::Entity> FindAll( const char* blueprint );

    /// By its IdComponent; invalid when there is none.
    Vorl::Entity FindNamed( const char* name );

    Vorl::Math::Vector3 GetPosition( Vorl::Entity ent )
    {
        return GetWorld().GetWorldTransform( ent ).position;
    }

    /// The loudest samples of the left and the right speaker in the next frames.
    std::array<float, 2> Listen( int frames );

    /// What the card is given for a frame or two.
    std::vector<Gpu::Work> Watch();

    /// Whether a draw with that entry point comes soon.
    bool IsDrawn( const char* program );

    static Pads::XInputPad& GetPad() { return *Pads::GetHost().slots[0]; }

private:
    void Work() override;

    const Script m_script;
    std::array<float, 2> m_peaks{};
};

/// Whether one of the programs of a draw has that entry point.
bool Uses( const Gpu::Work& draw, std::string_view entryPoint );

/// A fresh machine with a pad, a home folder, and a copy of the game's data. The parameter is the render system.
///
///     Play( []( Session& game ) { game.Press( Pads::XINPUT_GAMEPAD_A ); ... } );
struct WholeGame : testing::TestWithParam<const char*>
{
    WholeGame();

    /// One run of the application, from its start to its end. It has to leave nothing behind.
    void Play( Session::Script script );

    /// The same for a game that makes its own frames.
    void Launch( Vorl::UniquePtr<Yard::Game> game );

    TemporaryFolder home;
    const std::string data = home / "data/";
    Yard::GameOptions options;
    int exitCode = 0;   ///< that a run has to end with
    bool draws = false; ///< whether the card makes pictures; what it was given is known without
    ReportRecorder reports;
};
