#include <vorl/movement/AffectorDesc.h>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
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
    type.Field( "remove_on_completition", &AffectorLambdaDesc::remove_on_completition )
        .Attribute<DescriptionAttribute>( "else it stays, to no effect" );
    type.Field( "affector_lambda", &AffectorLambdaDesc::affector_lambda );
}

void AffectorDesc::Describe( TypeBuilder<AffectorDesc>& type )
{
    Explain( type, "Changes its light, its glow or its size over time: a lamp that blinks or fades." );
    type.Field( "affector_lambda_desc_vec", &AffectorDesc::affector_lambda_desc_vec ).Flags( FF_INLINE );
}

static const bool s_filed = FileTypes<AffectorLambdaDesc, AffectorDesc>();

} // namespace Vorl
