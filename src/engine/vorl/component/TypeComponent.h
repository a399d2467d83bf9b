#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The types that an entity is of: a bit for each, see TypeIds. Files name them: "unit|flying".
struct TypeComponent
{
    std::uint64_t type = 0;

    static void Describe( TypeBuilder<TypeComponent>& type );
};

} // namespace Vorl
