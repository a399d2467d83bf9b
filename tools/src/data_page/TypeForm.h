#pragma once

#include <map>
#include <string>
#include <vector>

#include <vorl/data/PTree.h>
#include <vorl/reflection/Type.h>

namespace DataPage
{

/// What files may say of a value of a type.
struct Key
{
    std::string name;     ///< empty for what stands in the value without a key
    std::string takes;    ///< with links to the types in it
    std::string fallback; ///< what counts where a file leaves it out
    std::string sentence;
    std::vector<const Vorl::Type*> types; ///< whose own keys somebody may want to read next
};

/// Finds out how a type stands in text files: it writes a default value, and reads an empty one to learn which words
/// and which names of files the keys take. So what serializers do is known too, and not only the fields.
class TypeForm
{
public:
    explicit TypeForm( const Vorl::Type& type );

    /// The keys that it has besides those of its described base.
    std::vector<Key> GetKeys() const;

private:
    void Probe();
    Key Describe( const Vorl::Field& field, const Vorl::PTree* written ) const;
    std::string FindWords( const std::string& key ) const;

    const Vorl::Type& m_type;
    Vorl::PTree m_written;
    std::map<std::string, std::string> m_words;
};

/// "[`LightDesc`](#lightdesc)"
std::string Link( const Vorl::Type& type );

/// What a value is, where nothing but its type is known; adds those whose keys tell more.
std::string DescribeValue(
    const Vorl::Type& type, const Vorl::Holding& holding, std::vector<const Vorl::Type*>& types );

/// Whether other classes stand in its place.
bool HasKinds( const Vorl::Type& type );

} // namespace DataPage
