#include <platform/gpu/Executor.h>

#include <algorithm>

#include <platform/gpu/Machine.h>
#include <platform/gpu/Rays.h>
#include <platform/gpu/Transfers.h>

namespace Gpu
{
namespace
{

using namespace Commands;

/// What is bound while a list runs.
class Executor
{
public:
    Executor( const CommandList& list, Access& access, std::vector<Work>* work )
        : m_list( list )
        , m_access( access )
        , m_work( work )
    {
    }

    template<class Transfer>
    void operator()( const Transfer& command )
    {
        Run( command, m_access );
    }

    // clang-format off
    void operator()( const SetPipeline& command ) { m_pipeline = m_access.FindPipeline( m_pipelineId = command.pipeline ); }
    void operator()( const Bind& command ) { Get( command.stage ).Bind( command.kind, command.slot, command.descriptor, m_access ); }
    void operator()( const BindArgument& command ) { Get( command.stage ).Bind( command.argument, command.address, m_access ); }
    void operator()( const UnbindAll& command ) { Get( command.stage ) = {}; }
    void operator()( const SetVertexBuffer& command ) { m_vertexBuffers.at( command.slot ) = command.vertices; }
    void operator()( const SetIndexBuffer& command ) { m_indices = command.indices; }
    void operator()( const SetTopology& command ) { m_topology = command.topology; }
    void operator()( const UnbindTargets& ) { m_targets.fill( m_depthTarget = {} ); }
    void operator()( const SetTarget& command ) { m_targets.at( command.slot ) = command.view; }
    void operator()( const SetDepthTarget& command ) { m_depthTarget = command.view; }
    void operator()( const SetViewport& command ) { m_viewport = command.viewport; }
    void operator()( const SetScissor& command ) { m_scissor = command.rectangle; }
    void operator()( const SetStencilReference& command ) { m_stencilReference = command.value; }
    void operator()( const SetShadingRateImage& command ) { m_shadingRateImage = command.texture; }
    void operator()( const UseShadingRateImage& command ) { m_shadingRateUsed = command.used; }
    void operator()( const BeginEvent& command ) { m_events.emplace_back( m_list.texts.c_str() + command.name ); }
    void operator()( const EndEvent& ) { m_events.resize( m_events.size() - !m_events.empty() ); }
    void operator()( const Build& build ) { RunBuild( build, m_access, Record( build.topLevel ? Work::TopLevelBuild : Work::BottomLevelBuild ) ); }

    // clang-format on

    void operator()( const Draw& draw )
    {
        if ( !m_pipeline || m_pipeline->GetProgram( Stage::Vertex ).name.empty() )
            return m_access.Complain( "draw", "no pipeline with a vertex program is set" );
        if ( m_topology == 0 )
            m_access.Complain( "draw", "no topology is set" );
        Work* work = Record( Work::Draw );
        for ( const Stage stage : { Stage::Vertex, Stage::Geometry, Stage::Pixel } )
            Use( stage, work );
        UseVertices( draw, UseIndices( draw, work ), work );
        UseTargets( work );
        const Resource* rates = m_shadingRateUsed && m_shadingRateImage
                                    ? m_access.Use( m_access.Find( m_shadingRateImage, "shading rates" ),
                                          ShadingRateSource, "shading rates" )
                                    : nullptr;
        if ( m_topology != 0 && MayDraw() )
            Tell( "draw", Vulkan::GetPainter().Draw( GetSupplies(), draw ) );
        if ( !work )
            return;
        work->draw = draw;
        work->topology = m_topology;
        work->viewport = m_viewport;
        work->scissor = m_scissor;
        work->stencilReference = m_stencilReference;
        work->shadingRateImage = rates ? rates->name : "";
    }

    void operator()( const Dispatch& dispatch )
    {
        if ( !m_pipeline || m_pipeline->GetProgram( Stage::Compute ).name.empty() )
            return m_access.Complain( "dispatch", "no compute pipeline is set" );
        Work* work = Record( Work::Dispatch, dispatch.groups );
        Use( Stage::Compute, work );
        if ( MayDraw() )
            Tell( "dispatch", Vulkan::GetPainter().Dispatch( GetSupplies(), dispatch ) );
    }

    void operator()( const DispatchRays& rays )
    {
        if ( !m_pipeline || m_pipeline->rayPrograms.empty() )
            return m_access.Complain( "rays", "no ray-tracing pipeline is set" );
        RunRays( rays, m_pipelineId, *m_pipeline, Get( Stage::Compute ), m_access,
            Record( Work::Rays, rays.size ) );
    }

private:
    Registers& Get( Stage stage ) { return m_registers[std::size_t( stage )]; }

    void Use( Stage stage, Work* work )
    {
        Get( stage ).Use( m_pipeline->GetProgram( stage ), stage, m_access,
            &m_supplies.registers[std::size_t( stage )], work ? &work->bindings : nullptr );
    }

    /// Vulkan starts with the first draw.
    static bool MayDraw() { return GetMachine().draws && Vulkan::StartContext(); }

    const Supplies& GetSupplies()
    {
        m_supplies.pipeline = m_pipeline.get();
        m_supplies.topology = m_topology;
        m_supplies.viewport = m_viewport;
        m_supplies.scissor = m_scissor;
        m_supplies.stencilReference = m_stencilReference;
        return m_supplies;
    }

    void Tell( std::string_view purpose, const std::string& error )
    {
        if ( !error.empty() )
            m_access.Complain( purpose, error );
    }

