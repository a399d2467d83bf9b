#include <contrib/particle_core/FileForm.h>

#include <cmath>

#include <vorl/base/Lexical.h>
#include <vorl/base/SplitString.h>
#include <vorl/report/Message.h>

namespace ParticleCore
{

using Vorl::SerializationArchive;

namespace
{

const bool s_filed = Vorl::FileTypes<Range, FastForward>();

/// True when numbers have been read.
bool exchange( SerializationArchive& archive, Vector<float>& numbers, const char* name, std::size_t least,
    std::size_t most )
{
    UtfString text;
    for ( const float number : numbers )
        text = text + ( text.empty() ? "" : " " ) + Vorl::WriteValue( number );
    if ( !archive.Serialize( name, text ) || !archive.IsLoading() )
        return false;

    Vector<float> read;
    bool isGood = true;
    for ( const UtfStringView piece : Vorl::SplitStringAnyOf( text, " ", true ) )
        isGood = Vorl::ReadValue( piece, read.emplace_back() ) && std::isfinite( read.back() ) && isGood;
    if ( !isGood || read.size() < least || read.size() > most )
        archive.Fail(
            Vorl::Message( '`', text.View(), "` are not the numbers that `", name, "` takes" ).View() );
    numbers = std::move( read );
    return true;
}

} // namespace

bool serializeNumbers( SerializationArchive& archive, Vector<float>& numbers, const char* name )
{
    exchange( archive, numbers, name, 0, std::size_t( -1 ) );
    return true;
}

bool serializeNumbers( SerializationArchive& archive, Range& range, const char* name )
{
    if ( Vector<float> numbers{ range.min, range.max }; exchange( archive, numbers, name, 1, 2 ) )
        range = { numbers.front(), numbers.back() };
    return true;
}

bool serializeNumbers( SerializationArchive& archive, FastForward& past, const char* name )
{
    if ( Vector<float> numbers{ past.time, past.step }; exchange( archive, numbers, name, 1, 2 ) )
        past = { numbers[0], numbers.size() == 2 ? numbers[1] : 0 };
    return true;
}

bool serializeNumbers( SerializationArchive& archive, Vector3& vector, const char* name )
{
    if ( Vector<float> numbers{ vector.x, vector.y, vector.z }; exchange( archive, numbers, name, 3, 3 ) )
        vector = { numbers[0], numbers[1], numbers[2] };
    return true;
}

bool serializeNumbers( SerializationArchive& archive, Colour& colour, const char* name )
{
    if ( Vector<float> numbers{ colour.x, colour.y, colour.z, colour.w };
         exchange( archive, numbers, name, 3, 4 ) )
        colour = { numbers[0], numbers[1], numbers[2], numbers.size() == 4 ? numbers[3] : 1 };
    return true;
}

} // namespace ParticleCore
