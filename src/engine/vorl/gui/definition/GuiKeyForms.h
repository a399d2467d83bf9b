#pragma once

#include <algorithm>

#include <vorl/base/IdString.h>
#include <vorl/data/PTree.h>
#include <vorl/gui/definition/GuiKey.h>
#include <vorl/gui/definition/GuiNames.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// The value whose number is the place of a name in a table. False, and no change, when it is not there.
template<class Value, std::size_t count>
bool ValueFromName( const char* const ( &names )[count], UtfStringView name, Value& value )
{
    const auto found = std::find( names, names + count, name );
    if ( found != names + count )
        value = Value( found - names );
    return found != names + count;
}

template<class Value, std::size_t count>
const char* NameOfValue( const char* const ( &names )[count], Value value, const char* otherwise )
{
    return std::size_t( value ) < count ? names[std::size_t( value )] : otherwise;
}

/// "255, 128, 0", with 255 for 1. False, and no change, unless there are three parts.
template<class Component = std::uint16_t>
bool ReadGuiColor( UtfStringView text, float& red, float& green, float& blue );
UtfString WriteGuiColor( float red, float green, float blue );

/// lexical_cast that also names the text in its report.
template<class Value>
Value ReadGuiNumber( UtfStringView text )
{
    Value value{};
    if ( ReadValue( text, value ) )
        return value;
    const GuiReadingScope scope( text );
    return lexical_cast<Value>( text );
}

/// How values stand in GUI files: each form has `Read( text, value )` and `Write( value )`.
namespace GuiForm
{

/// A text or a number. As a bool it takes "0" and "1", and reports all else.
struct Plain
{
    template<class Value>
    static void Read( UtfStringView text, Value& value )
    {
        if constexpr ( std::is_arithmetic_v<Value> )
            value = ReadGuiNumber<Value>( text );
        else
            value = Value( text );
    }

    static UtfString Write( const IdString& value ) { return value.GetString(); }

    static UtfString Write( const UtfString& value ) { return value; }

    template<class Value>
    static UtfString Write( Value value ) requires std::is_arithmetic_v<Value>
    {
        return WriteValue( +value );
    }
};

/// Read as a number of another type: a bool is true unless that is 0, a byte takes its low bits.
template<class Number>
struct ReadAs : Plain
{
    template<class Value>
    static void Read( UtfStringView text, Value& value )
    {
        value = Value( ReadGuiNumber<Number>( text ) );
    }
};

using StrictBool = Plain;
using TrueIfInteger = ReadAs<int>;
using TrueIfUnsigned = ReadAs<unsigned>;

struct TrueUnlessZero : Plain
{
    static void Read( UtfStringView text, bool& value ) { value = text != "0"; }
};

/// One word means true and all others false.
template<FixedText yes, FixedText no>
struct TrueIf
{
    static void Read( UtfStringView text, bool& value ) { value = IsGuiWord( text, yes, no ); }

    static UtfString Write( bool value ) { return value ? UtfStringView( yes ) : UtfStringView( no ); }

    static UtfString Takes()
    {
        return Message( '`', UtfStringView( yes ), "` or `", UtfStringView( no ), '`' ).View();
    }
};

using TrueIfOne = TrueIf<"1", "0">;
using Horizontal = TrueIf<"horizontal", "vertical">;

/// The first three components of a vector. A text of more or fewer leaves them as they are.
template<class Component = std::uint16_t>
struct Rgb
{
    static void Read( UtfStringView text, auto& color )
    {
        if ( !ReadGuiColor<Component>( text, color.x, color.y, color.z ) && IsLoggingEnabled() )
            LogWithLocation( Message( "`", text, "` is no colour, such as `255,128,0`" ) );
    }

    static UtfString Write( const auto& color ) { return WriteGuiColor( color.x, color.y, color.z ); }

    static UtfString Takes() { return "colour, as in `255,128,0`"; }
};

struct Alignment
{
    static void Read( UtfStringView text, GuiAlignment& value ) { value = GuiAlignmentFromName( text ); }

    static UtfString Write( GuiAlignment value ) { return GuiAlignmentName( value ); }

