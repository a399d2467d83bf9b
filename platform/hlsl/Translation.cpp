#include <platform/hlsl/Translation.h>

#include <algorithm>

#include <glslang/MachineIndependent/localintermediate.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>
#include <glslang/SPIRV/SpvTools.h>
#include <spirv-tools/optimizer.hpp>

#include <platform/hlsl/Analysis.h>
#include <platform/hlsl/Corrections.h>
#include <platform/hlsl/Instructions.h>
#include <platform/hlsl/Loops.h>
#include <platform/hlsl/SpirvConstants.h>
#include <platform/hlsl/TextureArrays.h>
#include <platform/hlsl/TextureVariants.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

constexpr auto cLinkOptions =
    EShMessages( EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules | EShMsgSuppressWarnings );

/// The numbers of their descriptor sets.
constexpr std::pair<EShLanguage, unsigned> cSets[] = {
    { EShLangVertex, 0 }, { EShLangFragment, 1 }, { EShLangGeometry, 2 }, { EShLangCompute, 0 } };

std::string GetName( const Parameter& parameter )
{
    return parameter.semantic + std::to_string( parameter.index );
}

/// Tells every mention of a symbol where it lies. It has to go over the tree twice.
class Placing : public TIntermTraverser
{
public:
    struct Place
    {
        unsigned set = TQualifier::layoutSetEnd;
        unsigned binding = TQualifier::layoutBindingEnd;
        unsigned location = TQualifier::layoutLocationEnd;
    };

    std::map<long long, Place> places;
    const TIntermSymbol* misplaced = nullptr; ///< the last thing that is used and lies nowhere

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        if ( node->getOp() == EOpParameters )
            for ( const TIntermNode* parameter : node->getSequence() )
                m_parameters.insert( parameter->getAsSymbolNode()->getId() );
        if ( node->getOp() >= EOpImageAtomicAdd && node->getOp() <= EOpImageAtomicStore )
            if ( const TIntermSymbol* image = node->getSequence()[0]->getAsSymbolNode() )
                m_counters.insert( image->getId() );
        return true;
    }

    void visitSymbol( TIntermSymbol* symbol ) override
    {
        TQualifier& qualifier = symbol->getWritableType().getQualifier();
        qualifier.semanticName = nullptr; // would ask for an extension that Vulkan does not know
        if ( qualifier.storage == EvqBuffer )
            qualifier.layoutPacking = ElpScalar;
        const auto place = places.find( symbol->getId() );
        if ( place == places.end() )
        {
            if ( qualifier.isUniformOrBuffer() && !m_parameters.contains( symbol->getId() ) )
                misplaced = symbol;
            return;
        }
        qualifier.layoutSet = place->second.set;
        qualifier.layoutBinding = place->second.binding;
        qualifier.layoutLocation = place->second.location;
        if ( m_counters.contains( symbol->getId() ) ) // Vulkan has to know the format of these
            qualifier.layoutFormat = symbol->getType().getSampler().type == EbtInt ? ElfR32i : ElfR32ui;
    }

    std::set<long long> m_counters;
    std::set<long long> m_parameters; ///< buffers too are handed to functions
};

/// What remains of a division has the sign of the dividend in HLSL, and that of the divisor in the reader's language.
void CorrectRemainders( std::vector<std::uint32_t>& words )
{
    ForEachInstruction( words,
        []( spv::Op operation, std::span<std::uint32_t> instruction )
        {
            if ( operation == spv::OpFMod || operation == spv::OpSMod )
                instruction[0] += ( operation == spv::OpFMod ? spv::OpFRem : spv::OpSRem ) - operation;
        } );
}

/// Finds the first matrix of whole numbers or bools, which no card has. Constants may have no line.
class MatrixFinder : public TIntermTraverser
{
public:
    const TIntermTyped* found = nullptr;

private:
    void visitSymbol( TIntermSymbol* symbol ) override { Look( symbol ); }

    void visitConstantUnion( TIntermConstantUnion* value ) override { Look( value ); }

    bool visitUnary( TVisit, TIntermUnary* node ) override
    {
        Look( node );
        return true;
    }

    void Look( const TIntermTyped* node )
    {
        if ( node->isMatrix() && !node->isFloatingDomain() && ( !found || found->getLoc().line == 0 ) )
            found = node;
    }
};

