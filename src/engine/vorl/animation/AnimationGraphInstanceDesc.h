#pragma once

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

/// Where a layer of a running graph stands.
struct AnimationGraphLayerInstanceDesc
{
    struct BlendTreeDataKey
    {
        std::uint32_t type_hash = 0;
        std::uint16_t id = 0;

        auto operator<=>( const BlendTreeDataKey& ) const = default;

        static void Describe( TypeBuilder<BlendTreeDataKey>& type );
    };

    /// What a node remembers; the size is 0 until it has been evaluated.
    struct DataHolder
    {
        std::uint64_t data1 = 0;
        std::uint64_t data2 = 0;
        std::uint16_t size = 0;

        static void Describe( TypeBuilder<DataHolder>& type );
    };

    UtfString layer_name;
    Vector<UtfString> state_path; ///< the layer, the machines and references, and the current state
    FlatMap<BlendTreeDataKey, DataHolder> blend_tree_data_map;
    std::uint64_t time = 0;         ///< in milliseconds
    Vector<UtfString> marker_names; ///< that the state passed last, for the transitions of the next frame
    bool is_completed = false;      ///< the state has played to its end

    static void Describe( TypeBuilder<AnimationGraphLayerInstanceDesc>& type );
};

struct AnimationGraphInstanceDesc
{
    Vector<AnimationGraphLayerInstanceDesc> layer_desc_vec;

    static void Describe( TypeBuilder<AnimationGraphInstanceDesc>& type );
};

} // namespace Vorl
