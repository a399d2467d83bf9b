#include <vorl/label/GuiOverlay.h>

#include <vorl/drawing/SceneRenderer.h>
#include <vorl/label/GuiRecorder.h>

namespace Vorl
{

GuiOverlay::GuiOverlay( SceneRenderer& renderer, Ogre::DrawTarget& target )
    : m_renderer( renderer )
    , m_recorder( MakeUnique<GuiRecorder>() )
{
    renderer.AddOverlay( target, *this );
}

GuiOverlay::~GuiOverlay()
{
    m_renderer.RemoveOverlay( *this );
}

void GuiOverlay::Show( SharedPtr<const GuiDrawList> list )
{
    const std::lock_guard lock( m_mutex );
    m_list.swap( list );
}

void GuiOverlay::Record( RenderContext& context, Ogre::DrawTarget& target )
{
    std::unique_lock lock( m_mutex );
    const SharedPtr<const GuiDrawList> list = m_list;
    lock.unlock();
    if ( list )
        m_recorder->Record( context, target, *list );
}

} // namespace Vorl
