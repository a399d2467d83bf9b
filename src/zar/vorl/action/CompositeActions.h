#pragma once

#include <vorl/action/CompositeAction.h>

/// The kinds of composite actions:
///
///     map.AddCompositeAction( "strafe", CompositeAndAction( { "mouse_x", "middle_button" } ) );
namespace Vorl
{

/// The base of those that read a list of actions.
template<class Self>
struct CompositeOfMany : SelfAware<Self, CompositeAction>
{
    explicit CompositeOfMany( Vector<UtfString> names = {} )
        : actions( std::move( names ) )
    {
    }

    Vector<UtfString> GetInputActions() const override { return actions; }

    Vector<UtfString> actions;
};

/// The base of those that read one.
template<class Self>
struct CompositeOfOne : SelfAware<Self, CompositeAction>
{
    explicit CompositeOfOne( UtfStringView name = {} )
        : action( name )
    {
    }

    Vector<UtfString> GetInputActions() const override { return { action }; }

    UtfString action;
};

/// The value of the largest magnitude; of equals the first.
struct CompositeAbsMaxAction final : CompositeOfMany<CompositeAbsMaxAction>
{
    using CompositeOfMany::CompositeOfMany;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeAbsMaxAction>& type );
};

/// The product.
struct CompositeAndAction final : CompositeOfMany<CompositeAndAction>
{
    using CompositeOfMany::CompositeOfMany;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeAndAction>& type );
};

/// The sum, kept between 0 and 1.
struct CompositeOrAction final : CompositeOfMany<CompositeOrAction>
{
    using CompositeOfMany::CompositeOfMany;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeOrAction>& type );
};

/// The index of an action that is held, or -1: one that has just been pressed, or else the last in the list.
/// While all are held, the choice stays.
struct CompositeSelectAction final : CompositeOfMany<CompositeSelectAction>
{
    using CompositeOfMany::CompositeOfMany;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeSelectAction>& type );

    std::int32_t activeAction = -1;
};

/// 1 above the threshold, else 0.
struct CompositeBinaryAction final : CompositeOfOne<CompositeBinaryAction>
{
    using CompositeOfOne::CompositeOfOne;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeBinaryAction>& type );

    float threshold = 0;
};

/// 1 above the threshold, 0 at it, -1 below.
struct CompositeCompareAction final : CompositeOfOne<CompositeCompareAction>
{
    using CompositeOfOne::CompositeOfOne;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeCompareAction>& type );

    float threshold = 0;
};

/// 1 at exactly one value, else 0.
struct CompositeEqualAction final : CompositeOfOne<CompositeEqualAction>
{
    using CompositeOfOne::CompositeOfOne;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeEqualAction>& type );

    float compareValue = 0;
};

/// 1 less the value of an action that a key drives; the negative of any other.
struct CompositeNegateAction final : CompositeOfOne<CompositeNegateAction>
{
    using CompositeOfOne::CompositeOfOne;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;
    static void Describe( TypeBuilder<CompositeNegateAction>& type );
};

/// Rises from 0 to 1 within the time limit while its action is held, falls back to 0, and begins again after the
/// repeat delay. Without a time limit it is 1 while held.
struct CompositeProgresiveAction final : CompositeOfOne<CompositeProgresiveAction>
{
    using CompositeOfOne::CompositeOfOne;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;

    void Update( float seconds ) override { timer += seconds; }

    static void Describe( TypeBuilder<CompositeProgresiveAction>& type );

    float timeLimit = 0;
    float timer = 0;
    float repeatDelay = 1; ///< not stored; when it is negative, the value stays at 1
};

/// Fires for a frame when a first press is followed by so many more within the time limit.
struct CompositeTapsAction final : CompositeOfOne<CompositeTapsAction>
{
    using CompositeOfOne::CompositeOfOne;
    bool Evaluate( UtfStringView name, ActionMapper& mapper ) override;

    void Update( float seconds ) override { timer -= seconds; }

    static void Describe( TypeBuilder<CompositeTapsAction>& type );

    float timeLimit = 0;
    float timer = 0;
    std::int32_t requiredTapCount = 0;
    std::int32_t tapCount = 0;
    float lastPressValue = 0; ///< not stored
};

} // namespace Vorl
