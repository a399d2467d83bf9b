#include <vorl/resource/ResourceNameRecorder.h>

#include <algorithm>

namespace Vorl
{

static thread_local ResourceNameRecorder* t_recorder = nullptr;

ResourceNameRecorder::ResourceNameRecorder()
    : m_outer( std::exchange( t_recorder, this ) )
{
}

ResourceNameRecorder::~ResourceNameRecorder()
{
    t_recorder = m_outer;
}

void ResourceNameRecorder::Note( TypeHash type, UtfStringView name )
{
    if ( !t_recorder || name.empty() )
        return;
    const IdString id( name );
    Vector<Name>& names = t_recorder->m_names;
    if ( std::ranges::none_of(
             names, [&]( const Name& other ) { return other.type == type && other.name == id; } ) )
        names.push_back( { type, id } );
}

} // namespace Vorl
