#pragma once

#include <map>

#include <vorl/drawing/raytracing/AccelerationNode.h>

namespace Vorl
{

/// The structures of baked geometry, which are built again in each frame. A steady scene needs no new ones.
///
///     pool.Reset();
///     Ogre::AccelerationStructure* structure = pool.AcquireStructure( *ownStructure, entry.GetOperation() );
class StructurePool
{
public:
    /// Takes all back. When most of its memory has long been idle, it begins anew.
    void Reset();

    /// One that nobody else has in this frame, for the geometry that `key` is the unmoved structure of. Null, after a
    /// report, when there is no memory.
    Ogre::AccelerationStructure* AcquireStructure(
        const Ogre::AccelerationStructure& key, const Ogre::DrawOperation& geometry );

    /// Calls the function with each buffer that builds write.
    template<class Function>
    void ForEachBlock( Function function ) const
    {
        m_results.ForEachBlock( function );
        m_scratch.ForEachBlock( function );
    }

private:
    /// With the sizes, as other geometry may come to lie at the same address.
    struct Key
    {
        const void* structure;
        std::uint64_t resultSize;
        std::uint64_t scratchSize;
        std::size_t vertexCount;
        std::size_t elementCount;

        auto operator<=>( const Key& ) const = default;
    };

    struct Stock
    {
        std::vector<Ogre::AccelerationStructurePtr> structures;
        std::size_t used = 0;
        int idleFrames = 0;
    };

    UnorderedAccessBufferAllocator m_results{
        UnorderedAccessBufferAllocator::cUsualBlockSize, Ogre::HBU_STATIC_ACCELERATION_STRUCTURE };
    UnorderedAccessBufferAllocator m_scratch{
        UnorderedAccessBufferAllocator::cUsualBlockSize, Ogre::HBU_STATIC_UNORDERED_ACCESS };
    std::map<Key, Stock> m_stocks;
};

} // namespace Vorl
