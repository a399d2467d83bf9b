#include <vorl/resource/TextResourcePlugin.h>

#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/report/Message.h>
#include <vorl/serialization/TextSerializer.h>

namespace Vorl
{

bool ReadTextResource( MemoryStream& file, const Type& type, void* value )
{
    PTree tree;
    if ( !PTreeReaderKvp( tree ).Read( UtfStringView( file.GetData(), file.GetSize() ) ) )
        return false;
    TextSerializer archive( tree );
    const Message name( type.GetName() );
    if ( !archive.HasValue( name ) )
        throw std::runtime_error( Message( "there is no ", name.View(), " in it" ) );
    return archive.SerializeObject( type, value );
}

} // namespace Vorl
