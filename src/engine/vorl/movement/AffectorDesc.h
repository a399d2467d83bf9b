#pragma once

#include <vorl/base/Vector.h>
#include <vorl/movement/AffectorLambda.h>

namespace Vorl
{

/// An affector as an entity starts with it. A copy has one of its own; that there is none to copy is reported.
struct AffectorLambdaDesc
{
    bool remove_on_completition = true;
    UniquePtr<AffectorLambda> affector_lambda;

    AffectorLambdaDesc() = default;
    AffectorLambdaDesc( const AffectorLambdaDesc& other );
    AffectorLambdaDesc( AffectorLambdaDesc&& ) = default;

    AffectorLambdaDesc& operator=( const AffectorLambdaDesc& other )
    {
        return *this = AffectorLambdaDesc( other );
    }

    AffectorLambdaDesc& operator=( AffectorLambdaDesc&& ) = default;

    static void Describe( TypeBuilder<AffectorLambdaDesc>& type );
};

/// All of them, in the order in which they act.
struct AffectorDesc
{
    Vector<AffectorLambdaDesc> affector_lambda_desc_vec;

    static void Describe( TypeBuilder<AffectorDesc>& type );
};

} // namespace Vorl
