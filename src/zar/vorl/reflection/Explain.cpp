#include <vorl/reflection/Explain.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

using Explanations = UnorderedMap<TypeHash, const char*>;

void Explain( TypeBuilderBase& type, const char* sentence )
{
    ( *GetSingleton<Explanations>() )[type.GetType().GetHash()] = sentence;
}

const char* FindExplanation( const Type& type )
{
    const Explanations& all = *GetSingleton<Explanations>();
    const auto found = all.find( type.GetHash() );
    return found == all.end() ? nullptr : found->second;
}

} // namespace Vorl
