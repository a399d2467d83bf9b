#pragma once

#include <samples/game/code/Picture.h>
#include <samples/game/code/Profile.h>
#include <vorl/user/GameStreaming.h>
#include <vorl/window/WindowedApplication.h>
#include <vorl/world/World.h>

namespace Yard
{

struct GameOptions
{
    Vorl::UtfString dataFolder;
    Vorl::RenderSettings render;
    bool drawsOnOwnThread = true;
    Vorl::Optional<Vorl::GameStreamingSessionDesc> chat = {}; ///< joined while a game runs
};

/// The application: it starts the engine, shows a menu, and runs one world.
///
///     return RunApplication( MakeUnique<Game>( GameOptions{ "data/" } ), {} );
class Game : public Vorl::WindowedApplication
{
public:
    explicit Game( GameOptions options );
    ~Game() override;

    /// There from Work to Shutdown; empty until a game begins, and may be another after Play or Resume.
    Vorl::World& GetWorld() { return *m_world; }

    // What the buttons of the menu do. False when no game begins; the menu stays then, and the game behind it.
    bool Play();
    bool Resume();
    void ChangeLanguage();
    void SignIn();

    /// Writes the world for Resume. When that fails it is reported, and the game saved before stays.
    bool Save();

    void Shutdown() override;

protected:
    void Work() override;
    void OnFrame( float seconds ) override;

private:
    struct SeenWorld
    {
        Vorl::SharedPtr<Vorl::GraphicsScene> scene;
        Vorl::UniquePtr<Vorl::World> world;
    };

    void BringData();
    static SeenWorld MakeWorld();
    void EnterWorld( SeenWorld next );
    void EndWorld();
    void OpenMenu();
    void CloseMenu();
    void BeginGame();

    const GameOptions m_options;
    Vorl::SharedPtr<Vorl::GraphicsScene> m_scene;
    Vorl::UniquePtr<Vorl::World> m_world;
    Vorl::UniquePtr<Picture> m_picture;
    Vorl::Optional<Profile> m_profile; ///< of the player who has signed in
};

} // namespace Yard
