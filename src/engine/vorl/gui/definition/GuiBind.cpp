#include <vorl/gui/definition/GuiBind.h>

#include <charconv>

#include <vorl/base/SingletonFactory.h>
#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/reflection/Explain.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiBind, GuiModelConverter, GuiModelToStringConverter,
    GuiModelPostfixConverter, GuiModelCompareConverter, GuiModelMapConverter, GuiModelCustomConverter>();

static UtfString ShortestText( float number )
{
    char digits[64];
    return UtfStringView(
        digits, std::to_chars( digits, std::end( digits ), number, std::chars_format::fixed ).ptr );
}

UtfString GuiValueToText( const ValueVariant& value )
{
    if ( const auto* text = std::get_if<UtfString>( &value ) )
        return *text;
    if ( const auto* number = std::get_if<int>( &value ) )
        return WriteValue( *number );
    if ( const auto* number = std::get_if<float>( &value ) )
        return ShortestText( *number );
    if ( const auto* vector = std::get_if<Math::Vector3>( &value ) )
        return ShortestText( vector->x ) + "," + ShortestText( vector->y ) + "," + ShortestText( vector->z );
    return {};
}

float GuiValueToNumber( const ValueVariant& value )
{
    float number = 0;
    ReadValue( GuiValueToText( value ), number );
    return number;
}

ValueVariant GuiModelToStringConverter::Convert( const ValueVariant& value ) const
{
    return GuiValueToText( value );
}

ValueVariant GuiModelPostfixConverter::Convert( const ValueVariant& value ) const
{
    return GuiValueToText( value ) + postfix;
}

ValueVariant GuiModelCompareConverter::Convert( const ValueVariant& modelValue ) const
{
    float number = 0;
    if ( std::holds_alternative<float>( modelValue ) && ReadValue( value, number ) )
        return int( std::get<float>( modelValue ) == number );
    return int( GuiValueToText( modelValue ) == value );
}

ValueVariant GuiModelMapConverter::Convert( const ValueVariant& value ) const
{
    const auto found = map.find( GuiValueToText( value ) );
    return found != map.end() ? found->second : default_value;
}

static auto& GetFunctions()
{
    return *GetSingleton<Map<UtfString, GuiModelCustomConverter::Function>>();
}

void GuiModelCustomConverter::Register( UtfStringView name, Function function )
{
    GetFunctions()[name] = std::move( function );
}

ValueVariant GuiModelCustomConverter::Convert( const ValueVariant& value ) const
{
    const auto found = GetFunctions().find( name );
    if ( found != GetFunctions().end() && found->second )
        return found->second( value );
    Assert( Message( "ERROR: no GUI converter is registered as '", name.View(), "'" ) );
    return value;
}

/// A map that a text has as one node for each key.
template<class Entries>
static bool SerializeByKeys(
    SerializationArchive& archive, Entries& entries, const char* name, auto serialize )
{
    if ( !archive.IsText() )
        return archive.Serialize( name, entries );
    if ( archive.BeginValue( name ) && archive.IsLoading() )
    {
        entries.clear();
        while ( const char* key = archive.NextChildName() )
            archive.TrySerialize(
                [&] { archive.Serialize( key, entries[key] = typename Entries::mapped_type() ); } );
    }
    else if ( !archive.IsLoading() )
        for ( auto& [key, value] : entries )
            serialize( key.c_str(), value );
    archive.EndValue( name );
    return true;
}

bool SerializeGuiBindings( SerializationArchive& archive, GuiBindings& bindings, const char* name )
{
    return SerializeByKeys( archive, bindings, name,
        [&]( const char* key, GuiBind& bind )
        {
            archive.BeginValue( key );
            archive.Serialize( "model_field", bind.model_field );
            if ( bind.converter )
                archive.Serialize( "converter", bind.converter );
            archive.EndValue( key );
        } );
}

static bool SerializeTable( SerializationArchive& archive, Map<UtfString, UtfString>& map, const char* name )
{
    return SerializeByKeys(
        archive, map, name, [&]( const char* key, UtfString& text ) { archive.Serialize( key, text ); } );
}

void GuiModelToStringConverter::Describe( TypeBuilder<GuiModelToStringConverter>& type )
{
    Explain( type, "The value as text." );
    type.Base<GuiModelConverter>();
}

void GuiModelPostfixConverter::Describe( TypeBuilder<GuiModelPostfixConverter>& type )
{
    Explain( type, "The value as text, with another behind it." );
    type.Base<GuiModelConverter>().Field( "postfix", &GuiModelPostfixConverter::postfix );
}

void GuiModelCompareConverter::Describe( TypeBuilder<GuiModelCompareConverter>& type )
{
    Explain( type, "1 where the model has this value, else 0: for `visible`." );
    type.Base<GuiModelConverter>().Field( "value", &GuiModelCompareConverter::value );
}

void GuiModelMapConverter::Describe( TypeBuilder<GuiModelMapConverter>& type )
{
    Explain( type, "What the table has for the value." );
    type.Base<GuiModelConverter>().Field( "map", &GuiModelMapConverter::map ).Serializer<&SerializeTable>();
    type.Field( "default", &GuiModelMapConverter::default_value );
}

void GuiModelCustomConverter::Describe( TypeBuilder<GuiModelCustomConverter>& type )
{
    Explain( type, "What a function that the game has registered under this name makes of it." );
    type.Base<GuiModelConverter>().Field( "name", &GuiModelCustomConverter::name );
}

void GuiBind::Describe( TypeBuilder<GuiBind>& type )
{
    type.Field( "model_field", &GuiBind::model_field );
    type.Field( "converter", &GuiBind::converter );
}

} // namespace Vorl
