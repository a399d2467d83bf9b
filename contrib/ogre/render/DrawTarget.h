#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include <directx/dxgiformat.h>

#include <OgrePrerequisites.h>

namespace Ogre
{

class HardwareUnorderedAccessBuffer;
class MultiDrawTarget;
class TextureDrawTarget;

/// A part of a target, in pixels from its top left corner.
struct DrawViewport
{
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;

    bool operator==( const DrawViewport& ) const = default;
};

/// What a target and its depth buffer have to agree on.
struct DrawExtent
{
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t sampleCount = 1;
    std::uint32_t sampleQuality = 0;

    bool operator==( const DrawExtent& ) const = default;
};

/// Depth, and perhaps a stencil. It lives as long as a target uses it.
class DrawDepthBuffer
{
public:
    virtual ~DrawDepthBuffer() = default;

    /// For programs to read the depth through.
    virtual const TexturePtr& getTexture() const = 0;

    const DrawExtent& getExtent() const { return m_extent; }

    DXGI_FORMAT getFormat() const { return m_format; }

    bool hasStencil() const { return m_format != DXGI_FORMAT_D32_FLOAT; }

protected:
    DrawDepthBuffer( const DrawExtent& extent, DXGI_FORMAT format )
        : m_extent( extent )
        , m_format( format )
    {
    }

private:
    const DrawExtent m_extent;
    const DXGI_FORMAT m_format;
};

/// What is drawn into: a window, a texture, or several textures at once. Before the first draw a texture either
/// gets its depth or says that it wants none; a window has its own.
///
///     DrawTarget* target = backend.getDrawTarget( *texture );
///     backend.setDepthBufferFor( *target );     // or: target->setDepthBufferPool( DrawTarget::cNoDepth );
class DrawTarget
{
public:
    enum class Type
    {
        Window,
        Multiple,
        Texture
    };

    // Targets of one pool, size and kind of depth share their depth buffer.
    static constexpr std::uint16_t cNoDepth = 0;
    static constexpr std::uint16_t cDefaultPool = 1;
    static constexpr std::uint16_t cUnsharedPool = 2; ///< but for these

    virtual ~DrawTarget() = default;

    DrawTarget( const DrawTarget& ) = delete;
    DrawTarget& operator=( const DrawTarget& ) = delete;

    Type getRenderTargetType() const { return m_type; }

    const String& getName() const { return m_name; }

    const DrawExtent& getExtent() const { return m_extent; }

    std::uint32_t getWidth() const { return m_extent.width; }

    std::uint32_t getHeight() const { return m_extent.height; }

    DrawViewport getWholeViewport() const { return { 0, 0, int( getWidth() ), int( getHeight() ) }; }

    /// The textures, by attachment up to the last one in use; gaps are null. A window has none.
    std::span<TextureDrawTarget* const> getSurfaces() const { return m_surfaces; }

    /// The formats of the same, unknown for gaps; and the one of a window.
    std::span<const DXGI_FORMAT> getColourFormats() const { return m_colourFormats; }

    /// Of all formats, that of the depth too.
    std::uint64_t getFormatHash() const { return m_formatHash; }

    std::uint16_t getDepthBufferPool() const { return m_depthBufferPool; }

    /// Another pool takes the depth buffer away.
    void setDepthBufferPool( std::uint16_t pool );

    bool isStencilWanted() const { return m_stencilWanted; }

    /// Counts from the next setDepthBufferFor on.
    void setStencilWanted( bool wanted ) { m_stencilWanted = wanted; }

    /// Null when there is none.
    const std::shared_ptr<DrawDepthBuffer>& getDepthBuffer() const { return m_depthBuffer; }

    /// False when it does not fit: by its extent, or as it lacks a stencil that is wanted.
    bool attachDepthBuffer( std::shared_ptr<DrawDepthBuffer> depthBuffer );
    void detachDepthBuffer();

protected:
    DrawTarget( Type type, String name );

    /// A depth buffer that no longer fits is taken away.
    void setLayout( const DrawExtent& extent, std::vector<DXGI_FORMAT> colourFormats );

    std::vector<TextureDrawTarget*> m_surfaces;

private:
    void updateFormatHash();

