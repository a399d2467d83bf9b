#include <OgreString.h>

#include <contrib/ogre/material/ShaderProgram.h>
#include <contrib/ogre/material/script/PropertyTable.h>
#include <contrib/ogre/material/script/Translators.h>
#include <vorl/memory/RoundUp.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using enum ScriptError;

struct Target
{
    ProgramParameters& parameters;
    const ShaderProgram* program;
    ScriptHost& host;
};

constexpr std::string_view cNoFloats = "incorrect float constant declaration";

/// The constant that the first value names, by name or by index; null when there is none.
const ShaderConstant* ReadConstant( const Target& target, ScriptValues& values )
{
    const ConstantLayout& layout = target.parameters.GetLayout();
    if ( values.node.word.starts_with( "param_named" ) )
        return layout.Find( UtfStringView( *values.Read<std::string>() ) );
    if ( const std::optional<int> index = values.Read<int>() )
        return layout.FindByIndex( *index );
    values.Report( NumberExpected, "parameter index expected" );
    values.endsBlock = true;
    return nullptr;
}

/// False when the program could have it: compilers drop the constants that are not used, so that only a word which is
/// nowhere tells of a slip.
bool ReportUnknownConstant( const Target& target, const ScriptNode& property )
{
    if ( !property.word.starts_with( "param_named" ) || !target.program )
        return true;
    const std::string& name = property.values[0];
    if ( target.program->mentions( name ) )
        return false;
    LogWithLocation( Message( property.file, '(', property.line, "): the program \"",
        target.program->getName(), "\" has no \"", name, '"' ) );
    return true;
}

void SetMatrix( Target& target, const ShaderConstant* constant, ScriptValues& values )
{
    std::array<float, 16> numbers{};
    if ( !values.ReadNumbers<float>( numbers ) )
        values.Report( NumberExpected, "incorrect matrix4x4 declaration" );
    else if ( constant && !constant->isInteger )
        target.parameters.SetMatrix( *constant, std::bit_cast<Math::Matrix4>( numbers ) );
    else if ( constant || ReportUnknownConstant( target, values.node ) )
        values.Refuse( "setting matrix4x4 parameter failed" );
}

/// `count` is what follows "float" or "int" in the type.
template<class Number>
void SetNumbers(
    Target& target, const ShaderConstant* constant, std::string_view count, ScriptValues& values )
{
    constexpr std::size_t cRegister = 4;
    if ( !constant )
    {
        if ( ReportUnknownConstant( target, values.node ) )
            values.Refuse( "setting of constant failed" );
        return;
    }
    const std::optional<std::size_t> wanted = count.empty() ? 1 : ParseWord<std::size_t>( count );
    if ( !wanted )
        return values.Refuse( "%1 is not a valid type" );
    const std::size_t held = constant->GetValueCount();
    if ( *wanted > RoundUp( held, cRegister ) )
        values.Refuse( Message( "%1 is more than the ", held, " values that %0 holds" ).View() );

    target.parameters.ClearAutoConstant( *constant );
    const std::size_t taken = std::min( *wanted, held );
    std::vector<Number> numbers( RoundUp( taken, cRegister ) );
    if ( !values.ReadNumbers<Number>( numbers ) )
        return values.Report( NumberExpected,
            std::is_integral_v<Number> ? "incorrect integer constant declaration" : cNoFloats );
    if ( values.node.word == "param_named" )
        numbers.resize( taken );
    target.parameters.SetNamedConstant( constant->name.GetStringHash(), numbers );
}

void SetValues( Target& target, ScriptValues& values )
{
    const ShaderConstant* constant = ReadConstant( target, values );
    if ( values.endsBlock )
        return;
    const std::string type = *values.Read<std::string>();
    if ( type == "matrix4x4" )
        SetMatrix( target, constant, values );
    else if ( type.find( "float" ) != type.npos )
        SetNumbers<float>( target, constant, type.substr( 5 ), values );
    else if ( const std::size_t at = type.find( "int" ); at != type.npos )
        SetNumbers<std::int32_t>( target, constant, type.substr( at + 3 ), values );
    else
        values.Refuse( "incorrect type specified; only variants of int and float allowed" );
}

