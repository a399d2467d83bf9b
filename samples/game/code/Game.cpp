#include <samples/game/code/Game.h>

#include <samples/game/code/Systems.h>
#include <samples/game/code/UserFiles.h>
#include <vorl/action/ActionStacks.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/item/GuiRootGroup.h>
#include <vorl/gui/navigation/GuiButtonNode.h>
#include <vorl/gui/navigation/GuiNavMachine.h>
#include <vorl/gui/text/Dictionary.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/Mouse.h>
#include <vorl/label/EngineMedia.h>
#include <vorl/label/GuiComponent.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/sound/PlaySoundByName.h>
#include <vorl/sound/SoundResources.h>
#include <vorl/user/SignIn.h>
#include <vorl/user/UserServices.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

namespace Yard
{

static constexpr char cSavedGame[] = "saved_game.kvp";

/// The height of the window for which the files of labels are made.
static constexpr float cLabelledHeight = 720;

Game::Game( GameOptions options )
    : WindowedApplication( { "Yard", "", { 1280, 720 } }, options.render )
    , m_options( std::move( options ) )
{
}

Game::~Game() = default;

void Game::Work()
{
    BringData();
    EnterWorld( MakeWorld() );
    OpenMenu();
}

// The shell has the window, the render system and all modules by now, and an empty file system.
void Game::BringData()
{
    GetVfs()->AddAndWait(
        VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( m_options.dataFolder ) } } } );
    for ( const char* name : { "click", "shot" } )
        GetSoundLibrary()->Precache( FindSoundDef( name ) ); // or the first one would wait for its file
    UseEngineMedia( GuiManager::Instance()->GetMedia() );
}

Game::SeenWorld Game::MakeWorld()
{
    SeenWorld made{ MakeShared<GraphicsScene>(), MakeUnique<World>() };
    AddSystems( *made.world, made.scene );
    return made;
}

void Game::EnterWorld( SeenWorld next )
{
    EndWorld();
    m_scene = std::move( next.scene );
    m_world = std::move( next.world );
    m_picture =
        MakeUnique<Picture>( GetRenderBackend(), GetRenderWindow(), m_scene, m_options.drawsOnOwnThread );
}

void Game::EndWorld()
{
    m_picture.reset();
    m_world.reset();
    m_scene = nullptr;
}

// By now the shell has updated its modules: input, actions, sound, services and the interface.
void Game::OnFrame( float seconds )
{
    const DisplaySize& window = GetDesc().m_displaySize;
    if ( window.height > 0 )
    {
        m_world->Visit<CameraComponent>( [&]( Entity, CameraComponent& camera )
            { camera.desc.aspectRatio = float( window.width ) / float( window.height ); } );
        m_world->Visit<GuiComponent>( [&]( Entity, GuiComponent& label )
            { label.scale = Math::Vector2( float( window.height ) / cLabelledHeight ); } );
    }
    m_world->Update( GetLogicStep() );
    m_picture->Show( seconds );

    const ActionMapper* const actions = GetActionMapperStack( "" )->FindMapper( "walking" );
    const auto isWanted = [actions]( const char* action )
    { return actions && actions->IsActionActive( action ) && actions->HasActionChanged( action ); };
    if ( isWanted( "save" ) )
        Save();
    if ( isWanted( "menu" ) && !GuiManager::Instance()->FindScreen( "menu" ) )
        OpenMenu();

    // An open screen stays as it was made, whatever becomes of its file.
    GuiManager& gui = *GuiManager::Instance();
    if ( const auto* menu = gui.FindScreen( "menu" ); menu && &menu->GetDef() != gui.LoadDef( "menu" ).get() )
    {
        gui.CloseScreen( "menu" );
        OpenMenu();
    }
}

void Game::Shutdown()
{
    // What uses the engine's modules goes before them.
    EndWorld();
    WindowedApplication::Shutdown();
}

