#pragma once

#include <algorithm>
#include <functional>

#include <vorl/action/CompositeOrder.h>
#include <vorl/action/InputSource.h>

namespace Vorl
{

/// An action map with the values of its actions. It lies on an ActionMapperStack, which feeds it once a frame:
///
///     GetActionMapperStack( "" )->AddMapper( "walking", mapper );
///     ...
///     position += forward * mapper->GetValue( "forward_backward" );
///     if ( mapper->HasActionChanged( "jump" ) && mapper->IsActionActive( "jump" ) ) ...
///
/// An action has the strongest value of the inputs that are bound to it, and of its composite.
class ActionMapper : public SelfAware<ActionMapper, ActionMap>
{
public:
    /// Sees each value before it counts. What it makes of it counts instead when it answers true.
    using ValueHook = std::function<bool( ActionMapper* mapper, UtfStringView action, float& value )>;

    ActionMapper() = default;

    explicit ActionMapper( const ActionMap& map ) { ActionMap::operator=( map ); }

    // Reading. An action that never had a value is 0 and has not changed.

    float GetValue( StringHash action ) const;

    bool IsActionActive( StringHash action ) const { return std::abs( GetValue( action ) ) > 0; }

    /// Since the frame before. Its first value is a change too.
    bool HasActionChanged( StringHash action ) const;

    /// The value of this frame (0) or of the one before (1); false when it had none.
    bool FindValue( StringHash action, int frame, float& value ) const;

    /// Whether the inputs of an action are kept from the mappers below.
    bool IsBlocking( StringHash action ) const { return !m_nonBlockingActions.contains( action ); }

    bool IsEnabled() const { return m_isEnabled; }

    /// A disabled mapper takes no input, and lets go of what it holds.
    void SetEnabled( bool enabled );

    // Writing

    /// It stays, unless an input or a composite drives the action.
    void SetValue( UtfStringView action, float value );

    /// What one input gives an action, from the next ComputeValues on.
    void SetSourceValue( UtfStringView action, float value, InputSource source );

    // What a mapper may override. The inputs answer whether they were consumed.

    /// Once a frame, when all values are known.
    virtual void Update( float /*seconds*/ ) {}

    virtual bool OnStickAxis( std::int32_t stick, std::int32_t axis, float value );
    virtual bool OnKey( std::int32_t code, bool pressed );
    virtual bool OnTrigger( std::int32_t trigger, float value );
    virtual bool OnMouseAxis( std::int32_t axis, float value );
    virtual bool OnMouseAbsolute( std::int32_t axis, float value );
    virtual bool OnMouseWheel( float value );

    // A frame, as the stack drives it

    /// The values become those of the frame before; movements of mouse and wheel go back to 0.
    void BeginFrame();

    /// Calls the operation for the input, and holds it until it is released.
    bool Offer( InputSource input, float value );

    /// Gives 0 for an input that it holds.
    void Release( InputSource input );
    void ReleaseAll();

    bool Holds( InputSource input ) const { return std::ranges::find( m_held, input ) != m_held.end(); }

    /// Gives it a key that has been down all the time, so that nothing looks newly pressed.
    void ResumeKey( InputSource key, const ValueHook& hook );

    /// Gives each action the value that follows from its inputs and its composite.
    void ComputeValues( float seconds, const ValueHook& hook = {} );

    static void Describe( TypeBuilder<ActionMapper>& type );

private:
    struct SourceValue
    {
        float value;
        InputSource source;
    };

    struct Action
    {
        UtfString name;
        Vector<SourceValue> sources; ///< the one that was told last at the end
        std::optional<float> values[2];
        std::optional<float> composite; ///< its last result

        float GetStrongestSource() const;
    };

    Action& GetAction( UtfStringView name );
    bool Tell( InputSource input, float value );

    /// For the inputs that drive one action; false when none is named.
    bool Drive( const UtfString& action, float value, InputSource source );

    Map<StringHash, Action> m_actions;
    Vector<InputSource> m_held;
    CompositeOrder m_order;
    bool m_isEnabled = true;
};

} // namespace Vorl