/// Nothing, after a report, when the script lacks it.
std::optional<AutoArgument> ReadArgument( const AutoConstant& automatic, ScriptValues& values )
{
    constexpr std::string_view cNeedNone[] = { "animation_parametric", "texture_viewproj_matrix",
        "texture_worldviewproj_matrix", "spotlight_viewproj_matrix", "spotlight_worldviewproj_matrix" };
    if ( automatic.extra == AutoConstant::Extra::None )
        return AutoArgument();
    if ( automatic.name == "time" || automatic.name == "frame_time" )
        return AutoArgument{ .factor = values.Read<float>().value_or( 1 ) };
    if ( values.AtEnd() )
    {
        if ( std::ranges::count( cNeedNone, automatic.name ) > 0 )
            return AutoArgument();
        values.node.Report(
            NumberExpected, "extra parameters required by constant definition ", automatic.name );
    }
    else if ( automatic.extra == AutoConstant::Extra::Factor )
    {
        if ( const std::optional<float> factor = values.Read<float>() )
            return AutoArgument{ .factor = *factor };
        values.Refuse( "incorrect float argument definition in extra parameters" );
    }
    else if ( std::uint32_t halves[2] = {}; values.ReadNumbers<std::uint32_t>( halves ) )
        return AutoArgument{ .index = halves[0] | halves[1] << 16 };
    else
        values.Refuse( "invalid auto constant extra info parameter" );
    return std::nullopt;
}

void SetAutomatic( Target& target, ScriptValues& values )
{
    const ShaderConstant* constant = ReadConstant( target, values );
    if ( values.endsBlock )
        return;
    std::string name = *values.Read<std::string>();
    Ogre::StringUtil::toLowerCase( name );
    const AutoConstant* automatic = FindAutoConstant( name );
    if ( !automatic )
        return values.Refuse();
    const std::optional<AutoArgument> argument = ReadArgument( *automatic, values );
    if ( !constant )
        ReportUnknownConstant( target, values.node );
    if ( !argument || !constant )
        return;
    if ( name.ends_with( "_array" ) && argument->index > constant->elements )
        values.Refuse(
            Message( "%2 is more than the ", constant->elements, " elements that %0 holds" ).View() );
    target.parameters.SetAutoConstant( *constant, *automatic, *argument );
}

void SetInstanced( Target& target, ScriptValues& values )
{
    const std::string name = *values.Read<std::string>();
    if ( values.Read<std::string>() != "float4" )
        return values.Refuse( "%w properties support float4 only" );
    float numbers[4] = {};
    if ( !values.ReadNumbers<float>( numbers ) )
        return values.Report( NumberExpected, cNoFloats );
    target.parameters.SetInstancedConstant(
        { IdString( name ), { numbers[0], numbers[1], numbers[2], numbers[3] } } );
}

void AddSharedSet( Target& target, ScriptValues& values )
{
    if ( values.node.values.size() != 1 )
        values.Refuse( "%w requires a single parameter" );
    else if ( const auto set = target.host.FindSharedSet( values.node.values[0] ) )
        target.parameters.AddSharedParameters( set );
    else
        values.Refuse( "%0" );
}

constexpr PropertyForm cValues{ .whenTooFew = InvalidParameters,
    .least = 3,
    .tooFew = "param_named and param_indexed properties requires at least 3 arguments" };
constexpr PropertyForm cAutomatic{ .whenTooFew = InvalidParameters, .least = 2 };

constexpr PropertyRow<Target> cRows[] = {
    { "shared_params_ref", { .whenTooFew = InvalidParameters, .least = 0 }, Use<AddSharedSet>(),
        "its constants, which all programs share", "name of a `shared_params` block" },
    { "param_named", cValues, Use<SetValues>(), "sets it",
        "a constant of the program, `float`, `float2`, `float3`, `float4`, `int` or `matrix4x4`, and the "
        "numbers" },
    { "param_indexed", cValues, Use<SetValues>(), "", "the same, with the index of the constant" },
    { "param_named_auto", cAutomatic, Use<SetAutomatic>(), "keeps it up to date",
        "a constant of the program, and a value from below" },
    { "param_indexed_auto", cAutomatic, Use<SetAutomatic>(), "", "the same, with the index of the constant" },
    { "instanced_param_named", cValues, Use<SetInstanced>(),
        "of its own for each thing, though they are drawn at once",
        "a constant of the program, `float4`, and the numbers" },
};

} // namespace

std::vector<PropertyNote> GetParameterNotes()
{
    return GetNotes( cRows );
}

void TranslateParameters( const ScriptNode& block, ProgramSlot& program, ScriptHost& host )
{
    Target target{ program.parameters, program.shader, host };
    TranslateBlock( block, cRows, target, []( const ScriptNode& child ) { return child.isBlock; } );
}

} // namespace Vorl
