#include <samples/game/code/Profile.h>

#include <samples/game/code/UserFiles.h>
#include <vorl/gui/text/Dictionary.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

using namespace Vorl;

namespace Yard
{

static constexpr char cFile[] = "profile.kvp";

struct Preferences
{
    UtfString language;

    static void Describe( TypeBuilder<Preferences>& type )
    {
        type.Field( "language", &Preferences::language );
    }
};

Profile::Profile( const UtfString& playerName )
{
    m_store.RegisterComponent<Preferences>();
    ReadUserFile(
        cFile, [this]( SerializationArchive& file ) { return file.Serialize( "profile", m_store ); } );
    m_store.profile_name = playerName;

    Vector<Entity> entities;
    m_store.CollectLiveEntities( entities );
    m_player = entities.empty() ? m_store.CreateEntity() : entities.front();
    const Preferences* const saved = m_store.GetComponent<Preferences>( m_player );
    if ( !saved )
        m_store.CreateComponent<Preferences>( m_player );
    else if ( UtfString title;
              Dictionary::Instance()->FindTranslation( "title", title, saved->language.View() ) )
        g_languages.SetValue( saved->language );
    else
        Assert( Message( "The profile asks for a language that the game does not have: ", saved->language ) );
}

bool Profile::Save()
{
    m_store.GetComponent<Preferences>( m_player )->language = g_languages.Get();
    return WriteUserFile(
        cFile, [this]( SerializationArchive& file ) { return file.Serialize( "profile", m_store ); } );
}

static const bool s_filed = FileTypes<Preferences>();

} // namespace Yard
