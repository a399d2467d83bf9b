#pragma once

#include <span>

#include <vorl/base/IdString.h>
#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

class SerializationArchive;

/// The values of shader constants that one thing has for itself. A parameter keeps the number of floats that it
/// came with, and is never removed.
///
///     parameters.Set( { "cGlowFactor" }, std::array{ 0.5f } );
///     const std::span<const float> glow = parameters.Find( "cGlowFactor" );
class RenderableCustomParameters
{
public:
    /// The `user_data` of a parameter for the whole thing. Other values name one part of a mesh.
    static constexpr std::int8_t cWhole = -1;

    struct Key
    {
        IdString name;
        std::int8_t user_data = cWhole;

        bool operator==( const Key& ) const = default;

        bool operator<( const Key& other ) const
        {
            return user_data != other.user_data ? user_data < other.user_data : name < other.name;
        }
    };

    /// Where a parameter stands among the values.
    struct Placement
    {
        std::uint32_t offset;
        std::uint32_t count;

        bool operator==( const Placement& ) const = default;
    };

    /// The floats of a parameter for the whole thing, until the next one is added; none when it is not there.
    std::span<const float> Find( IdString name ) const;

    /// A new parameter is all zeros; one that is there stays as it is.
    Placement Add( const Key& key, std::size_t count );

    /// Another number of floats than the parameter has is reported; what fits is taken.
    void Set( const Key& key, std::span<const float> values );

    const FlatMap<Key, Placement>& GetPlacements() const { return m_params; }

    std::span<const float> GetValues() const { return { m_values.data(), m_values.size() }; }

    std::size_t GetCount() const { return m_params.size(); }

    bool operator==( const RenderableCustomParameters& ) const = default;

    static void Describe( TypeBuilder<RenderableCustomParameters>& type );

private:
    static bool Serialize( SerializationArchive& archive, RenderableCustomParameters& parameters );

    FlatMap<Key, Placement> m_params;
    Vector<float> m_values;
};

/// One parameter as it is stored.
struct CustomParamEntry
{
    UtfString name;
    std::int8_t user_data = RenderableCustomParameters::cWhole;
    Vector<float> data;

    static void Describe( TypeBuilder<CustomParamEntry>& type );
};

} // namespace Vorl
