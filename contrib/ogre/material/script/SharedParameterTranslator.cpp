#include <contrib/ogre/material/script/ScriptValues.h>
#include <contrib/ogre/material/script/Translators.h>

namespace Vorl
{

namespace
{

using Definitions = Vector<SharedParameters::Definition>;

struct SharedType
{
    bool isInteger;
    std::size_t values; ///< of one element; 0 for a word that is no type
};

SharedType ParseType( std::string_view word )
{
    const auto digit = [&]( std::size_t at, char least ) -> std::size_t
    { return word[at] >= least && word[at] <= '4' ? word[at] - '0' : 0; };
    for ( const std::string_view scalar : { "float", "int" } )
        if ( word.find( scalar ) != word.npos )
        {
            const std::size_t more = word.size() - scalar.size();
            return { scalar == "int", more == 0 ? 1 : more == 1 ? digit( scalar.size(), '1' ) : 0 };
        }
    if ( word.find( "matrix" ) != word.npos )
        return { false, word.size() == 9 ? digit( 6, '2' ) * digit( 8, '2' ) : 0 };
    return { false, 4 };
}

/// `room` is how many values the set can still take.
void AddDefinition( const ScriptNode& property, Definitions& definitions, std::size_t& room )
{
    ScriptValues values( property, 2 );
    if ( property.values.size() < 2 )
        return values.Refuse( "%w - expected 2 or more arguments" );
    const SharedType type = ParseType( property.values[1] );
    if ( type.values == 0 )
        return values.Refuse( "invalid parameter type" );

    SharedParameters::Definition definition{ IdString( property.values[0] ), type.isInteger };
    std::size_t elements = 1;
    while ( const std::optional<std::string> word = values.Read<std::string>() )
        if ( word->starts_with( '[' ) && word->ends_with( ']' ) )
        {
            const auto size = ParseWord<std::uint32_t>( word->substr( 1 ) );
            if ( !size )
                values.Report( ScriptError::NumberExpected, "invalid array size" );
            elements = size.value_or( elements );
        }
        else if ( const auto number = ParseWord<double>( *word ) )
            definition.values.push_back( ToConstantBits( *number, type.isInteger ) );
        else
            values.Report(
                ScriptError::NumberExpected, "%v invalid - extra parameters to %w must be numbers" );

    const std::size_t count = elements * type.values;
    if ( std::ranges::count( definitions, definition.name, &SharedParameters::Definition::name ) > 0 )
        return values.Refuse( "Constant entry with name '%0' already exists. " );
    if ( count > room )
        return values.Refuse(
            Message( "%0 does not fit: a set holds at most ", SharedParameters::cMostBytes, " bytes" )
                .View() );
    if ( !definition.values.empty() && definition.values.size() != count )
    {
        values.Refuse( "Wrong number of values supplied for parameter type" );
        definition.values.clear();
    }
    room -= count;
    definition.values.resize( count );
    definitions.push_back( std::move( definition ) );
}

} // namespace

Definitions TranslateSharedParameters( const ScriptNode& block )
{
    Definitions definitions;
    std::size_t room = SharedParameters::cMostBytes / ShaderConstant::cValueSize;
    for ( const ScriptNode& child : block.children )
        if ( !child.isBlock && child.word == "shared_param_named" )
            AddDefinition( child, definitions, room );
    return definitions;
}

} // namespace Vorl
