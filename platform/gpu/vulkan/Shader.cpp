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
    const Key key( program.codeHash, stage, inputs );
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
    Hlsl::Spirv spirv = program.spirv ? *program.spirv : Hlsl::Spirv();
    set = spirv.set;
    std::vector<VkDescriptorSetLayoutBinding> bindings;
    for ( const Program::Need& need : program.needs )
    {
        places.push_back( { spirv.firstBindings[std::size_t( need.kind )] + need.slot, GetType( need ) } );
        bindings.push_back(
            { places.back().binding, places.back().type, 1, VkShaderStageFlags( GetFlag( stage ) ) } );
    }
    const VkDescriptorSetLayoutCreateInfo layoutInfo{
        .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
        .bindingCount = unsigned( bindings.size() ),
        .pBindings = bindings.data() };
    Check(
        vkCreateDescriptorSetLayout( device, &layoutInfo, nullptr, &layout ), "vkCreateDescriptorSetLayout" );

    if ( const std::string unwritten = Hlsl::PlaceInputs( spirv, inputs ); !unwritten.empty() )
        error = "nothing writes its input " + unwritten;
    else if ( spirv.words.empty() )
        error = "it has no code";
    if ( !error.empty() )
        return;
    outputs = std::move( spirv.outputs );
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
