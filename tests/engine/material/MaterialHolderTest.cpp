#include <vorl/material/MaterialHolder.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;

namespace
{
struct Stone final : SelfAware<Stone, Resource>
{
    using SelfAware::SelfAware;
};
} // namespace

TEST( MaterialHolder, IsStoredAsTheNameOfItsMaterial )
{
    const ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    const Type* const type = GetTypeRegistry().FindTypeByName( "MaterialHolder" );
    ASSERT_TRUE( type );
    EXPECT_EQ( type->GetHash(), TypeHash( 0x1E5026BE ) );
    EXPECT_STREQ( type->GetBaseType()->GetName(), "ResourceHolderBase" );

    MaterialHolder holder;
    holder.resource = MakeShared<Stone>( "stone" );
    PTree tree;
    EXPECT_TRUE( TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "material", holder ) );
    EXPECT_EQ( tree.begin()->first, "material" );
    EXPECT_EQ( tree.begin()->second.GetValue(), "stone" );
}
