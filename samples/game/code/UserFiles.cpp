#include <samples/game/code/UserFiles.h>

#include <vorl/data/PTree.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/OutputFiles.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;

static UtfString GetPath( const char* name )
{
    return GetUserFolderPath() + "/" + name;
}

bool Yard::HasUserFile( const char* name )
{
    NativeFilePosix file;
    return file.Open( GetPath( name ), FileMode::Read ) == 1;
}

bool Yard::ReadUserFile( const char* name, const Content& read )
{
    NativeFilePosix file;
    PTree tree;
    if ( file.Open( GetPath( name ), FileMode::Read ) != 1 || !PTreeReaderKvp( tree ).Read( &file ) )
        return false;
    TextSerializer archive( tree );
    return read( archive );
}

bool Yard::WriteUserFile( const char* name, const Content& write )
try
{
    PTree tree;
    TextSerializer archive( tree, TextSerializer::Mode::Writing );
    MemoryStream text;
    if ( !write( archive ) || !PTreeWriterKvp( tree ).Write( text ) )
        return false;
    OutputFiles files;
    files.Add( GetPath( name ), std::move( text ) );
    files.Write();
    return true;
}

catch ( const std::runtime_error& error )
{
    Assert( error.what() );
    return false;
}
