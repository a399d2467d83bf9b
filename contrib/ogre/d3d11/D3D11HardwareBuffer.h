#pragma once

#include <contrib/ogre/d3d11/D3D11Device.h>
#include <contrib/ogre/render/RenderBuffers.h>

namespace Ogre
{

/// One buffer on the device. A dynamic one that is locked to discard, or to overwrite nothing, is mapped itself;
/// every other lock works on a copy of its range.
class D3D11HardwareBuffer final : D3D11DeviceChild
{
public:
    enum Kind
    {
        Vertices,
        Indices,
        Constants,
        Structured
    };

    D3D11HardwareBuffer(
        D3D11Device& device, Kind kind, std::size_t size, HardwareBuffer::Usage usage, const void* data );
    ~D3D11HardwareBuffer();

    /// Null when it cannot be mapped; it is unlocked all the same.
    void* lock( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options );
    void unlock();

    void copyFrom(
        const D3D11HardwareBuffer& source, std::size_t sourceOffset, std::size_t offset, std::size_t length );

    ID3D11Buffer* getD3D11Buffer() const { return m_buffer.Get(); }

    // Of a structured buffer; the second only where its usage asks for it.
    ID3D11ShaderResourceView* getShaderResourceView() const { return m_shaderResourceView.Get(); }

    ID3D11UnorderedAccessView* getUnorderedAccessView() const { return m_unorderedAccessView.Get(); }

private:
    struct Lock
    {
        ComPtr<ID3D11Buffer> mapped; ///< the buffer itself or the copy; null when that has failed
        std::size_t offset = 0;
        std::size_t lengthToUpload = 0;
    };

    ComPtr<ID3D11Buffer> create( const D3D11_BUFFER_DESC& description, const void* data ) const;
    void createViews( UINT elements, bool writable );
    void* map( const ComPtr<ID3D11Buffer>& buffer, D3D11_MAP type );
    void copy( ID3D11Buffer* to, std::size_t offset, ID3D11Buffer* from, std::size_t fromOffset,
        std::size_t length ) const;
    void releaseDeviceObjects() override;

    const bool m_dynamic;
    ComPtr<ID3D11Buffer> m_buffer;
    ComPtr<ID3D11ShaderResourceView> m_shaderResourceView;
    ComPtr<ID3D11UnorderedAccessView> m_unorderedAccessView;
    Lock m_lock;
};

} // namespace Ogre
