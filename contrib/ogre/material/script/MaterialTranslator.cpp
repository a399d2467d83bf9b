#include <map>

#include <OgreDistanceLodStrategy.h>
#include <OgreLodStrategyManager.h>
#include <OgreMaterial.h>

#include <contrib/ogre/material/script/Keywords.h>
#include <contrib/ogre/material/script/SurfaceRows.h>
#include <contrib/ogre/material/script/Translators.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using enum ScriptError;

struct Alias
{
    std::string texture;
    int frames = 0;
    float duration = 0;
    const ScriptNode* place;
    bool isUsed = false;
};

/// A material, and what waits until its passes are there.
struct Target
{
    Ogre::Material& material;
    MaterialRecord& record;
    std::map<std::string, Alias> aliases;
    std::optional<Ogre::ColourValue> diffuse;
    std::vector<const ScriptNode*> surface;

    operator Ogre::Material&() { return material; }
};

void SetAlias( Target& target, ScriptValues& values )
{
    const std::vector<std::string>& words = values.node.values;
    if ( words.size() < 2 )
        return values.Refuse( "%w must have 2 string argument" );
    Alias alias{ .texture = words[1], .place = &values.node };
    if ( words.size() == 4 )
    {
        alias.frames = ParseWord<int>( words[2] ).value_or( 0 );
        alias.duration = ParseWord<float>( words[3] ).value_or( 0 );
    }
    target.aliases.emplace( words[0], alias );
}

void SetLodValues( Ogre::Material& material, ScriptValues& values )
{
    if ( values.node.word == "lod_distances" )
        material.setLodStrategy( Ogre::DistanceLodSphereStrategy::getSingletonPtr() );
    Ogre::Material::LodValueList levels;
    while ( !values.AtEnd() )
        if ( const std::optional<float> level = values.Read<float>() )
            levels.push_back( *level );
        else
            values.Report( NumberExpected, "lod_values expects only numbers as arguments" );
    material.setLodLevels( levels );
}

void SetLodStrategy( Ogre::Material& material, ScriptValues& values )
{
    std::string name = values.node.values[0];
    if ( !Ogre::LodStrategyManager::getSingleton().getStrategy(
             name ) ) // which knows "Distance" and "PixelCount"
        Ogre::StringUtil::toLowerCase( name );
    if ( Ogre::LodStrategy* strategy = Ogre::LodStrategyManager::getSingleton().getStrategy( name ) )
        material.setLodStrategy( strategy );
    else
        values.Refuse( "%w argument must be a valid LOD strategy" );
}

constexpr std::string_view cOnlyOne = "%w only supports 1 argument";
constexpr PropertyForm cFlag =
    OneWord( R"(%w argument must be "true", "false", "yes", "no", "on", or "off")", cOnlyOne );
constexpr PropertyForm cLodValues{ .whenTooFew = NumberExpected, .least = 0 };

constexpr const char* cForPasses = "of all its passes";
constexpr auto cSetDiffuse = []( Target& target, Ogre::ColourValue colour ) { target.diffuse = colour; };

constexpr PropertyRow<Target> cRows[] = {
    { "gbuffer", cFlag, []( Target& target, bool on ) { target.record.isGBuffer = on; } },
    { "particle_generator", cFlag,
        []( Target& target, bool on ) { target.record.isParticleGenerator = on; } },
    { "decal_generator", cFlag, []( Target& target, bool on ) { target.record.isDecalGenerator = on; } },
    { "render_group", OneWord( "%w argument must be an unsigned int8 type", cOnlyOne ),
        []( Target& target, std::uint32_t group ) { target.record.SetRenderGroup( std::uint8_t( group ) ); },
        "the lower are drawn first; 50 is usual" },
    { "diffuse", cSurfaceColour, cSetDiffuse, cForPasses },
    { "color", cSurfaceColour, cSetDiffuse, cForPasses },
    { "set_texture_alias", { StringExpected, 5, "%w only supports 2 or 4 arguments" }, Use<SetAlias>(),
        "gives its units of that `texture_alias` another picture", "an alias, and the path of a picture" },
    { "lod_values", cLodValues, Use<SetLodValues>() },
    { "lod_distances", cLodValues, Use<SetLodValues>() },
    { "lod_strategy", OneWord( "", cOnlyOne ), Use<SetLodStrategy>() },
    { "receive_shadows", cOneValue, Call<&Ogre::Material::setReceiveShadows>() },
    { "transparency_casts_shadows", cOneValue, Call<&Ogre::Material::setTransparencyCastsShadows>() },
};

bool ApplySurface( const ScriptNode& property, PassSurface& surface )
{
    ScriptValues values( property );
    return FindSurfaceRow( property )->Apply( surface, values );
}

/// What the material says holds over what the pass has said.
void FinishPass( Target& target, Ogre::Pass& pass )
{
    PassRecord& record = PassRecord::Of( pass );
    for ( UnitRecord& unit : record.units )
        if ( const auto found = target.aliases.find( unit.alias ); found != target.aliases.end() )
        {
            Alias& alias = found->second;
            alias.isUsed = true;
            if ( alias.frames > 0 && unit.options.type != Ogre::TEX_TYPE_CUBE_MAP )
                NameFrames( unit, alias.texture, alias.frames, alias.duration, *alias.place );
            else
                NameTexture( unit, alias.texture );
        }
    if ( target.diffuse )
        pass.setDiffuse( *target.diffuse );
    for ( const ScriptNode* property : target.surface )
        ApplySurface( *property, record.surface );
}

} // namespace

std::vector<PropertyNote> GetMaterialNotes()
{
    return GetNotes( cRows );
}

void TranslateMaterial(
    const ScriptNode& block, Ogre::Material& material, MaterialRecord& record, ScriptHost& host )
{
    record.isLocked = true;
    if ( !block.values.empty() )
        block.Report( InvalidParameters, "nothing is done with \"", block.JoinValues(), "\" after the name ",
            block.name,
            ": put names with blanks in quotes, and a blank on either side of the colon before a base" );
    try
    {
        material.removeAllTechniques();
        material._notifyOrigin( block.file );
        Target target{ material, record };
        TranslateBlock( block, cRows, target,
            [&]( const ScriptNode& child )
            {
                if ( child.isBlock && child.word == "technique" )
                    TranslateTechnique( child, material, host );
                else if ( !FindSurfaceRow( child ) )
                    return false;
                else if ( PassSurface trial; ApplySurface( child, trial ) )
                    target.surface.push_back( &child );
                return true;
            } );
        for ( const Ogre::Technique* technique : material.getTechniques() )
            for ( Ogre::Pass* pass : technique->getPasses() )
                FinishPass( target, *pass );
        for ( const auto& [name, alias] : target.aliases )
            if ( !alias.isUsed )
                LogWithLocation( Message( alias.place->file, '(', alias.place->line,
                    "): no texture_unit of \"", block.name, "\" has the texture_alias \"", name, '"' ) );
    }
    catch ( const std::exception& exception )
    {
        block.Report( InvalidParameters, exception.what() );
    }
    record.isLocked = false;
}

std::vector<std::string> ListProgramReferences( const ScriptNode& block )
{
    std::vector<std::string> names;
    if ( ParseWord<PassSlot>( block.word ) && !block.name.empty() )
        names.push_back( block.name );
    for ( const ScriptNode& child : block.children )
        std::ranges::move( ListProgramReferences( child ), std::back_inserter( names ) );
    return names;
}

} // namespace Vorl
