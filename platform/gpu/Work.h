#pragma once

#include <cstring>
#include <optional>

#include <platform/gpu/Commands.h>

namespace Gpu
{

/// Something that was bound, as the card found it.
struct Bound
{
    /// The bytes as so many of a type.
    template<class Value>
    std::vector<Value> As() const
    {
        std::vector<Value> values( bytes.size() / sizeof( Value ) );
        if ( !values.empty() )
            std::memcpy( static_cast<void*>( values.data() ), bytes.data(), values.size() * sizeof( Value ) );
        return values;
    }

    std::string variable; ///< what the program calls it
    Stage stage = Stage::Vertex;
    unsigned slot = 0;
    std::string resource; ///< its debug name; empty for samplers and null views
    Descriptor descriptor;
    /// Constants whole; of vertices those from the draw's first to its last; of other buffers up to 16 KiB; of a
    /// texture that is read, its first texel or block.
    std::vector<std::byte> bytes;
    unsigned stride = 0; ///< of vertices
};

/// One draw, dispatch or build, with all that was bound for it.
struct Work
{
    enum Kind
    {
        Draw,
        Dispatch,
        Rays,
        BottomLevelBuild,
        TopLevelBuild
    };

    struct Record
    {
        std::string program;
        std::vector<Bound> bindings;
    };

    /// The first binding that a program calls so, in the records too; throws when there is none. Constants
    /// outside a `cbuffer` are "$Globals".
    const Bound& Get( std::string_view variable, std::optional<Stage> stage = {} ) const;

    Kind kind = Draw;
    std::vector<std::string> events; ///< that were open, from the outermost on
    std::shared_ptr<const Pipeline> pipeline;
    std::vector<Bound> bindings; ///< what the programs use

    Commands::Draw draw{};
    int topology = 0;
    std::vector<Bound> vertexBuffers;
    std::vector<std::uint32_t> indices;
    std::vector<Bound> targets;
    std::optional<Bound> depthTarget;
    Viewport viewport;
    Win32::RECT scissor;
    unsigned stencilReference = 0;
    std::string shadingRateImage; ///< its name, while it is used

    std::array<unsigned, 3> size{}; ///< groups or rays
    std::vector<Record> records;    ///< ray generation, misses, hit groups

    Commands::Build build{};
    std::vector<std::byte> buildInput; ///< the vertices or the instances
};

/// Collects the work that queues run while it lives; one at a time.
///
///     Gpu::Recorder recorder;
///     ... draw and submit ...
///     EXPECT_EQ( recorder.Take().at( 0 ).Get( "diffuseMap" ).resource, "reed.dds" );
class Recorder
{
public:
    Recorder();
    Recorder( const Recorder& ) = delete;
    ~Recorder();

    /// Lets all queues finish, whatever their pace, and hands out what has come since the last call.
    std::vector<Work> Take();

private:
    std::vector<Work> m_work;
};

} // namespace Gpu
