#include <vorl/gui/item/GuiGroup.h>

#include <ranges>

#include <vorl/gui/GuiManager.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using Math::Vector2;

static bool IsInFront( const GuiItem* a, const GuiItem* b )
{
    return a->GetZOrder() != b->GetZOrder() ? a->GetZOrder() > b->GetZOrder()
                                            : a->GetIdText() > b->GetIdText();
}

GuiGroup::GuiGroup( const GuiGroupDef& def, GuiScene& scene )
    : GuiItem( def, scene )
    , m_stackDirection( def.container_type )
    , m_allowsOverflow( def.allow_overflow )
{
    SetSize( def.size );
    for ( const auto& [name, childDef] : def.children )
        if ( GuiItem* child = MakeChild( *childDef ) )
            m_children.push_back( child );
    std::ranges::sort( m_children, &IsInFront );
}

GuiGroup::~GuiGroup()
{
    for ( GuiItem* child : m_children )
        child->m_parent = nullptr;
}

GuiItem* GuiGroup::MakeChild( const GuiDef& def )
{
    if ( FindChild( def.id.View() ) )
    {
        Assert( Message( "ERROR: the id '", def.id.View(), "' is taken in ", GetFullPath().View() ) );
        return nullptr;
    }
    const GuiReadingScope scope( def.id );
    const SharedPtr<GuiItem> child = m_scene.GetManager().CreateItem( def );
    if ( child )
    {
        child->m_parent = this;
        m_owned[def.id.View()] = child;
    }
    return child.get();
}

GuiItem* GuiGroup::AddChild( const GuiDef& def )
{
    GuiItem* child = MakeChild( def );
    if ( !child )
        return nullptr;
    m_children.insert( std::ranges::upper_bound( m_children, child, &IsInFront ), child );
    SetNeedsUpdate();
    m_scene.Introduce( *child );
    return child;
}

void GuiGroup::RemoveChild( GuiItem& child )
{
    VORL_ASSERT( child.m_parent == this );
    if ( child.m_parent == this )
        m_scene.Remove( child );
}

void GuiGroup::Visit( const Visitor& visitor )
{
    const GuiScene::UpdateScope scope( m_scene );
    const Vector<GuiItem*> children = m_children; // the visitor may add some
    visitor( *this );
    for ( GuiItem* child : children )
        child->Visit( visitor );
}

GuiItem* GuiGroup::FindChild( StringHash id ) const
{
    const auto found = m_owned.find( id );
    return found != m_owned.end() ? found->second.get() : nullptr;
}

GuiItem* GuiGroup::FindItemByPath( UtfStringView path ) const
{
    const UtfStringView first = path.substr( 0, path.find( '.' ) );
    GuiItem* child = FindChild( first );
    if ( !child || first == path )
        return child;
    if ( const GuiGroup* group = child->AsGroup() )
        return group->FindItemByPath( path.substr( first.size() + 1 ) );
    if ( IsLoggingEnabled() )
        LogWithLocation( Message( "Error: ", first, " is not a group" ) );
    return nullptr;
}

bool GuiGroup::Clips() const
{
    return !m_allowsOverflow && ( m_wantedSize.x >= 0 || m_wantedSize.y >= 0 || m_sizeMode != 0 );
}

int GuiGroup::GetStackAxis() const
{
    return m_stackDirection == cStackAlongX ? 0 : m_stackDirection == cStackAlongY ? 1 : -1;
}

template<class Function>
void GuiGroup::ForEachPlace( Vector2 size, Function function ) const
{
    const int axis = GetStackAxis();
    Vector2 end;
    for ( GuiItem* child : m_children | std::views::reverse )
    {
        if ( child->m_isRemoved )
            continue;
        if ( axis < 0 )
        {
            function( *child, StackPlace() );
            continue;
        }
        const Vector2 start = end + Vector2( child->m_margin.x, child->m_margin.y );
        end = start + child->GetSizeIn( size ) + Vector2( child->m_margin.z, child->m_margin.w );
        function( *child, StackPlace{ axis, axis == 0 ? start.x : start.y } );
    }
}

Math::Aabb2 GuiGroup::GetBoundingBox() const
{
    const Vector2 size = GetSize();
    Math::Aabb2 all;
    ForEachPlace( size,
        [&]( const GuiItem& child, StackPlace place ) {
            all = Unite( all, child.GetTransformIn( size, place, {} ).GetBounds( child.GetSizeIn( size ) ) );
        } );
    return all;
}

Vector2 GuiGroup::GetSizeForChildren( Vector2 size ) const
{
    // What they take from a side that is being measured counts as nothing, so there they lie about their anchor.
    size = Max( size, Vector2() );
    Math::Aabb2 atStart{ {}, {} };
    Vector2 others;
    ForEachPlace( size,
        [&]( const GuiItem& child, StackPlace place )
        {
            Math::Aabb2 box = child.GetTransformIn( size, place, {} ).GetBounds( child.GetSizeIn( size ) );
            box = { box.min - Vector2( child.m_margin.x, child.m_margin.y ),
                box.max + Vector2( child.m_margin.z, child.m_margin.w ) };
            for ( const int axis : { 0, 1 } )
            {
                const float anchor = axis == place.axis ? 0 : Along( child.m_anchor, axis );
                const float before = -Along( box.min, axis ), behind = Along( box.max, axis );
                if ( anchor == 0 )
                {
                    Along( atStart.min, axis ) = std::min( Along( atStart.min, axis ), -before );
                    Along( atStart.max, axis ) = std::max( Along( atStart.max, axis ), behind );
                }
                else
                    Along( others, axis ) = std::max( { Along( others, axis ), before / anchor,
                        anchor < 1 ? behind / ( 1 - anchor ) : 0 } );
            }
        } );
    return Max( atStart.max - atStart.min, others );
}

Math::Aabb2 GuiGroup::GetBox() const
{
    // Children that are aligned about its corner lie beside the box of its size.
    const bool followsChildren = m_wantedSize.x < 0 && m_wantedSize.y < 0 && m_sizeMode == 0;
    return followsChildren ? GetBoundingBox() : GuiItem::GetBox();
}

void GuiGroup::Measure()
{
    for ( GuiItem* child : m_children )
        if ( child->m_needsUpdate )
            child->Measure();
    if ( m_wantedSize.x >= 0 && m_wantedSize.y >= 0 )
        return;
    SetContentSize( GetSizeForChildren( m_wantedSize ) );
}

void GuiGroup::ArrangeChildren( bool all )
{
    ForEachPlace( m_size,
        [&]( GuiItem& child, StackPlace place )
        {
            if ( all || child.m_needsUpdate || place.axis >= 0 )
                child.Arrange( m_size, m_placement, place );
        } );
}

} // namespace Vorl
