#include <platform/hlsl/Loops.h>

#include <bit>
#include <map>
#include <set>

#include <platform/hlsl/Instructions.h>

namespace Hlsl
{
namespace
{

using Instruction = std::span<std::uint32_t>;

class LoopMarker
{
public:
    explicit LoopMarker( std::vector<std::uint32_t>& words )
    {
        std::uint32_t block = 0;
        ForEachInstruction( words,
            [&]( spv::Op operation, Instruction instruction )
            {
                if ( operation == spv::OpLabel )
                    m_blocks[block = instruction[1]] = instruction.data();
                else if ( operation == spv::OpLoopMerge )
                    m_loops[block] = instruction;
                else if ( operation == spv::OpVariable && instruction[3] == spv::StorageClassUniformConstant )
                    m_resources.insert( instruction[2] );
                else if ( bool isValue, isTyped;
                          block != 0 && ( spv::HasResultAndType( operation, &isValue, &isTyped ), isTyped ) )
                    m_values[instruction[2]] = { operation, block, instruction };
            } );
    }

    void MarkCounters()
    {
        for ( const auto& [id, value] : m_values )
            if ( value.operation == spv::OpAccessChain && m_resources.contains( value.words[3] ) )
                MarkLoopsOf( value.words.subspan( 4 ) );
            else if ( value.operation >= spv::OpImageSampleImplicitLod &&
                      value.operation <= spv::OpImageFetch )
                MarkLoopsOf( FindOffset( value ) );
    }

    bool hasMarked = false;

private:
    struct Value
    {
        spv::Op operation;
        std::uint32_t block;
        Instruction words;
    };

    /// That of a texture's read, when it has one that is no constant yet.
    static Instruction FindOffset( const Value& read )
    {
        const bool isComparison = read.operation == spv::OpImageSampleDrefImplicitLod ||
                                  read.operation == spv::OpImageSampleDrefExplicitLod;
        const std::size_t kinds = isComparison ? 6 : 5;
        if ( read.words.size() <= kinds || !( read.words[kinds] & spv::ImageOperandsOffsetMask ) )
            return {};
        // They follow one another in the order of their bits. Gradients are two.
        const std::uint32_t before = read.words[kinds] & ( spv::ImageOperandsOffsetMask - 1 );
        const int gradients = before & spv::ImageOperandsGradMask ? 1 : 0;
        return read.words.subspan( kinds + 1 + std::size_t( std::popcount( before ) + gradients ), 1 );
    }

    /// Follows values back to what counts them.
    void MarkLoopsOf( Instruction ids )
    {
        for ( const std::uint32_t id : ids )
        {
            const auto found = m_values.find( id );
            if ( found == m_values.end() || !m_followed.insert( id ).second )
                continue;
            const Value& value = found->second;
            if ( const auto loop = m_loops.find( value.block );
                 value.operation == spv::OpPhi && loop != m_loops.end() )
                Mark( loop->second );
            MarkLoopsOf( value.words.subspan( value.operation == spv::OpExtInst ? 5 : 3 ) );
        }
    }

    /// A loop is only unrolled after those in it.
    void Mark( Instruction outer )
    {
        hasMarked = true;
        const std::uint32_t* end = m_blocks.at( outer[1] );
        for ( auto& [block, loop] : m_loops )
            if ( loop.data() >= outer.data() && loop.data() < end )
                loop[3] = spv::LoopControlUnrollMask;
    }

    std::map<std::uint32_t, const std::uint32_t*> m_blocks;
    std::map<std::uint32_t, Instruction> m_loops; ///< by the blocks that they begin with
    std::map<std::uint32_t, Value> m_values;
    std::set<std::uint32_t> m_resources;
    std::set<std::uint32_t> m_followed;
};

} // namespace

bool MarkLoops( std::vector<std::uint32_t>& words )
{
    LoopMarker marker( words );
    marker.MarkCounters();
    return marker.hasMarked;
}

} // namespace Hlsl
