#pragma once

#include <vorl/application/ApplicationModule.h>
#include <vorl/gui/GuiMedia.h>
#include <vorl/gui/GuiModel.h>
#include <vorl/gui/GuiScene.h>
#include <vorl/gui/definition/GuiNavEvent.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// The interface of the application, which updates it in every frame. It opens the screens of GUI files by their
/// names, and gives a list of what is to be drawn:
///
///     GuiManager& gui = *GuiManager::Instance();
///     gui.OpenScreen( "menu", gui.GetModel( "player" ) );
///     gui.GetModel( "player" )->Set( "gold", 120 );
///     renderer.Take( gui.GetDrawList() );
///
/// All of it belongs to the thread that updates it.
class GuiManager final : public ApplicationModule
{
public:
    using ItemMaker = std::function<SharedPtr<GuiItem>( const GuiDef&, GuiScene& )>;

    GuiManager();
    ~GuiManager() override;

    /// The application's manager, or null.
    static GuiManager* Instance();

    /// Opens the screen of the file NAME.gui. One that is missing or broken is reported and gives null.
    GuiRootGroup* OpenScreen( UtfStringView name, SharedPtr<GuiModel> model = nullptr );

    /// The topmost of that name, or null.
    GuiRootGroup* FindScreen( UtfStringView name ) const;

    /// Closes the topmost of that name; false when none is open.
    bool CloseScreen( UtfStringView name );

    /// The definition in the file NAME.gui; null, after a report, when it cannot be had.
    static SharedPtr<const GuiRootGroupDef> LoadDef( UtfStringView name );

    /// The model of a name, made if need be.
    SharedPtr<GuiModel> GetModel( UtfStringView name );

    /// Says how the items of a kind are made, in place of how they were.
    void SetItemMaker( StringHash kind, ItemMaker maker ) { m_makers[kind] = std::move( maker ); }

    /// For groups. A kind without maker is reported and gives null.
    SharedPtr<GuiItem> CreateItem( const GuiDef& def );

    /// The scripts, by the names of events, that all nodes with "default_effects" play besides their own.
    void SetDefaultEffects( SharedPtr<const GuiScriptDefMap> effects )
    {
        m_defaultEffects = std::move( effects );
    }

    /// Runs as much of such a script as takes no time.
    void PlayDefaultEffect( GuiNavEvent event, GuiItem& item );

    GuiMedia& GetMedia() { return m_media; }

    /// Whether this is asked for the first time: what concerns a name is logged once, not for each item.
    bool IsNews( StringHash text ) { return m_told.try_emplace( text ).second; }

    /// Logs what is news.
    void LogNews( const Message& text, std::source_location location = std::source_location::current() );

    GuiScene& GetScene() { return m_scene; }

    /// From now on this counts, and not the size of the window.
    void SetViewSize( Math::Vector2 size );

    void Update( float seconds ) override;

    SharedPtr<const GuiDrawList> GetDrawList() const { return m_scene.GetDrawList(); }

private:
    void FollowWindow();

    GuiMedia m_media;
    SharedPtr<const GuiScriptDefMap> m_defaultEffects;
    FlatMap<StringHash, ItemMaker> m_makers;
    Map<UtfString, SharedPtr<GuiModel>> m_models;
    Map<StringHash, bool> m_told;
    bool m_followsWindow = true;
    GuiScene m_scene{ *this };
};

} // namespace Vorl
