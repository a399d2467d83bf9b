#include <platform/hlsl/Spirv.h>

#include <algorithm>
#include <set>

#include <glslang/MachineIndependent/localintermediate.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>
#include <spirv-tools/optimizer.hpp>

#include <platform/hlsl/Analysis.h>
#include <platform/hlsl/Packed.h>
#include <platform/hlsl/Parser.h>
#include <platform/hlsl/ProcessCopy.h>
#include <platform/hlsl/SpirvConstants.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

constexpr auto cLinkOptions =
    EShMessages( EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules | EShMsgSuppressWarnings );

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
    std::string misplaced; ///< the last thing that is used and lies nowhere

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        if ( node->getOp() >= EOpImageAtomicAdd && node->getOp() <= EOpImageAtomicStore )
            if ( const TIntermSymbol* image = node->getSequence()[0]->getAsSymbolNode() )
                m_counters.insert( image->getId() );
        return true;
    }

    void visitSymbol( TIntermSymbol* symbol ) override
    {
        TQualifier& qualifier = symbol->getWritableType().getQualifier();
        qualifier.semanticName = nullptr; // would ask for an extension that Vulkan does not know
        const auto place = places.find( symbol->getId() );
        if ( place == places.end() )
        {
            if ( qualifier.isUniformOrBuffer() )
                misplaced = symbol->getName().c_str();
            return;
        }
        qualifier.layoutSet = place->second.set;
        qualifier.layoutBinding = place->second.binding;
        qualifier.layoutLocation = place->second.location;
        if ( qualifier.storage == EvqBuffer )
            qualifier.layoutPacking = ElpScalar;
        if ( m_counters.contains( symbol->getId() ) ) // Vulkan has to know the format of these
            qualifier.layoutFormat = symbol->getType().getSampler().type == EbtInt ? ElfR32i : ElfR32ui;
    }

    std::set<long long> m_counters;
};

class Translator
{
public:
    Translator( const Source& source, const SpirvLayout& layout )
        : m_source( source )
        , m_layout( layout )
    {
    }

    Spirv Run()
    {
        if ( std::string reason = Translate(); !reason.empty() )
        {
            reason.resize( std::min( reason.find( '\n' ), reason.size() ) );
            return { .errors = m_source.name + ": " + m_source.entryPoint + ": " + reason };
        }
        return std::move( m_result );
    }

private:
    // These answer what is wrong, if anything.

    std::string Translate()
    {
        std::string errors;
        const std::unique_ptr<TShader> shader = ReadTree( m_source, errors );
        if ( !shader )
            return errors;
        const std::optional<Function> function =
            AnalyseFunction( *shader->getIntermediate(), m_source.entryPoint );
        TProgram program;
        program.addShader( shader.get() );
        if ( !function || !program.link( cLinkOptions ) )
            return program.getInfoLog();

        // It takes its memory from where the program does.
        Placing placing;
        TIntermediate& tree = *program.getIntermediate( shader->getStage() );
        if ( std::string fault = PlaceParameters( tree, placing ); !fault.empty() )
            return fault;
        const auto constants = PlaceBindings( tree, *function, placing );
        for ( int pass = 0; pass < 2; ++pass )
            tree.getTreeRoot()->traverse( &placing );
        if ( !placing.misplaced.empty() )
            return "there is nothing behind " + placing.misplaced;
        tree.setEntryPointName( "main" );
        GlslangToSpv( tree, m_result.words );
        PackSpirv( m_result.words, constants );
        return Legalise();
    }

