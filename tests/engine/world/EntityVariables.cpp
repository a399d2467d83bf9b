#include <gtest/gtest.h>

#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/reflection/Attribute.h>

namespace Vorl
{
namespace
{

TEST( EntityVariables, AreFoundByNameWithTheirDefaults )
{
    const std::pair<const char*, const char*> defaults[] = {
        { "r_show_ent_bounds", "4294967295" }, // none
        { "r_debug_camera_frustum", "" },
        { "enable_components_access_checker", "1" },
    };
    for ( const auto& [name, text] : defaults )
    {
        const ConfigVariableBase* const variable = GetConfigVarRegistry()->Find( name );
        ASSERT_TRUE( variable ) << name;
        EXPECT_EQ( variable->DefaultToString(), text );
    }
}

TEST( EntityVariables, VibrationHasANameForTheMenu )
{
    const auto& attributes = GetConfigVarRegistry()->Find( "vibration" )->GetAttributes();
    ASSERT_EQ( attributes.size(), 1 );
    const auto* const name = dynamic_cast<const DisplayNameAttribute*>( attributes[0].get() );
    ASSERT_TRUE( name );
    EXPECT_EQ( name->value, "gui/menu/settings/vibration" );
}

} // namespace
} // namespace Vorl
