#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

class SerializationArchive;

/// The kinds of cost in navigation, for the whole process. A name gets its id, from 1 to 31, when data first
/// mentions it. Any thread may call.
class GraphCostIds
{
public:
    /// A 32nd name ends the program.
    static std::uint32_t GetOrRegisterId( UtfStringView name );

    /// 0 for an unknown name.
    static std::uint32_t GetId( UtfStringView name );

    /// An id without a name ends the program.
    static const UtfString& GetName( std::uint32_t id );

    /// Appends all names, in the order of their ids.
    static void GetNames( Vector<UtfString>& names );
};

/// Stores a mask of costs as their names with "|" between them. Reading registers those that are new.
bool SerializeGraphCostMask( SerializationArchive& archive, std::uint32_t& mask, const char* name );

} // namespace Vorl
