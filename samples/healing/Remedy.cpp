#include <samples/healing/Remedy.h>

#include <vorl/resource/TextResourcePlugin.h>

using namespace Vorl;

void Remedy::Describe( TypeBuilder<Remedy>& type )
{
    type.Field( "strength", &Remedy::strength );
}

struct RemedyPlugin final : TextResourcePlugin<Remedy>
{
    RemedyPlugin()
        : TextResourcePlugin( { "remedy" } )
    {
    }
};

static const bool s_filed = FileTypes<Remedy>() && FileResourcePlugin<RemedyPlugin>();
