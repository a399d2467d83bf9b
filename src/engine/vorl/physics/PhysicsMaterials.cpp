#include <vorl/physics/PhysicsMaterials.h>

#include <vorl/base/Map.h>
#include <vorl/identity/TableFile.h>
#include <vorl/memory/Undestroyed.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

namespace
{

constexpr char cFile[] = "scripts/physics_materials.kvp";
constexpr char cDefaultName[] = "default";

struct NamedMaterial
{
    UtfString name;
    physx::PxMaterial material;
};

using PhysicsMaterialNames = FlatMap<IdString, NamedMaterial>;

PhysicsMaterialNames ReadMaterials()
{
    PhysicsMaterialNames materials;
    materials[cDefaultName] = { cDefaultName };
    for ( const auto& [name, values] : TableFile( cFile ) )
    {
        physx::PxMaterial material;
        const auto read = [&]( const char* key, float usual )
        {
            const ReadingScope scope( cFile, ": ", name.View(), ": ", key );
            return values.Get( key, usual );
        };
        material = { read( "friction", material.friction ), read( "restitution", material.restitution ) };
        for ( const auto& [key, value] : values )
            if ( key != "friction" && key != "restitution" )
                LogWithLocation( Message(
                    "`", key.View(), "` means nothing to the physics material `", name.View(), "`" ) );
        if ( !material.isValid() )
        {
            Assert( Message( "The physics material `", name.View(),
                "` is given the usual values: its own are negative or not finite" ) );
            material = {};
        }
        materials[IdString( name )] = { name, material };
    }
    return materials;
}

const NamedMaterial* Find( IdString id )
{
    static const Undestroyed<PhysicsMaterialNames> materials( ReadMaterials() );
    const auto found = materials.object.find( id );
    return found != materials.object.end() ? &found->second : nullptr;
}

void ReportUnknown( UtfStringView name )
{
    Assert( Message( "There is no physics material `", name, "`" ) );
}

} // namespace

IdString FindPhysicsMaterial( UtfStringView name )
{
    const IdString id( name );
    return Find( id ) ? id : IdString();
}

const UtfString& GetPhysicsMaterialName( IdString id )
{
    static const UtfString none;
    const NamedMaterial* const found = Find( id );
    return found ? found->name : none;
}

physx::PxMaterial GetPhysicsMaterial( IdString id )
{
    const NamedMaterial* const found = Find( id );
    if ( !found && !id.IsEmpty() )
        ReportUnknown( id.GetString() );
    return ( found ? found : Find( IdString::Unregistered( cDefaultName ) ) )->material;
}

bool SerializePhysicsMaterial( SerializationArchive& archive, IdString& id )
{
    return SerializeText(
        archive, "physics_material", [&] { return GetPhysicsMaterialName( id ); },
        [&]( UtfStringView text )
        {
            if ( text.empty() )
                return;
            id = FindPhysicsMaterial( text );
            if ( id.IsEmpty() )
                ReportUnknown( text );
        } );
}

} // namespace Vorl
