#pragma once

#include <string>

#include <vorl/data/PTree.h>

/// A tree on one line, for comparisons: "a=1 b{c=2 d}".
inline std::string TreeText( const Vorl::PTree& tree )
{
    std::string text;
    for ( const auto& [name, child] : tree )
    {
        text.append( text.empty() ? "" : " " ).append( name.View() );
        if ( !child.GetValue().empty() )
            text.append( "=" ).append( child.GetValue().View() );
        if ( child.HasChildren() )
            text.append( "{" ).append( TreeText( child ) ).append( "}" );
    }
    return text;
}
