#include <data_page/TypeForm.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include <vorl/base/SplitString.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/serialization/WordRecorder.h>

using namespace Vorl;

namespace DataPage
{

namespace
{

using Mode = TextSerializer::Mode;

constexpr const char* cValue = "value";

/// How files name what they lead to. Most are known by the name of their file alone, others by their path.
constexpr std::pair<const char*, const char*> cFiles[] = {
    { "EntityBlueprint", "name of a `.blueprint` file" }, { "Particle", "name of a `.particle` file" },
    { "AnimationGraph", "name of an `.animation_graph` file" }, { "LuaScript", "name of a `.lua` file" },
    { "GuiFile", "name of a `.gui` file" }, { "ActionMapResource", "name of an `.action_map` file" },
    { "Mesh", "path of a `.mesh` file, as in `models/crate.mesh`" },
    { "PhysxMesh", "path of an `.nxs` file, as in `models/yard_ground_collision.nxs`" },
    { "Skeleton", "name of a `.skeleton` file" }, { "Material", "name of a material in a `.material` file" },
    { "Texture", "path of a picture" } };

std::string NameFile( TypeHash type )
{
    for ( const auto& [name, text] : cFiles )
        if ( ToTypeHash( name ) == type )
            return text;
    return "name of a file";
}

/// What serializers store by hand, so that no field tells its type.
struct HandMade
{
    const char* owner;
    const char* key;
    const char* takes;
    const char* valueType = nullptr; ///< is linked to behind that
};

constexpr HandMade cHandMade[] = { { "AnimationGraph", "layer_vec", "list of ", "AnimationGraphLayer" },
    { "AnimationGraph", "param_decl", "list of a kind of ", "ParamDecl" },
    { "AnimationGraphLayer", "animation_node_vec", "its states: list of a kind of ", "AnimationStateNode" },
    { "AnimationGraphLayer", "start_node_idx", "place of the first state in that list, from 0" },
    { "AnimationGraphLayer", "transition_vec", "list of ", "AnimationStateTransitionDef" },
    { "AnimationStateMachineNode", "animation_node_vec", "its states: list of a kind of ",
        "AnimationStateNode" },
    { "AnimationStateMachineNode", "start_node_idx", "place of the first state in that list, from 0" },
    { "AnimationStateMachineNode", "transition_vec", "list of ", "AnimationStateTransitionDef" },
    { "AnimationDataValueHolder", "type_hash", "`bool`, `int`, `float` or `Vector3`" },
    { "AnimationDataValueHolder", "value", "what that type takes" },
    { "GuiModelMapConverter", "map", "texts by the values that they stand for, as in `0 \"Sold out\"`" },
    { "Database", "Strings", "texts by their names, as in `title \"King\"`" },
    { "Database", "Floats", "numbers by their names" },
    { "Database", "Integers", "whole numbers by their names" },
    { "Database", "Vectors", "by their names, each a block of ", "Vector3" },
    { "Emits", "visual_particle", "text; this, or one of the others by the `alias` of what comes out" },
    { "Emits", "technique_particle", "text" }, { "Emits", "emitter_particle", "text" },
    { "Emits", "affector_particle", "text" }, { "Emits", "system_particle", "name of a `.particle` file" },
    { "RenderableCustomParameters", "Params", "list of ", "CustomParamEntry" },
    { "FloatInterpolator", "start", "number" }, { "FloatInterpolator", "end", "number" },
    { "FloatInterpolator", "timer", "", "Timer" }, { "FloatInterpolator", "mode", "", "Interpolation" } };

bool IsHandMade( const Type& owner, UtfStringView key )
{
    return std::ranges::any_of( cHandMade, [&]( const HandMade& row )
        { return key == row.key && row.owner == UtfStringView( owner.GetName() ); } );
}

/// Types that are stored with the fields of another.
constexpr std::pair<const char*, const char*> cStoredWith[] = { { "Particle", "SystemDefinition" } };

std::string Join( const std::vector<std::string>& pieces )
{
    std::string text;
    for ( const std::string& piece : pieces )
        text += ( text.empty() ? "" : ", " ) + piece;
    return text;
}

/// The shortest text of the same number: 0.3 in place of 0.300000012.
std::string Shorten( const UtfString& text )
{
    float number = 0;
    const char* const end = text.data() + text.size();
    if ( text.View().find( '.' ) == text.View().npos ||
         std::from_chars( text.data(), end, number ).ptr != end )
        return text.c_str();
    if ( number > 1e30f ) // stands for no limit
        return "";
    char digits[32];
    const auto format = std::abs( number ) < 1e7f ? std::chars_format::fixed : std::chars_format::general;
    return { digits, std::to_chars( digits, std::end( digits ), number, format ).ptr };
}

/// A value on one line, with its parts in the order of the members; empty for one that would be too long.
std::string WriteBriefly( const PTree& value, const Type& type )
{
    if ( !value.HasChildren() )
    {
        std::string text;
        for ( const UtfStringView piece : SplitStringAnyOf( value.GetValue(), " " ) )
            text += ( text.empty() ? "" : " " ) + Shorten( piece );
        return text;
    }
    std::vector<std::pair<std::int64_t, std::string>> parts;
    for ( const auto& [name, child] : value )
    {
        if ( child.HasChildren() || child.GetValue().empty() )
            return "";
        const Field* const field = type.FindField( name );
        parts.push_back( { field ? field->GetOffset() : name.View()[0],
            std::string( name.c_str() ) + " " + Shorten( child.GetValue() ) } );
    }
    std::ranges::stable_sort( parts, {}, &std::pair<std::int64_t, std::string>::first );
    std::vector<std::string> pieces;
    for ( const auto& [place, text] : parts )
        pieces.push_back( text );
    const std::string text = Join( pieces );
    return text.size() > 60 ? "" : text;
}

std::string WriteChoices( const Field& field )
{
    std::vector<std::string> pieces;
    const auto write = [&]( const Vector<EnumEntry>& entries )
    {
        for ( const EnumEntry& entry : entries )
        {
            std::string value;
            std::visit(
                [&]<class T>( const T& number )
                {
                    if constexpr ( std::is_same_v<T, UtfString> )
                        value = number.c_str();
                    else if constexpr ( std::is_arithmetic_v<T> )
                        value = std::to_string( int( number ) );
                },
                entry.value );
            pieces.push_back(
                value == entry.name.c_str() ? "`" + value + "`" : "`" + value + "` " + entry.name.c_str() );
        }
    };
    if ( const auto* choice = field.FindAttribute<EnumAttribute>() )
        write( choice->value );
    const auto* const mask = field.FindAttribute<EnumMaskAttribute>();
    if ( mask )
        write( mask->value );
    std::ranges::sort( pieces );
    return Join( pieces ) + ( mask ? "; or the sum of several" : "" );
}

bool IsText( const Type& type )
{
    const UtfStringView name = type.GetName();
    return name == "String" || name == "IdString" || name == "NarrowString" || name == "WideString" ||
           name == "StringHash";
}

std::string DescribeNumber( const Type& type )
{
    const UtfStringView name = type.GetName();
    if ( name == "bool" )
        return "0 or 1";
    return name == "float" || name == "double" ? "number" : "whole number";
}

/// Serializers store these in one text.
bool IsListOfNumbers( const Type& type )
{
    const ContainerAccessor* const accessor = type.GetAccessor();
    return accessor && !accessor->IsVariant() && accessor->GetValueTypes().size() == 1 &&
           UtfStringView( accessor->GetValueTypes().front()->GetName() ) == "float";
}

/// Entities exist only while a game runs.
bool IsEntity( const Type& type )
{
    const ContainerAccessor* const accessor = type.GetAccessor();
    return type.GetHash() == ToTypeHash( "Entity" ) ||
           ( accessor && IsEntity( *accessor->GetValueTypes().front() ) );
}

bool IsHidden( const Field& field )
{
    return !field.IsStored() || field.GetPointerKind() == PT_RAW || field.GetFlags() & FF_MARKED ||
           field.FindAttribute<StateAttribute>() || IsEntity( *field.GetType() );
}

const Type* FindStoredWith( const Type& type )
{
    for ( const auto& [name, other] : cStoredWith )
        if ( UtfStringView( name ) == type.GetName() )
            return GetTypeRegistry().FindTypeByName( other );
    return nullptr;
}

/// A material of bodies is known by a table, and one that stands nowhere there would be reported.
bool MayNameFile( const Field& field )
{
    const Type& type = *field.GetType();
    return !IsHidden( field ) && UtfStringView( field.GetName() ) != "physics_material" &&
           ( ( field.GetCustomSerializer() && IsText( type ) ) ||
               ( type.GetFlags() & TF_SELF_NAMED && !type.GetAccessor() ) );
}

} // namespace

std::string Link( const Type& type )
{
    std::string anchor = type.GetName();
    std::ranges::transform(
        anchor, anchor.begin(), []( char c ) { return c >= 'A' && c <= 'Z' ? char( c + 32 ) : c; } );
    return std::string( "[`" ) + type.GetName() + "`](#" + anchor + ")";
}

bool HasKinds( const Type& type )
{
    return type.IsSelfAware() && type.GetFlags() & TF_HAS_DERIVED;
}

std::string DescribeValue( const Type& type, const Holding& holding, std::vector<const Type*>& types )
{
    if ( const ContainerAccessor* const accessor = type.GetAccessor() )
    {
        std::vector<std::string> pieces;
        for ( const Type* const element : accessor->GetValueTypes() )
            pieces.push_back( element->IsStruct() && !IsText( *element )
                                  ? DescribeValue( *element, accessor->GetHolding(), types )
                                  : std::string( "`" ) + element->GetName() + "`" );
        return ( accessor->IsVariant() ? "one of " : "list of " ) + Join( pieces );
    }
    if ( type.IsEnum() )
    {
        std::vector<std::string> names;
        for ( const EnumInfo::Value& value : type.GetEnumInfo().m_values )
            names.push_back( "`" + std::string( value.name.c_str() ) + "`" );
        if ( type.GetHash() == GetTypeHash<TypeHash>() )
            return "name of a type";
        if ( names.size() <= 12 )
            return names.empty() ? "whole number" : Join( names );
        types.push_back( &type );
        return Link( type );
    }
    if ( IsText( type ) )
        return "text";
    if ( !type.IsStruct() )
        return DescribeNumber( type );
    types.push_back( &type );
    return ( HasKinds( type ) && holding.kind != PT_VALUE ? "a kind of " : "" ) + Link( type );
}

TypeForm::TypeForm( const Type& type )
    : m_type( type )
{
    if ( type.GetOperations().constructible )
        Probe();
}

void TypeForm::Probe()
{
    const ReflectedPtr value = CreateObject( m_type );
    PTree tree;
    TextSerializer( tree, Mode::Writing ).SerializeNamedValue( m_type, cValue, value.get() );
    if ( const PTree* const written = tree.FindChild( cValue ) )
        m_written = *written;

    // Each text gets its own key as its value, which comes back where it is taken for the name of a file.
    PTree question;
    PTree& node = question.AddChild( cValue, m_written );
    for ( const Type* level = &m_type; level; level = level->GetBaseType() )
        for ( const auto& [key, field] : level->GetFields() )
            if ( PTree* const written = node.FindChild( field.GetName() );
                 written && !written->HasChildren() && written->GetValue().empty() && MayNameFile( field ) )
                written->SetValue( field.GetName() );
    WordRecorder words;
    ResourceNameRecorder names;
    const ReflectedPtr read = CreateObject( m_type );
    TextSerializer( std::as_const( question ) ).SerializeNamedValue( m_type, cValue, read.get() );
    for ( const FieldWords& entry : words.GetEntries() )
    {
        std::string& text = m_words[entry.key.c_str()];
        text.clear();
        for ( const UtfString& word : entry.words )
            if ( const std::string quoted = "`" + std::string( word.c_str() ) + "`";
                 text.find( quoted ) == text.npos )
                text += ( text.empty() ? "" : ", " ) + quoted;
    }
    for ( const auto& [type, name] : names.GetEntries() )
        m_words[name.GetString()] = NameFile( type );
}

std::string TypeForm::FindWords( const std::string& key ) const
{
    const auto found = m_words.find( key );
    return found == m_words.end() ? "" : found->second;
}

Key TypeForm::Describe( const Field& field, const PTree* written ) const
{
    const Type& type = *field.GetType();
    Key key;
    key.name = field.GetFlags() & FF_INLINE ? "" : field.GetName();
    if ( written && !IsText( type ) )
        key.fallback = WriteBriefly( *written, type );
    else if ( written && !written->HasChildren() )
        key.fallback = written->GetValue().c_str();
    if ( key.fallback == "INVALID" ) // no type
        key.fallback.clear();
    if ( const auto* description = field.FindAttribute<DescriptionAttribute>() )
        key.sentence = description->value.c_str();
    if ( key.takes = FindWords( field.GetName() ); !key.takes.empty() )
    {
        if ( key.sentence.find( "Possible values" ) != std::string::npos ) // there they are
            key.sentence.clear();
        return key;
    }
    if ( key.takes = WriteChoices( field ); !key.takes.empty() )
        return key;
    const bool isOneText = written && !written->HasChildren() && field.GetCustomSerializer() &&
                           !type.GetAccessor() && !IsText( type );
    const auto blanks = std::ranges::count( key.fallback, ' ' );
    if ( isOneText && UtfStringView( type.GetName() ) == "Range" )
        key.takes = "a number, or the least and the most in one text";
    else if ( field.GetCustomSerializer() && IsListOfNumbers( type ) )
        key.takes = "numbers in one text";
    else if ( isOneText )
        key.takes = blanks == 0 ? "text" : std::to_string( blanks + 1 ) + " numbers in one text";
    else if ( type.GetAccessor() && key.sentence.find( "a line for each" ) != std::string::npos )
        key.takes = "text";
    else if ( key.name.empty() && !type.GetAccessor() )
        key.takes = "the keys of " + DescribeValue( type, field.GetHolding(), key.types );
    else
        key.takes = DescribeValue( type, field.GetHolding(), key.types );
    return key;
}

std::vector<Key> TypeForm::GetKeys() const
{
    std::vector<Key> keys;
    std::vector<UtfStringView> known;
    const Type* const storedWith = FindStoredWith( m_type );
    const auto addFields = [&]( const Type& level )
    {
        std::vector<const Field*> fields; // in the order of the members, which belong together
        for ( const auto& [key, field] : level.GetFields() )
            fields.push_back( &field );
        std::ranges::stable_sort( fields, {}, &Field::GetOffset );
        for ( const Field* const field : fields )
        {
            known.push_back( field->GetName() );
            const PTree* const written = m_written.FindChild( field->GetName() );
            const bool isByHand = field->GetCustomSerializer() || m_type.GetCustomSerializer();
            const bool isThere = written || field->GetFlags() & FF_INLINE || !isByHand ||
                                 !m_type.GetOperations().constructible;
            if ( ( &level == &m_type || &level == storedWith ) && isThere && !IsHidden( *field ) &&
                 !IsHandMade( m_type, field->GetName() ) )
                keys.push_back( Describe( *field, written ) );
        }
    };
    for ( const Type* level = &m_type; level; level = level->GetBaseType() )
        addFields( *level );
    if ( storedWith )
        addFields( *storedWith );
    for ( const HandMade& row : cHandMade )
        if ( UtfStringView( row.owner ) == m_type.GetName() )
        {
            Key key{ row.key, row.takes };
            if ( row.valueType )
            {
                key.types.push_back( GetTypeRegistry().FindTypeByName( row.valueType ) );
                key.takes += Link( *key.types.front() );
            }
            known.push_back( row.key );
            keys.push_back( key );
        }
    // What only serializers know. In a struct that stands in its owner without a key, that is told of the struct.
    const bool hasInline = std::ranges::any_of( keys, []( const Key& key ) { return key.name.empty(); } );
    for ( const auto& [name, value] : m_written )
        if ( !hasInline && std::ranges::find( known, name.View() ) == known.end() )
        {
            const std::string words = FindWords( name.c_str() );
            const std::string text = WriteBriefly( value, m_type );
            const bool isNumber =
                !text.empty() && text.find_first_not_of( "0123456789.-" ) == std::string::npos;
            keys.push_back( { name.c_str(),
                !words.empty()        ? words
                : value.HasChildren() ? "block"
                : isNumber            ? "number"
                                      : "text",
                text } );
        }
    return keys;
}

} // namespace DataPage
