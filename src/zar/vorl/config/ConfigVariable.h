#pragma once

#include <atomic>
#include <type_traits>

#include <vorl/config/CallbackList.h>
#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/config/GuardedValue.h>

namespace Vorl
{

/// A named setting that the console and the configuration can change while the program runs. It is defined
/// as a global object and read wherever it matters:
///
///     ConfigVariable<float> g_decalRemoveTime( "decal_remove_time", 4, 30.0f );
///     ...
///     if ( age > g_decalRemoveTime.Get() )
///
/// T is bool, int, unsigned, std::uint64_t, float, UtfString, Math::Vector2 or Math::Vector3.
template<class T>
class ConfigVariable final : public ConfigVariableBase
{
public:
    using Callbacks = CallbackList<void( const T& )>;
    using Value = std::conditional_t<std::is_arithmetic_v<T>, std::atomic<T>, GuardedValue<T>>;

    ConfigVariable( const char* name, std::uint64_t flags, T defaultValue,
        ConfigVarRegistry* registry = GetConfigVarRegistry() );
    ~ConfigVariable() override;

    /// The current value, from any thread: one load for the numbers, a copy for the others.
    T Get() const { return m_value; }

    /// The place of the value, which stays the same: a reader who keeps it sees later changes.
    const Value& GetValueRef() const { return m_value; }

    /// Stores a value that differs, records it in the configuration and then calls the callbacks.
    void SetValue( const T& value );

    /// Has the function called with every new value. Returns the id for UnregisterCallback, which is due
    /// before the variable goes.
    std::uint32_t RegisterCallback( typename Callbacks::Callback callback )
    {
        return m_callbacks.Add( std::move( callback ) );
    }

    bool SetFromString( UtfStringView text ) override;
    bool HasValue( UtfStringView text ) const override;
    UtfString ToString() const override;
    UtfString DefaultToString() const override;

    void ResetToDefault() override { SetValue( m_default ); }

    void UnregisterCallback( std::uint32_t id ) override;

    void ClearCallbacks() override { m_callbacks.Clear(); }

private:
    void NotifyCallbacks();

    Callbacks m_callbacks;
    Value m_value;
    const T m_default;
    ConfigVarRegistry* const m_registry;
};

} // namespace Vorl