/// The first instruction, counted from 1, that reads a texture which has no value; the driver would crash. 0 when there
/// is none.
std::size_t FindEmptyTexture( std::vector<std::uint32_t>& words )
{
    std::set<std::uint32_t> types, empty;
    std::size_t count = 0, found = 0;
    ForEachInstruction( words,
        [&]( spv::Op operation, std::span<const std::uint32_t> parts )
        {
            ++count;
            if ( operation == spv::OpTypeImage || operation == spv::OpTypeSampler )
                types.insert( parts[1] );
            else if ( operation == spv::OpUndef && types.contains( parts[1] ) )
                empty.insert( parts[2] );
            else if ( found == 0 && operation >= spv::OpSampledImage &&
                      operation <= spv::OpImageQuerySamples &&
                      ( empty.contains( parts[3] ) ||
                          ( operation == spv::OpSampledImage && empty.contains( parts[4] ) ) ) )
                found = count;
        } );
    return found;
}

/// The beginning of an error at an instruction of a program that knows its text; empty when that has none there.
std::string BeginErrorAt( std::vector<std::uint32_t>& words, std::size_t instruction )
{
    std::map<std::uint32_t, const char*> names;
    std::string beginning;
    ForEachInstruction( words,
        [&]( spv::Op operation, std::span<const std::uint32_t> parts )
        {
            if ( operation == spv::OpString )
                names[parts[1]] = reinterpret_cast<const char*>( &parts[2] );
            if ( instruction > 0 && --instruction == 0 )
                return;
            if ( instruction > 0 && operation == spv::OpLine )
                beginning =
                    std::string( "ERROR: " ) + names[parts[1]] + ':' + std::to_string( parts[2] ) + ": ";
            else if ( instruction > 0 && ( operation == spv::OpNoLine || operation == spv::OpFunctionEnd ) )
                beginning.clear();
        } );
    return beginning;
}

std::string DescribeMisplaced( const TIntermSymbol& symbol, const std::string& beginning )
{
    constexpr std::string_view cCounter = "@count";
    const std::string name = symbol.getName().c_str();
    if ( !name.ends_with( cCounter ) )
        return beginning + '\'' + name + "' is given by nobody: declare it outside of the function";
    return BeginError( symbol.getLoc() ) + '\'' + name.substr( 0, name.size() - cCounter.size() ) +
           "' cannot count what is appended to it or taken from it: keep the number in a buffer, and change "
           "it with InterlockedAdd";
}

class Translator
{
public:
    Translator( TShader& shader, const std::string& name, Function& function )
        : m_beginning( "ERROR: " + name + ": " )
        , m_function( function )
    {
        CorrectCalls( *shader.getIntermediate() );
        m_program.addShader( &shader );
    }

    /// Answers what is wrong, if anything.
    std::string Run( EShLanguage stage )
    {
        for ( const Binding& binding : m_function.bindings )
            if ( binding.count > 1 && binding.dimension == D3D_SRV_DIMENSION_BUFFER &&
                 binding.type != D3D_SIT_TEXTURE && binding.type != D3D_SIT_UAV_RWTYPED )
                return m_beginning + '\'' + binding.name +
                       "' : buffers cannot be in an array: declare each by itself";
        if ( !m_program.link( cLinkOptions ) )
        {
            std::string fault = m_program.getInfoLog(); // "ERROR: " and several lines
            std::ranges::replace( fault, '\n', ' ' );
            return m_beginning + fault.substr( fault.find( ' ' ) + 1 );
        }

        // It takes its memory from where the program does.
        TIntermediate& tree = *m_program.getIntermediate( stage );
        Correct( tree );
        result.set = std::ranges::find( cSets, stage, &std::pair<EShLanguage, unsigned>::first )->second;
        for ( TIntermNode* node : tree.findLinkerObjects()->getSequence() )
            if ( const TIntermSymbol& symbol = *node->getAsSymbolNode();
                 symbol.getQualifier().isPipeInput() && symbol.getQualifier().builtIn == EbvNone &&
                 !symbol.getQualifier().semanticName )
                return m_beginning + '\'' + symbol.getName().c_str() +
                       "' has no semantic, such as TEXCOORD0, to tell what comes in there";
        Placing placing;
        PlaceParameters( tree, placing );
        const auto constants = PlaceBindings( tree, placing );
        for ( int pass = 0; pass < 2; ++pass )
            tree.getTreeRoot()->traverse( &placing );
        if ( placing.misplaced )
            return DescribeMisplaced( *placing.misplaced, m_beginning );
        tree.setEntryPointName( "main" );

        std::string fault = Legalise( Generate( tree, constants ) );
        if ( !fault.empty() && BranchByElement( tree ) )
            fault = Legalise( Generate( tree, constants ) );
        if ( fault.empty() )
        {
            FindInputs();
            return FindComparisons();
        }
        if ( const TIntermBinary* access = FindVariableAccess( tree ) )
            return BeginError( access->getLoc() ) +
                   "a function cannot be given what a variable picks from an array of textures or "
                   "samplers: give it the index";
        MatrixFinder matrices;
        tree.getTreeRoot()->traverse( &matrices );
        if ( matrices.found )
            return ( matrices.found->getLoc().line > 0 ? BeginError( matrices.found->getLoc() )
                                                       : m_beginning ) +
                   "the card has no matrices of whole numbers or bools: work with rows, each a vector";
        Legalise( Generate( tree, constants, true ) );
        const std::string place = BeginErrorAt( result.words, m_faultyInstruction );
        return ( place.empty() ? m_beginning : place ) + "the card cannot run this: " + fault;
    }

