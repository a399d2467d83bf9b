#pragma once

#include <vorl/base/StringHash.h>
#include <vorl/base/UtfString.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// What an entity is called, and the group that it is counted to. The hashes follow the texts; that of an empty
/// text is 0.
class IdComponent
{
public:
    IdComponent() = default;
    explicit IdComponent( UtfStringView name, UtfStringView group = {} );

    void SetName( UtfStringView name );
    void SetGroup( UtfStringView group );

    const UtfString& GetName() const { return m_name; }

    const UtfString& GetGroup() const { return m_group; }

    StringHash GetNameHash() const { return m_nameHash; }

    StringHash GetGroupHash() const { return m_groupHash; }

    static void Describe( TypeBuilder<IdComponent>& type );

private:
    void UpdateHashes();

    UtfString m_name;
    UtfString m_group;
    StringHash m_nameHash;
    StringHash m_groupHash;
};

} // namespace Vorl
