#include <vorl/action/ActionMapperStack.h>

#include <algorithm>

#include <vorl/report/Report.h>

namespace Vorl
{

void ActionMapperStack::AddMapper( UtfStringView name, SharedPtr<ActionMapper> mapper, int layer )
{
    VORL_ASSERT( mapper );
    if ( mapper )
        m_entries.insert( std::ranges::upper_bound( m_entries, layer, {}, &Entry::layer ),
            { std::move( mapper ), name, layer } );
}

void ActionMapperStack::NoteKey( InputSource key )
{
    for ( const Entry& entry : m_entries )
        if ( const HeldKey held{ entry.name, key };
             entry.mapper->Holds( key ) && std::ranges::count( m_heldKeys, held ) == 0 )
            m_heldKeys.push_back( held );
}

// Who holds W through a respawn or a cutscene goes on walking. The hook may take mappers off meanwhile, so that the
// entry must be a copy.
void ActionMapperStack::ResumeKeys( const Entry& entry )
{
    const auto lacks = [&]( InputSource key )
    {
        return std::ranges::count( m_entries, entry.mapper, &Entry::mapper ) != 0 &&
               std::ranges::none_of( m_entries, [&]( const Entry& other )
                   { return other.name == entry.name && other.mapper->Holds( key ); } );
    };
    for ( const HeldKey& held : Vector<HeldKey>( m_heldKeys ) )
        if ( held.mapper == entry.name && lacks( held.key ) )
            entry.mapper->ResumeKey( held.key, m_valueHook );
}

void ActionMapperStack::CatchUp( ActionMapper& mapper )
{
    const auto entry =
        std::ranges::find( m_entries, &mapper, []( const Entry& each ) { return each.mapper.get(); } );
    if ( entry != m_entries.end() )
        ResumeKeys( Entry( *entry ) );
    for ( const auto& [input, value] : std::exchange( m_leftOver, {} ) )
        if ( mapper.Offer( input, value ) )
            m_consumed.push_back( input );
        else
            m_leftOver.emplace_back( input, value );
    for ( const ControllerInputs::State& state : m_inputs.GetStates() )
        if ( state.input.kind == InputSource::Kind::Key )
            NoteKey( state.input );
    mapper.ComputeValues( 0, m_valueHook );
}

void ActionMapperStack::RemoveMapper( StringHash name )
{
    const auto entry = std::ranges::find( m_entries, name, &Entry::name );
    if ( entry == m_entries.end() )
        return;
    const SharedPtr<ActionMapper> mapper = std::move( entry->mapper );
    m_entries.erase( entry );
    std::ranges::replace( m_visited, mapper, nullptr );

    // Somebody may go on reading it.
    mapper->BeginFrame();
    mapper->ReleaseAll();
    mapper->ComputeValues( 0 );
}

ActionMapper* ActionMapperStack::FindMapper( StringHash name ) const
{
    const auto entry = std::ranges::find( m_entries, name, &Entry::name );
    return entry != m_entries.end() ? entry->mapper.get() : nullptr;
}

bool ActionMapperStack::Hears( const ControllerId& controller ) const
{
    return controller.type != INPUT_DEVICE_INVALID &&
           ( !m_controllers || std::ranges::find( *m_controllers, controller ) != m_controllers->end() );
}

bool ActionMapperStack::HasConsumed( const ControllerInputs::State& state ) const
{
    return Hears( state.controller ) && std::ranges::find( m_consumed, state.input ) != m_consumed.end();
}

template<class Function>
void ActionMapperStack::VisitFromTop( Function function )
{
    for ( std::size_t index = m_visited.size(); index--; )
        if ( const SharedPtr<ActionMapper> mapper = m_visited[index] )
            function( *mapper );
}

void ActionMapperStack::Pass( InputSource input, std::optional<float> value )
{
    bool isOffered = value.has_value();
    const float amount = value.value_or( 0 );
    VisitFromTop(
        [&]( ActionMapper& mapper )
        {
            if ( !isOffered )
                mapper.Release( input );
            else if ( mapper.Offer( input, amount ) )
            {
                m_consumed.push_back( input );
                isOffered = false;
            }
        } );
    if ( isOffered )
        m_leftOver.emplace_back( input, amount );
    if ( !value )
        m_heldKeys.erase( std::ranges::remove( m_heldKeys, input, &HeldKey::key ).begin(), m_heldKeys.end() );
    else if ( input.kind == InputSource::Kind::Key )
        NoteKey( input );
}

void ActionMapperStack::Update( float seconds, const ActionMapperStack* above )
{
    m_visited.clear();
    for ( const Entry& entry : m_entries )
        m_visited.push_back( entry.mapper );
    m_consumed.clear();
    m_leftOver.clear();
    if ( !m_heldKeys.empty() )
        for ( const Entry& entry : Vector<Entry>( m_entries ) )
            ResumeKeys( entry );
    VisitFromTop( []( ActionMapper& mapper ) { mapper.BeginFrame(); } );

    m_inputs.ProcessEvents( seconds );
    const auto counts = [&]( const ControllerInputs::State& state )
    { return Hears( state.controller ) && !( above && above->HasConsumed( state ) ); };
    for ( const ControllerInputs::State& state : m_inputs.GetStates() )
    {
        float strongest = 0;
        for ( const ControllerInputs::State& each : m_inputs.GetStates() )
            if ( each.input == state.input && counts( each ) )
                strongest = GetStronger( strongest, each.value );

        // Sticks are offered in every frame, since one that is held at its stop sends no events; keys only once.
        const bool isDue = counts( state ) && state.value == strongest &&
                           ( state.isNew || state.input.kind != InputSource::Kind::Key );
        if ( strongest == 0 && state.input.kind != InputSource::Kind::MouseAbsolute )
            Pass( state.input, {} );
        else if ( isDue )
            Pass( state.input, strongest );
    }

    VisitFromTop( [&]( ActionMapper& mapper ) { mapper.ComputeValues( seconds, m_valueHook ); } );
    VisitFromTop( [&]( ActionMapper& mapper ) { mapper.Update( seconds ); } );
    m_visited.clear();
}

} // namespace Vorl
