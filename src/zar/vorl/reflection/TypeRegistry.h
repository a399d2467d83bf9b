#pragma once

#include <mutex>

#include <vorl/base/GrowingTable.h>
#include <vorl/reflection/Type.h>

namespace Vorl
{

/// Owns the description of every reflected type. Types are found by hash or name from any thread, without a
/// lock; their fields are filled in by TypeRegistrar::RunAll before the first thread starts.
class TypeRegistry
{
public:
    TypeRegistry();
    ~TypeRegistry();

    /// The type of a hash or name, or null.
    const Type* FindType( TypeHash hash ) const;
    const Type* FindTypeByName( UtfStringView name ) const;

    /// The description of a type known while compiling, made on first use. TypeBuilder.h has its body.
    ///
    /// A second class of one name is reported with both places. It gets a description of its own, which is not
    /// found by hash or name.
    template<class T>
    const Type* GetType( std::source_location place = std::source_location::current() );

    /// GetType for registrations: a description that can still be filled in.
    template<class T>
    Type& EditType( std::source_location place = std::source_location::current() );
    Type& EditType( const TypeFacts& facts, std::source_location place = std::source_location::current() );

    /// Makes the description of a type complete. Done twice, its fields are reported.
    void Register( const TypeFacts& facts, Describer describe );

    /// True when asked for the first time about a filed registration: each runs once.
    bool BeginRegistration( TypeHash hash );

    /// Closes the fields of a type that has some: what adds more is reported.
    void FinishTypeRegistration( Type& type );

    /// All types, in the order of their names.
    Vector<const Type*> GetTypes() const;

private:
    struct Entry
    {
        bool ownsHash; ///< it was the first to have it
        std::unique_ptr<Type> type;
    };

    Type* Find( const TypeFacts& facts ) const;

    mutable std::mutex m_mutex; ///< for all that changes
    GrowingTable<Entry> m_types;
    Vector<TypeHash> m_registered;
};

TypeRegistry& GetTypeRegistry();

} // namespace Vorl