    static UtfString Takes() { return "`center`, or a side or corner such as `top` or `bottom_left`"; }
};

/// An enumerator by its place in a table of names. Another text is reported and means `fallback`.
template<auto& names, auto fallback>
struct Named
{
    using Value = decltype( fallback );

    static void Read( UtfStringView text, Value& value )
    {
        if ( ValueFromName( names, text, value ) )
            return;
        const GuiReadingScope scope( text );
        Assert( "false" );
        value = fallback;
    }

    static UtfString Write( Value value )
    {
        return NameOfValue( names, value, names[std::size_t( fallback )] );
    }

    static UtfString Takes()
    {
        UtfString text;
        for ( const char* const name : names )
            text = text + ( text.empty() ? "`" : ", `" ) + name + "`";
        return text;
    }

    /// An archive without the name leaves the field as it is.
    static bool Serialize( SerializationArchive& archive, Value& value, const char* name )
    {
        UtfString text = archive.IsLoading() ? UtfString() : Write( value );
        archive.Serialize( name, text );
        if ( archive.IsLoading() && !text.empty() )
            Read( text, value );
        return true;
    }
};

} // namespace GuiForm

/// Stores a field as GUI files have it; one that is missing is read from the empty text.
template<class Form, class Value>
bool SerializeAsText( SerializationArchive& archive, Value& value, const char* name )
{
    UtfString text = archive.IsLoading() ? UtfString() : Form::Write( value );
    archive.Serialize( name, text );
    if ( archive.IsLoading() )
        Form::Read( text, value );
    return true;
}

namespace Detail
{

template<class Def, class Member>
Def OwnerOf( Member Def::* );

/// Enumerations are described as their numbers, and stored by their names.
template<class Form, class Def, class Member>
void DescribeGuiKey( TypeBuilder<Def>& type, const char* name, Member Def::*member )
{
    if constexpr ( !std::is_enum_v<Member> )
        type.Field( name, member );
    else if constexpr ( auto field = type.template FieldAs<std::underlying_type_t<Member>>( name, member );
                        requires { &Form::Serialize; } )
        field.template Serializer<&Form::Serialize>();
    else
        field.template Serializer<&SerializeAsText<Form, Member>>();
}

/// What a key takes, by its form or else by its member's type.
template<class Form, class Value>
UtfString TakesInGuiFile()
{
    if constexpr ( requires { Form::Takes(); } )
        return Form::Takes();
    else if constexpr ( std::is_same_v<Value, bool> )
        return "0 or 1";
    else if constexpr ( std::is_floating_point_v<Value> )
        return "number";
    else
        return std::is_integral_v<Value> ? "whole number" : "text";
}

template<class Form, auto member, auto... part>
constexpr auto MakeGuiKey( const char* key, const char* fileDefault, const char* field )
{
    using Def = decltype( OwnerOf( member ) );
    return GuiKey<Def>{ key, fileDefault, field,
        []( Def& def, UtfStringView text ) { Form::Read( text, ( ( def.*member ).*....*part ) ); },
        []( const Def& def ) { return Form::Write( ( ( def.*member ).*....*part ) ); },
        []( Def& def, const Def& source ) { def.*member = source.*member; },
        []( TypeBuilder<Def>& type, const char* name ) { DescribeGuiKey<Form>( type, name, member ); },
        &TakesInGuiFile<Form,
            std::remove_reference_t<decltype( ( ( std::declval<Def&>().*member ).*....*part ) )>> };
}

} // namespace Detail

/// The row of a member, which the description has under the name of the key.
template<auto member, class Form = GuiForm::Plain>
constexpr auto Key( const char* key, const char* fileDefault )
{
    return Detail::MakeGuiKey<Form, member>( key, fileDefault, key );
}

/// The row of one component of a member. Given a Field, it describes the whole member.
template<auto member, auto component, class Form = GuiForm::Plain>
constexpr auto ComponentKey( const char* key, const char* fileDefault )
{
    return Detail::MakeGuiKey<Form, member, component>( key, fileDefault, nullptr );
}

} // namespace Vorl
