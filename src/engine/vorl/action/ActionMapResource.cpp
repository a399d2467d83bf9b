#include <vorl/action/ActionMapResource.h>

#include <vorl/resource/TextResourcePlugin.h>

namespace Vorl
{

namespace
{

bool SerializeWithName( SerializationArchive& archive, ActionMapResource& resource )
{
    archive.SerializeFields( *GetTypeRegistry().GetType<ActionMap>(), static_cast<ActionMap*>( &resource ) );
    if ( UtfString name = resource.GetName(); archive.Serialize( "name", name ) && archive.IsLoading() )
        resource.SetName( name );
    return true;
}

class ActionMapPlugin final : public TextResourcePlugin<ActionMapResource>
{
public:
    ActionMapPlugin()
        : TextResourcePlugin( { "action_map" } )
    {
    }

private:
    bool Prepare( ActionMapResource& resource, MemoryStream& file ) override
    {
        // The name stays that of the file, and nothing stays of one that is broken.
        ActionMapResource read;
        if ( !ReadTextResource( file, read ) )
            return false;
        static_cast<ActionMap&>( resource ) = std::move( read );
        return true;
    }
};

const bool s_filed = FileTypes<ActionMapResource>() && FileResourcePlugin<ActionMapPlugin>();

} // namespace

void ActionMapResource::Describe( TypeBuilder<ActionMapResource>& type )
{
    type.Base<ActionMap>().Serializer<&SerializeWithName>();
}

} // namespace Vorl
