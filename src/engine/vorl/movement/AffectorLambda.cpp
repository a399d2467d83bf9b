#include <vorl/movement/AffectorLambda.h>

#include <vorl/reflection/Explain.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Report.h>

namespace Vorl
{

UniquePtr<AffectorLambda> CopyAffectorLambda( const AffectorLambda& source )
{
    const Type* const type = GetTypeRegistry().FindType( source.GetTypeHash() );
    VORL_ASSERT( type != nullptr );
    UniquePtr<AffectorLambda> copy(
        type ? static_cast<AffectorLambda*>( CloneSelfAware( &source ) ) : nullptr );
    if ( !copy )
        Assert( "Error: CopyAffectorLambda returns nullptr!" );
    return copy;
}

void AffectorLambda::Describe( TypeBuilder<AffectorLambda>& type )
{
    type.Field( "completed", &AffectorLambda::m_completed ).Attribute<StateAttribute>();
}

static const bool s_filed = FileTypes<AffectorLambda>();

} // namespace Vorl
