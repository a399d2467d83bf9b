#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/event/EntityEventBase.h>

namespace Vorl
{

/// Sets an entry of the entity's database. An entity without one gets one.
struct SetDatabaseFloatEntryRequest : EntityEventBase
{
    UtfString key;
    float value = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &SetDatabaseFloatEntryRequest::entity );
        add( "GetKey", &SetDatabaseFloatEntryRequest::key );
        add( "GetValue", &SetDatabaseFloatEntryRequest::value );
    }
};

/// Sets an entry to a whole number.
struct SetDatabaseIntEntryRequest : EntityEventBase
{
    UtfString key;
    int value = 0;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &SetDatabaseIntEntryRequest::entity );
        add( "GetKey", &SetDatabaseIntEntryRequest::key );
        add( "GetValue", &SetDatabaseIntEntryRequest::value );
    }
};

/// Sets an entry to a text.
struct SetDatabaseStringEntryRequest : EntityEventBase
{
    UtfString key;
    UtfString value;

    static void ListMembers( auto& add )
    {
        add( "GetEntity", &SetDatabaseStringEntryRequest::entity );
        add( "GetKey", &SetDatabaseStringEntryRequest::key );
        add( "GetValue", &SetDatabaseStringEntryRequest::value );
    }
};

} // namespace Vorl
