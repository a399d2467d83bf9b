#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/BinarySerializer.h>

// What a program has saved as bytes is read by its next version, which may store other things.

using namespace Vorl;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

using Mode = BinarySerializer::Mode;
using Values = std::vector<std::pair<const char*, int>>;

enum class Weapon
{
    Bow,
    Sword
};

void Describe( TypeBuilder<Weapon>& type )
{
    type.ValuesUpTo<Weapon::Sword>();
}

struct Ware
{
    static bool Serialize( SerializationArchive& archive, Ware& ware )
    {
        if ( s_hasRange )
            archive.Serialize( "range", ware.range );
        archive.Serialize( "price", ware.price );
        return true;
    }

    static void Describe( TypeBuilder<Ware>& type ) { type.Serializer<&Serialize>(); }

    int range = 1;
    int price = 2;
    inline static bool s_hasRange = false;
};

struct Shop
{
    Vector<Ware> wares;
    Weapon weapon = Weapon::Sword;

    static void Describe( TypeBuilder<Shop>& type )
    {
        type.Field( "wares", &Shop::wares );
        type.Field( "weapon", &Shop::weapon );
    }
};

/// With a field that its own code stores.
struct Door
{
    static bool SerializeMask( SerializationArchive& archive, std::uint32_t& mask, const char* name )
    {
        std::uint64_t wide = mask;
        if ( !s_isWide )
            archive.Serialize( name, mask );
        else if ( archive.Serialize( name, wide ) )
            mask = std::uint32_t( wide );
        return true;
    }

    static void Describe( TypeBuilder<Door>& type )
    {
        type.Field( "mask", &Door::mask ).Serializer<&SerializeMask>();
        type.Field( "width", &Door::width );
    }

    std::uint32_t mask = 0;
    int width = 0;
    inline static bool s_isWide = false;
};

const bool s_filed = FileTypes<Weapon, Ware, Shop, Door>();

class CheckedValues : public testing::Test
{
protected:
    CheckedValues() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    bool Run( Mode mode, const std::function<void( SerializationArchive& )>& serialize,
        const Vector<const Type*>& types = {} )
    {
        m_stream.Seek( 0, SeekOrigin::Start );
        BinarySerializer archive( m_stream, mode );
        return archive.TrySerialize(
            [&] { archive.SerializeChecked( [&] { serialize( archive ); }, types ); } );
    }

    bool RunCode( Mode mode, Values& values )
    {
        return Run( mode,
            [&]( SerializationArchive& archive )
            {
                const AskerScope code( archive );
                for ( auto& [name, value] : values )
                    archive.Serialize( name, value );
            } );
    }

    bool RunShop( Mode mode, Shop& shop )
    {
        return Run( mode, [&]( SerializationArchive& archive ) { archive.Serialize( "shop", shop ); },
            { GetTypeRegistry().GetType<Shop>() } );
    }

    ReportRecorder m_reports;
    MemoryStream m_stream;
};

TEST_F( CheckedValues, OfCodeAreReadOnlyAsWhatTheyWere )
{
    Values saved{ { "kills", 1 }, { "step", 2 } };
    ASSERT_TRUE( RunCode( Mode::Writing, saved ) );

    const struct
    {
        Values before;
        std::vector<int> after;
        bool isRead;
    } cases[] = {
        { { { "kills", 0 }, { "step", 0 } }, { 1, 2 }, true },
        { { { "kills", 0 }, { "step", 0 }, { "gold", 9 } }, { 1, 2, 9 }, true },
        { { { "kills", 0 } }, { 1 }, true },
        { { { "gold", 9 }, { "kills", 0 }, { "step", 0 } }, { 9, 0, 0 }, false },
        { { { "kills", 0 }, { "gold", 9 }, { "step", 0 } }, { 1, 9, 0 }, false },
        { { { "step", 0 }, { "kills", 0 } }, { 0, 0 }, false },
    };

    for ( auto [values, after, isRead] : cases )
    {
        EXPECT_EQ( RunCode( Mode::Reading, values ), isRead );
        std::vector<int> numbers;
        for ( const auto& [name, value] : values )
            numbers.push_back( value );
        EXPECT_EQ( numbers, after );
        EXPECT_EQ( m_reports.TakeAssertions().size(), isRead ? 0u : 1u );
    }
    EXPECT_FALSE( Run( Mode::Reading,
        []( SerializationArchive& archive )
        {
            const AskerScope code( archive );
            float kills;
            archive.Serialize( "kills", kills );
        } ) );
    EXPECT_THAT( m_reports.TakeAssertions(), ElementsAre( HasSubstr( "`kills` is not what was saved" ) ) );
}

TEST_F( CheckedValues, OfATypesOwnSerializer )
{
    Shop shop{ Vector<Ware>( 2 ) };
    shop.wares[1].price = 5;
    ASSERT_TRUE( RunShop( Mode::Writing, shop ) );
    Shop loaded;
    EXPECT_TRUE( RunShop( Mode::Reading, loaded ) );
    EXPECT_EQ( loaded.wares.at( 1 ).price, 5 );

    Ware::s_hasRange = true;
    Shop next;
    EXPECT_FALSE( RunShop( Mode::Reading, next ) );
    Ware::s_hasRange = false;
    EXPECT_TRUE( next.wares.empty() );
    EXPECT_THAT( m_reports.TakeAssertions(), ElementsAre( HasSubstr( "`range` is not what was saved" ) ) );
}

TEST_F( CheckedValues, OfAFieldsOwnSerializer )
{
    for ( const bool wasWide : { false, true } )
        for ( const bool isWide : { false, true } )
        {
            Door saved{ 5, 20 }, loaded;
            const auto run = [&]( Mode mode, Door& door )
            {
                return Run( mode, [&]( SerializationArchive& archive ) { archive.Serialize( "door", door ); },
                    { GetTypeRegistry().GetType<Door>() } );
            };
            Door::s_isWide = wasWide;
            EXPECT_TRUE( run( Mode::Writing, saved ) );
            Door::s_isWide = isWide;
            EXPECT_EQ( run( Mode::Reading, loaded ), wasWide == isWide );
            EXPECT_EQ( loaded.width, wasWide == isWide ? 20 : 0 );
            EXPECT_EQ( m_reports.TakeAssertions().size(), wasWide == isWide ? 0u : 1u );
        }
}

TEST_F( CheckedValues, OfEnumerationsMayGetNewOnes )
{
    Shop shop;
    ASSERT_TRUE( RunShop( Mode::Writing, shop ) );
    EnumInfo& info = GetTypeRegistry().EditType<Weapon>().EditEnumInfo();
    const EnumInfo former = info;
    info.m_values = { { "None", -1 }, { "Sword", 1 }, { "Axe", 7 }, { "Bow", 0 } };
    Shop loaded{ .weapon = Weapon::Bow };
    EXPECT_TRUE( RunShop( Mode::Reading, loaded ) );
    EXPECT_EQ( loaded.weapon, Weapon::Sword );

    info.m_values = { { "Axe", 0 }, { "Bow", 1 }, { "Sword", 2 } };
    EXPECT_FALSE( RunShop( Mode::Reading, loaded ) );
    info = former;
    EXPECT_THAT(
        m_reports.TakeAssertions(), ElementsAre( HasSubstr( "the values of `Weapon` have changed" ) ) );
}

} // namespace
