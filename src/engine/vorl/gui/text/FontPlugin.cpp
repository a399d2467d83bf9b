#include <vorl/gui/text/Font.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

namespace
{

class FontPlugin final : public ResourcePluginOf<Font>
{
public:
    FontPlugin()
        : ResourcePluginOf( { "ttf", "otf", "ttc" } )
    {
    }

private:
    UtfString GetResourceName( UtfStringView path ) const override
    {
        return GetFileNameWithoutExtension( path );
    }

    bool Prepare( Font& font, MemoryStream& file ) override
    {
        return font.Open( { file.GetData(), std::size_t( file.GetSize() ) } );
    }
};

const bool s_filed = FileResourcePlugin<FontPlugin>();

} // namespace

} // namespace Vorl
