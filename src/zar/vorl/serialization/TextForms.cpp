#include <vorl/serialization/TextForms.h>

#include <charconv>
#include <cmath>

#include <vorl/base/Lexical.h>
#include <vorl/base/StringFormat.h>
#include <vorl/math/Euler.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/WordRecorder.h>

namespace Vorl
{

namespace
{

using Math::Vector3;

constexpr float cDegreesPerRadian = 57.29578f;

/// With three places, or with as many more as tell it from every other number.
UtfString WriteNumber( float number )
{
    const UtfString text = StringFormat( "%.3f", number );
    if ( float read = 0; ReadValue( text, read ) && read == number )
        return text;
    char exact[64];
    return UtfStringView(
        exact, std::to_chars( exact, std::end( exact ), number, std::chars_format::fixed ).ptr );
}

bool ReadNumbers( UtfStringView text, const char* name, Vector3& numbers )
{
    const auto pieces = SplitStringAnyOf( text, " ", true );
    Vector3 read;
    if ( pieces.size() >= 3 && ReadValue( pieces[0], read.x ) && ReadValue( pieces[1], read.y ) &&
         ReadValue( pieces[2], read.z ) )
    {
        numbers = read;
        return true;
    }
    Assert( Message( "ERROR: `", text, "` under `", name, "` is not three numbers" ) );
    return false;
}

/// The angles about y, z and x that SerializeEulerOrientation writes, in degrees.
Vector3 ToDegrees( const Math::Quaternion& rotation )
{
    const Math::Matrix3 matrix = rotation.ToRotationMatrix();
    const auto& [row0, row1, row2] = matrix.rows;
    // When the middle angle is a right one, the others turn about the same axis: all goes to the last.
    if ( std::abs( row0.y ) >= 0.9999995f )
    {
        const float side = row0.y < 0 ? 1.0f : -1.0f;
        return { 0, side * 90, std::atan2( side * row2.x, row2.z ) * cDegreesPerRadian };
    }
    return Vector3( std::atan2( row0.z, row0.x ), std::asin( 0 - row0.y ), std::atan2( row2.y, row1.y ) ) *
           cDegreesPerRadian;
}

} // namespace

std::optional<int> FindValue( const ValueNames& names, UtfStringView text, const char* key )
{
    WordRecorder::Note( names, key );
    for ( const ValueNames::Row& row : names.rows )
        if ( row.name == text )
            return row.value;
    if ( !text.empty() && text != names.otherName )
        LogWithLocation( Message( "`", text, "` means nothing as `", key, "`" ) );
    return names.otherValue;
}

bool SerializeVector3AsText( SerializationArchive& archive, Vector3& value, const char* name )
{
    return SerializeText(
        archive, name,
        [&] { return WriteNumber( value.x ) + " " + WriteNumber( value.y ) + " " + WriteNumber( value.z ); },
        [&]( UtfStringView text )
        {
            if ( !text.empty() )
                ReadNumbers( text, name, value );
        } );
}

bool SerializeEulerOrientation( SerializationArchive& archive, Math::Quaternion& value, const char* name )
{
    return SerializeText(
        archive, name,
        [&]
        {
            const Vector3 angles = ToDegrees( value );
            return StringFormat( "%.3f %.3f %.3f", angles.x, angles.y, angles.z );
        },
        [&]( UtfStringView text )
        {
            Vector3 angles;
            if ( !text.empty() && !ReadNumbers( text, name, angles ) )
                return;
            const Math::Euler euler{
                { Math::Degree{ angles.z }, Math::Degree{ angles.y }, Math::Degree{ angles.x } },
                { 0, 2, 1 } };
            value = Math::Quaternion::FromRotationMatrix( euler.ToRotationMatrix() ).Normalized();
        } );
}

bool SerializeIdString( SerializationArchive& archive, IdString& value, const char* name )
{
    return SerializeText(
        archive, name, [&] { return value.GetString(); },
        [&]( UtfStringView text )
        {
            if ( !text.empty() )
                value = text;
        } );
}

bool SerializeStringList( SerializationArchive& archive, Vector<UtfString>& list, const char* name )
{
    if ( !archive.IsText() )
    {
        archive.Serialize( name, list );
        return true;
    }
    const bool isThere = archive.BeginValue( name );
    if ( !archive.IsLoading() )
    {
        UtfString empty;
        for ( const UtfString& text : list )
            archive.SerializeString( text.c_str(), empty );
    }
    else if ( isThere )
    {
        list.clear();
        while ( const char* text = archive.NextChildName() )
        {
            list.emplace_back( text );
            archive.SkipValue();
        }
    }
    archive.EndValue( name );
    return true;
}

} // namespace Vorl
