#pragma once

#include <functional>

#include <vorl/reflection/Attribute.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

/// Shapes the weight of a blend. Files store its kind; the function of "Custom" is for code to set.
struct AnimationBlendFunctionHolder
{
    enum Kind
    {
        LINEAR,
        QUADRATIC,
        EASE_IN_OUT,
        EXPONENTIAL,
        UNDERDAMPED,
        SQRT,
        CUSTOM
    };

    int kind = LINEAR;
    std::function<float( float )> custom;

    float operator()( float x ) const;

    /// A kind that names no function is reported, and becomes "Linear".
    void Check();

    static Vector<EnumEntry> GetChoices();
    static void Describe( TypeBuilder<AnimationBlendFunctionHolder>& type );
};

float EaseInOut( float x );

/// What editors offer for a number that counts from 0.
Vector<EnumEntry> MakeChoices( std::initializer_list<const char*> names );

} // namespace Vorl
