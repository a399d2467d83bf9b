#include <vorl/base/ListenerList.h>

#include <functional>
#include <stdexcept>
#include <string>
#include <utility>

#include <gtest/gtest.h>

using namespace Vorl;

namespace
{

struct Ear
{
    char name;
    std::function<void()> react;

    void Hear( std::string& heard )
    {
        heard += name;
        if ( react )
            std::exchange( react, {} )();
    }
};

} // namespace

TEST( ListenerList, ListenersComeAndGoDuringACall )
{
    struct Case
    {
        const char* what;
        std::function<void( ListenerList<Ear>& list, Ear ( &ears )[4], std::string& heard )> react; ///< of b
        const char* heard; ///< in the round in which b reacts, and in the next
    };

    const Case cases[] = {
        { "nothing", []( auto&, auto&, auto& ) {}, "abc abc" },
        { "itself goes", []( auto& list, auto& ears, auto& ) { list.Remove( ears[1] ); }, "abc ac" },
        { "an earlier one goes", []( auto& list, auto& ears, auto& ) { list.Remove( ears[0] ); }, "abc bc" },
        { "a later one goes", []( auto& list, auto& ears, auto& ) { list.Remove( ears[2] ); }, "ab ab" },
        { "another comes", []( auto& list, auto& ears, auto& ) { list.Add( ears[3] ); }, "abc abcd" },
        { "a later one goes and comes back",
            []( auto& list, auto& ears, auto& )
            {
                list.Remove( ears[2] );
                list.Add( ears[2] );
            },
            "ab abc" },
        { "a round within, in which an earlier one removes all",
            []( auto& list, auto& ears, auto& heard )
            {
                ears[0].react = [&]
                {
                    for ( Ear& ear : ears )
                        list.Remove( ear );
                    list.Add( ears[3] );
                };
                list.Call( &Ear::Hear, heard );
            },
            "aba d" },
        { "the round ends early", []( auto&, auto&, auto& ) { throw std::runtime_error( "" ); }, "ab abc" },
    };
    for ( const Case& each : cases )
    {
        SCOPED_TRACE( each.what );
        ListenerList<Ear> list;
        std::string heard;
        Ear ears[] = { { 'a' }, { 'b' }, { 'c' }, { 'd' } };
        ears[1].react = [&] { each.react( list, ears, heard ); };
        for ( int i = 0; i < 3; ++i )
            list.Add( ears[i] );
        try
        {
            list.Call( &Ear::Hear, heard );
        }
        catch ( const std::runtime_error& )
        {
        }
        heard += ' ';
        list.Call( &Ear::Hear, heard );
        EXPECT_EQ( heard, each.heard );
    }
}
