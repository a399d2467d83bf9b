#pragma once

#include <vorl/base/Map.h>
#include <vorl/reflection/TypeHash.h>

namespace Vorl
{

class TypeRegistry;

/// Collects, while static objects are constructed, what every module has to register. The application runs
/// it all once, before it starts its first thread.
///
///     static const bool s_filed = FileTypes<SpawnPointComponent, LifeTimeDesc>(); // see TypeBuilder.h
class TypeRegistrar
{
public:
    using Callback = void ( * )( TypeRegistry& registry );

    /// Files a callback under a type's hash; true, with a report, when the hash is taken.
    bool registerType( TypeHash hash, Callback callback );

    /// Runs every callback that this registry has not seen.
    void RunAll( TypeRegistry& registry );

    const FlatMap<TypeHash, Callback>& GetCallbacks() const { return m_typeCallbacks; }

private:
    FlatMap<TypeHash, Callback> m_typeCallbacks;
};

TypeRegistrar& GetTypeRegistrar();

} // namespace Vorl