    Work* Record( Work::Kind kind, const std::array<unsigned, 3>& size = {} )
    {
        return m_work ? &m_work->emplace_back( Work{ .kind = kind,
                            .events = { m_events.begin(), m_events.end() },
                            .pipeline = m_pipeline,
                            .size = size } )
                      : nullptr;
    }

    /// Answers how many vertices the draw reaches. Indices are read only for a recorder.
    std::uint64_t UseIndices( const Draw& draw, Work* work )
    {
        m_supplies.indices = {};
        if ( !draw.indexed )
            return draw.count;
        if ( m_indices.address &&
             ( std::uint64_t( draw.first ) + draw.count ) * m_indices.stride > m_indices.size )
        {
            m_access.Complain( "indices", "the draw reaches beyond them" );
            return 0;
        }
        const Resource* buffer = m_access.Use(
            m_access.FindAt( m_indices.address, m_indices.size, "indices" ), Indices, "indices" );
        m_supplies.indices = { m_indices, buffer };
        if ( !buffer || !work || draw.count == 0 )
            return 0;
        const std::byte* bytes = Access::ReadBytes( *buffer, m_indices.address );
        work->indices.resize( draw.count );
        for ( unsigned index = 0; index < draw.count; ++index )
            std::memcpy(
                &work->indices[index], bytes + ( draw.first + index ) * m_indices.stride, m_indices.stride );
        return std::uint64_t( std::ranges::max( work->indices ) ) + 1;
    }

    void UseVertices( const Draw& draw, std::uint64_t count, Work* work )
    {
        unsigned slots = 0;
        for ( const InputElement& input : m_pipeline->inputs )
            slots |= 1u << input.slot;
        m_supplies.vertices = {};
        for ( unsigned slot = 0; slots >> slot != 0; ++slot )
        {
            const Elements& vertices = m_vertexBuffers.at( slot );
            const Resource* buffer =
                slots >> slot & 1
                    ? m_access.Use( m_access.FindAt( vertices.address, vertices.size, "vertices" ),
                          VerticesAndConstants, "vertices" )
                    : nullptr;
            m_supplies.vertices[slot] = { vertices, buffer };
            if ( !buffer || !work )
                continue;
            // What lies beyond the view reads as zeros on a card, and is left out here.
            const std::byte* bytes = Access::ReadBytes( *buffer, vertices.address );
            const std::uint64_t first =
                std::min( ( draw.indexed ? unsigned( draw.baseVertex ) : draw.first ) * vertices.stride,
                    vertices.size );
            const std::uint64_t end = std::min( first + count * vertices.stride, vertices.size );
            work->vertexBuffers.push_back( { .slot = slot,
                .resource = buffer->name,
                .descriptor = Descriptor::Buffer( vertices.address ),
                .bytes = { bytes + first, bytes + end },
                .stride = unsigned( vertices.stride ) } );
        }
    }

    std::optional<Bound> UseTarget(
        const Descriptor& view, unsigned slot, DXGI_FORMAT expected, State state, Supplies::Target& supply )
    {
        supply = {};
        if ( view.kind != Descriptor::OfTexture )
            return std::nullopt;
        const Resource* texture = m_access.Use( m_access.Find( view.texture, "target" ), state, "target" );
        if ( texture && m_access.IsStrict() && expected != DXGI_FORMAT_UNKNOWN && view.format != expected )
            m_access.Complain(
                "target", "the pipeline was made for another format than that of '" + texture->name + '\'' );
        supply = { view, texture };
        return texture && m_work ? std::optional( Bound{ .stage = Stage::Pixel,
                                       .slot = slot,
                                       .resource = texture->name,
                                       .descriptor = view } )
                                 : std::nullopt;
    }

    void UseTargets( Work* work )
    {
        const std::vector<DXGI_FORMAT>& formats = m_pipeline->targetFormats;
        for ( unsigned slot = 0; slot < cMaxTargets; ++slot )
            if ( auto target = UseTarget( m_targets[slot], slot,
                     slot < formats.size() ? formats[slot] : DXGI_FORMAT_UNKNOWN, RenderTarget,
                     m_supplies.targets[slot] ) )
                work->targets.push_back( std::move( *target ) );
        if ( auto target = UseTarget( m_depthTarget, 0, m_pipeline->depthFormat,
                 m_depthTarget.readOnly ? DepthRead : DepthWrite, m_supplies.depthTarget ) )
            work->depthTarget = std::move( target );
        if ( m_access.IsStrict() && m_depthTarget.kind == Descriptor::OfTexture &&
             m_pipeline->depthFormat == DXGI_FORMAT_UNKNOWN )
            m_access.Complain( "target", "the pipeline was made for a target without depth" );
    }

    const CommandList& m_list;
    Access& m_access;
    std::vector<Work>* const m_work;

    PipelineId m_pipelineId = 0;
    std::shared_ptr<const Pipeline> m_pipeline;
    std::array<Registers, cStageCount> m_registers;
    std::array<Elements, cMaxVertexBuffers> m_vertexBuffers;
    Elements m_indices;
    int m_topology = 0;
    std::array<Descriptor, cMaxTargets> m_targets;
    Descriptor m_depthTarget;
    Viewport m_viewport;
    Win32::RECT m_scissor;
    unsigned m_stencilReference = 0;
    ResourceId m_shadingRateImage = 0;
    bool m_shadingRateUsed = false;
    std::vector<std::string_view> m_events;

    Supplies m_supplies; ///< of the draw at hand
};

} // namespace

void RunCommands( const CommandList& list, Access& access, std::vector<Work>* work )
{
    Executor executor( list, access, work );
    list.ForEach( executor );
}

} // namespace Gpu
