#pragma once

#include <functional>

#include <vorl/base/Map.h>
#include <vorl/data/Database.h>
#include <vorl/gui/definition/GuiKey.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class SerializationArchive;

/// A value as text is shown: numbers in as few digits as tell them.
UtfString GuiValueToText( const ValueVariant& value );

/// A value as a number; 0 where it is none.
float GuiValueToNumber( const ValueVariant& value );

/// Makes of a model's value what an item shows.
struct GuiModelConverter : SelfAware<GuiModelConverter>
{
    virtual ValueVariant Convert( const ValueVariant& value ) const = 0;

    static void Describe( TypeBuilder<GuiModelConverter>& ) {}
};

struct GuiModelToStringConverter : SelfAware<GuiModelToStringConverter, GuiModelConverter>
{
    ValueVariant Convert( const ValueVariant& value ) const override;
    static void Describe( TypeBuilder<GuiModelToStringConverter>& type );
};

/// The value as text, with another behind it.
struct GuiModelPostfixConverter : SelfAware<GuiModelPostfixConverter, GuiModelConverter>
{
    ValueVariant Convert( const ValueVariant& value ) const override;
    static void Describe( TypeBuilder<GuiModelPostfixConverter>& type );

    UtfString postfix;
};

/// 1 where the model has this value, else 0.
struct GuiModelCompareConverter : SelfAware<GuiModelCompareConverter, GuiModelConverter>
{
    ValueVariant Convert( const ValueVariant& modelValue ) const override;
    static void Describe( TypeBuilder<GuiModelCompareConverter>& type );

    UtfString value;
};

/// What a table has for the value as text.
struct GuiModelMapConverter : SelfAware<GuiModelMapConverter, GuiModelConverter>
{
    ValueVariant Convert( const ValueVariant& value ) const override;
    static void Describe( TypeBuilder<GuiModelMapConverter>& type );

    Map<UtfString, UtfString> map;
    UtfString default_value;
};

/// What a function of the program makes of the value.
struct GuiModelCustomConverter : SelfAware<GuiModelCustomConverter, GuiModelConverter>
{
    using Function = std::function<ValueVariant( const ValueVariant& )>;

    /// For the thread of the interface. An empty function takes the name back.
    static void Register( UtfStringView name, Function function );

    /// A name without function is reported, and the value stays as it is.
    ValueVariant Convert( const ValueVariant& value ) const override;
    static void Describe( TypeBuilder<GuiModelCustomConverter>& type );

    UtfString name;
};

/// Lets a field of the screen's model drive a key of an item. In a file:
///
///     bindings { content { model_field "gold"  converter { GuiModelPostfixConverter { postfix " coins" } } } }
struct GuiBind
{
    UtfString model_field;
    SharedPtr<GuiModelConverter> converter; ///< null for none

    static void Describe( TypeBuilder<GuiBind>& type );
};

/// By the keys that they drive.
using GuiBindings = FlatMap<UtfString, GuiBind>;

/// In a text each binding is a node of its name.
bool SerializeGuiBindings( SerializationArchive& archive, GuiBindings& bindings, const char* name );

} // namespace Vorl
