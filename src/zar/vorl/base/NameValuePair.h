#pragma once

namespace Vorl
{

/// A value and the name under which an archive writes or reads it. Both belong to somebody else, and live
/// until the archive's call is done.
template<class T>
struct NameValuePair
{
    const char* name;
    T* value;
};

} // namespace Vorl
