#pragma once

#include <vorl/action/CompositeAction.h>
#include <vorl/base/Map.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// Says which inputs drive which named actions. It is plain data that comes from a file or is made in code;
/// an ActionMapper gives the actions their values.
///
///     map.AddKeyAxis( "forward_backward", 'S', 'W' );
///     map.SetStickAction( "forward_backward", PAD_LEFT, 1 );
///
/// Keys and buttons go by their input codes; axis 0 is the horizontal one. An empty name binds nothing.
class ActionMap : public SelfAware<ActionMap>
{
public:
    struct KeyActionInfo
    {
        UtfString actionName;
        float value = 1; ///< while the key is held

        static void Describe( TypeBuilder<KeyActionInfo>& type );
    };

    struct StickKey
    {
        std::int32_t stickNo = 0;
        std::int32_t axis = 0;

        auto operator<=>( const StickKey& ) const = default;
        static void Describe( TypeBuilder<StickKey>& type );
    };

    /// A composite and the action that it gives its value to. A copy has a composite of its own.
    struct CompositePair
    {
        UtfString name;
        SharedPtr<CompositeAction> compositeAction;

        CompositePair() = default;
        CompositePair( const CompositePair& other );
        CompositePair( CompositePair&& ) = default;

        CompositePair& operator=( const CompositePair& other ) { return *this = CompositePair( other ); }

        CompositePair& operator=( CompositePair&& ) = default;
        static void Describe( TypeBuilder<CompositePair>& type );
    };

    /// A key may drive several actions, and several keys one.
    void AddKeyAction( UtfStringView name, std::int32_t code, float value = 1 );
    void AddKeyAxis( UtfStringView name, std::int32_t negativeCode, std::int32_t positiveCode );

    // Each of these inputs drives one action: the last one set.
    void SetStickAction( UtfStringView name, std::int32_t stick, std::int32_t axis );

    void SetMouseAxisAction( UtfStringView name, std::int32_t axis ) { m_mouseAxisActions[axis] = name; }

    void SetMouseAbsoluteAction( UtfStringView name, std::int32_t axis )
    {
        m_mouseAbsoluteActions[axis] = name;
    }

    void SetMouseWheelAction( UtfStringView name ) { m_mouseWheelAction = name; }

    /// Keeps a copy, last in the list and in place of one of that name. False when its class is not registered.
    bool AddCompositeAction( UtfStringView name, const CompositeAction& composite );

    bool HasNoKeyBinding( UtfStringView name ) const;

    static void Describe( TypeBuilder<ActionMap>& type );

    UnorderedMap<std::int32_t, Vector<KeyActionInfo>> m_keyActions;
    Map<StickKey, UtfString> m_stickActions;
    UnorderedMap<std::int32_t, UtfString> m_triggerActions;
    Vector<UtfString> m_mouseAxisActions = Vector<UtfString>( 2 );
    Vector<UtfString> m_mouseAbsoluteActions = Vector<UtfString>( 2 );
    Vector<CompositePair> m_composites;
    UtfString m_mouseWheelAction;
    FlatSet<StringHash> m_nonBlockingActions; ///< they leave their inputs to other mappers too
};

} // namespace Vorl