    Spirv result;

private:
    static std::vector<std::uint32_t> Generate( const TIntermediate& tree,
        const std::map<unsigned, const Variable*>& constants, bool knowsLines = false )
    {
        std::vector<std::uint32_t> words;
        SpvOptions options{ .generateDebugInfo = knowsLines };
        GlslangToSpv( tree, words, &options );
        PackSpirv( words, constants );
        CorrectRemainders( words );
        UnifyTextureTypes( words );
        return words;
    }

    /// Inputs get one location after another, until it is known who writes them.
    void PlaceParameters( const TIntermediate& tree, Placing& placing )
    {
        unsigned nextInput = 0, nextOutput = 0;
        for ( const Passed& passed : ListParameters( tree ) )
        {
            const TQualifier& qualifier = passed.symbol->getType().getQualifier();
            if ( qualifier.builtIn != EbvNone )
                continue;
            const auto rows = unsigned( passed.rows.size() );
            unsigned location = 0;
            if ( qualifier.isPipeInput() )
            {
                location = std::exchange( nextInput, nextInput + rows );
                m_inputs[location] = GetName( passed.rows.front() );
            }
            else
            {
                const unsigned next = std::exchange( nextOutput, nextOutput + rows );
                location =
                    passed.rows.front().systemValue == D3D_NAME_TARGET ? passed.rows.front().index : next;
                for ( unsigned row = 0; const Parameter& parameter : passed.rows )
                    result.outputs[GetName( parameter )] = location + row++;
            }
            placing.places[passed.symbol->getId()].location = location;
        }
    }

    /// Answers the constant buffers by their bindings. What is not used, or is not there for programs, goes.
    std::map<unsigned, const Variable*> PlaceBindings( const TIntermediate& tree, Placing& placing )
    {
        const auto getKind = []( const Binding& binding )
        { return std::string_view( "btus" ).find( binding.GetRegisterKind() ); };
        std::array<unsigned, 4> counts{};
        for ( const Binding& binding : m_function.bindings )
            counts[getKind( binding )] = std::max( counts[getKind( binding )], binding.slot + binding.count );
        for ( std::size_t kind = 1; kind < counts.size(); ++kind )
            result.firstBindings[kind] = result.firstBindings[kind - 1] + counts[kind - 1];

        std::map<unsigned, const Variable*> constants;
        TIntermSequence& symbols = tree.findLinkerObjects()->getSequence();
        std::erase_if( symbols,
            [&]( TIntermNode* node )
            {
                const TIntermSymbol& symbol = *node->getAsSymbolNode();
                const std::optional<Binding> binding = DescribeBinding( symbol );
                if ( !binding )
                    return symbol.getType().getQualifier().isUniformOrBuffer();
                const auto used = std::ranges::find_if( m_function.bindings,
                    [&]( const Binding& other ) {
                        return other.name == binding->name &&
                               other.GetRegisterKind() == binding->GetRegisterKind();
                    } );
                if ( used == m_function.bindings.end() )
                    return true;
                const unsigned place = result.firstBindings[getKind( *used )] + used->slot;
                placing.places[symbol.getId()] = { result.set, place };
                if ( !used->constants.members.empty() )
                    constants[place] = &used->constants;
                return false;
            } );
        return constants;
    }