    std::string PlaceParameters( const TIntermediate& tree, Placing& placing )
    {
        unsigned next = 0;
        for ( const Passed& passed : ListParameters( tree ) )
        {
            const TQualifier& qualifier = passed.symbol->getType().getQualifier();
            if ( qualifier.builtIn != EbvNone )
                continue;
            Placing::Place place;
            if ( qualifier.isPipeInput() )
            {
                const auto found = m_layout.inputs.find( GetName( passed.rows.front() ) );
                if ( found == m_layout.inputs.end() )
                    return "nothing writes its input " + GetName( passed.rows.front() );
                place.location = found->second;
            }
            else
            {
                place.location =
                    passed.rows.front().systemValue == D3D_NAME_TARGET ? passed.rows.front().index : next;
                for ( unsigned row = 0; const Parameter& parameter : passed.rows )
                    m_result.outputs[GetName( parameter )] = place.location + row++;
                next += unsigned( passed.rows.size() );
            }
            placing.places[passed.symbol->getId()] = place;
        }
        return {};
    }

    /// Answers the constant buffers by their bindings. What is not used, or is not there for programs, goes.
    std::map<unsigned, const Variable*> PlaceBindings(
        const TIntermediate& tree, const Function& function, Placing& placing )
    {
        std::map<unsigned, const Variable*> constants;
        TIntermSequence& symbols = tree.findLinkerObjects()->getSequence();
        std::erase_if( symbols,
            [&]( TIntermNode* node )
            {
                const TIntermSymbol& symbol = *node->getAsSymbolNode();
                const std::optional<Binding> binding = DescribeBinding( symbol );
                if ( !binding )
                    return symbol.getType().getQualifier().isUniformOrBuffer();
                const auto used = std::ranges::find_if( function.bindings,
                    [&]( const Binding& other ) {
                        return other.name == binding->name &&
                               other.GetRegisterKind() == binding->GetRegisterKind();
                    } );
                if ( used == function.bindings.end() )
                    return true;
                const std::size_t kind = std::string_view( "btus" ).find( used->GetRegisterKind() );
                const unsigned place = m_layout.firstBindings[kind] + used->slot;
                placing.places[symbol.getId()] = { m_layout.set, place };
                if ( !used->constants.members.empty() )
                    constants[place] = &used->constants;
                return false;
            } );
        return constants;
    }

    /// HLSL allows more than Vulkan, such as textures that functions are given.
    std::string Legalise()
    {
        std::string errors;
        spvtools::Optimizer optimizer( SPV_ENV_VULKAN_1_0 );
        optimizer.SetMessageConsumer( [&errors]( spv_message_level_t, const char*, const spv_position_t&,
                                          const char* text ) { errors = text; } );
        optimizer.RegisterLegalizationPasses();
        optimizer.RegisterPass( spvtools::CreateLoopUnrollPass( true ) );
        optimizer.RegisterPass( spvtools::CreateDescriptorScalarReplacementPass() );
        // The names of semantics in structures go.
        optimizer.RegisterPass( spvtools::CreateStripNonSemanticInfoPass() );
        spvtools::OptimizerOptions options;
        options.set_run_validator( false );
        return optimizer.Run( m_result.words.data(), m_result.words.size(), &m_result.words, options )
                   ? ""
                   : errors;
    }

    const Source& m_source;
    const SpirvLayout& m_layout;
    Spirv m_result;
};

} // namespace

Spirv Translate( std::string_view code, const SpirvLayout& layout )
{
    const std::optional<Contents> contents = Unpack( code );
    if ( !contents || contents->shader.IsLibrary() )
        return { .errors = "That is no code of one stage" };
    const Source& source = contents->source;
    PrepareReader();
    Spirv spirv;
    CallInCopy(
        []( Line& original )
        {
            const auto source = Unpacked<Source>( original.Receive().value() );
            const auto layout = Unpacked<SpirvLayout>( original.Receive().value() );
            original.Send( Pack( Translator( source, layout ).Run() ) );
        },
        [&]( Line& copy )
        {
            copy.Send( Pack( source ) );
            copy.Send( Pack( layout ) );
            if ( const std::optional<std::string> answer = copy.Receive() )
                spirv = Unpacked<Spirv>( *answer );
            else
                spirv.errors = source.name + ": " + source.entryPoint + ": " + cNoAnswer;
        } );
    return spirv;
}

} // namespace Hlsl
