#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Map.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

struct Bone
{
    IdString m_name;
    IdString m_parent; ///< empty for a root
};

/// The bones of a skeleton, by index and by name.
class BoneTable
{
public:
    BoneTable() = default;

    explicit BoneTable( Vector<Bone> bones )
        : m_bones( std::move( bones ) )
    {
        for ( std::size_t i = 0; i < m_bones.size(); ++i )
            m_boneIndexMap.emplace( m_bones[i].m_name.GetHash(), std::int16_t( i ) );
    }

    int GetBoneCount() const { return int( m_bones.size() ); }

    const Bone& GetBone( std::int16_t index ) const { return m_bones[index]; }

    /// The index of the bone whose name has the hash; -1 when there is none.
    std::int16_t FindBoneIndex( std::uint32_t nameHash ) const
    {
        const auto it = m_boneIndexMap.find( nameHash );
        return it != m_boneIndexMap.end() ? it->second : std::int16_t( -1 );
    }

private:
    FlatMap<std::uint32_t, std::int16_t> m_boneIndexMap;
    Vector<Bone> m_bones;
};

} // namespace Vorl
