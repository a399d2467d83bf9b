#include <vorl/serialization/TextSerializer.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

using namespace Vorl;

namespace
{

struct Weapon
{
    UtfString name;
    int damage = 1;
    float range = 2.5f;
    bool loud = true;

    static void Describe( TypeBuilder<Weapon>& type )
    {
        type.Field( "name", &Weapon::name );
        type.Field( "damage", &Weapon::damage );
        type.Field( "range", &Weapon::range );
        type.Field( "loud", &Weapon::loud );
    }
};

} // namespace

TEST( TextSerializer, StoresDescribedFields )
{
    RegisterType<Weapon>( GetTypeRegistry() );
    Weapon weapon{ "saw", 7, 0.1f, false };
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "weapon", weapon );
    EXPECT_EQ( tree.GetValueView( "weapon.range", "" ), "0.100000001" );

    Weapon read;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "weapon", read ) );
    EXPECT_EQ( read.name, "saw" );
    EXPECT_EQ( read.damage, 7 );
    EXPECT_EQ( read.range, 0.1f );
    EXPECT_FALSE( read.loud );
}
