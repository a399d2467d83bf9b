#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Variant.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/TypeName.h>
#include <vorl/state/LuaHost.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

/// A Lua value, the script that it comes from, and a share of its interpreter. All calls are protected: what
/// fails is reported with the script's name and Lua's stack trace.
class LuaObject
{
public:
    LuaObject() = default;

    /// Takes the value on top of the stack.
    LuaObject( SharedPtr<LuaHost> host, IdString scriptName );

    /// Takes the value on top of the stack, for this object's script.
    LuaObject TakeTop() const { return { m_value->host, m_scriptName }; }

    /// False for nil too.
    explicit operator bool() const;

    lua_State* GetState() const { return m_value ? m_value->host->GetState() : nullptr; }

    IdString GetScriptName() const { return m_scriptName; }

    void Push() const;

    /// An entry of this table.
    LuaObject Get( const char* key ) const;

    bool Call( const LuaObject& self, const LuaObject& argument, Optional<float> number = {} ) const;

    /// A value of this object's script that refers to an object of a bound class. When its last copy goes, it
    /// is emptied: what the script has kept of it then gives an error.
    LuaObject Lend( TypeHash type, void* object ) const;

    /// A fault of this object's script, until it is edited; or something in it that deserves a word.
    void ReportOnce( UtfStringView text ) const;
    void LogOnce( UtfStringView text ) const;

    static void Describe( TypeBuilder<LuaObject>& type );

private:
    struct Value
    {
        SharedPtr<LuaHost> host;
        int reference;
        bool isLent = false;

        ~Value();
    };

    /// Below the function stands the error handler. It stays, with the results or the error above it.
    bool CallPushed( int argumentCount, int resultCount ) const;
    void ReportError() const;

    SharedPtr<Value> m_value;
    IdString m_scriptName;
};

} // namespace Vorl
