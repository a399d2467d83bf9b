#pragma once

#include <mutex>
#include <unordered_set>
#include <utility>

#include <platform/d3d11/D3D11.h>

#include <contrib/ogre/render/RenderCapabilities.h>

namespace Ogre
{

class D3D11DeviceChild;

/// The device with its immediate context, and what it has to say of errors. Any thread may use it:
///
///     device.check( device.getDevice()->CreateBuffer( ... ), "Cannot create D3D11 buffer: " );
///     device.lockContext()->CopyResource( to, from );
class D3D11Device
{
public:
    /// The immediate context, for as long as it lives.
    struct LockedContext
    {
        ID3D11DeviceContext* operator->() const { return context; }

        std::unique_lock<std::mutex> lock;
        ID3D11DeviceContext* context;
    };

    /// The card of that place and name, if a device can be made on it.
    static ComPtr<IDXGIAdapter> selectAdapter( std::uint32_t index, const String& name );

    /// Without an adapter it takes the default one. Where there can be no device, it ends the program.
    D3D11Device( IDXGIAdapter* adapter, RenderCapabilities& capabilities );
    ~D3D11Device();

    // Both forget the calling thread's messages, so that those that follow are of its next call.
    ID3D11Device* getDevice();
    LockedContext lockContext();

    IDXGIAdapter& getAdapter() const { return *m_adapter.Get(); }

    /// Marks all that has been given to the card so far; a null query is made first.
    void mark( ComPtr<ID3D11Query>& query );
    /// Until the card has done it; not at all for null.
    void wait( const ComPtr<ID3D11Query>& query );

    /// Whether the calling thread has caused an error or a warning.
    bool isError();
    String getErrorDescription( HRESULT result );

    /// Throws the text and the description of the error, if there was one.
    void check( HRESULT result, const String& failure );
    /// Nothing brings a device back that is lost: that ends the program.
    void abortIfLost( HRESULT result ) const;

    /// The reason of a device that was removed or reset; S_OK for any other result.
    HRESULT getLossReason( HRESULT result ) const;

private:
    friend class D3D11DeviceChild;

    struct StoredMessage
    {
        D3D11_MESSAGE_SEVERITY severity;
        String text;
    };

    void clearStoredErrorMessages();
    std::vector<StoredMessage> getStoredMessages() const;

    ComPtr<ID3D11Device> m_device;
    ComPtr<IDXGIAdapter> m_adapter;
    ComPtr<ID3D11InfoQueue> m_infoQueue; ///< null without the debug layer

    std::mutex m_contextMutex;
    ComPtr<ID3D11DeviceContext> m_immediateContext;

    std::mutex m_childMutex;
    std::unordered_set<D3D11DeviceChild*> m_children;
};

/// Something that others share, and that may outlive the device. It holds nothing from then on.
class D3D11DeviceChild
{
public:
    D3D11DeviceChild( const D3D11DeviceChild& ) = delete;
    D3D11DeviceChild& operator=( const D3D11DeviceChild& ) = delete;

protected:
    explicit D3D11DeviceChild( D3D11Device& device );
    ~D3D11DeviceChild();

    /// Throws when it is gone.
    D3D11Device& getDevice() const;

private:
    friend class D3D11Device;

    virtual void releaseDeviceObjects() = 0;

    D3D11Device* m_device;
};

/// For debuggers.
void setDebugName( ID3D11DeviceChild& object, std::string_view name );

/// What follows the first words of most errors.
inline const String cErrorDescription = "\nError Description:";

} // namespace Ogre
