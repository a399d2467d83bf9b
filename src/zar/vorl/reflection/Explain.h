#pragma once

#include <vorl/reflection/Attribute.h>

namespace Vorl
{

class Type;
class TypeBuilderBase;

/// Marks a field that only saved games have: how far an object has come. Nobody writes it by hand.
using StateAttribute = MarkAttribute<struct StateKind>;

/// Says of a type, where its name alone misleads whoever writes its data, what it does:
///
///     Explain( type, "Goes along the curves of its path while `moving` is 1." );
///
/// It stands in `docs/data.md`, as does the DescriptionAttribute of a field.
void Explain( TypeBuilderBase& type, const char* sentence );

/// Null where nothing has been said.
const char* FindExplanation( const Type& type );

} // namespace Vorl
