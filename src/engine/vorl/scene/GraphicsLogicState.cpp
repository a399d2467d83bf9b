#include <vorl/scene/GraphicsLogicState.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

void GraphicsLogicState::Keep( std::shared_ptr<const void> object )
{
    const std::lock_guard lock( m_keepMutex );
    if ( object && ( m_kept.empty() || m_kept.back() != object ) )
        m_kept.push_back( std::move( object ) );
}

void GraphicsLogicState::ReleaseKept()
{
    if ( IsLoggingEnabled() )
        for ( const SharedPtr<Resource>& material : m_keptMaterials )
            LogWithLocation( Message( " Removing material from buffered materials : ",
                material->GetName().c_str(), " ref counter : ", material.use_count() ) );
    m_keptMaterials.clear();
    m_kept.clear();
}

} // namespace Vorl
