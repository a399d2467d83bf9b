#include <algorithm>

#include <gtest/gtest.h>

#include <vorl/config/ConfigVarRegistry.h>
#include <vorl/config/ConfigVariableBase.h>

namespace Vorl
{

// What the console shows as a default can be typed in again, with commas between the parts of a vector.
TEST( FiledVariables, EachTakesItsDefaultAsText )
{
    const Vector<ConfigVariableBase*> variables = GetConfigVarRegistry()->GetVariables();
    ASSERT_FALSE( variables.empty() );
    for ( const ConfigVariableBase* variable : variables )
    {
        std::string text = variable->DefaultToString().c_str();
        std::ranges::replace( text, ' ', ',' );
        EXPECT_TRUE( variable->HasValue( text.c_str() ) ) << variable->GetName().c_str() << " " << text;
    }
}

} // namespace Vorl
