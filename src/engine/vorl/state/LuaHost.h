#pragma once

#include <chrono>
#include <cstddef>

#include <vorl/base/IdString.h>
#include <vorl/base/Map.h>
#include <vorl/base/UnorderedMap.h>

struct lua_State;

namespace Vorl
{

/// Owns an interpreter that knows all filed classes. It is for one thread at a time. Scripts come from strangers
/// too: in here they find no files, programs or bytecode, and no way to more memory or stack than is theirs.
class LuaHost
{
public:
    /// Who works in the interpreter while this lives. Scripts are refused what goes beyond their limits; the
    /// engine's own work, also when a script asks for it, does not fail.
    class Work
    {
    public:
        Work( LuaHost& host, bool isScript );
        ~Work();
        Work( const Work& ) = delete;

    private:
        LuaHost& m_host;
        const bool m_wasScript;
        const char* const m_formerStackStart;
    };

    LuaHost();
    ~LuaHost();
    LuaHost( const LuaHost& ) = delete;

    lua_State* GetState() const { return m_state; }

    /// Pushes the function that adds the stack trace to an error.
    void PushErrorHandler() const;

    /// Whether an error of a script at this place is the first one, so that what fails for a thousand entities is
    /// told once. A new version of the script begins anew.
    bool IsNewError( IdString scriptName, UtfStringView place );
    void ForgetErrors( IdString scriptName );

    /// Once scripts have been refused memory they get none, until what nobody holds any more is collected: the
    /// collector waits for more than they may have. That takes long, and helps nobody while a script holds it all;
    /// so it is done once a second at most.
    void RelieveShortage();

private:
    using Allocate = void* (*)( void* data, void* block, std::size_t oldSize, std::size_t newSize );

    using Clock = std::chrono::steady_clock;

    static void* AllocateWithLimit( void* host, void* block, std::size_t oldSize, std::size_t newSize );
    static int CheckStack( lua_State* state );
    void OpenLibraries();

    lua_State* const m_state;
    Allocate m_allocate = nullptr;
    void* m_allocateData = nullptr;
    int m_errorHandler = 0;
    bool m_isScript = false;
    bool m_isShort = false; ///< a script has been refused memory
    Clock::time_point m_nextRelief;
    UnorderedMap<StringHash, FlatSet<StringHash>> m_errorPlaces; ///< by script
    const char* m_stackStart = nullptr; ///< where the thread's stack stood when the engine called a script
};

} // namespace Vorl
