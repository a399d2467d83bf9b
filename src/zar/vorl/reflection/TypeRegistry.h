#pragma once

#include <atomic>
#include <mutex>

#include <vorl/base/Deque.h>
#include <vorl/base/Map.h>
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
    template<class T>
    const Type* GetType();

    /// The same for registrations: a description that can still be filled in.
    template<class T>
    Type& EditType();

    /// Takes a description in, unless its hash is taken; returns the one that stays.
    Type& AddType( std::unique_ptr<Type> type );

    /// True when asked for the first time about a filed registration: each runs once.
    bool BeginRegistration( TypeHash hash );

    /// Closes the fields of a type that has some: what adds more is reported.
    void FinishTypeRegistration( Type& type );

    /// All types, in the order of their names.
    Vector<const Type*> GetTypes() const;

private:
    struct Entry
    {
        TypeHash hash;
        std::unique_ptr<Type> type;
        const Entry* next; ///< in its bucket
    };

    static constexpr std::size_t cBucketCount = 1024;

    Type* Find( TypeHash hash ) const;

    mutable std::mutex m_mutex; ///< for all that changes; entries only ever come, in front of their bucket
    List<Entry> m_types;
    std::atomic<const Entry*> m_buckets[cBucketCount]{};
    FlatSet<TypeHash> m_registered;
};

TypeRegistry& GetTypeRegistry();

} // namespace Vorl
