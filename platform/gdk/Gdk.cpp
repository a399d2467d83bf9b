#include <platform/gdk/Gdk.h>

namespace Gdk
{

struct XUser
{
    std::uint64_t xboxUserId;
};

struct XblContext
{
    std::uint64_t xboxUserId;
};

struct XGameSaveProvider
{
};

namespace
{

template<class T>
T* Open( T object )
{
    ++GetHost().openHandles;
    return new T( object );
}

template<class T>
void Close( T* object )
{
    --GetHost().openHandles;
    delete object;
}

} // namespace

XUserHandle Host::SignIn( std::uint64_t xboxUserId )
{
    return Open( XUser{ xboxUserId } );
}

Host& GetHost()
{
    static Host s_host;
    return s_host;
}

void XUserCloseHandle( XUserHandle user )
{
    Close( user );
}

HRESULT XblContextCreateHandle( XUserHandle user, XblContextHandle* context )
{
    if ( GetHost().contextResult >= 0 )
        *context = Open( XblContext{ user->xboxUserId } );
    return GetHost().contextResult;
}

HRESULT XblContextGetXboxUserId( XblContextHandle context, std::uint64_t* xboxUserId )
{
    if ( !context )
        return HRESULT( 0x80070057 ); // an invalid argument
    if ( GetHost().userIdResult >= 0 )
        *xboxUserId = context->xboxUserId;
    return GetHost().userIdResult;
}

void XblContextCloseHandle( XblContextHandle context )
{
    Close( context );
}

HRESULT XGameSaveInitializeProvider( XUserHandle, const char*, bool, XGameSaveProviderHandle* provider )
{
    if ( GetHost().gameSaveResult >= 0 )
        *provider = Open( XGameSaveProvider{} );
    return GetHost().gameSaveResult;
}

void XGameSaveCloseProvider( XGameSaveProviderHandle provider )
{
    Close( provider );
}

} // namespace Gdk
