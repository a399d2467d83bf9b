#pragma once

namespace physx
{

/// A function that is lent to a search for as long as it runs. It allocates nothing, whatever it captures.
///
///     mesh.visitTriangles( bounds, [&]( const PxCorners& corners, std::uint32_t index ) { ... } );
template<class... Arguments>
class PxVisitor
{
public:
    template<class Function>
    PxVisitor( const Function& function )
        : m_function( &function )
        , m_call( []( const void* lent, Arguments... arguments )
              { ( *static_cast<const Function*>( lent ) )( arguments... ); } )
    {
    }

    void operator()( Arguments... arguments ) const { m_call( m_function, arguments... ); }

private:
    const void* m_function;
    void ( *m_call )( const void*, Arguments... );
};

} // namespace physx
