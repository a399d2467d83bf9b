#pragma once

#include <utility>

#include <platform/steam/Types.h>

namespace Steam
{

/// Where Steam delivers a record. It stays in its place, as Steam knows it by its address.
class Binding
{
public:
    Binding() = default;
    Binding( const Binding& ) = delete;
    Binding& operator=( const Binding& ) = delete;

    virtual void Deliver( const void* record, bool ioFailure ) = 0;

protected:
    ~Binding() = default;
};

/// Delivers the answers that were due when it was called. Handlers may start calls, and bind, rebind or
/// destroy any binding, their own included.
void SteamAPI_RunCallbacks();

void SteamAPI_RegisterCallback( Binding* binding, int callbackId );
void SteamAPI_UnregisterCallback( Binding* binding );
void SteamAPI_RegisterCallResult( Binding* binding, CallHandle call );
void SteamAPI_UnregisterCallResult( Binding* binding, CallHandle call );

/// Gives every notification of one kind to a member function, for as long as it lives:
///
///     CCallback<Shop, SteamInventoryFullUpdate_t> m_fullUpdate{ this, &Shop::OnFullUpdate };
template<class Owner, class Record>
class CCallback final : Binding
{
public:
    using Handler = void ( Owner::* )( const Record& );

    CCallback( Owner* owner, Handler handler )
        : m_owner( owner )
        , m_handler( handler )
    {
        if ( owner && handler )
            SteamAPI_RegisterCallback( this, Record::cId );
    }

    ~CCallback() { SteamAPI_UnregisterCallback( this ); }

private:
    void Deliver( const void* record, bool ) override
    {
        ( m_owner->*m_handler )( *static_cast<const Record*>( record ) );
    }

    Owner* m_owner;
    Handler m_handler;
};

/// Gives the answer to one call to a member function, unless it goes or takes another call first:
///
///     m_vote.Set( SteamUGC()->GetUserItemVote( id ), this, &Item::OnVote );
template<class Owner, class Record>
class CCallResult final : Binding
{
public:
    /// After an input/output failure the record is empty.
    using Handler = void ( Owner::* )( const Record&, bool ioFailure );

    ~CCallResult() { Cancel(); }

    void Set( CallHandle call, Owner* owner, Handler handler )
    {
        Cancel();
        m_call = call;
        m_owner = owner;
        m_handler = handler;
        if ( call )
            SteamAPI_RegisterCallResult( this, call );
    }

    /// Whether an answer is still to come.
    bool IsActive() const { return m_call != 0; }

private:
    void Cancel()
    {
        if ( m_call )
            SteamAPI_UnregisterCallResult( this, std::exchange( m_call, 0 ) );
    }

    void Deliver( const void* record, bool ioFailure ) override
    {
        m_call = 0;
        ( m_owner->*m_handler )( *static_cast<const Record*>( record ), ioFailure );
    }

    CallHandle m_call = 0;
    Owner* m_owner = nullptr;
    Handler m_handler = nullptr;
};

} // namespace Steam
