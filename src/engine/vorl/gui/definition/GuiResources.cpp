#include <vorl/gui/definition/GuiResources.h>

#include <vorl/data/PTree.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/resource/ResourcePlugin.h>

namespace Vorl
{

SharedPtr<GuiRootGroupDef> ReadGuiFile( UtfStringView text )
{
    PTree file;
    if ( !PTreeReaderKvp( file ).Read( text ) )
        return nullptr;
    const PTree* node = file.FindChild( "GUI" );
    if ( !node )
        Assert( "Corrupted GUI file: Missing requiered field: GUI" );
    const auto def = MakeShared<GuiRootGroupDef>();
    def->fileText = text;
    return node && def->Load( *node ) ? def : nullptr;
}

namespace
{

bool Read( GuiFile& file, UtfStringView text )
{
    file.def = ReadGuiFile( text );
    return file.def != nullptr;
}

bool Read( GuiTextStyleFile& file, UtfStringView text )
{
    PTree keys;
    if ( !PTreeReaderKvp( keys ).Read( text ) )
        return false;
    file.style = MakeShared<GuiTextStyleDef>();
    file.style->Load( keys );
    return true;
}

template<class T, FixedText extension>
class Plugin final : public ResourcePluginOf<T>
{
public:
    Plugin()
        : ResourcePluginOf<T>( { UtfString( UtfStringView( extension ) ) } )
    {
    }

private:
    UtfString GetResourceName( UtfStringView path ) const override
    {
        return GetFileNameWithoutExtension( path );
    }

    bool Prepare( T& resource, MemoryStream& file ) override
    {
        return Read( resource, { file.GetData(), std::size_t( file.GetSize() ) } );
    }
};

const bool s_filed = FileResourcePlugin<Plugin<GuiFile, "gui">>() &&
                     FileResourcePlugin<Plugin<GuiTextStyleFile, "textstyle">>();

} // namespace

} // namespace Vorl