    const Type m_type;
    const String m_name;
    DrawExtent m_extent;
    std::vector<DXGI_FORMAT> m_colourFormats;
    std::uint64_t m_formatHash = 0;
    std::uint16_t m_depthBufferPool = cDefaultPool;
    bool m_stencilWanted = false;
    std::shared_ptr<DrawDepthBuffer> m_depthBuffer;
};

/// One level of one face or slice of a texture. It ends when the texture is unloaded.
class TextureDrawTarget : public DrawTarget
{
public:
    /// Leaves the multiple targets that it is bound to.
    ~TextureDrawTarget() override;

    Texture& getTexture() const { return m_texture; }

protected:
    /// The texture is a BackendTexture; a layer is the face of a cube, or the slice of an array or a volume.
    TextureDrawTarget( Texture& texture, std::uint32_t layer, std::uint32_t level );

private:
    friend class MultiDrawTarget;

    Texture& m_texture;
    std::vector<MultiDrawTarget*> m_boundTo; ///< once for each attachment
};

/// Textures of one size that one draw writes. RenderBackend::createMultiRenderTarget makes it.
class MultiDrawTarget : public DrawTarget
{
public:
    static constexpr std::size_t cMaxSurfaces = 8;

    MultiDrawTarget( String name, bool takesBuffers );
    ~MultiDrawTarget() override;

    /// Throws for a ninth attachment, and for another size than that of the others.
    void bindSurface( std::size_t attachment, TextureDrawTarget& surface );
    void unbindSurface( std::size_t attachment );

    /// Buffers for compute programs and rays take the attachments after the surfaces. Direct3D 11 aborts.
    void bindBuffer( std::size_t attachment, HardwareUnorderedAccessBuffer* buffer );

    /// In the order of their attachments; gaps are null.
    std::span<HardwareUnorderedAccessBuffer* const> getBuffers() const { return m_buffers; }

private:
    void setSurface( std::size_t attachment, TextureDrawTarget* surface );

    const bool m_takesBuffers;
    std::vector<HardwareUnorderedAccessBuffer*> m_buffers;
};

/// Shows what is drawn in a window of the system. Only the thread that executes contexts calls it, but for what any
/// thread may wish: RenderBackend::beginFrame brings the picture to the latest size, mode and focus.
///
///     context.setRenderTarget( window ); ...; context.restoreRenderTarget( window );
///     ... finish and execute ...
///     window->swapBuffers( 1 );
class DrawWindow : public DrawTarget
{
public:
    /// Shows the frame after so many vertical blanks.
    virtual void swapBuffers( std::uint8_t syncInterval ) = 0;
    virtual void waitForGpu() = 0;

    // From any thread.

    /// Another size and mode, also for the system's window. Borderless covers the display whatever the size.
    virtual void resize( std::uint32_t width, std::uint32_t height, bool fullScreen, bool borderless ) = 0;
    /// Follows the system's window, whose size has changed. A display of its own keeps its resolution.
    virtual void setSize( std::uint32_t width, std::uint32_t height ) = 0;

    virtual void notifyFocusLost() = 0;
    virtual void notifyFocusGained() = 0;

    /// Gives the system's window the style and place of the latest mode. Only the thread that handles its messages
    /// calls it, when WindowWin32::cPlaceMessage comes: it runs the window's procedure.
    virtual void placeOnDesktop() = 0;

    // And again only from the thread that executes contexts.

    /// Done by RenderBackend::beginFrame.
    virtual void applyWishes() = 0;
    virtual bool isVisible() const = 0;
    virtual void setGamma( float gamma ) = 0;

    /// What has been drawn and not shown yet; it waits for the card.
    virtual void copyContentsToMemory( const PixelBox& destination ) = 0;

    /// Whether it has the display for itself; a borderless one has not.
    bool isFullScreen() const { return m_fullScreen; }

    bool isBorderless() const { return m_borderless; }

protected:
    explicit DrawWindow( String name )
        : DrawTarget( Type::Window, std::move( name ) )
    {
    }

    bool m_fullScreen = false;
    bool m_borderless = false;
};

} // namespace Ogre
