#include <vorl/reflection/TypeBuilder.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

using namespace Vorl;

struct Base : SelfAware<Base>
{
    int a = 0;

    static void Describe( TypeBuilder<Base>& type ) { type.Field( "a", &Base::a ); }
};

TEST( Reflection, Smoke )
{
    TypeRegistry registry;
    EXPECT_EQ( registry.GetTypes().size(), 13 );
    RegisterType<Base>( registry );
}
