#include <vorl/data/PTree.h>

#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// Cuts the first name off a path.
UtfStringView TakeName( UtfStringView& path )
{
    const std::size_t length = path.find( '.' );
    const UtfStringView name = path.substr( 0, length );
    path = length == path.npos ? UtfStringView() : path.substr( length + 1 );
    return name;
}

} // namespace

PTree& PTree::AddChild( UtfStringView name, UtfStringView value )
{
    auto& [childName, child] = m_children.emplace_back();
    childName = name;
    child.m_value = value;
    return child;
}

PTree& PTree::AddChild( UtfStringView name, PTree tree )
{
    return m_children.emplace_back( name, std::move( tree ) ).second;
}

const PTree* PTree::FindChild( UtfStringView path ) const
{
    const PTree* node = this;
    while ( !path.empty() )
    {
        const UtfStringView name = TakeName( path );
        const PTree* parent = node;
        node = nullptr;
        for ( const auto& [childName, child] : parent->m_children )
            if ( childName == name )
            {
                node = &child;
                break;
            }
        if ( !node )
            return nullptr;
    }
    return node;
}

PTree* PTree::FindChild( UtfStringView path )
{
    return const_cast<PTree*>( static_cast<const PTree*>( this )->FindChild( path ) );
}

const PTree& PTree::GetChild( UtfStringView path ) const
{
    const PTree* child = FindChild( path );
    if ( !child )
        VORL_ABORT( "!\"Could not find child node\"" );
    return *child;
}

PTree& PTree::GetChild( UtfStringView path )
{
    return const_cast<PTree&>( static_cast<const PTree*>( this )->GetChild( path ) );
}

const PTree& PTree::GetChildOrEmpty( UtfStringView path ) const
{
    static const PTree empty;
    const PTree* child = FindChild( path );
    if ( !child )
        Assert( "false" );
    return child ? *child : empty;
}

UtfString PTree::GetValue( UtfStringView path, UtfStringView defaultValue ) const
{
    return GetValueView( path, defaultValue );
}

UtfStringView PTree::GetValueView( UtfStringView path, UtfStringView defaultValue ) const
{
    const PTree* child = FindChild( path );
    return child ? child->m_value.View() : defaultValue;
}

const UtfString& PTree::GetValueRef( UtfStringView path, const UtfString& defaultValue ) const
{
    const PTree* child = FindChild( path );
    return child ? child->m_value : defaultValue;
}

bool PTree::TryGetValue( UtfStringView path, UtfString& value, UtfStringView defaultValue ) const
{
    UtfStringView view;
    const bool exists = TryGetValueView( path, view, defaultValue );
    value = view;
    return exists;
}

bool PTree::TryGetValueView( UtfStringView path, UtfStringView& value, UtfStringView defaultValue ) const
{
    const PTree* child = FindChild( path );
    value = child ? child->m_value.View() : defaultValue;
    return child != nullptr;
}

void PTree::Put( UtfStringView path, UtfStringView value )
{
    PTree* node = this;
    while ( !path.empty() )
    {
        const UtfStringView name = TakeName( path );
        PTree* child = node->FindChild( name );
        node = child ? child : &node->AddChild( name );
    }
    node->SetValue( value );
}

} // namespace Vorl
