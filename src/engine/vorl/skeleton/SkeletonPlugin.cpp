#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/skeleton/SkeletonFile.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

namespace
{

class SkeletonPlugin final : public ResourcePluginOf<Skeleton>
{
public:
    SkeletonPlugin()
        : ResourcePluginOf( { "skeleton" } )
    {
    }

private:
    UtfString GetResourceName( UtfStringView path ) const override
    {
        return GetFileNameWithoutExtension( path );
    }

    void OnStart( ResourceManager&, Vfs& vfs ) override { m_vfs = &vfs; }

    void OnFilesChanged( VfsNames names ) override
    {
        for ( const UtfStringView path : names )
            if ( const StringHash name( GetResourceName( path ).View() );
                 path.ends_with( ".rig" ) && Find( name ) )
                ResourceManager::Instance()->Reload( name, GetType() );
    }

    bool Prepare( Skeleton& skeleton, MemoryStream& file ) override
    {
        UtfString path = FindFile( skeleton.GetNameId().GetStringHash() );
        path.resize( path.size() - GetExtension( path ).size() );
        MemoryStream text;
        m_vfs->RequestAndWait( path.append( "rig" ), &text );
        PTree rig;
        if ( text.GetSize() > 0 &&
             !PTreeReaderKvp( rig ).Read( UtfStringView( text.GetData(), text.GetSize() ) ) )
            return false;
        ReadSkeleton( skeleton, UtfStringView( file.GetData(), file.GetSize() ), rig );
        return true;
    }

    Vfs* m_vfs = nullptr;
};

} // namespace

static const bool s_filed = FileResourcePlugin<SkeletonPlugin>();

} // namespace Vorl
