#pragma once

#include <bit>
#include <optional>

#include <vorl/base/IdString.h>
#include <vorl/base/SplitString.h>
#include <vorl/math/Quaternion.h>
#include <vorl/serialization/SerializationArchive.h>

/// Serializers that store a field as one text that people read and write. A description names one:
///
///     type.Field( "offset", &Effect::offset ).Serializer<&SerializeVector3AsText>();
///     type.Field( "type", &LifeTimeDesc::type ).Serializer<ByName<cLifeTimeKinds>{}>();
namespace Vorl
{

/// The common frame: `write()` gives the text to store, `read( text )` takes the one that was stored. One that a
/// file leaves out is read as an empty one.
template<class Write, class Read>
bool SerializeText( SerializationArchive& archive, const char* name, Write write, Read read )
{
    UtfString text;
    if ( !archive.IsLoading() )
        text = write();
    if ( !archive.IsLoading() || !archive.IsText() || archive.HasValue( name ) )
        archive.SerializeString( name, text );
    if ( archive.IsLoading() )
        read( text );
    return true;
}

/// Three numbers. An empty text leaves the vector as it was; so does, with a report, one of fewer numbers.
bool SerializeVector3AsText( SerializationArchive& archive, Math::Vector3& value, const char* name );

/// A rotation as the angles in degrees about y, z and x; the one about x turns last. An empty text stands for
/// no rotation.
bool SerializeEulerOrientation( SerializationArchive& archive, Math::Quaternion& value, const char* name );

/// An identifier as its text. An empty one leaves it as it was.
bool SerializeIdString( SerializationArchive& archive, IdString& value, const char* name );

/// Texts as the names of values without content, so that a list of names reads as a set of keys.
bool SerializeStringList( SerializationArchive& archive, Vector<UtfString>& list, const char* name );

/// The names of the values of a number, for fields that are no described enumerations.
struct ValueNames
{
    struct Row
    {
        const char* name;
        int value;
    };

    std::initializer_list<Row> rows;
    const char* otherName = "";    ///< stands for every value without a name
    std::optional<int> otherValue; ///< what any other text is read as; by default it changes nothing
    const char* key = nullptr;     ///< what the text is stored under, where that is not the field's name
};

/// The value of a name. A text that is none of them is logged, unless it is the one for all others.
std::optional<int> FindValue( const ValueNames& names, UtfStringView text, const char* key );

/// Stores a number by its name.
template<const ValueNames& names>
struct ByName
{
    template<class Value>
    bool operator()( SerializationArchive& archive, Value& value, const char* name ) const
    {
        const auto write = [&]
        {
            for ( const ValueNames::Row& row : names.rows )
                if ( row.value == int( value ) )
                    return row.name;
            return names.otherName;
        };
        const char* const key = names.key ? names.key : name;
        const auto read = [&]( UtfStringView text )
        {
            if ( const std::optional<int> found = FindValue( names, text, key ) )
                value = Value( *found );
        };
        return SerializeText( archive, key, write, read );
    }
};

/// The names of a mask's bits, from the lowest up, with "|" between them. `nameOf( bit )` gives an empty text
/// for a bit without a name, which is left out.
template<class NameOf>
UtfString MaskToText( std::uint64_t mask, NameOf nameOf )
{
    UtfString text;
    for ( ; mask; mask &= mask - 1 )
    {
        const UtfStringView name = nameOf( std::countr_zero( mask ) );
        if ( !text.empty() && !name.empty() )
            text += '|';
        text += name;
    }
    return text;
}

/// The mask of a text like that. `maskOf( name )` gives the bits that a name stands for.
template<class MaskOf>
std::uint64_t TextToMask( UtfStringView text, MaskOf maskOf )
{
    std::uint64_t mask = 0;
    for ( const UtfStringView name : SplitStringAnyOf( text, "|" ) )
        mask |= maskOf( name );
    return mask;
}

} // namespace Vorl
