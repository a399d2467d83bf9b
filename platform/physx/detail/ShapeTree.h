#pragma once

#include "../PxShape.h"
#include "BoxFinder.h"

#include <array>
#include <vector>

struct btDbvtNode;

namespace physx::detail
{

/// A tree of boxes around shapes. Each box with more than one shape is made of two halves. Searches mostly wait for
/// memory, so both halves share a cache line.
class ShapeTree
{
public:
    void Insert( PxShape& shape, const PxBounds3& box );
    void Move( PxShape& shape, const PxBounds3& box );
    void Remove( PxShape& shape );

    /// Where it was put last.
    const PxBounds3& GetBox( const PxShape& shape ) const { return At( shape.m_leaf ).box; }

    /// Sorts all anew if more than a few, and more than this share, were inserted since that was last done.
    void Tidy( float share );

    /// Visits the shapes whose boxes a line or a moved box meets within a length, which may shrink meanwhile.
    template<class Visit>
    void Search( const BoxFinder& finder, const float& length, const Visit& visit ) const
    {
        if ( m_count > 0 )
            Search( At( 0 ), finder, length, visit );
    }

private:
    using Place = std::uint32_t;

    struct Node
    {
        PxBounds3 box;
        std::uintptr_t content; ///< a shape; or twice the number of the pair of its halves, and 1

        bool IsLeaf() const { return content % 2 == 0; }

        PxShape& GetShape() const { return *reinterpret_cast<PxShape*>( content ); }

        Place GetHalves() const { return Place( content - 1 ); }
    };

    struct alignas( 64 ) Pair
    {
        std::array<Node, 2> halves;

        PxBounds3 GetBox() const
        {
            PxBounds3 box = halves[0].box;
            box.include( halves[1].box );
            return box;
        }
    };

    Node& At( Place place ) { return m_pairs[place / 2].halves[place % 2]; }

    const Node& At( Place place ) const { return m_pairs[place / 2].halves[place % 2]; }

    const Pair& GetHalves( const Node& node ) const { return m_pairs[node.GetHalves() / 2]; }

    template<class Visit>
    void Search( const Node& node, const BoxFinder& finder, const float& length, const Visit& visit ) const
    {
        if ( !finder.Meets( node.box, length ) )
            return;
        if ( node.IsLeaf() )
            return visit( std::as_const( node.GetShape() ) );
        for ( const Node& half : GetHalves( node ).halves )
            Search( half, finder, length, visit );
    }

    void Add( PxShape& shape, const PxBounds3& box );

    /// Puts a node there, and tells its shape or halves.
    void Put( Place place, const Node& node );

    /// Puts a node there whose halves are still to come. Answers where the first goes; the second is next to it.
    Place Split( Place place, const PxBounds3& box );

    // To Bullet's tree and back.
    btDbvtNode* Copy( const Node& node ) const;
    void Take( Place place, const btDbvtNode& node );

    std::vector<Pair> m_pairs = std::vector<Pair>( 1 ); ///< the root is the first half of the first
    std::vector<Place> m_parents = { 0 };               ///< of each pair
    std::vector<Place> m_free;                          ///< pairs
    std::size_t m_count = 0;
    std::size_t m_newCount = 0;
};

} // namespace physx::detail
