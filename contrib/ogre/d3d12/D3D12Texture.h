#pragma once

#include <contrib/ogre/d3d12/D3D12Resource.h>
#include <contrib/ogre/render/BackendTexture.h>

namespace Ogre
{

/// A texture on the card, which the residency manager may take off it between uses. One that is drawn into has two
/// dimensions or is a cube, and has one level.
class D3D12Texture final : public BackendTexture
{
public:
    D3D12Texture( D3D12Gpu& gpu, ResourceManager* creator, const String& name, ResourceHandle handle,
        const String& group, bool isManual, ManualResourceLoader* loader );
    /// Shows a depth buffer to shaders. It is loaded, and belongs to no manager.
    D3D12Texture( D3D12ResourcePtr depth, DXGI_FORMAT format, const DrawExtent& extent );
    ~D3D12Texture() override;

    /// Null while it has none.
    D3D12Resource* getResource() const
    {
        return m_resource && m_resource->get() ? m_resource.get() : nullptr;
    }

    D3D12_CPU_DESCRIPTOR_HANDLE getShaderResourceView() const { return m_view; }

    /// Whether what is written later gets its smaller levels with the first one.
    bool generatesMips() const { return m_generatesMips; }

    /// Null for a face or a level that it does not have.
    const HardwarePixelBufferSharedPtr& getBuffer( std::size_t face = 0, std::size_t level = 0 ) override;

private:
    void CreateResource( const Vorl::TextureLevels* pixels ) override;

    void FreeResource() override { m_resource.reset(); }

    HardwarePixelBufferSharedPtr CreateSurface( std::uint32_t face, std::uint32_t level ) override;
    std::uint32_t GetMaxLevels( const Vorl::TextureLayout& layout ) const override;
    std::unique_ptr<TextureDrawTarget> createDrawTarget( std::uint32_t layer, std::uint32_t level ) override;

    D3D12_RESOURCE_DESC describeResource() const;
    /// Makes the view for shaders, and has the residency tracked.
    void publish( DXGI_FORMAT viewFormat );

    D3D12Gpu& m_gpu; ///< a texture that outlives it is not loaded again
    D3D12ResourcePtr m_resource;
    bool m_generatesMips = false;
    D3D12_CPU_DESCRIPTOR_HANDLE m_view{};
};

using D3D12TextureManager = TextureManagerOf<D3D12Texture, D3D12Gpu>;

} // namespace Ogre
