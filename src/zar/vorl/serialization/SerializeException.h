#pragma once

#include <exception>

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// A stored value cannot be read, or a value cannot be stored. Archives throw it through their nested calls
/// and report it; it never leaves the outermost one.
class SerializeException : public std::exception
{
public:
    explicit SerializeException( UtfString message )
        : m_message( std::move( message ) )
    {
    }

    const char* what() const noexcept override { return m_message.c_str(); }

    bool isReported = false; ///< an archive has done so; those around it need not
    bool isPassed = false;   ///< the archive stands behind what it could not read, and can go on

private:
    UtfString m_message;
};

} // namespace Vorl
