#pragma once

#include <atomic>
#include <cstring>
#include <utility>
#include <variant>

#include <platform/gpu/Descriptor.h>
#include <platform/gpu/Pipeline.h>
#include <platform/win32/Types.h>

// What a queue can be told. Commands hold nothing: they name resources by number or address, and what is gone
// by the time that they run is complained of.

namespace Gpu
{

inline constexpr unsigned cMaxTargets = 8;
inline constexpr unsigned cMaxVertexBuffers = 16;

struct Viewport
{
    float left = 0;
    float top = 0;
    float width = 0;
    float height = 0;

    bool operator==( const Viewport& ) const = default;
};

/// Vertices, indices or shader records.
struct Elements
{
    Address address = 0;
    std::uint64_t size = 0;
    std::uint64_t stride = 0;
};

/// A corner in a texture; or, with pitches, in rows of texels that lie in a buffer from `offset` on.
struct Place
{
    ResourceId resource = 0;
    unsigned subresource = 0;
    std::uint16_t x = 0;
    std::uint16_t y = 0;
    std::uint16_t z = 0;
    unsigned rowPitch = 0;
    unsigned slicePitch = 0;
    std::uint64_t offset = 0;
};

/// The memory that an acceleration structure of so many triangles or instances needs, and its scratch area.
constexpr std::uint64_t GetStructureSize( std::uint64_t count )
{
    return 128 + 48 * count;
}

namespace Commands
{

// clang-format off
struct Transition { ResourceId resource; std::uint32_t before; std::uint32_t after; };
struct OrderWrites { ResourceId resource; };

struct CopyBytes { Address to; Address from; std::uint64_t size; };
struct CopyTexels { Place to; Place from; unsigned width; unsigned height; unsigned depth; };
/// Two buffers of one size: what was written beside the first becomes its contents, without a copy.
struct ExchangeContents { ResourceId one; ResourceId other; };
struct Clear { Descriptor view; Colour colour; unsigned channels; State state; };
struct Discard { ResourceId resource; unsigned subresource; };
struct GenerateMips { ResourceId texture; };
struct Present { ResourceId texture; Win32::HWND window; unsigned syncInterval; bool tearing; };

struct SetPipeline { PipelineId pipeline; };
struct Bind { Stage stage; Register kind; unsigned slot; Descriptor descriptor; };
struct BindArgument { Stage stage; Argument argument; Address address; };
struct UnbindAll { Stage stage; };
struct SetVertexBuffer { unsigned slot; Elements vertices; };
struct SetIndexBuffer { Elements indices; };
struct SetTopology { int topology; };
struct UnbindTargets {};
struct SetTarget { unsigned slot; Descriptor view; };
struct SetDepthTarget { Descriptor view; };
struct SetViewport { Viewport viewport; };
struct SetScissor { Win32::RECT rectangle; };
struct SetStencilReference { unsigned value; };
struct SetShadingRateImage { ResourceId texture; };
struct UseShadingRateImage { bool used; };
struct BeginEvent { std::size_t name; }; ///< where it begins in CommandList::texts
struct EndEvent {};

struct Draw { bool indexed; unsigned count; unsigned instances; unsigned first; int baseVertex; };
struct Dispatch { std::array<unsigned, 3> groups; };
struct DispatchRays { Elements generation; Elements misses; Elements hits; std::array<unsigned, 3> size; };
/// `elements` are the vertices or the instances; `source` is what an update starts from.
struct Build { bool topLevel; unsigned flags; Address result; Address source; Address scratch; Elements elements; Elements indices; };

// clang-format on

using Any = std::variant<Transition, OrderWrites, CopyBytes, CopyTexels, ExchangeContents, Clear, Discard, GenerateMips,
    Present, SetPipeline, Bind, BindArgument, UnbindAll, SetVertexBuffer, SetIndexBuffer, SetTopology,
    UnbindTargets, SetTarget, SetDepthTarget, SetViewport, SetScissor, SetStencilReference,
    SetShadingRateImage, UseShadingRateImage, BeginEvent, EndEvent, Draw, Dispatch, DispatchRays, Build>;

} // namespace Commands

/// Commands in order. Each list begins with nothing bound.
class CommandList
{
public:
    template<class Command>
    void Add( const Command& command )
    {
        static_assert( std::is_trivially_copyable_v<Command> && alignof( Command ) <= alignof( Word ) );
        constexpr Word cKind = Commands::Any( Command{} ).index();
        if ( m_words.size() < m_used + cWords<Command> )
            m_words.resize( 2 * m_used + cWords<Command> );
        m_words[m_used] = cKind;
        std::memcpy( m_words.data() + m_used + 1, &command, sizeof( Command ) );
        m_used += cWords<Command>;
    }

    void Add( const Commands::Any& any )
    {
        std::visit( [this]( const auto& command ) { Add( command ); }, any );
    }

    /// Calls the function with each command.
    template<class Function>
    void ForEach( Function& function ) const
    {
        static constexpr auto cCalls = []<class... Kinds>( std::variant<Kinds...>* )
        { return std::array{ &Call<Kinds, Function>... }; }( static_cast<Commands::Any*>( nullptr ) );
        for ( std::size_t next = 0; next < m_used; )
            next += cCalls[m_words[next]]( m_words.data() + next + 1, function );
    }

    void BeginEvent( std::string_view name )
    {
        Add( Commands::BeginEvent{ texts.size() } );
        texts.append( name ).push_back( '\0' );
    }

    /// Keeps the memory.
    void Clear()
    {
        m_used = 0;
        texts.clear();
    }

    std::string texts;
    std::atomic<int> submissions = 0; ///< that have not run yet

private:
    // Each command takes its kind and its own size: with that of the largest, threads that record wait for the memory.
    using Word = std::uint64_t;

    template<class Command>
    static constexpr std::size_t cWords = 1 + ( sizeof( Command ) + sizeof( Word ) - 1 ) / sizeof( Word );

    template<class Command, class Function>
    static std::size_t Call( const Word* words, Function& function )
    {
        Command command;
        std::memcpy( static_cast<void*>( &command ), words, sizeof( Command ) );
        function( std::as_const( command ) );
        return cWords<Command>;
    }

    std::vector<Word> m_words;
    std::size_t m_used = 0;
};

} // namespace Gpu
