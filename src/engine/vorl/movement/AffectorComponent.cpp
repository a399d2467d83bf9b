#include <vorl/movement/AffectorComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

Affector::Affector( UniquePtr<AffectorLambda> itsLambda, bool isRemoved, AffectorComponent* itsOwner )
    : lambda( std::move( itsLambda ) )
    , removeOnCompletion( isRemoved )
    , owner( itsOwner )
{
}

Affector::Affector( const Affector& other )
    : Affector( other.lambda ? CopyAffectorLambda( *other.lambda ) : nullptr, other.removeOnCompletion,
          other.owner )
{
}

AffectorComponent::AffectorComponent( const AffectorComponent& other )
{
    for ( const UniquePtr<Affector>& affector : other.m_affectors )
        Add( CopyAffectorLambda( *affector->lambda ), affector->removeOnCompletion );
}

void AffectorComponent::Take( AffectorComponent& other )
{
    m_affectors = std::exchange( other.m_affectors, {} );
    for ( const UniquePtr<Affector>& affector : m_affectors )
        affector->owner = this;
}

void AffectorComponent::Add( UniquePtr<AffectorLambda> lambda, bool removeOnCompletion )
{
    if ( lambda )
        m_affectors.push_back( MakeUnique<Affector>( std::move( lambda ), removeOnCompletion, this ) );
}

void AffectorComponent::Update( World& world, Entity ent, float dt )
{
    // They may add further ones, which begin in the next frame.
    for ( std::size_t i = 0, count = m_affectors.size(); i < std::min( count, m_affectors.size() ); ++i )
        if ( AffectorLambda& lambda = *m_affectors[i]->lambda; !lambda.IsCompleted() )
            lambda.Update( world, ent, dt );
    const auto gone = std::ranges::remove_if( m_affectors, []( const UniquePtr<Affector>& affector )
        { return affector->removeOnCompletion && affector->lambda->IsCompleted(); } );
    m_affectors.erase( gone.begin(), gone.end() );
}

void AffectorComponent::Unpack( const AffectorDesc& description )
{
    m_affectors.clear();
    for ( const AffectorLambdaDesc& entry : description.affector_lambda_desc_vec )
        if ( entry.affector_lambda ) // else that has been told when it was read
            Add( CloneUnique( entry.affector_lambda ), entry.remove_on_completition );
}

void AffectorComponent::Pack( AffectorDesc& description ) const
{
    description = {};
    for ( const UniquePtr<Affector>& affector : m_affectors )
    {
        AffectorLambdaDesc& entry = description.affector_lambda_desc_vec.emplace_back();
        entry.remove_on_completition = affector->removeOnCompletion;
        entry.affector_lambda = CopyAffectorLambda( *affector->lambda );
    }
}

static bool SerializeAffectors( SerializationArchive& archive, AffectorComponent& component )
{
    static const Type& descriptionType = *GetTypeRegistry().GetType<AffectorDesc>();
    AffectorDesc description;
    if ( !archive.IsLoading() )
        component.Pack( description );
    archive.SerializeFields( descriptionType, &description );
    if ( archive.IsLoading() )
        component.Unpack( description );
    return true;
}

void Affector::Describe( TypeBuilder<Affector>& type )
{
    type.Field( "lambda", &Affector::lambda );
    type.RestIsRunTime();
}

void AffectorComponent::Describe( TypeBuilder<AffectorComponent>& type )
{
    type.Serializer<&SerializeAffectors>();
}

static const bool s_filed =
    FileTypes<Affector>() && FileComponents<DescribedComponentManager<AffectorComponent, AffectorDesc>>();

} // namespace Vorl
