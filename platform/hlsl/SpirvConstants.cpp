#include <platform/hlsl/SpirvConstants.h>

#include <algorithm>

#include <glslang/SPIRV/spirv.hpp>

namespace Hlsl
{
namespace
{

constexpr std::size_t cHeaderWords = 5;
constexpr unsigned cRegisterSize = 16;

class Packer
{
public:
    explicit Packer( std::vector<std::uint32_t>& words )
        : m_words( words )
    {
        for ( std::size_t at = cHeaderWords; at < words.size(); at += words[at] >> spv::WordCountShift )
            Note( at );
    }

    void Pack( const std::map<unsigned, const Variable*>& buffers )
    {
        for ( const auto& [variable, pointer] : m_variables )
        {
            const auto binding = m_decorations.find( { variable, cWhole, spv::DecorationBinding } );
            const auto buffer =
                binding == m_decorations.end() ? buffers.end() : buffers.find( m_words[binding->second] );
            if ( buffer != buffers.end() )
                PackMembers( m_words[m_types.at( pointer ) + 3], *buffer->second );
        }
    }

private:
    static constexpr std::uint32_t cWhole = ~0u;

    void Note( std::size_t at )
    {
        switch ( m_words[at] & spv::OpCodeMask )
        {
        case spv::OpDecorate:
            if ( m_words[at] >> spv::WordCountShift == 4 )
                m_decorations[{ m_words[at + 1], cWhole, m_words[at + 2] }] = at + 3;
            break;
        case spv::OpMemberDecorate:
            if ( m_words[at] >> spv::WordCountShift == 5 )
                m_decorations[{ m_words[at + 1], m_words[at + 2], m_words[at + 3] }] = at + 4;
            break;
        case spv::OpTypePointer:
        case spv::OpTypeStruct:
        case spv::OpTypeArray:
            m_types[m_words[at + 1]] = at;
            break;
        case spv::OpConstant:
            m_constants[m_words[at + 2]] = m_words[at + 3];
            break;
        case spv::OpVariable:
            m_variables[m_words[at + 2]] = m_words[at + 1];
            break;
        default:
            break;
        }
    }

    void Set( std::uint32_t type, std::uint32_t member, std::uint32_t decoration, unsigned value )
    {
        if ( const auto found = m_decorations.find( { type, member, decoration } );
             found != m_decorations.end() )
            m_words[found->second] = value;
    }

    void PackMembers( std::uint32_t structure, const Variable& whole )
    {
        for ( std::uint32_t index = 0; const Variable& member : whole.members )
        {
            Set( structure, index, spv::DecorationOffset, member.offset );
            PackElements( m_words[m_types.at( structure ) + 2 + index++], member );
        }
    }

    /// Answers the distance to the next element. Only that of structures can differ from what stands there.
    unsigned PackElements( std::uint32_t type, const Variable& variable )
    {
        if ( variable.members.empty() )
            return 0;
        const std::size_t at = m_types.at( type );
        if ( ( m_words[at] & spv::OpCodeMask ) == spv::OpTypeArray )
        {
            const unsigned stride = PackElements( m_words[at + 2], variable );
            Set( type, cWhole, spv::DecorationArrayStride, stride );
            return stride * m_constants.at( m_words[at + 3] );
        }
        PackMembers( type, variable );
        unsigned size = 0;
        for ( const Variable& member : variable.members )
            size = std::max( size, member.offset + member.size );
        return ( size + cRegisterSize - 1 ) / cRegisterSize * cRegisterSize;
    }

    std::vector<std::uint32_t>& m_words;
    std::map<std::uint32_t, std::size_t> m_types; ///< where they stand
    std::map<std::uint32_t, std::uint32_t> m_constants;
    std::map<std::uint32_t, std::uint32_t> m_variables; ///< with their types
    /// Where the values stand, by target, member and kind.
    std::map<std::array<std::uint32_t, 3>, std::size_t> m_decorations;
};

} // namespace

void PackSpirv( std::vector<std::uint32_t>& words, const std::map<unsigned, const Variable*>& buffers )
{
    Packer( words ).Pack( buffers );
}

} // namespace Hlsl
