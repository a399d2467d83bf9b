#pragma once

#include <platform/lighting/Chroma.h>

namespace Vorl
{

/// Razer's lighting library, from its start to its end. Most machines do not have it.
class RazerChromaSdk
{
public:
    RazerChromaSdk();
    ~RazerChromaSdk();

    RazerChromaSdk( const RazerChromaSdk& ) = delete;
    RazerChromaSdk& operator=( const RazerChromaSdk& ) = delete;

    bool IsStarted() const { return m_isStarted; }

    /// Null when the library lacks it.
    template<class Function>
    Function Find( const char* entryPoint ) const
    {
        return m_library ? reinterpret_cast<Function>( Lighting::GetProcAddress( m_library, entryPoint ) )
                         : nullptr;
    }

private:
    Lighting::HMODULE m_library;
    Lighting::HANDLE m_event = nullptr; ///< by which Razer's software sees that it is in use
    bool m_isStarted = false;
};

} // namespace Vorl
