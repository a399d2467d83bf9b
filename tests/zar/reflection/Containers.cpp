#include <vorl/reflection/ContainerTypes.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

using namespace Vorl;

static_assert( UtfStringView( GetTypeName<UnorderedMap<int, Vector<SharedPtr<UtfString>>>>() ) ==
               "UnorderedMap_intVector_String2" );
static_assert( UtfStringView( GetTypeName<SmallVector<float, 32>>() ) == "SmallVector_32float" );
static_assert( UtfStringView( GetTypeName<MapEntry<int, Deque<float>>>() ) == "Pair_int_Deque_float" );
static_assert( UtfStringView( GetTypeName<std::pair<int, float>>() ) == "Pair_intfloat" );
static_assert( UtfStringView( GetTypeName<Variant<int, float>>() ) == "Variant_intfloat" );

TEST( Containers, Smoke )
{
    TypeRegistry registry;
    const Type* type = registry.GetType<Map<UtfString, UtfString>>();
    EXPECT_TRUE( type->GetAccessor() );
    registry.GetType<Vector<UniquePtr<int>>>();
    registry.GetType<List<UniquePtr<int>>>();
    registry.GetType<Deque<UniquePtr<int>>>();
    registry.GetType<FlatMap<int, UniquePtr<int>>>();
    registry.GetType<Map<int, UniquePtr<int>>>();
    registry.GetType<UnorderedMap<int, UniquePtr<int>>>();
    registry.GetType<UnorderedSet<int>>();
    registry.GetType<FlatSet<UtfString>>();
    registry.GetType<SmallVector<int, 4>>();
    registry.GetType<Variant<int, UtfString>>();
}