void Game::OpenMenu()
{
    GuiManager& gui = *GuiManager::Instance();
    const GuiRootGroup* const menu = gui.OpenScreen( "menu", gui.GetModel( "menu" ) );
    if ( !menu )
        return RequestExit( EXIT_FAILURE );
    SetLogicHalted( true );
    InputContext::Instance()->GetMouse().SetVisible( true );

    const auto bind = [menu]( const char* path, std::function<void()> action )
    {
        if ( auto* const button = menu->GetNavMachine().Find<GuiButtonNode>( path ) )
            button->GetActivationCallbacks().Add(
                [action]
                {
                    PlaySoundByName( "click" );
                    action();
                    return false;
                } );
    };
    if ( auto* const resume = menu->GetNavMachine().Find<GuiButtonNode>( "buttons.resume" );
         resume && !HasUserFile( cSavedGame ) )
        resume->SetState( GUI_BUTTON_STATE_DISABLED );
    // While a game waits behind the menu, one can go back to it.
    const bool isPlaying = m_world->GetEntityCount() > 0;
    if ( auto* const back = menu->Find<GuiItem>( "buttons.back" ) )
        back->SetVisible( isPlaying );
    if ( auto* const back = menu->GetNavMachine().Find<GuiButtonNode>( "buttons.back" ); back && isPlaying )
        menu->GetNavMachine().Prefer( *back ); // or a hasty key would begin anew
    bind( "buttons.back",
        [this, isPlaying]
        {
            if ( isPlaying )
                CloseMenu();
        } );
    bind( "buttons.play", [this] { Play(); } );
    bind( "buttons.resume", [this] { Resume(); } );
    bind( "buttons.language", [this] { ChangeLanguage(); } );
    bind( "buttons.sign_in", [this] { SignIn(); } );
    bind( "buttons.quit", [this] { RequestExit(); } );
}

void Game::CloseMenu()
{
    GuiManager::Instance()->CloseScreen( "menu" );
    SetLogicHalted( false );
    InputContext::Instance()->GetMouse().SetVisible( false ); // or the stick would move it
}

void Game::BeginGame()
{
    CloseMenu();
    m_picture->PlayFilm( "film" );
    if ( m_options.chat )
        GetUserServices().GetService<GameStreaming>().StartSession( *m_options.chat );
}

bool Game::Play()
{
    const SharedPtr<EntityBlueprint> level = GetBlueprint( "level" );
    if ( !level )
        return false;
    if ( m_world->GetEntityCount() > 0 )
        EnterWorld( MakeWorld() );
    SpawnFromBlueprint( *m_world, level, {} );
    BeginGame();
    return true;
}

bool Game::Resume()
{
    const auto load = [this]( SerializationArchive& file )
    {
        SeenWorld saved = MakeWorld();
        saved.world->Load( file ); // reports what it cannot read, without which the game goes on
        if ( saved.world->GetEntityCount() == 0 )
            return false;
        EnterWorld( std::move( saved ) );
        return true;
    };
    if ( !ReadUserFile( cSavedGame, load ) )
        return false;
    BeginGame();
    return true;
}

bool Game::Save()
{
    return WriteUserFile(
        cSavedGame, [this]( SerializationArchive& file ) { return m_world->Save( file ); } );
}

void Game::ChangeLanguage()
{
    g_languages.SetValue( g_languages.Get() == "german" ? "english" : "german" );
    if ( m_profile )
        m_profile->Save();
}

void Game::SignIn()
{
    if ( m_profile )
        return; // who signs in next to somebody is a guest
    Vorl::SignIn& service = GetUserServices().GetService<Vorl::SignIn>();
    if ( service.SignInUser( {} ) != SignInStatus::Done )
        return;
    const UtfString name = service.GetUsers().back().name;
    GuiManager::Instance()->GetModel( "menu" )->Set( "player", name );
    m_profile.emplace( name );
}

} // namespace Yard
