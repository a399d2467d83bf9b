#pragma once

#include <cstdint>
#include <memory>

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

class Attribute;
class ConfigVarRegistry;

/// What can be done with a configuration variable whose type one does not know, for example from a console.
class ConfigVariableBase
{
public:
    virtual ~ConfigVariableBase() = default;

    ConfigVariableBase( const ConfigVariableBase& ) = delete;
    ConfigVariableBase& operator=( const ConfigVariableBase& ) = delete;

    const UtfString& GetName() const { return m_name; }

    std::uint64_t GetFlags() const { return m_flags; }

    const Vector<std::shared_ptr<const Attribute>>& GetAttributes() const { return m_attributes; }

    /// Appends a new attribute of type A.
    template<class A, class... Arguments>
    void AddAttribute( Arguments&&... arguments )
    {
        m_attributes.push_back( std::make_shared<const A>( std::forward<Arguments>( arguments )... ) );
    }

    /// False when the text cannot be read, which changes nothing. The configuration is not told.
    virtual bool SetFromString( UtfStringView text ) = 0;

    /// Whether SetFromString would read the present value from the text.
    virtual bool HasValue( UtfStringView text ) const = 0;

    /// For people to read: the components of a vector stand between blanks, not commas.
    virtual UtfString ToString() const = 0;
    virtual UtfString DefaultToString() const = 0;
    virtual void ResetToDefault() = 0;

    /// Removes the callback of that id; an unknown id is logged.
    virtual void UnregisterCallback( std::uint32_t id ) = 0;
    virtual void ClearCallbacks() = 0;

protected:
    ConfigVariableBase( const char* name, std::uint64_t flags )
        : m_name( name )
        , m_flags( flags )
    {
    }

private:
    const UtfString m_name;
    const std::uint64_t m_flags;
    Vector<std::shared_ptr<const Attribute>> m_attributes;
};

} // namespace Vorl
