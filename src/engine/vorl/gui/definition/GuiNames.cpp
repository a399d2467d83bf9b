#include <vorl/gui/definition/GuiNames.h>

#include <vorl/gui/definition/GuiKeyForms.h>

namespace Vorl
{

static constexpr const char* cAlignmentNames[] = {
    "top_left", "top", "top_right", "right", "bottom_right", "bottom", "bottom_left", "left", "center" };

static constexpr const char* cInputCodeNames[] = { "Right", "Down", "Left", "Up", "Accept", "Cancel",
    "Alter_1", "Alter_2", "LB", "RB", "LeftTrigger", "RightTrigger", "Lmb", "LmbDouble", "Mmb", "Rmb" };

GuiAlignment GuiAlignmentFromName( UtfStringView name )
{
    GuiAlignment alignment = GuiAlignment::TopLeft;
    if ( !ValueFromName( cAlignmentNames, name, alignment ) && !name.empty() && IsLoggingEnabled() )
        LogWithLocation( Message( "ERROR: Unsupported alignment type: ", name ) );
    return alignment;
}

const char* GuiAlignmentName( GuiAlignment alignment )
{
    return NameOfValue( cAlignmentNames, alignment, cAlignmentNames[0] );
}

Math::Vector2 GetAlignmentPoint( GuiAlignment alignment )
{
    static constexpr Math::Vector2 cPoints[] = { { 0, 0 }, { 0.5f, 0 }, { 1, 0 }, { 1, 0.5f }, { 1, 1 },
        { 0.5f, 1 }, { 0, 1 }, { 0, 0.5f }, { 0.5f, 0.5f } };
    return std::size_t( alignment ) < std::size( cPoints ) ? cPoints[std::size_t( alignment )] : cPoints[0];
}

bool SerializeGuiAlignment( SerializationArchive& archive, GuiAlignment& alignment, const char* name )
{
    return SerializeAsText<GuiForm::Alignment>( archive, alignment, name );
}

bool GuiInputCodeFromName( UtfStringView name, GuiInputCode& code )
{
    return ValueFromName( cInputCodeNames, name, code );
}

const char* GuiInputCodeName( GuiInputCode code )
{
    return NameOfValue( cInputCodeNames, code, "undefined" );
}

} // namespace Vorl
