#include <platform/gpu/vulkan/Shader.h>

#include <algorithm>

namespace Gpu::Vulkan
{
namespace
{

VkDescriptorType GetType( const Program::Need& need )
{
    switch ( need.kind )
    {
    case Register::Constants:
        return VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
    case Register::Sampler:
        return VK_DESCRIPTOR_TYPE_SAMPLER;
    case Register::Read:
        return need.view == ViewKind::Unknown  ? VK_DESCRIPTOR_TYPE_STORAGE_BUFFER
               : need.view == ViewKind::Buffer ? VK_DESCRIPTOR_TYPE_UNIFORM_TEXEL_BUFFER
                                               : VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE;
    default:
        return need.view == ViewKind::Unknown  ? VK_DESCRIPTOR_TYPE_STORAGE_BUFFER
               : need.view == ViewKind::Buffer ? VK_DESCRIPTOR_TYPE_STORAGE_TEXEL_BUFFER
                                               : VK_DESCRIPTOR_TYPE_STORAGE_IMAGE;
    }
}

/// The code is told by its hash, as it is long and may be gone.
using Key = std::tuple<std::size_t, Stage, Hlsl::Locations>;

std::map<Key, std::weak_ptr<const Shader>>& GetShaders()
{
    static auto& s_shaders = *new std::map<Key, std::weak_ptr<const Shader>>;
    return s_shaders;
}

} // namespace

unsigned GetSet( Stage stage )
{
    return stage == Stage::Compute ? 0 : unsigned( stage );
}

VkShaderStageFlagBits GetFlag( Stage stage )
{
    constexpr VkShaderStageFlagBits cFlags[] = { VK_SHADER_STAGE_VERTEX_BIT, VK_SHADER_STAGE_FRAGMENT_BIT,
        VK_SHADER_STAGE_GEOMETRY_BIT, VK_SHADER_STAGE_COMPUTE_BIT };
    return cFlags[std::size_t( stage )];
}

std::shared_ptr<const Shader> Shader::Find(
    const Program& program, Stage stage, const Hlsl::Locations& inputs )
{
    auto& shaders = GetShaders();
    const Key key( std::hash<std::string>()( program.code ? *program.code : "" ), stage, inputs );
    if ( const auto found = shaders.find( key ); found != shaders.end() )
        if ( auto shader = found->second.lock() )
            return shader;
    std::erase_if( shaders, []( const auto& entry ) { return entry.second.expired(); } );
    auto shader = std::make_shared<const Shader>( program, stage, inputs );
    shaders[key] = shader;
    return shader;
}

Shader::Shader( const Program& program, Stage stage, const Hlsl::Locations& inputs )
{
    const VkDevice device = GetContext().device;

    // The registers of each kind follow those of the kind before.
    Hlsl::SpirvLayout spirvLayout{ .set = GetSet( stage ), .inputs = inputs };
    std::array<unsigned, cRegisterKinds> counts{};
    for ( const Program::Need& need : program.needs )
    {
        unsigned& count = counts[std::size_t( need.kind )];
        count = std::max( count, need.slot + 1 );
    }
    for ( std::size_t kind = 1; kind < cRegisterKinds; ++kind )
        spirvLayout.firstBindings[kind] = spirvLayout.firstBindings[kind - 1] + counts[kind - 1];

    // The translation gives each element of an array a binding of its own.
    std::vector<VkDescriptorSetLayoutBinding> bindings;
    for ( const Program::Need& need : program.needs )
    {
        const unsigned binding = spirvLayout.firstBindings[std::size_t( need.kind )] + need.slot;
        bindings.push_back( { binding, GetType( need ), 1, VkShaderStageFlags( GetFlag( stage ) ) } );
        places.push_back( { binding, GetType( need ) } );
    }
    const VkDescriptorSetLayoutCreateInfo layoutInfo{
        .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
        .bindingCount = unsigned( bindings.size() ),
        .pBindings = bindings.data() };
    Check(
        vkCreateDescriptorSetLayout( device, &layoutInfo, nullptr, &layout ), "vkCreateDescriptorSetLayout" );

    Hlsl::Spirv spirv = Hlsl::Translate( program.code ? *program.code : "", spirvLayout );
    outputs = std::move( spirv.outputs );
    error = std::move( spirv.errors );
    if ( spirv.words.empty() )
        return;
    const VkShaderModuleCreateInfo info{ .sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
        .codeSize = spirv.words.size() * sizeof( spirv.words[0] ),
        .pCode = spirv.words.data() };
    Check( vkCreateShaderModule( device, &info, nullptr, &module ), "vkCreateShaderModule" );
}

Shader::~Shader()
{
    vkDestroyShaderModule( GetContext().device, module, nullptr );
    vkDestroyDescriptorSetLayout( GetContext().device, layout, nullptr );
}

} // namespace Gpu::Vulkan
