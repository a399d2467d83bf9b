#pragma once

#include <algorithm>
#include <cmath>

#include <platform/xaudio2/XAudio2.h>
#include <platform/xaudio2/detail/Engine.h>
#include <platform/xaudio2/detail/Send.h>

namespace XAudio2
{

/// What the engine knows of a voice of any kind.
class Node
{
public:
    /// The mastering voice has no destination, and as many outputs as inputs.
    Node( IXAudio2Voice* handle, UINT32 channels, UINT32 stage, Node* destination )
        : handle( handle )
        , stage( stage )
        , destination( destination )
        , send( channels, destination ? destination->send.GetInputs() : channels )
    {
    }

    virtual ~Node() = default;

    IXAudio2Voice* const handle;
    const UINT32 stage;
    Node* destination; ///< null once that is destroyed
    Send send;
    Planes input; ///< what other voices have sent in this block
};

/// The calls that all kinds of voices have.
template<class Interface>
class Voice
    : public Interface
    , public Node
{
public:
    Voice( Engine& engine, UINT32 channels, UINT32 rate, UINT32 stage, Node* destination )
        : Node( this, channels, stage, destination )
        , m_engine( engine )
        , m_sendsTo( destination ? destination->handle : nullptr )
        , m_rate( rate )
    {
    }

    void GetVoiceDetails( XAUDIO2_VOICE_DETAILS* details ) override
    {
        *details = { UINT32( send.GetInputs() ), m_rate };
    }

    HRESULT SetVolume( float volume ) override
    {
        if ( !IsLevel( volume ) )
            return m_engine.Refuse( "SetVolume" );
        send.SetVolume( volume );
        return S_OK;
    }

    void GetVolume( float* volume ) override { *volume = send.GetVolume(); }

    HRESULT SetFilterParameters( const XAUDIO2_FILTER_PARAMETERS* filter ) override
    {
        // Beyond these the filter would swing up.
        if ( !( filter->Frequency >= 0 && filter->Frequency <= 1 && filter->OneOverQ > 0 &&
                 filter->OneOverQ <= 1.5f ) )
            return m_engine.Refuse( "SetFilterParameters" );
        send.SetFilter( filter->Frequency, filter->OneOverQ );
        return S_OK;
    }

    HRESULT SetOutputMatrix( IXAudio2Voice* to, UINT32 inputs, UINT32 outputs, const float* levels ) override
    {
        if ( ( to && to != m_sendsTo ) || inputs != send.GetInputs() || outputs != send.GetOutputs() ||
             !std::all_of( levels, levels + inputs * outputs, &IsLevel ) )
            return m_engine.Refuse( "SetOutputMatrix" );
        send.SetLevels( { levels, inputs * outputs } );
        return S_OK;
    }

    void DestroyVoice() override { m_engine.Destroy( this ); }

protected:
    static bool IsLevel( float level ) { return std::abs( level ) <= float( 1 << 24 ); }

    Engine& m_engine;
    const IXAudio2Voice* const m_sendsTo;
    std::atomic<UINT32> m_rate;
};

} // namespace XAudio2
