#pragma once

#include <cstdint>

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// A place in the transforms of a level of the hierarchy, in one number.
class TransformInstance
{
public:
    static constexpr int cLevelBits = 5;

    TransformInstance() = default;

    /// What does not fit is cut off.
    TransformInstance( std::uint32_t level, std::uint32_t indexWithSlot )
        : m_value( ( level & ( ( 1u << cLevelBits ) - 1 ) ) | indexWithSlot << cLevelBits )
    {
    }

    std::uint32_t GetLevel() const { return m_value & ( ( 1u << cLevelBits ) - 1 ); }

    std::uint32_t GetIndexWithSlot() const { return m_value >> cLevelBits; }

    static void Describe( TypeBuilder<TransformInstance>& type );

private:
    std::uint32_t m_value = 0;
};

/// A number that the engine keeps with a transform. It is never stored.
struct InternalTransformComponent
{
    std::uint32_t value = 0;

    static void Describe( TypeBuilder<InternalTransformComponent>& type );
};

} // namespace Vorl
