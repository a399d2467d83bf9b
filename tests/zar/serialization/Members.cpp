#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>

#include "Hero.h"

using namespace Vorl;

namespace
{

using Mode = SerializationArchive::Mode;

struct Statue
{
    int height = 0;
    Math::Transform place;
    SharedPtr<const Item> model;
    int visitors = 0;

    static void Describe( TypeBuilder<Statue>& type )
    {
        type.KnownAs<"Statue">().RestIsRunTime();
        type.Field( "scale", &Statue::place, &Math::Transform::scale );
        type.Field( "height", &Statue::height ).Flags( FF_MARKED );
        type.Field( "model", &Statue::model );
    }
};

/// Stores more than fields, which classes derived from it have as well.
struct Vault
{
    int gold = 0;

    static bool Serialize( SerializationArchive& archive, Vault& vault )
    {
        archive.Serialize( "gold", vault.gold );
        return true;
    }

    static void Describe( TypeBuilder<Vault>& type ) { type.Serializer<&Serialize>(); }
};

struct Bank : Vault
{
    int clerks = 0;

    static void Describe( TypeBuilder<Bank>& type )
    {
        type.Base<Vault>();
        type.Field( "clerks", &Bank::clerks );
    }
};

struct Branch : Bank
{
    static void Describe( TypeBuilder<Branch>& type ) { type.Base<Bank>(); }
};

struct Forgotten
{
    int value = 0;

    static void Describe( TypeBuilder<Forgotten>& type ) { type.Field( "value", &Forgotten::value ); }
};

const bool s_filed = FileTypes<Statue, Vault, Bank, Branch>();

/// The parameter says whether values go through a text or through bytes.
class Members : public testing::TestWithParam<bool>
{
protected:
    Members() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    template<class T>
    bool Serialize( Mode mode, T& value )
    {
        m_stream.Seek( 0, SeekOrigin::Start );
        return GetParam() ? TextSerializer( m_tree, mode ).Serialize( "value", value )
                          : BinarySerializer( m_stream, mode ).Serialize( "value", value );
    }

    template<class T>
    T StoreAndLoad( T value )
    {
        m_tree = {};
        T loaded;
        EXPECT_TRUE( Serialize( Mode::Writing, value ) );
        EXPECT_TRUE( Serialize( Mode::Reading, loaded ) );
        return loaded;
    }

    ReportRecorder m_reports;
    PTree m_tree;
    MemoryStream m_stream;
};

INSTANTIATE_TEST_SUITE_P( Archives, Members, testing::Bool() );

} // namespace

TEST_P( Members, ThatAreFieldsComeBackAndNoOthers )
{
    Statue statue{ .height = 3, .model = MakeShared<Sword>(), .visitors = 9 };
    statue.place.scale = statue.place.position = { 1, 2, 3 };
    const Statue loaded = StoreAndLoad( statue );
    EXPECT_EQ( loaded.height, 3 );
    EXPECT_EQ( loaded.place.scale, statue.place.scale );
    ASSERT_TRUE( loaded.model );
    EXPECT_STREQ( loaded.model->GetTypeName(), "Sword" );
    EXPECT_EQ( loaded.place.position, Math::Transform().position );
    EXPECT_EQ( loaded.visitors, 0 );
}

TEST_P( Members, OfABaseWithItsOwnSerializerComeBack )
{
    Branch branch;
    branch.gold = 5;
    branch.clerks = 2;
    branch = StoreAndLoad( branch );
    EXPECT_EQ( branch.gold, 5 );
    EXPECT_EQ( branch.clerks, 2 );
}

TEST_P( Members, SmartPointersAreStoredByThemselvesAsInFields )
{
    const SharedPtr<Item> sword = MakeShared<Sword>();
    sword->weight = 4;
    const SharedPtr<Item> loaded = StoreAndLoad( sword );
    ASSERT_TRUE( loaded );
    EXPECT_STREQ( loaded->GetTypeName(), "Sword" );
    EXPECT_EQ( loaded->weight, 4 );
    EXPECT_EQ( *StoreAndLoad( MakeUnique<int>( 5 ) ), 5 );
    EXPECT_FALSE( StoreAndLoad( SharedPtr<Item>() ) );
}

TEST_P( Members, ThatPassForTheirBaseAreNotStoredAsIt )
{
    struct Dagger : Sword
    {
    };

    SharedPtr<Item> dagger = MakeShared<Dagger>();
    EXPECT_FALSE( Serialize( Mode::Writing, dagger ) );
    EXPECT_THAT( m_reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "SelfAware" ) ) );
}

TEST( Members, OfAStructThatNobodyFiledAreMissedOnce )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    Vector<Forgotten> values( 2 );
    PTree tree;
    TextSerializer( tree, Mode::Writing ).Serialize( "values", values );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::ElementsAre( testing::HasSubstr( "nothing of `Forgotten` is stored" ) ) );
}
