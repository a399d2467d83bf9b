#include <vorl/drawing/raytracing/StructurePool.h>

namespace Vorl
{

static constexpr int cLongIdle = 600; // frames

void StructurePool::Reset()
{
    std::uint64_t idleBytes = 0, usedBytes = 0;
    for ( auto& [key, stock] : m_stocks )
    {
        stock.idleFrames =
            std::exchange( stock.used, 0 ) != 0 ? 0 : std::min( stock.idleFrames + 1, cLongIdle );
        ( stock.idleFrames == cLongIdle ? idleBytes : usedBytes ) += key.resultSize * stock.structures.size();
    }
    if ( idleBytes <= usedBytes )
        return;
    m_stocks.clear();
    m_results.ReleaseAll();
    m_scratch.ReleaseAll();
}

Ogre::AccelerationStructure* StructurePool::AcquireStructure(
    const Ogre::AccelerationStructure& key, const Ogre::DrawOperation& geometry )
{
    Stock& stock = m_stocks[{ &key, key.getResultSize(), key.getScratchSize(),
        geometry.vertexData->vertexCount, geometry.getElementCount() }];
    if ( stock.used == stock.structures.size() )
    {
        const auto result = m_results.Allocate( key.getResultSize() );
        const auto scratch = m_scratch.Allocate( key.getScratchSize() );
        if ( !result || !scratch )
            return nullptr;
        stock.structures.push_back( Ogre::AccelerationStructureManager::getSingletonPtr()->createBottomLevel(
            result.m_buffer, result.m_offset, scratch.m_buffer, scratch.m_offset ) );
    }
    return stock.structures[stock.used++].get();
}

} // namespace Vorl
