#include "Polygons.h"

#include <algorithm>
#include <memory>
#include <ranges>
#include <span>

#include <GL/glu.h>

#include "Parsed.h"

namespace Fbx
{

namespace
{

using Corners = std::span<unsigned>;

/// Points where the outline runs against the clock, and is as long as twice the area.
aiVector3t<double> GetNormal( const aiMesh& mesh, Corners corners )
{
    const auto seen = [&]( unsigned corner )
    { return aiVector3t<double>( mesh.mVertices[corner] - mesh.mVertices[corners[0]] ); };
    aiVector3t<double> out;
    for ( std::size_t i = 2; i < corners.size(); ++i )
        out += seen( corners[i - 1] ) ^ seen( corners[i] );
    return out;
}

/// The corner that points outwards the most.
std::ptrdiff_t FindOutwardCorner( const aiMesh& mesh, Corners corners )
{
    const aiVector3t<double> normal = GetNormal( mesh, corners );
    const auto getSize = [&]( std::size_t i )
    {
        const std::size_t count = corners.size();
        const aiVector3D& here = mesh.mVertices[corners[i]];
        return aiVector3t<double>( ( mesh.mVertices[corners[( i + 1 ) % count]] - here ) ^
                                   ( mesh.mVertices[corners[( i + count - 1 ) % count]] - here ) ) *
               normal;
    };
    return std::ptrdiff_t(
        std::ranges::max( std::views::iota( std::size_t( 0 ), corners.size() ), {}, getSize ) );
}

/// Cuts from the first corner to the third, unless that leaves a half turned over or flat where the other way does
/// not.
void CutQuad( const aiMesh& mesh, Corners corners, std::vector<std::uint32_t>& out )
{
    const aiVector3D *points = mesh.mVertices, &a = points[corners[0]], &b = points[corners[1]],
                     &c = points[corners[2]], &d = points[corners[3]];
    const aiVector3D across = c - a, other = d - b, normal = across ^ other;
    // The halves on both sides of a cut, compared with the whole.
    const auto getSmaller = [&]( const aiVector3D& cut, const aiVector3D& right, const aiVector3D& left )
    { return std::min( ( right ^ cut ) * normal, ( cut ^ left ) * normal ); };
    const float least = normal * normal * 1e-5f;
    const float half = getSmaller( across, b - a, d - a );
    const bool isTurned = half <= least && getSmaller( other, c - b, a - b ) > half;
    for ( const int corner : { 0, 1, 2, 0, 2, 3 } )
        out.push_back( corners[std::size_t( corner + isTurned ) % 4] );
}

/// Cuts from the first corner to all others, as most polygons allow. Fails where that leaves a part turned over or
/// flat.
bool CutFan( const aiMesh& mesh, Corners corners, std::vector<std::uint32_t>& out )
{
    const aiVector3D& first = mesh.mVertices[corners[0]];
    const aiVector3t<double> normal = GetNormal( mesh, corners );
    const double least = normal * normal * 1e-6;
    for ( std::size_t i = 2; i < corners.size(); ++i )
    {
        const aiVector3t<double> part =
            ( mesh.mVertices[corners[i - 1]] - first ) ^ ( mesh.mVertices[corners[i]] - first );
        if ( !( part * normal > least ) )
            return false;
    }
    for ( std::size_t i = 2; i < corners.size(); ++i )
        out.insert( out.end(), { corners[0], corners[i - 1], corners[i] } );
    return true;
}

/// Cuts polygons of any shape with the tessellator of GLU, which calls back with their corners.
class Tessellator
{
public:
    Tessellator( const aiMesh& mesh, std::vector<std::uint32_t>& out )
        : m_mesh( mesh )
        , m_out( out )
    {
        const auto set = [this]( GLenum event, auto* function )
        { gluTessCallback( m_tessellator.get(), event, reinterpret_cast<_GLUfuncptr>( function ) ); };
        set( GLU_TESS_VERTEX_DATA, &AddCorner );
        set( GLU_TESS_COMBINE, &Combine );
        // Whoever listens to edges gets single triangles, no strips or fans.
        set(
            GLU_TESS_EDGE_FLAG, +[]( GLboolean ) {} );
        gluTessProperty( m_tessellator.get(), GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_POSITIVE );
    }

