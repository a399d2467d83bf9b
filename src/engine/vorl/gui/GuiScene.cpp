#include <vorl/gui/GuiScene.h>

#include <vorl/gui/navigation/GuiNavigator.h>
#include <vorl/gui/text/Dictionary.h>

namespace Vorl
{

GuiScene::UpdateScope::UpdateScope( GuiScene& scene )
    : m_scene( scene )
{
    ++m_scene.m_updateDepth;
}

GuiScene::UpdateScope::~UpdateScope()
{
    if ( m_scene.m_updateDepth == 1 )
        m_scene.DestroyRemoved();
    --m_scene.m_updateDepth;
}

GuiScene::GuiScene( GuiManager& manager )
    : m_manager( manager )
    , m_navigator( MakeUnique<GuiNavigator>( *this ) )
{
}

GuiScene::~GuiScene()
{
    while ( !m_screens.empty() )
        Remove( *m_screens.back() );
}

void GuiScene::Update( float seconds )
{
    const UpdateScope scope( *this );
    m_navigator->Update( seconds );
    m_scriptHost.Update( seconds );
    m_animations.Update( seconds );
    RunCallbacks( seconds );
    RefreshScreens();
    if ( GetAtlas().ClearIfOvergrown() )
        Invalidate();
    m_poses.BeginFrame();
    LayOut();
    m_tooltips.Update( seconds );
    LayOut();
    m_painter.Paint( m_screens, m_view.size );
}

void GuiScene::RunCallbacks( float seconds )
{
    m_itemsWithCallbacks.erase(
        std::ranges::remove_if( m_itemsWithCallbacks, []( const auto& item ) { return item.expired(); } )
            .begin(),
        m_itemsWithCallbacks.end() );
    // By index: a callback may give other items their first.
    for ( std::size_t i = 0, count = m_itemsWithCallbacks.size(); i < count; ++i )
        if ( const auto item = m_itemsWithCallbacks[i].lock(); item && !item->m_isRemoved )
            item->m_callbacks->Call( *item, seconds );
}

void GuiScene::RefreshScreens()
{
    const std::uint64_t translations = Dictionary::Instance()->GetEdition();
    const bool hasNewTexts = std::exchange( m_seenTranslations, translations ) != translations;
    Vector<SharedPtr<GuiRootGroup>> outdated; // a converter may open another
    for ( const auto& screen : m_screens )
        if ( screen->TakeModelChange() || hasNewTexts )
            outdated.push_back( screen );
    for ( const auto& screen : outdated )
        screen->Visit( &GuiItem::Refresh );
}

void GuiScene::LayOut()
{
    for ( const auto& screen : m_screens )
        screen->LayOut();
}

void GuiScene::Invalidate()
{
    for ( const auto& screen : m_screens )
        screen->Visit( &GuiItem::Invalidate );
    m_painter.NoteNewOrder();
}

void GuiScene::SetViewSize( Math::Vector2 size )
{
    if ( std::exchange( m_view.size, size ) != size )
        Invalidate();
}

GuiRootGroup& GuiScene::AddScreen(
    SharedPtr<const GuiRootGroupDef> def, UtfStringView name, SharedPtr<GuiModel> model )
{
    const GuiReadingScope scope( def->id );
    m_fonts.ForgetFiles();
    const auto screen = MakeShared<GuiRootGroup>( std::move( def ), *this, name, std::move( model ) );
    Stack( screen );
    Introduce( *screen );
    screen->LayOut();
    m_navigator->AddScreen( *screen );
    return *screen;
}

void GuiScene::Stack( SharedPtr<GuiRootGroup> screen )
{
    const auto above = std::ranges::find_if(
        m_screens, [&]( const auto& other ) { return other->GetPriority() > screen->GetPriority(); } );
    m_screens.insert( above, std::move( screen ) );
    m_painter.NoteNewOrder();
}

void GuiScene::SetPriority( GuiRootGroup& screen, float priority )
{
    if ( std::exchange( screen.m_priority, priority ) == priority )
        return;
    const auto place =
        std::ranges::find( m_screens, &screen, []( const auto& other ) { return other.get(); } );
    const SharedPtr<GuiRootGroup> moved = *place;
    m_screens.erase( place );
    Stack( moved );
}

void GuiScene::Introduce( GuiItem& top )
{
    top.Visit(
        []( GuiItem& item )
        {
            item.Refresh();
            if ( !item.m_isVisible )
                item.SetState( GuiItemState::Idle ); // what its model hides has never been seen: no "OnHide"
            else if ( item.m_state == GuiItemState::Idle )
                item.Show();
        } );
    m_painter.NoteNewOrder();
}

void GuiScene::Remove( GuiItem& item )
{
    if ( item.m_isRemoved )
        return;
    const UpdateScope scope( *this );
    item.m_isVisible = false;
    item.Visit( []( GuiItem& gone ) { gone.m_isRemoved = true; } );
    m_removed.push_back( item.shared_from_this() );
    m_navigator->Forget( item );
    if ( GuiGroup* group = item.m_parent )
    {
        group->m_owned.erase( item.m_id.View() );
        group->SetNeedsUpdate();
    }
    m_painter.NoteNewOrder();
}

void GuiScene::DestroyRemoved()
{
    // What is destroyed may remove more.
    while ( !m_removed.empty() || !m_kept.empty() )
    {
        std::exchange( m_kept, {} ).clear();
        const Vector<SharedPtr<GuiItem>> removed = std::exchange( m_removed, {} );
        for ( const auto& item : removed )
            if ( GuiGroup* group = std::exchange( item->m_parent, nullptr ) )
                group->m_children.erase( std::ranges::find( group->m_children, item.get() ) );
            else
                m_screens.erase( std::find( m_screens.begin(), m_screens.end(), item ) );
    }
}

} // namespace Vorl
