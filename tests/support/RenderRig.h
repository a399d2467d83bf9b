#pragma once

#include <gmock/gmock.h>

#include <OgreLogManager.h>
#include <OgreRoot.h>
#include <OgreTextureManager.h>

#include <contrib/ogre/render/HlslProgram.h>
#include <contrib/ogre/render/RenderBackend.h>
#include <platform/com/Object.h>
#include <platform/gpu/Machine.h>
#include <platform/gpu/Work.h>
#include <platform/win32/Host.h>
#include <support/ReportRecorder.h>
#include <vorl/application/WindowWin32.h>
#include <vorl/memory/UniquePtr.h>

/// A render system on a fresh software GPU that stays as far behind as it may. When the rig ends, the card must have
/// complained of nothing, and nothing may be left on it.
///
///     RenderRig rig;
///     rig.card.rayTracing = false;
///     rig.Start( "dx12" );
///     const auto work = rig.Record( [&]( Ogre::RenderContext& context ) { ... } );
struct RenderRig
{
    using Stage = Vorl::ProgramStage;

    /// Draws with a constant for each program and one texture.
    static constexpr const char* cVertexSource = R"(
        float4 offset;
        float4 main( float3 place : POSITION ) : SV_Position { return float4( place, 1 ) + offset; } )";
    static constexpr const char* cFragmentSource = R"(
        Texture2D map; SamplerState mapSampler;
        float4 main( float4 place : SV_Position ) : SV_Target { return map.Sample( mapSampler, place.xy ); } )";

    /// Three corners and their indices.
    struct Triangle
    {
        static constexpr float cCorners[] = { 0, 0, 0, 1, 0, 0, 0, 1, 0 };
        static constexpr std::uint16_t cIndices[] = { 2, 1, 0 };

        Ogre::HardwareVertexBuffer& GetVertices() const
        {
            return *vertexData.vertexBufferBinding->getBuffer( 0 );
        }

        Ogre::VertexData vertexData;
        Ogre::IndexData indexData;
        const Ogre::DrawOperation operation{ &vertexData, &indexData };
    };

    RenderRig()
    {
        Win32::GetHost().Reset();
        machine.SetPace( Gpu::Pace::OnDemand );
        logs.createLog( "", true, false, true );
        root = std::make_unique<Ogre::Root>( "", "", "" );
    }

    ~RenderRig()
    {
        Stop();
        for ( Win32::MSG posted; Win32::PeekMessageW( &posted ); )
            if ( posted.message == Vorl::WindowWin32::cDisplaySizeMessage )
                Vorl::UniquePtr<Vorl::DisplaySize>( reinterpret_cast<Vorl::DisplaySize*>( posted.lParam ) )
                    .reset();
        EXPECT_THAT( machine.TakeComplaints(), testing::IsEmpty() );
        EXPECT_EQ( Com::g_liveObjects, 0 );
    }

    void Start( std::string_view renderSystem )
    {
        backend = Ogre::RenderBackend::create( renderSystem );
        backend->initialise();
        context = backend->createRenderContext( "test" );
    }

    void Stop()
    {
        context.reset();
        programs.clear();
        backend.reset();
    }

    /// Records into the rig's context and submits it; the card does not hurry.
    void Submit( const std::function<void( Ogre::RenderContext& )>& record )
    {
        context->startContext();
        record( *context );
        context->finishDeferredContext();
        context->submitContext();
    }

    /// The same, but it answers what the card has found.
    std::vector<Gpu::Work> Record( const std::function<void( Ogre::RenderContext& )>& record )
    {
        Gpu::Recorder recorder;
        Submit( record );
        return recorder.Take();
    }

    Ogre::HlslProgram& AddProgram( Stage stage, const std::string& source )
    {
        constexpr const char* cTargets[] = { "vs_5_0", "ps_5_0", "gs_5_0", "cs_5_0", "lib_6_3" };
        programs.push_back( Ogre::HighLevelGpuProgramManager::getSingleton().createProgram(
            "program " + std::to_string( programs.size() ), Ogre::RGN_DEFAULT, "hlsl",
            Vorl::ShaderProgram::toLibraryType( stage ) ) );
        auto& program = static_cast<Ogre::HlslProgram&>( *programs.back() );
        program.setStage( stage );
        program.setSource( source );
        program.setParameter( "target", cTargets[int( stage )] );
        program.load();
        return program;
    }

    Ogre::PipelineStateDesc Describe(
        const std::string& fragment = cFragmentSource, const std::string& vertex = cVertexSource )
    {
        Ogre::PipelineStateDesc desc( {}, {}, {}, { Ogre::SamplerDesc() } );
        desc.vertexProgram = &AddProgram( Stage::Vertex, vertex );
        desc.fragmentProgram = &AddProgram( Stage::Fragment, fragment );
        return desc;
    }

    const Ogre::PipelineState* AddComputeState( const std::string& source, Stage stage = Stage::Compute )
    {
        return backend->createPipelineState( Ogre::PipelineStateDesc(), AddProgram( stage, source ) );
    }

    /// No manager holds it.
    static Ogre::TexturePtr MakeTexture( const std::string& name, int usage = Ogre::TU_STATIC,
        unsigned edge = 4, Ogre::TextureType type = Ogre::TEX_TYPE_2D, int mipmaps = 0 )
    {
        auto& manager = Ogre::TextureManager::getSingleton();
        const Ogre::TexturePtr texture = manager.createManual(
            name, Ogre::RGN_DEFAULT, type, edge, edge, mipmaps, Ogre::PF_A8B8G8R8, usage );
        manager.remove( texture );
        return texture;
    }

    /// With depth.
    Ogre::TextureDrawTarget* GetTarget( const Ogre::TexturePtr& texture, unsigned face = 0 )
    {
        Ogre::TextureDrawTarget* target = backend->getDrawTarget( *texture, face );
        backend->setDepthBufferFor( *target );
        return target;
    }

    std::unique_ptr<Triangle> MakeTriangle( Ogre::HardwareBuffer::Usage usage = Ogre::HBU_GPU_ONLY )
    {
        Ogre::RenderBufferManager& buffers = backend->getBufferManager();
        auto triangle = std::make_unique<Triangle>();
        triangle->vertexData.vertexDeclaration->addElement( 0, 0, Ogre::VET_FLOAT3, Ogre::VES_POSITION );
        triangle->vertexData.vertexBufferBinding->setBinding(
            0, buffers.createVertexBuffer( 12, 3, usage, false, Triangle::cCorners ) );
        triangle->indexData.indexBuffer = buffers.createIndexBuffer(
            Ogre::HardwareIndexBuffer::IT_16BIT, 3, Ogre::HBU_GPU_ONLY, false, Triangle::cIndices );
        triangle->vertexData.vertexCount = triangle->indexData.indexCount = 3;
        return triangle;
    }

    Ogre::DrawWindow* OpenWindow(
        unsigned width, unsigned height, bool fullScreen = false, bool borderless = false )
    {
        windowHandle = Win32::CreateWindowExW(
            0, []( auto, auto, auto, auto ) { return Win32::LRESULT(); }, u"", Win32::WS_VISIBLE, 0, 0, 100,
            100 );
        backend->setConfigOption(
            "window_hwnd", std::to_string( reinterpret_cast<std::uintptr_t>( windowHandle ) ) );
        return backend->createRenderWindow( "window", width, height, fullScreen, borderless );
    }

    static Gpu::Machine& ResetMachine()
    {
        Gpu::GetMachine().Reset();
        return Gpu::GetMachine();
    }

    ReportRecorder reports;
    Gpu::Machine& machine = ResetMachine();
    Gpu::Card& card = machine.cards[0];
    Ogre::LogManager logs;
    std::unique_ptr<Ogre::Root> root;
    std::unique_ptr<Ogre::RenderBackend> backend;
    std::unique_ptr<Ogre::RenderContext> context;
    std::vector<Ogre::GpuProgramPtr> programs;
    Win32::HWND windowHandle = nullptr;
};