    void Cut( Corners corners )
    {
        const aiVector3t<double> normal = GetNormal( m_mesh, corners );
        GLUtesselator* const tessellator = m_tessellator.get();
        gluTessNormal( tessellator, normal.x, normal.y, normal.z );
        gluTessBeginPolygon( tessellator, &m_out );
        gluTessBeginContour( tessellator );
        for ( unsigned& corner : corners )
        {
            aiVector3t<double> position( m_mesh.mVertices[corner] );
            gluTessVertex( tessellator, &position.x, &corner );
        }
        gluTessEndContour( tessellator );
        gluTessEndPolygon( tessellator );
    }

private:
    static void AddCorner( void* corner, void* out )
    {
        static_cast<std::vector<std::uint32_t>*>( out )->push_back( *static_cast<unsigned*>( corner ) );
    }

    /// Where the outline crosses or touches itself, the nearest of its corners serves.
    static void Combine( const GLdouble*, void* const* corners, const GLfloat* weights, void** out )
    {
        *out = corners[std::max_element( weights, weights + 4 ) - weights];
    }

    const aiMesh& m_mesh;
    std::vector<std::uint32_t>& m_out;
    std::unique_ptr<GLUtesselator, decltype( &gluDeleteTess )> m_tessellator{ gluNewTess(), &gluDeleteTess };
};

} // namespace

std::vector<std::uint32_t> CutPolygons( const aiMesh& mesh )
{
    CheckNumbers( mesh.mVertices, mesh.mNumVertices );
    std::vector<std::uint32_t> out;
    out.reserve( std::size_t( mesh.mNumFaces ) * 6 );
    Tessellator tessellator( mesh, out );
    for ( const aiFace& face : std::span( mesh.mFaces, mesh.mNumFaces ) )
    {
        const Corners corners( face.mIndices, face.mNumIndices );
        if ( std::ranges::any_of( corners, [&]( unsigned corner ) { return corner >= mesh.mNumVertices; } ) )
            ThrowDamaged( "a polygon has a corner that is missing" );
        if ( corners.size() == 3 )
            out.insert( out.end(), corners.begin(), corners.end() );
        else if ( corners.size() == 4 )
            CutQuad( mesh, corners, out );
        else if ( corners.size() > 4 && !CutFan( mesh, corners, out ) )
            tessellator.Cut( corners );
    }
    return out;
}

void PrepareForNormals( aiMesh& mesh )
{
    const std::span old( mesh.mFaces, mesh.mNumFaces );
    const auto quads = std::ranges::count( old, 4u, &aiFace::mNumIndices );
    auto faces = std::make_unique<aiFace[]>( old.size() + std::size_t( quads ) );
    aiFace* next = faces.get();
    const auto add = [&]( std::span<const unsigned> corners )
    {
        next->mNumIndices = unsigned( corners.size() );
        next->mIndices = new unsigned[corners.size()];
        std::ranges::copy( corners, next++->mIndices );
    };
    for ( const aiFace& face : old )
    {
        const Corners corners( face.mIndices, face.mNumIndices );
        if ( corners.size() == 4 )
        {
            std::vector<std::uint32_t> halves;
            CutQuad( mesh, corners, halves );
            add( std::span( halves ).first( 3 ) );
            add( std::span( halves ).last( 3 ) );
            continue;
        }
        if ( corners.size() > 4 )
            std::ranges::rotate( corners, corners.begin() + FindOutwardCorner( mesh, corners ) );
        add( corners );
    }
    delete[] mesh.mFaces;
    mesh.mFaces = faces.release();
    mesh.mNumFaces += unsigned( quads );
}

} // namespace Fbx
