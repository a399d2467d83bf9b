#include <vorl/movement/AffectorDesc.h>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/ReflectedPtr.h>

namespace Vorl
{

AffectorLambdaDesc::AffectorLambdaDesc( const AffectorLambdaDesc& other )
    : remove_on_completition( other.remove_on_completition )
    , affector_lambda( CloneUnique( other.affector_lambda ) )
{
}

void AffectorLambdaDesc::Describe( TypeBuilder<AffectorLambdaDesc>& type )
{
    type.Field( "remove_on_completition", &AffectorLambdaDesc::remove_on_completition );
    type.Field( "affector_lambda", &AffectorLambdaDesc::affector_lambda );
}

void AffectorDesc::Describe( TypeBuilder<AffectorDesc>& type )
{
    type.Field( "affector_lambda_desc_vec", &AffectorDesc::affector_lambda_desc_vec ).Flags( FF_INLINE );
}

static const bool s_filed = FileTypes<AffectorLambdaDesc, AffectorDesc>();

} // namespace Vorl
