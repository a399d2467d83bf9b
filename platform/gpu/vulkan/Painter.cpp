#include <platform/gpu/vulkan/Painter.h>

#include <algorithm>
#include <cstring>
#include <limits>

#include <platform/gpu/vulkan/Image.h>
#include <platform/gpu/vulkan/Memory.h>
#include <platform/gpu/vulkan/Sampling.h>

namespace Gpu::Vulkan
{
namespace
{

constexpr VkDeviceSize cMaxConstants = 65536;

/// A buffer seen as texels, until the batch is done.
struct TexelView
{
    explicit TexelView( const VkBufferViewCreateInfo& info )
    {
        Check( vkCreateBufferView( GetContext().device, &info, nullptr, &view ), "vkCreateBufferView" );
    }

    TexelView( const TexelView& ) = delete;

    ~TexelView() { vkDestroyBufferView( GetContext().device, view, nullptr ); }

    VkBufferView view = nullptr;
};

Memory::Part GetPart( const Resource& buffer, Address address )
{
    return buffer.contents.memory->GetPart( address - buffer.GetAddress() );
}

template<class Value>
bool Change( Value& known, const Value& value )
{
    const bool changes = std::memcmp( &known, &value, sizeof( Value ) ) != 0;
    known = value;
    return changes;
}

} // namespace

Painter& GetPainter()
{
    static Painter& s_painter = *new Painter; // never destroyed, as the stream
    return s_painter;
}

PipelineVariants* Painter::Prepare( const Supplies& supplies, std::string& error )
{
    m_uses.clear();
    std::shared_ptr<PipelineVariants>& variants = supplies.pipeline->variants;
    if ( !variants )
    {
        variants = std::make_shared<PipelineVariants>( *supplies.pipeline );
        error = variants->GetError();
    }
    return variants->GetError().empty() ? variants.get() : nullptr;
}

void Painter::Use( const Resource& resource, bool writes )
{
    m_uses.emplace_back( &resource, writes );
}

Painter::Entry Painter::Describe( const Fed& fed, VkDescriptorType type )
{
    const Descriptor& view = *fed.descriptor;
    const bool writes = fed.need->kind == Register::Unordered;
    if ( fed.need->kind == Register::Sampler )
        return { .sampler = FindSampler( view.sampler ) };
    if ( !fed.resource )
        return {};
    if ( view.kind == Descriptor::OfTexture )
    {
        if ( type != VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE && type != VK_DESCRIPTOR_TYPE_STORAGE_IMAGE )
            return {};
        Image* image = writes ? BringToCard( *fed.resource, false ) : BringToCard( *fed.resource );
        if ( !image )
            return {};
        Use( *fed.resource, writes );
        return { .image = image->GetView( view, fed.need->view, writes ? Image::Write : Image::Read ) };
    }
    if ( type == VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE || type == VK_DESCRIPTOR_TYPE_STORAGE_IMAGE )
        return {};

    Use( *fed.resource, writes );
    const Memory::Part part = GetPart( *fed.resource, view.address );
    VkDeviceSize size = fed.resource->GetSize() - ( view.address - fed.resource->GetAddress() );
    if ( view.size )
        size = std::min<VkDeviceSize>( size, view.size );
    if ( type == VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER )
        size = std::min( size, fed.need->constantBytes ? fed.need->constantBytes : cMaxConstants );
    if ( type == VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER || type == VK_DESCRIPTOR_TYPE_STORAGE_BUFFER )
        return { .buffer = part.buffer, .offset = part.offset, .size = size };
    // Buffers that are bound by their address, or as structures, tell no format.
    const DXGI_FORMAT texel =
        view.format == DXGI_FORMAT_UNKNOWN ? DXGI_FORMAT_R32G32B32A32_FLOAT : view.format;
    const VkFormat format = GetColourFormat( texel );
    if ( format == VK_FORMAT_UNDEFINED )
        return {};
    const auto texels = std::make_shared<TexelView>(
        VkBufferViewCreateInfo{ .sType = VK_STRUCTURE_TYPE_BUFFER_VIEW_CREATE_INFO,
            .buffer = part.buffer,
            .format = format,
            .offset = part.offset,
            .range = size / GetBlock( texel ).bytes * GetBlock( texel ).bytes } );
    m_stream.Keep( texels );
    return { .texels = texels->view };
}

void Painter::DescribeRegisters( const Supplies& supplies, const PipelineVariants& pipeline )
{
    for ( std::size_t stage = 0; stage < cStageCount; ++stage )
    {
        m_entries[stage].clear();
        if ( pipeline.shaders[stage] )
            for ( std::size_t index = 0; const Fed& fed : supplies.registers[stage] )
                m_entries[stage].push_back( Describe( fed, pipeline.shaders[stage]->places[index++].type ) );
    }
}

VkImageView Painter::DescribeTarget(
    const Supplies::Target& target, bool depth, VkFormat& format, Targets& all )
{
    Image* image = target.texture ? BringToCard( *target.texture, depth ) : nullptr;
    if ( !image )
        return nullptr;
    Use( *target.texture, !target.view.readOnly );
    format = depth ? image->format : GetColourFormat( target.view.format );
    const unsigned level = target.view.firstLevel;
    all.width = std::min( all.width, std::max( unsigned( image->description.width >> level ), 1u ) );
    all.height = std::min( all.height, std::max( image->description.height >> level, 1u ) );
    all.slices = std::min<unsigned>( all.slices, target.view.slices );
    return image->GetView( target.view, ViewKind::Unknown, Image::Target );
}

Painter::Targets Painter::DescribeTargets( const Supplies& supplies, PipelineVariants::Kind& kind )
{
    constexpr unsigned cMaxEdge = 16384;
    Targets targets{ .width = cMaxEdge, .height = cMaxEdge, .slices = cMaxEdge };
    for ( unsigned slot = 0; slot < cMaxTargets; ++slot )
        targets.colours[slot] = DescribeTarget( supplies.targets[slot], false, kind.targets[slot], targets );
    targets.depth = DescribeTarget( supplies.depthTarget, true, kind.depth, targets );
    targets.stencil = GetAspects( kind.depth ) & VK_IMAGE_ASPECT_STENCIL_BIT;
    targets.slices = std::min( targets.slices, cMaxEdge ) == cMaxEdge ? 1 : targets.slices;
    return targets;
}

void Painter::Order( std::size_t first )
{
    const auto getUsed = []( const Resource& resource ) -> const Used&
    { return resource.contents.image ? resource.contents.image->used : resource.contents.memory->used; };
    for ( std::size_t index = first; index < m_uses.size(); ++index )
        if ( m_stream.Conflicts( getUsed( *m_uses[index].first ), m_uses[index].second ) )
        {
            m_stream.BeginPhase();
            break;
        }
}

void Painter::Note( std::size_t first )
{
    for ( std::size_t index = first; index < m_uses.size(); ++index )
        if ( const Contents& contents = m_uses[index].first->contents; contents.image )
            m_stream.Note( contents.image, m_uses[index].second );
        else
            m_stream.Note( contents.memory, m_uses[index].second );
}

void Painter::Render( const Targets& targets )
{
    std::array<VkRenderingAttachmentInfo, cMaxTargets + 1> attachments;
    const auto describe = []( VkImageView view )
    {
        return VkRenderingAttachmentInfo{ .sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO,
            .imageView = view,
            .imageLayout = VK_IMAGE_LAYOUT_GENERAL,
            .loadOp = VK_ATTACHMENT_LOAD_OP_LOAD,
            .storeOp = VK_ATTACHMENT_STORE_OP_STORE };
    };
    unsigned count = 0;
    for ( unsigned slot = 0; slot < cMaxTargets; ++slot )
    {
        attachments[slot] = describe( targets.colours[slot] );
        if ( targets.colours[slot] )
            count = slot + 1;
    }
    const VkRenderingAttachmentInfo depth = describe( targets.depth );
    m_stream.BeginRendering( { .sType = VK_STRUCTURE_TYPE_RENDERING_INFO,
        .renderArea = { {}, { targets.width, targets.height } },
        .layerCount = targets.slices,
        .colorAttachmentCount = count,
        .pColorAttachments = attachments.data(),
        .pDepthAttachment = targets.depth ? &depth : nullptr,
        .pStencilAttachment = targets.stencil ? &depth : nullptr } );
    m_targets = targets;
    m_scope = m_stream.GetScope();
}

void Painter::ForgetOldBatch()
{
    if ( m_batch == m_stream.GetOpen() )
        return;
    m_batch = m_stream.GetOpen();
    m_pipeline = nullptr;
    m_layout = nullptr;
    for ( BoundSet& set : m_sets )
        set.set = nullptr;
    m_vertices = {};
    m_viewport = {};
    m_scissor = {};
    m_stencilReference = -1;
}

void Painter::BindSets( const PipelineVariants& pipeline, VkPipelineBindPoint point )
{
    const bool newLayout = std::exchange( m_layout, pipeline.layout ) != pipeline.layout;
    for ( std::size_t stage = 0; stage < cStageCount; ++stage )
    {
        const Shader* shader = pipeline.shaders[stage].get();
        if ( !shader || shader->places.empty() )
            continue;
        BoundSet& bound = m_sets[stage];
        const std::vector<Entry>& entries = m_entries[stage];
        const bool same = bound.set && bound.shader == shader && bound.entries == entries;
        if ( same && !newLayout )
            continue;
        if ( !same )
        {
            bound = { shader, entries, m_stream.CreateSet( shader->layout ) };
            std::array<VkWriteDescriptorSet, cRegisterKinds * cRegisterCount> writes;
            std::array<VkDescriptorBufferInfo, cRegisterKinds * cRegisterCount> buffers;
            std::array<VkDescriptorImageInfo, cRegisterKinds * cRegisterCount> images;
            const std::size_t count = std::min( entries.size(), writes.size() );
            for ( std::size_t index = 0; index < count; ++index )
            {
                const Entry& entry = entries[index];
                const Shader::Place& place = shader->places[index];
                buffers[index] = { entry.buffer, entry.offset, entry.buffer ? entry.size : VK_WHOLE_SIZE };
                images[index] = { entry.sampler, entry.image, VK_IMAGE_LAYOUT_GENERAL };
                writes[index] = { .sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                    .dstSet = bound.set,
                    .dstBinding = place.binding,
                    .descriptorCount = 1,
                    .descriptorType = place.type,
                    .pImageInfo = &images[index],
                    .pBufferInfo = &buffers[index],
                    .pTexelBufferView = &entry.texels };
            }
            vkUpdateDescriptorSets( GetContext().device, unsigned( count ), writes.data(), 0, nullptr );
        }
        vkCmdBindDescriptorSets(
            m_stream.GetCommands(), point, pipeline.layout, shader->set, 1, &bound.set, 0, nullptr );
    }
}

void Painter::BindVertices( const Supplies& supplies, unsigned first )
{
    BoundVertices vertices;
    unsigned count = 0;
    for ( unsigned slot = 0; slot < cMaxVertexBuffers; ++slot )
        if ( const auto& [elements, buffer] = supplies.vertices[slot]; buffer )
        {
            const Memory::Part part = GetPart( *buffer, elements.address );
            const VkDeviceSize skipped = std::min( first * elements.stride, elements.size );
            vertices.buffers[slot] = part.buffer;
            vertices.offsets[slot] = part.offset + skipped;
            vertices.sizes[slot] = elements.size - skipped;
            vertices.strides[slot] = elements.stride;
            count = slot + 1;
        }
    for ( const InputElement& input : supplies.pipeline->inputs )
        count = std::max( count, input.slot + 1 );
    if ( count > 0 && !( vertices == m_vertices ) )
        vkCmdBindVertexBuffers2( m_stream.GetCommands(), 0, count, vertices.buffers.data(),
            vertices.offsets.data(), vertices.sizes.data(), vertices.strides.data() );
    m_vertices = vertices;
}

void Painter::SetArea( const Supplies& supplies )
{
    // Direct3D's upper edge is Vulkan's lower one.
    const Viewport& area = supplies.viewport;
    const VkViewport viewport{ area.left, area.top + area.height, area.width, -area.height, 0, 1 };
    const auto clamp = []( long edge, unsigned most ) { return int( std::clamp<long>( edge, 0, most ) ); };
    const int left = clamp( supplies.scissor.left, m_targets.width );
    const int top = clamp( supplies.scissor.top, m_targets.height );
    const VkRect2D scissor{ { left, top },
        { unsigned( std::max( clamp( supplies.scissor.right, m_targets.width ) - left, 0 ) ),
            unsigned( std::max( clamp( supplies.scissor.bottom, m_targets.height ) - top, 0 ) ) } };
    const VkCommandBuffer commands = m_stream.GetCommands();
    if ( Change( m_viewport, viewport ) )
        vkCmdSetViewport( commands, 0, 1, &viewport );
    if ( Change( m_scissor, scissor ) )
        vkCmdSetScissor( commands, 0, 1, &scissor );
    if ( Change( m_stencilReference, int( supplies.stencilReference ) ) )
        vkCmdSetStencilReference( commands, VK_STENCIL_FACE_FRONT_AND_BACK, supplies.stencilReference );
}

std::string Painter::Draw( const Supplies& supplies, const Commands::Draw& draw )
{
    std::string error;
    PipelineVariants* const pipeline = Prepare( supplies, error );
    if ( !pipeline || supplies.viewport.width <= 0 || supplies.viewport.height <= 0 ||
         ( draw.indexed && !supplies.indices.buffer ) )
        return error;

    // Targets come first, as they decide whether a texture is a depth buffer.
    PipelineVariants::Kind kind{ .topology = supplies.topology };
    const Targets targets = DescribeTargets( supplies, kind );
    const std::size_t targetCount = m_uses.size();
    DescribeRegisters( supplies, *pipeline );
    for ( const Supplies::Vertices& vertices : supplies.vertices )
        if ( vertices.buffer )
            Use( *vertices.buffer, false );
    if ( draw.indexed )
        Use( *supplies.indices.buffer, false );
    const VkPipeline variant = pipeline->Get( *supplies.pipeline, kind );
    if ( !variant )
        return error;

    // Draws on the same targets follow each other without waiting.
    const auto goesOn = [&]
    { return m_stream.IsRendering() && m_scope == m_stream.GetScope() && targets == m_targets; };
    Order( goesOn() ? targetCount : 0 );
    const bool begins = !goesOn();
    Note( begins ? 0 : targetCount );
    if ( begins )
        Render( targets );
    ForgetOldBatch();

    const VkCommandBuffer commands = m_stream.GetCommands();
    if ( std::exchange( m_pipeline, variant ) != variant )
    {
        m_stream.Keep( supplies.pipeline->variants );
        vkCmdBindPipeline( commands, VK_PIPELINE_BIND_POINT_GRAPHICS, variant );
    }
    BindSets( *pipeline, VK_PIPELINE_BIND_POINT_GRAPHICS );
    // Vulkan counts vertices from the beginning of their buffers, and Direct3D those of each draw from 0.
    const int base = draw.indexed ? draw.baseVertex : int( draw.first );
    const int skipped =
        supplies.pipeline->GetProgram( Stage::Vertex ).countsVertices ? std::max( base, 0 ) : 0;
    BindVertices( supplies, unsigned( skipped ) );
    SetArea( supplies );
    if ( draw.indexed )
    {
        const Elements& indices = supplies.indices.elements;
        const Memory::Part part = GetPart( *supplies.indices.buffer, indices.address );
        vkCmdBindIndexBuffer( commands, part.buffer, part.offset,
            indices.stride == 4 ? VK_INDEX_TYPE_UINT32 : VK_INDEX_TYPE_UINT16 );
        vkCmdDrawIndexed( commands, draw.count, draw.instances, draw.first, base - skipped, 0 );
    }
    else
        vkCmdDraw( commands, draw.count, draw.instances, unsigned( base - skipped ), 0 );
    return error;
}

std::string Painter::Dispatch( const Supplies& supplies, const Commands::Dispatch& dispatch )
{
    std::string error;
    PipelineVariants* const pipeline = Prepare( supplies, error );
    const VkPipeline variant = pipeline ? pipeline->Get( *supplies.pipeline, {} ) : nullptr;
    if ( !variant )
        return error;
    DescribeRegisters( supplies, *pipeline );
    Order( 0 );
    const VkCommandBuffer commands = m_stream.Record();
    Note( 0 );
    ForgetOldBatch();
    m_stream.Keep( supplies.pipeline->variants );
    m_layout = nullptr;
    vkCmdBindPipeline( commands, VK_PIPELINE_BIND_POINT_COMPUTE, variant );
    BindSets( *pipeline, VK_PIPELINE_BIND_POINT_COMPUTE );
    m_layout = nullptr;
    vkCmdDispatch( commands, dispatch.groups[0], dispatch.groups[1], dispatch.groups[2] );
    return error;
}

} // namespace Gpu::Vulkan
