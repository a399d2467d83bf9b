#include <vorl/movement/AffectorDesc.h>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>

namespace Vorl
{

AffectorLambdaDesc::AffectorLambdaDesc( const AffectorLambdaDesc& other )
    : remove_on_completition( other.remove_on_completition )
    , affector_lambda( CloneUnique( other.affector_lambda ) )
{
}

static void TellIfEmpty( const AffectorLambdaDesc& entry )
{
    if ( !entry.affector_lambda && IsLoggingEnabled() )
        LogWithLocation( "An AffectorLambdaDesc without `affector_lambda` changes nothing" );
}

void AffectorLambdaDesc::Describe( TypeBuilder<AffectorLambdaDesc>& type )
{
    type.Field( "remove_on_completition", &AffectorLambdaDesc::remove_on_completition )
        .Attribute<DescriptionAttribute>( "else it stays, to no effect" );
    type.Field( "affector_lambda", &AffectorLambdaDesc::affector_lambda );
    type.Serializer<&SerializeFieldsAndThen<AffectorLambdaDesc, &TellIfEmpty>>();
}

void AffectorDesc::Describe( TypeBuilder<AffectorDesc>& type )
{
    Explain( type, "Changes its light, its glow or its size over time: a lamp that blinks or fades." );
    type.Field( "affector_lambda_desc_vec", &AffectorDesc::affector_lambda_desc_vec ).Flags( FF_INLINE );
}

static const bool s_filed = FileTypes<AffectorLambdaDesc, AffectorDesc>();

} // namespace Vorl
