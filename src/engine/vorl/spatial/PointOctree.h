#pragma once

#include <algorithm>
#include <array>

#include <vorl/base/Vector.h>
#include <vorl/math/Aabb.h>
#include <vorl/math/Sphere.h>

namespace Vorl
{

namespace Detail
{

inline constexpr int cOctants = 8;

/// 8 to the power of the depth. A depth above 6 ends the program.
std::size_t GetOctreePoolSize( std::size_t depth );

Math::Aabb GetOctant( const Math::Aabb& box, int index );

/// The first octant that holds the point, faces included; cOctants for a point outside.
int FindOctant( const Math::Aabb& box, const Math::Vector3& point );

inline bool IsInside( const Math::Vector3& point, const Math::Sphere& sphere )
{
    const Math::Vector3 offset = point - sphere.center;
    return Dot( offset, offset ) < sphere.r * sphere.r;
}

} // namespace Detail

/// Items at points in a fixed box, to be found by the sphere that they lie in.
///
///     PointOctree<Entity> holes( { {}, Math::Vector3( 100 ) }, 2 );
///     holes.Insert( position, ent );
///     holes.FindInSphere( { .r = 0.5f, .center = impact }, neighbours );
///
/// Nodes are made when they are needed, from a pool of 8 to the power of the depth, and stay. When the pool is used
/// up, a point goes into the deepest node there is. One outside the box is found only by spheres that touch the box.
template<class Item>
class PointOctree
{
public:
    /// The depth counts the levels below the root. More than 6 end the program.
    PointOctree( const Math::Aabb& box, std::size_t depth )
        : m_depth( depth )
        , m_poolSize( Detail::GetOctreePoolSize( depth ) )
    {
        m_nodes.reserve( m_poolSize );
        m_nodes.push_back( { box } );
    }

    void Insert( const Math::Vector3& position, const Item& item )
    {
        std::uint32_t index = cRoot;
        for ( std::size_t level = 0; level < m_depth; ++level )
        {
            const std::uint32_t child = GetOrAddChild( index, position );
            if ( child == cAbsent )
                break;
            index = child;
        }
        m_nodes[index].entries.push_back( { item, position } );
    }

    /// Takes one copy of the item out of every node that has it. It looks at all nodes and items.
    void Remove( const Item& item )
    {
        for ( Node& node : m_nodes )
            if ( const auto entry = std::ranges::find( node.entries, item, &Entry::item );
                 entry != node.entries.end() )
            {
                *entry = node.entries.back();
                node.entries.pop_back();
            }
    }

    /// Appends the items that are nearer to the centre than the radius: those of a node before those of its octants.
    void FindInSphere( const Math::Sphere& sphere, Vector<Item>& found ) const
    {
        Search( m_nodes[cRoot], sphere, found );
    }

private:
    static constexpr std::uint32_t cRoot = 0;
    static constexpr std::uint32_t cAbsent = cRoot; ///< which is nobody's child

    struct Entry
    {
        Item item;
        Math::Vector3 position;
    };

    struct Node
    {
        Math::Aabb box;
        Vector<Entry> entries = {};
        std::array<std::uint32_t, Detail::cOctants> children = {};
    };

    std::uint32_t GetOrAddChild( std::uint32_t parent, const Math::Vector3& position )
    {
        const int octant = Detail::FindOctant( m_nodes[parent].box, position );
        if ( octant == Detail::cOctants )
            return cAbsent;
        if ( m_nodes[parent].children[octant] == cAbsent && m_nodes.size() < m_poolSize )
        {
            m_nodes[parent].children[octant] = std::uint32_t( m_nodes.size() );
            m_nodes.push_back( { Detail::GetOctant( m_nodes[parent].box, octant ) } );
        }
        return m_nodes[parent].children[octant];
    }

    void Search( const Node& node, const Math::Sphere sphere, Vector<Item>& found ) const
    {
        const Math::Vector3 nearest = Min( Max( sphere.center, node.box.GetMin() ), node.box.GetMax() );
        if ( !Detail::IsInside( nearest, sphere ) )
            return;
        for ( const Entry& entry : node.entries )
            if ( Detail::IsInside( entry.position, sphere ) )
                found.push_back( entry.item );
        for ( const std::uint32_t child : node.children )
            if ( child != cAbsent )
                Search( m_nodes[child], sphere, found );
    }

    std::size_t m_depth;
    std::size_t m_poolSize;
    Vector<Node> m_nodes;
};

} // namespace Vorl
