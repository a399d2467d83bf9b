#pragma once

#include <contrib/ogre/d3d11/D3D11Image.h>
#include <contrib/ogre/render/BackendTexture.h>

namespace Ogre
{

/// A texture of any kind. One from a file that the device cannot make is logged, counts as loaded, and binds
/// nothing; for a manual one that throws.
class D3D11Texture final : public BackendTexture
{
public:
    D3D11Texture( D3D11Device& device, ResourceManager* creator, const String& name, ResourceHandle handle,
        const String& group, bool isManual, ManualResourceLoader* loader );
    /// A loaded one that shows the image of a depth buffer, of that format.
    D3D11Texture( D3D11Device& device, const String& name, const D3D11Image& depth, DXGI_FORMAT format );
    ~D3D11Texture() override;

    ID3D11ShaderResourceView* getShaderResourceView() const { return m_image.shaderResourceView.Get(); }

    void copyToTexture( TexturePtr& target ) override;

private:
    void CreateResource( const Vorl::TextureLevels* pixels ) override;
    void FreeResource() override;
    HardwarePixelBufferSharedPtr CreateSurface( std::uint32_t face, std::uint32_t level ) override;
    std::unique_ptr<TextureDrawTarget> createDrawTarget( std::uint32_t layer, std::uint32_t level ) override;
    std::uint32_t GetMaxLevels( const Vorl::TextureLayout& layout ) const override;

    bool IsDynamic() const { return mUsage & TU_DYNAMIC && !IsRenderTarget(); }

    void logLoaded() const;

    D3D11Device& m_device;
    D3D11Image m_image;
};

class D3D11RenderTexture final : public TextureDrawTarget
{
public:
    D3D11RenderTexture( Texture& texture, std::uint32_t layer, std::uint32_t level, D3D11TargetViews views )
        : TextureDrawTarget( texture, layer, level )
        , views( std::move( views ) )
    {
    }

    const D3D11TargetViews views;
};

using D3D11TextureManager = TextureManagerOf<D3D11Texture, D3D11Device>;

} // namespace Ogre
