#include <vorl/input/ControllerId.h>

#include <algorithm>

#include <vorl/base/StringFormat.h>

namespace Vorl
{

UtfString ControllerId::ToString() const
{
    constexpr const char* cNames[] = { "KEYBOARD", "PAD", "MOUSE", "MULTITOUCH", "INVALID" };
    return StringFormat( "ControllerId( %s, %llu )", cNames[std::min( type, INPUT_DEVICE_INVALID )],
        static_cast<unsigned long long>( index ) );
}

} // namespace Vorl
