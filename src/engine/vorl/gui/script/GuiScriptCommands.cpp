#include <vorl/gui/script/GuiScriptCommands.h>

#include <locale>

#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiDatabase.h>
#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/gui/item/GuiMovie.h>

namespace Vorl
{

namespace
{

class GuiScriptCommandAnimStart final : public GuiScriptCommand
{
public:
    using Def = GuiScriptCommandAnimStartDef;

    GuiScriptCommandAnimStart( const Def& def, GuiItem& item )
    {
        GuiItem* target = ResolveTarget( item, def.gui_path );
        if ( !target )
            return;
        if ( const auto group = target->FindAnimationGroup( def.value ) )
        {
            m_group = target->StartAnimationGroup( *group, def.anim_info );
            return;
        }
        if ( IsLoggingEnabled() )
            LogWithLocation( Message(
                "Error: Unable to get animation: ", def.value.View(), " in: ", target->GetIdText().View() ) );
        Assert( "false" );
    }

    bool Update( float ) override { return !m_group || m_group->IsComplete(); }

    void Finish() override
    {
        if ( m_group )
            m_group->Finish();
    }

    void Stop() override
    {
        if ( m_group )
            m_group->Stop();
    }

    bool IsEndless() const override { return m_group && m_group->IsEndless(); }

private:
    SharedPtr<GuiAnimationGroup> m_group;
};

/// A command that has done its work when it has been made.
struct InstantCommand : GuiScriptCommand
{
    bool Update( float ) override { return true; }
};

struct GuiScriptCommandAnimStop final : InstantCommand
{
    using Def = GuiScriptCommandAnimStopDef;

    GuiScriptCommandAnimStop( const Def& def, GuiItem& item )
    {
        if ( const GuiItem* target = ResolveTarget( item, def.gui_path ) )
            item.GetScene().GetAnimationsSystem().StopGroups( def.value, *target );
    }
};

struct GuiScriptCommandSetVisible final : InstantCommand
{
    using Def = GuiScriptCommandSetVisibleDef;

    GuiScriptCommandSetVisible( const Def& def, GuiItem& item )
    {
        if ( GuiItem* target = ResolveTarget( item, def.path ) )
            target->SetVisible( def.visible );
    }
};

class GuiScriptCommandPlayMovie final : public GuiScriptCommand
{
public:
    using Def = GuiScriptCommandPlayMovieDef;

    GuiScriptCommandPlayMovie( const Def& def, GuiItem& item )
    {
        GuiItem* target = ResolveTarget( item, def.path );
        if ( target )
            m_movie = std::dynamic_pointer_cast<GuiMovie>( target->shared_from_this() );
        if ( target && m_movie.expired() && IsLoggingEnabled() )
            LogWithLocation( Message( "Error: item ", target->GetIdText().View(), " is not movie type!" ) );
    }

    bool Update( float ) override
    {
        const SharedPtr<GuiMovie> movie = m_movie.lock();
        if ( !movie || movie->IsRemoved() )
            return true;
        if ( !std::exchange( m_started, true ) )
        {
            movie->SetVisible( true );
            movie->Play();
        }
        if ( movie->Repeats() || !movie->IsDone() )
            return movie->Repeats();
        movie->Pause();
        movie->SetVisible( false );
        return true;
    }

private:
    std::weak_ptr<GuiMovie> m_movie;
    bool m_started = false;
};

class GuiScriptCommandSoundPlay final : public GuiScriptCommand
{
public:
    using Def = GuiScriptCommandSoundPlayDef;

    GuiScriptCommandSoundPlay( const Def& def, GuiItem& item )
        : m_media( item.GetScene().GetManager().GetMedia() )
        , m_sound( def.sound )
    {
    }

    bool Update( float ) override
    {
        if ( !std::exchange( m_started, true ) && m_media.playSound )
            m_media.playSound( m_sound.GetString() );
        return true;
    }

private:
    const GuiMedia& m_media;
    IdString m_sound;
    bool m_started = false;
};

class GuiScriptCommandWait final : public GuiScriptCommand
{
public:
    using Def = GuiScriptCommandWaitDef;

    GuiScriptCommandWait( const Def& def, GuiItem& )
        : m_remaining( def.seconds )
    {
    }

    bool Update( float seconds ) override { return !( ( m_remaining -= seconds ) > 0 ); }

private:
    float m_remaining;
};

/// A definition bears the name of a command that it is not made for.
void ReportWrongClass( const GuiScriptCommandDef& def )
{
    std::string text = "def->GetType() == GUI_SCRIPT_COMMAND_";
    for ( const char letter : UtfStringView( def.type.GetString() ) )
        text += std::toupper( letter, std::locale::classic() );
    Assert( text.c_str() );
}

template<class... Commands>
struct Factory final : GuiScriptCommandFactory
{
    static bool File()
    {
        const auto factory = MakeShared<Factory>();
        ( GuiDatabase::Instance()->GetCommandFactories().Add( Commands::Def::cName, factory ), ... );
        return FileTypes<typename Commands::Def...>();
    }

    SharedPtr<GuiScriptCommandDef> CreateDef( IdString type ) const override
    {
        SharedPtr<GuiScriptCommandDef> def;
        ( ( type == IdString( Commands::Def::cName ) ? void( def = MakeShared<typename Commands::Def>() )
                                                     : void() ),
            ... );
        return def;
    }

    UniquePtr<GuiScriptCommand> CreateCommand( const GuiScriptCommandDef& def, GuiItem& item ) const override
    {
        UniquePtr<GuiScriptCommand> command;
        const auto make = [&]<class Command>( std::type_identity<Command> )
        {
            if ( const auto* own = dynamic_cast<const typename Command::Def*>( &def ) )
                command = MakeUnique<Command>( *own, item );
        };
        ( make( std::type_identity<Commands>() ), ... );
        if ( !command )
            ReportWrongClass( def );
        return command;
    }
};

const bool s_filed[] = { FileTypes<GuiScriptCommandAnimDef>(),
    Factory<GuiScriptCommandAnimStart, GuiScriptCommandAnimStop>::File(),
    Factory<GuiScriptCommandWait>::File(), Factory<GuiScriptCommandSoundPlay>::File(),
    Factory<GuiScriptCommandSetVisible>::File(), Factory<GuiScriptCommandPlayMovie>::File() };

} // namespace

} // namespace Vorl