    /// HLSL allows more than Vulkan, such as textures that functions are given. Answers what stays wrong.
    std::string Legalise( std::vector<std::uint32_t> words )
    {
        std::string fault;
        m_faultyInstruction = 0;
        const auto listen =
            [&]( spv_message_level_t, const char*, const spv_position_t& place, const char* text )
        {
            fault = text;
            m_faultyInstruction = place.index;
        };
        const auto run = [&]( spvtools::Optimizer& optimizer, std::vector<std::uint32_t>& into )
        {
            optimizer.SetMessageConsumer( listen );
            spvtools::OptimizerOptions options;
            options.set_run_validator( false );
            return optimizer.Run( words.data(), words.size(), &into, options );
        };
        spvtools::Optimizer simplifying( SPV_ENV_VULKAN_1_0 ), settling( SPV_ENV_VULKAN_1_0 );
        simplifying.RegisterPass( spvtools::CreateRemoveDuplicatesPass() );
        simplifying.RegisterLegalizationPasses();
        // These passes unroll loops half-way. What was taken from tables there is constant after another round.
        settling.RegisterLegalizationPasses();
        if ( run( simplifying, words ) && MarkLoops( words ) )
            settling.RegisterLegalizationPasses();
        settling.RegisterPass( spvtools::CreateDescriptorScalarReplacementPass() );
        // The names of semantics in structures go.
        settling.RegisterPass( spvtools::CreateStripNonSemanticInfoPass() );
        if ( !run( settling, result.words ) )
            return fault.empty() ? "it is too complicated" : fault;

        spvtools::SpirvTools tools( SPV_ENV_VULKAN_1_3 );
        tools.SetMessageConsumer( listen );
        spvtools::ValidatorOptions rules;
        rules.SetSkipBlockLayout( true ); // HLSL shares a matrix's last register, which these rules forbid
        if ( !tools.Validate( result.words.data(), result.words.size(), rules ) )
            return fault;
        m_faultyInstruction = FindEmptyTexture( result.words );
        return m_faultyInstruction == 0 ? "" : "nobody has set the texture or the sampler";
    }

    void FindInputs()
    {
        std::set<std::uint32_t> variables;
        ForEachInstruction( result.words,
            [&]( spv::Op operation, std::span<const std::uint32_t> instruction )
            {
                if ( operation == spv::OpVariable && instruction[3] == spv::StorageClassInput )
                    variables.insert( instruction[2] );
            } );
        for ( const auto& [location, name] : m_inputs )
            result.inputs[name] = 0;
        ForEachInstruction( result.words,
            [&]( spv::Op operation, std::span<const std::uint32_t> instruction )
            {
                if ( operation == spv::OpDecorate && instruction[2] == spv::DecorationLocation &&
                     variables.contains( instruction[1] ) )
                    result.inputs[m_inputs.at( instruction[3] )] =
                        std::size_t( &instruction[3] - result.words.data() );
            } );
    }

    /// Tells the samplers whether the program compares with them. Answers what is wrong, if anything.
    std::string FindComparisons()
    {
        std::map<std::uint32_t, std::uint32_t> places; // of variables, and of what is made with them
        std::set<std::uint32_t> comparing, plain;
        const auto pass = [&]( std::uint32_t from, std::uint32_t to )
        {
            if ( const auto place = places.find( from ); place != places.end() )
                places[to] = place->second;
        };
        ForEachInstruction( result.words,
            [&]( spv::Op operation, std::span<const std::uint32_t> parts )
            {
                if ( operation == spv::OpDecorate && parts[2] == spv::DecorationBinding )
                    places[parts[1]] = parts[3];
                else if ( operation == spv::OpLoad || operation == spv::OpAccessChain )
                    pass( parts[3], parts[2] );
                else if ( operation == spv::OpSampledImage )
                    pass( parts[4], parts[2] );
                else if ( operation == spv::OpImageSampleDrefImplicitLod ||
                          operation == spv::OpImageSampleDrefExplicitLod ||
                          operation == spv::OpImageDrefGather )
                    comparing.insert( places[parts[3]] );
                else if ( operation == spv::OpImageSampleImplicitLod ||
                          operation == spv::OpImageSampleExplicitLod || operation == spv::OpImageGather )
                    plain.insert( places[parts[3]] );
            } );
        for ( Binding& binding : m_function.bindings )
            for ( unsigned index = 0; binding.type == D3D_SIT_SAMPLER && index < binding.count; ++index )
            {
                const unsigned place = result.firstBindings[3] + binding.slot + index;
                binding.compares |= comparing.contains( place );
                if ( comparing.contains( place ) && plain.contains( place ) )
                    return m_beginning + "the register of '" + binding.name +
                           "' has a sampler that compares and one that does not: give one of them another";
            }
        return {};
    }

    const std::string m_beginning; ///< of errors without a line
    Function& m_function;
    TProgram m_program;
    std::size_t m_faultyInstruction = 0;      ///< counted from 1; 0 when it is not known
    std::map<unsigned, std::string> m_inputs; ///< by their locations
};

} // namespace

std::optional<Spirv> Translate(
    TShader& shader, const std::string& name, Function& function, std::string& errors )
{
    Translator translator( shader, name, function );
    const std::string fault = translator.Run( shader.getStage() );
    if ( fault.empty() )
        return std::move( translator.result );
    errors += fault + '\n';
    return std::nullopt;
}

} // namespace Hlsl
