#include <vorl/base/IdString.h>
#include <vorl/data/PTree.h>
#include <vorl/reflection/ContainerTypes.h>

namespace Vorl
{

/// Texts are compared unit by unit; the shorter one comes first.
template<class Text>
static int CompareTexts( const Text& left, const Text& right )
{
    return left.compare( right );
}

static void Describe( TypeBuilder<UtfString>& type )
{
    type.Compare<&CompareTexts<UtfString>>();
}

static void Describe( TypeBuilder<UtfString::Storage>& type )
{
    type.Compare<&CompareTexts<UtfString::Storage>>();
}

static void Describe( TypeBuilder<WideString>& type )
{
    type.Compare<&CompareTexts<WideString>>();
}

static void Describe( TypeBuilder<IdString>& type )
{
    type.KnownAs<"IdString">().CompareWhole();
}

static void Describe( TypeBuilder<StringHash>& type )
{
    type.Field( "hash", &StringHash::m_hash );
}

static const bool s_filed =
    FileTypes<UtfString, UtfString::Storage, WideString, IdString, StringHash, PTree>();

} // namespace Vorl
