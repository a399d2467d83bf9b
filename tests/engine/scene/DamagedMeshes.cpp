#include <engine/scene/SceneTest.h>

#include <OgreVertexIndexData.h>

#include <vorl/graphics/MeshFile.h>
#include <vorl/io/MemoryStream.h>

TEST( MeshFile, WithAWrongByteIsRefusedOrHarmless )
{
    const std::string& whole = GetReedFile();
    int refused = 0;
    for ( std::size_t place = 0; place < whole.size();
          place += place < 100 || place > whole.size() - 100 ? 1 : 13 )
        for ( const char value : { '\0', '\2', '\x80', '\xFF' } )
        {
            std::string bytes = whole;
            bytes[place] = value;
            try
            {
                MemoryStream file;
                file.Write( bytes.data(), std::int64_t( bytes.size() ) );
                const SharedPtr<Mesh> mesh = Mesh::Create( "read" );
                ReadMeshFile( file, *mesh );
                EXPECT_EQ( mesh->GetSubMesh( 0 ).GetIndexData().indexCount, 12u * 12 * 6 );
            }
            catch ( const std::runtime_error& )
            {
                ++refused;
            }
        }
    EXPECT_GT( refused, 500 );
}
