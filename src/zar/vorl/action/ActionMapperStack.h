#pragma once

#include <vorl/action/ActionMapper.h>
#include <vorl/action/ControllerInputs.h>

namespace Vorl
{

/// The layers of a stack. What lies in a higher one is on top, whenever it came.
enum ActionLayer : int
{
    ACTION_LAYER_GAME = 0,
    ACTION_LAYER_MENU = 1
};

/// The mappers that one player's input goes through: each input is offered to them from the top down, until one
/// consumes it. The application keeps and updates a stack for each player (ActionStacks.h); one also works alone:
///
///     ActionMapperStack stack;
///     context.AddInputListener( &stack.GetListener() );
///     stack.AddMapper( "camera", MakeShared<FreeLookCameraActionMapper>() );
///     stack.Update( seconds );
///
/// For one thread at a time. Mappers may come and go during an update.
class ActionMapperStack
{
public:
    /// Lays a mapper on top of its layer.
    void AddMapper( UtfStringView name, SharedPtr<ActionMapper> mapper, int layer = ACTION_LAYER_GAME );

    /// For a mapper that has come since the last update, and is read before the next: it gets what nobody has
    /// consumed in that frame.
    void CatchUp( ActionMapper& mapper );

    /// Takes the lowest of that name off, if there is one. It lets go of all that it holds.
    void RemoveMapper( StringHash name );

    /// The lowest of that name, or null.
    ActionMapper* FindMapper( StringHash name ) const;

    /// The controllers that it hears; until then all.
    void SetControllers( Vector<ControllerId> controllers ) { m_controllers = std::move( controllers ); }

    void SetValueHook( ActionMapper::ValueHook hook ) { m_valueHook = std::move( hook ); }

    InputListener& GetListener() { return m_inputs; }

    /// Gives the mappers the values of a new frame. What the stack above has consumed in it does not reach them.
    void Update( float seconds, const ActionMapperStack* above = nullptr );

    static void Describe( TypeBuilder<ActionMapperStack>& type );

private:
    struct Entry
    {
        SharedPtr<ActionMapper> mapper;
        StringHash name;
        int layer;
    };

    struct HeldKey
    {
        StringHash mapper;
        InputSource key;

        bool operator==( const HeldKey& ) const = default;
    };

    void NoteKey( InputSource key );
    void ResumeKeys( const Entry& entry );

    bool Hears( const ControllerId& controller ) const;
    bool HasConsumed( const ControllerInputs::State& state ) const;

    /// Offers an input, or without a value releases it.
    void Pass( InputSource input, std::optional<float> value );

    template<class Function>
    void VisitFromTop( Function function );

    Vector<Entry> m_entries;                   ///< from the bottom up
    Vector<SharedPtr<ActionMapper>> m_visited; ///< those of the update under way; null for one that has gone
    ControllerInputs m_inputs;
    Vector<InputSource> m_consumed;                   ///< in the last update
    Vector<std::pair<InputSource, float>> m_leftOver; ///< offered in it, and not consumed
    Vector<HeldKey> m_heldKeys; ///< until they are released, also when the mapper lets go of them
    std::optional<Vector<ControllerId>> m_controllers;
    ActionMapper::ValueHook m_valueHook;
};

} // namespace Vorl
