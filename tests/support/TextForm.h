#pragma once

#include <gmock/gmock.h>

#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/serialization/TextSerializer.h>

/// Values from and to the text of data files, for tests of what a type stores.
namespace Vorl
{

inline PTree ParseKvp( const std::string& text )
{
    PTree tree;
    EXPECT_TRUE( PTreeReaderKvp( tree ).Read( text ) );
    return tree;
}

/// The text is what stands between the value's braces.
template<class T>
T FromText( const std::string& text )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    const PTree tree = ParseKvp( "value\n{\n" + text + "\n}" );
    T value;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "value", value ) );
    return value;
}

template<class T>
PTree ToTree( T& value )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    PTree tree;
    EXPECT_TRUE( TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "value", value ) );
    return tree;
}

/// What is stored for a field.
template<class T>
std::string StoredText( T&& value, const std::string& field )
{
    return ToTree( value ).GetValue( "value." + field, "(missing)" ).c_str();
}

/// What comes back when a value is saved and loaded.
template<class T>
T Reloaded( T& value )
{
    const PTree tree = ToTree( value );
    T loaded;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "value", loaded ) );
    return loaded;
}

} // namespace Vorl
