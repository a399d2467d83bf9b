#include <vorl/drawing/raytracing/RaytracingResources.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/BuiltInProgram.h>
#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/ShaderProgram.h>
#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/drawing/RenderContext.h>
#include <vorl/drawing/RunGuarded.h>
#include <vorl/drawing/ViewSubmit.h>
#include <vorl/drawing/raytracing/BakePrograms.h>
#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cFewBones = 24;
constexpr std::uint32_t cVerticesPerGroup = 64;
/// What skinning reads; plants read only the first.
constexpr Ogre::VertexElementSemantic cInputs[] = {
    Ogre::VES_POSITION, Ogre::VES_BLEND_WEIGHTS, Ogre::VES_BLEND_INDICES };

/// The constants of each dispatch begin with it.
struct BakeHeader
{
    std::uint32_t strides[std::size( cInputs )]{};
    std::uint32_t vertexCount;
    std::uint32_t offsets[std::size( cInputs )]{};
    std::uint32_t vertexCountAgain = vertexCount;
};

ProgramSlot MakeProgram( const char* name, const char* defines )
{
    ProgramSlot slot( CompileBuiltInProgram( name, Ogre::GPT_COMPUTE_PROGRAM, cBakeSource,
        { { "target", "cs_5_0" }, { "preprocessor_defines", defines } } ) );
    if ( !slot.shader )
        throw std::runtime_error( "The programs that bake geometry cannot run" );
    slot.parameters.SetNamedAutoConstant( "world", *FindAutoConstant( "world_matrix" ) );
    return slot;
}

bool IsSkinned( const PassSubmitEntry& entry )
{
    return entry.flags & PassSubmitEntry::MultipleTransforms;
}

std::span<const Ogre::VertexElementSemantic> GetInputs( const PassSubmitEntry& entry )
{
    return { cInputs, IsSkinned( entry ) ? std::size( cInputs ) : 1 };
}

bool IsBendingPlant( const PassSubmitEntry& entry )
{
    using namespace GraphicsKeys;
    const IdString feature = entry.pass->raytracingFeature;
    const FlatRenderableView view( entry.flatRenderable, GetViewer( entry.type ) );
    return ( feature == cVegetation || feature == cVegetationTree ) &&
           !( view.FindCustomParameter( cBendingInfo ).empty() &&
               view.FindCustomParameter( cTreeInfo ).empty() );
}

} // namespace

RaytracingResources::RaytracingResources( Ogre::RenderBackend& backend )
{
    constexpr std::pair<const char*, const char*> cPrograms[PipelineCount] = {
        { "bake_skinning", "BONES=24" }, { "bake_skinning_many", "BONES=256" }, { "bake_vegetation", "" },
        { "bake_vegetation_tree", "" } };
    for ( int i = 0; i < PipelineCount; ++i )
    {
        Program& program = m_programs[i];
        program.slot = MakeProgram( cPrograms[i].first, cPrograms[i].second );
        program.state = backend.createPipelineState( Ogre::PipelineStateDesc(), *program.slot.shader );
    }
}

RaytracingResources::~RaytracingResources()
{
    const OgreLock lock;
    m_programs = {};
}

bool RaytracingResources::IsToBeBaked( const AccelerationNode& node )
{
    const PassSubmitEntry& entry = node.entry;
    return node.isSimulated && ( IsSkinned( entry ) || IsBendingPlant( entry ) ) &&
           std::ranges::all_of( GetInputs( entry ), [&]( auto semantic )
               { return entry.vertexData->vertexDeclaration->findElementBySemantic( semantic ); } );
}

void RaytracingResources::BakeMeshGeometry( RenderContext& context, std::span<AccelerationNode> nodes )
{
    const ProfilerScope zone( "RaytracingBakeMeshGeometry" );
    for ( AccelerationNode& node : nodes )
        if ( IsToBeBaked( node ) )
            RunGuarded( [&] { Bake( context, node ); } );
}

void RaytracingResources::Bake( RenderContext& context, AccelerationNode& node )
{
    const PassSubmitEntry& entry = node.entry;
    const Ogre::VertexData& vertices = *entry.vertexData;
    const FlatRenderableViewer& viewer = GetViewer( entry.type );
    const bool isTree = entry.pass->raytracingFeature == GraphicsKeys::cVegetationTree;
    const auto& [slot, state] =
        m_programs[IsSkinned( entry ) ? ( entry.transformCount <= cFewBones ? FewBones : ManyBones )
                                      : ( isTree ? VegetationTree : Vegetation )];
    const std::size_t size = std::max<std::size_t>( slot.shader->getConstantBufferSize(),
        sizeof( BakeHeader ) + entry.transformCount * FlatRenderableViewer::cSize3x4 );
    const auto constants = GetUniformBufferAllocator().Allocate( size );
    const auto output = m_bakeAllocator.Allocate( vertices.vertexCount * cBakedVertexSize );
    if ( !state || !constants || !output )
        return;

    Ogre::RenderContext& recording = context.GetRenderSystemContext();
    context.SetPipelineState( state );
    BakeHeader header{ .vertexCount = std::uint32_t( vertices.vertexCount ) };
    for ( std::uint8_t input = 0; input < GetInputs( entry ).size(); ++input )
    {
        const Ogre::VertexElement& element =
            *vertices.vertexDeclaration->findElementBySemantic( cInputs[input] );
        header.strides[input] =
            std::uint32_t( vertices.vertexDeclaration->getVertexSize( element.getSource() ) );
        header.offsets[input] = std::uint32_t( element.getOffset() );
        recording.setVertexBufferShaderResource( input, ProgramStage::Compute,
            vertices.vertexBufferBinding->getBuffer( element.getSource() ).get(),
            header.strides[input] * vertices.vertexStart );
    }

    if ( IsSkinned( entry ) )
        viewer.WriteWorldTransforms3x4( entry.flatRenderable, constants.m_address + sizeof( header ) );
    else
    {
        AutoParamDataSource& source = context.GetAutoParamDataSource();
        source.SetObject( GetHistoryKey( entry ), { node.transform, 1 } );
        const FlatRenderableView view( entry.flatRenderable, viewer );
        slot.shader->fillConstantBuffer( constants.m_address, source, slot.parameters, &view );
    }
    std::memcpy( constants.m_address, &header, sizeof( header ) );

    // No two dispatches write the same piece, so none waits for another.
    recording.setVertexBufferUnorderedAccess(
        0, ProgramStage::Compute, output.m_buffer, output.m_offset, true );
    recording.setConstantBuffer( ProgramStage::Compute, constants.m_buffer, size, constants.m_offset );
    recording.dispatch( ( header.vertexCount + cVerticesPerGroup - 1 ) / cVerticesPerGroup, 1, 1 );
    node.baked = output;
}

} // namespace Vorl
