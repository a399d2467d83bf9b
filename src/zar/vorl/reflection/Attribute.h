#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>

/// What editors and tools are told about a field. The engine itself does not read attributes.
namespace Vorl
{

class Attribute
{
public:
    virtual ~Attribute() = default;
};

/// An attribute that holds one value; most kinds differ only in what it means.
template<class Value, class Kind>
class ValueAttribute : public Attribute
{
public:
    explicit ValueAttribute( Value value )
        : value( std::move( value ) )
    {
    }

    const Value value;
};

using DisplayOrderAttribute = ValueAttribute<int, struct DisplayOrderKind>;
using SemanticAttribute = ValueAttribute<int, struct SemanticKind>;
using CategoryAttribute = ValueAttribute<UtfString, struct CategoryKind>;
using DescriptionAttribute = ValueAttribute<UtfString, struct DescriptionKind>;
using DisplayNameAttribute = ValueAttribute<UtfString, struct DisplayNameKind>;
using ItemsSourceFilterAttribute = ValueAttribute<UtfString, struct ItemsSourceFilterKind>;

} // namespace Vorl
