#pragma once

#include <functional>

#include <vorl/base/UnorderedMap.h>
#include <vorl/gui/definition/GuiNames.h>
#include <vorl/gui/definition/GuiNavNodeDef.h>

namespace Vorl
{

/// For each direction, from the path of a node to that of its neighbour.
struct EdgeMap
{
    using Edges = UnorderedMap<UtfString, UtfString>;

    /// False where no edge leads that way, or the code is no direction.
    bool FindNeighbour( UtfString& out, const UtfString& from, GuiInputCode direction ) const;

    /// Takes a node out: what led to it leads to its neighbour in that direction.
    void Remove( const UtfString& path );

    /// Puts a node between another and its neighbour in a direction.
    void Insert( const UtfString& path, const UtfString& after, GuiInputCode direction );

    /// Leads from one node to another, and back in the opposite direction.
    void Link( const UtfString& from, GuiInputCode direction, const UtfString& to );

    /// Calls a function with each edge: from, the name of the direction, to.
    void Visit( const std::function<void( const UtfString&, const char*, const UtfString& )>& visitor ) const;

    void Clear() { *this = {}; }

    static void Describe( TypeBuilder<EdgeMap>& type );

    Edges right, left, up, down;
};

/// The nodes of a group and the ways between them. Copies share the definitions of the nodes. In a file:
///
///     default_id "play"
///     nodes { play button { down "quit" }  quit button { up "play" } }
struct GuiNavGraphDef
{
    /// A node of an unknown kind is logged and left out.
    void Load( const PTree& block );
    void Save( PTree& block ) const;

    bool FindNeighbour( UtfString& out, const UtfString& from, GuiInputCode direction ) const
    {
        return edges.FindNeighbour( out, from, direction );
    }

    /// Reads the block "navigation" of a node, if it has one.
    void LoadFrom( const PTree& owner );

    /// Adds that block, unless there are no nodes.
    void SaveTo( PTree& owner ) const;

    static void Describe( TypeBuilder<GuiNavGraphDef>& type );

    Vector<SharedPtr<GuiNavNodeDef>> nodes;
    EdgeMap edges;
    UtfString default_id = "INVALID"; ///< the node that is selected first
};

} // namespace Vorl
