#include "MaterialNames.h"

#include <assimp/material.h>

#include "Objects.h"

namespace Fbx
{

namespace
{

constexpr std::string_view MadeUp = AI_DEFAULT_MATERIAL_NAME;
/// Stands in the place of the first letter of a real one.
constexpr char Mark = '\2';

} // namespace

void RenameDefaultMaterials( std::string& file )
{
    VisitObjects( file, "Material",
        []( std::int64_t, char* name, std::size_t size )
        {
            if ( std::string_view( name, size ) == MadeUp )
                name[0] = Mark;
        } );
}

std::string ToMaterialName( std::string_view name )
{
    if ( name.starts_with( Mark ) && name.substr( 1 ) == MadeUp.substr( 1 ) )
        return std::string( MadeUp );
    return name == MadeUp ? std::string() : ToName( name );
}

} // namespace Fbx
