#pragma once

#include <source_location>

#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeFacts.h>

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

    TypeRegistrar();
    ~TypeRegistrar();

    /// Files a callback under a type's hash; true, with a report, when the hash is taken.
    bool registerType( TypeHash hash, Callback callback );

    /// Files a type, with the same report. It is described even if another class has its name.
    void File( const TypeFacts& facts, Describer describe, std::source_location place );

    /// Runs all that this registry has not seen. Then reports every struct that nobody filed although a described
    /// type stores it, as a field, an element or its base: its content would be lost.
    void RunAll( TypeRegistry& registry );

private:
    /// A callback, or a type with its describer.
    struct Filing
    {
        TypeHash hash;
        Callback callback;
        const TypeFacts* facts;
        Describer describe;
        std::source_location place;
    };

    /// Reports a hash that is taken.
    bool IsTaken( TypeHash hash ) const;

    Vector<Filing> m_filings;
};

TypeRegistrar& GetTypeRegistrar();

} // namespace Vorl
