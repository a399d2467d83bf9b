#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeHash.h>

/// What editors and tools are told about a field. Of the engine only text files go by one: a number that is none of an
/// EnumAttribute is logged.
///
///     type.Field( "transparency", &GuiQuadDef::transparency )
///         .Attribute<ConstraintWithRangeAttribute>( 0.0, 1.0, 0.1, std::nullopt )
///         .Attribute<DisplayNameAttribute>( "Transparency" );
namespace Vorl
{

class Attribute
{
public:
    virtual ~Attribute() = default;
};

/// An attribute that says all by being there.
template<class Kind>
class MarkAttribute : public Attribute
{
};

using ExpandedAttribute = MarkAttribute<struct ExpandedKind>;
using ReadOnlyAttribute = MarkAttribute<struct ReadOnlyKind>;
using OwnerAttribute = MarkAttribute<struct OwnerKind>;
using StringWithLocalizationListAttribute = MarkAttribute<struct StringWithLocalizationListKind>;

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

/// The list that an editor offers values from: one with a name of its own, or the resources of a type.
class ItemsSourceAttribute : public ValueAttribute<UtfString, struct ItemsSourceKind>
{
public:
    using ValueAttribute::ValueAttribute;
    /// Names the list by the hash as a signed decimal number.
    explicit ItemsSourceAttribute( TypeHash resourceType );
};

/// The range and the steps of a number; what is left out is not constrained.
class ConstraintWithRangeAttribute : public Attribute
{
public:
    using Number = Optional<double>;

    ConstraintWithRangeAttribute( Number min, Number max, Number step, Number defaultValue )
        : min( min )
        , max( max )
        , step( step )
        , defaultValue( defaultValue )
    {
    }

    const Number min;
    const Number max;
    const Number step;
    const Number defaultValue;
};

using AttributeValue = Variant<bool, int, float, double, UtfString>;

/// A choice that an editor offers by name.
struct EnumEntry
{
    UtfString name;
    AttributeValue value;
};

/// The choices of a field that is stored as a plain number.
using EnumAttribute = ValueAttribute<Vector<EnumEntry>, struct EnumKind>;
/// The choices of a number where several can be chosen at once; each is a bit.
using EnumMaskAttribute = ValueAttribute<Vector<EnumEntry>, struct EnumMaskKind>;

/// Another field of the owner and a value that it may have.
class FieldConditionAttribute : public Attribute
{
public:
    FieldConditionAttribute( UtfString field, AttributeValue value );

    const UtfString field;
    const AttributeValue value;
};

/// Editors show the field only while the other has the value.
class VisibleIfEqualAttribute : public FieldConditionAttribute
{
public:
    using FieldConditionAttribute::FieldConditionAttribute;
};

/// Editors show the field only while the other has another value.
class VisibleIfNotEqualAttribute : public FieldConditionAttribute
{
public:
    using FieldConditionAttribute::FieldConditionAttribute;
};

/// Editors never show the field: no field has an empty name.
class HiddenFieldAttribute : public VisibleIfEqualAttribute
{
public:
    HiddenFieldAttribute();
};

} // namespace Vorl
