#include <contrib/ogre/render/HlslReflection.h>

#include <contrib/ogre/render/HashCombine.h>
#include <contrib/ogre/render/RenderContext.h>

namespace Ogre
{

namespace
{

/// Without one leading "$" or "_", and without "[0]" at its end.
String cleanName( std::string_view name )
{
    if ( name.starts_with( '$' ) || name.starts_with( '_' ) )
        name.remove_prefix( 1 );
    if ( name.ends_with( "[0]" ) )
        name.remove_suffix( 3 );
    return String( name );
}

/// Null for what is not counted.
std::uint32_t BindingCounts::*findCount( const D3D12_SHADER_INPUT_BIND_DESC& binding )
{
    switch ( binding.Type )
    {
    case D3D_SIT_CBUFFER:
        return &BindingCounts::constantBuffers;
    case D3D_SIT_TBUFFER:
    case D3D_SIT_STRUCTURED:
    case D3D_SIT_BYTEADDRESS:
        return &BindingCounts::buffers;
    case D3D_SIT_TEXTURE:
        return binding.Dimension == D3D_SRV_DIMENSION_BUFFER ? &BindingCounts::buffers
                                                             : &BindingCounts::textures;
    case D3D_SIT_SAMPLER:
        return &BindingCounts::samplers;
    case D3D_SIT_UAV_RWTYPED:
        return &BindingCounts::textureUavs;
    case D3D_SIT_UAV_RWSTRUCTURED:
    case D3D_SIT_UAV_RWBYTEADDRESS:
    case D3D_SIT_UAV_APPEND_STRUCTURED:
    case D3D_SIT_UAV_CONSUME_STRUCTURED:
    case D3D_SIT_UAV_RWSTRUCTURED_WITH_COUNTER:
        return &BindingCounts::bufferUavs;
    case D3D_SIT_RTACCELERATIONSTRUCTURE:
        return &BindingCounts::accelerationStructures;
    default:
        return nullptr;
    }
}

class Analysis
{
public:
    Analysis( const HlslCompiler& compiler, const HlslProgram& program, bool columnMajorMatrices )
        : m_compiler( compiler )
        , m_program( program )
        , m_columnMajorMatrices( columnMajorMatrices )
    {
    }

    HlslReflection run( String bytes )
    {
        m_result.code.hash = std::hash<String>()( bytes );
        m_result.code.bytes = std::move( bytes );
        if ( m_program.isLibrary() )
            readLibrary( *open<ID3D12LibraryReflection>().Get() );
        else
            readShader( *open<ID3D12ShaderReflection>().Get() );
        std::ranges::sort( m_result.constants, {}, &Vorl::ShaderConstant::offset );
        return std::move( m_result );
    }

private:
    void check( HRESULT result, const char* failure ) const
    {
        if ( FAILED( result ) )
            OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, failure + String( " " ) +
                                                                m_compiler.getApiName() +
                                                                " high-level shader " + m_program.getName() );
    }

    template<class Reflection>
    ComPtr<Reflection> open() const
    {
        ComPtr<Reflection> reflection;
        m_compiler.reflect( m_result.code.bytes, IID_PPV_ARGS( &reflection ) );
        check( reflection ? S_OK : E_FAIL, "Cannot reflect" );
        return reflection;
    }

    void readShader( ID3D12ShaderReflection& shader )
    {
        D3D12_SHADER_DESC description;
        check( shader.GetDesc( &description ), "Cannot get reflect info for" );
        HlslCode& code = m_result.code;
        code.bindings = readBindings( shader, description.BoundResources, true );
        code.bindings.accelerationStructures = code.bindings.registerSpace = 0;
        if ( m_program.getStage() == Vorl::ProgramStage::Compute )
            return;
        code.inputs = readParameters(
            shader, &ID3D12ShaderReflection::GetInputParameterDesc, description.InputParameters );
        code.outputs = readParameters(
            shader, &ID3D12ShaderReflection::GetOutputParameterDesc, description.OutputParameters );
        for ( const HlslCode::Parameter& input : code.inputs )
            code.inputSignatureHash = hashCombine(
                code.inputSignatureHash, Vorl::StringHash::CalcHash( input.semantic ), input.index );
    }

    template<class Function>
    std::vector<HlslCode::Parameter> readParameters(
        ID3D12ShaderReflection& shader, Function getDescription, UINT count ) const
    {
        std::vector<HlslCode::Parameter> parameters;
        for ( UINT index = 0; index < count; ++index )
        {
            D3D12_SIGNATURE_PARAMETER_DESC parameter;
            check( ( shader.*getDescription )( index, &parameter ), "Cannot reflect the inputs of" );
            const D3D_NAME value = parameter.SystemValueType;
            parameters.push_back( { parameter.SemanticName, parameter.SemanticIndex,
                value == D3D_NAME_VERTEX_ID || value == D3D_NAME_PRIMITIVE_ID ||
                    value == D3D_NAME_INSTANCE_ID } );
        }
        return parameters;
    }

    void readLibrary( ID3D12LibraryReflection& library )
    {
        D3D12_LIBRARY_DESC contents{};
        library.GetDesc( &contents );
        for ( UINT index = 0; index < contents.FunctionCount; ++index )
        {
            ID3D12FunctionReflection& function = *library.GetFunctionByIndex( INT( index ) );
            D3D12_FUNCTION_DESC description;
            check( function.GetDesc( &description ), "Cannot get reflect info for" );
            // The compiler decorates the names.
            const auto isNamed = [&]( const char* kind ) { return std::strstr( description.Name, kind ); };
            const BindingCounts counts =
                readBindings( function, description.BoundResources, isNamed( "raygeneration" ) );
            for ( std::size_t kind = 0; kind < cExportKinds.size(); ++kind )
                if ( isNamed( cExportKinds[kind] ) )
                    m_result.code.exports[kind] = counts;
        }
    }

    /// Of a shader, or of a function of a library.
    template<class Reflection>
    BindingCounts readBindings( Reflection& reflection, UINT count, bool withConstants )
    {
        BindingCounts counts; // until the end they reach from register 0 on
        BindingCounts firsts;
        std::optional<D3D12_SHADER_INPUT_BIND_DESC>
            constants; // each register space has a b0: the first counts
        for ( UINT index = 0; index < count; ++index )
        {
            D3D12_SHADER_INPUT_BIND_DESC binding;
            check( reflection.GetResourceBindingDesc( index, &binding ),
                "Cannot retrieve bound resources from" );
            counts.registerSpace = binding.Space;
            if ( const auto counted = findCount( binding ) )
            {
                firsts.*counted =
                    counts.*counted ? std::min( firsts.*counted, binding.BindPoint ) : binding.BindPoint;
                counts.*counted =
                    std::max( counts.*counted, binding.BindPoint + std::max( binding.BindCount, 1u ) );
                if ( counted == &BindingCounts::textures )
                    noteUnits( binding, m_result.code.texturesRead );
                if ( binding.uFlags & D3D_SIF_COMPARISON_SAMPLER )
                    noteUnits( binding, m_result.code.samplersThatCompare );
            }
            if ( withConstants && binding.Type == D3D_SIT_CBUFFER && binding.BindPoint == 0 &&
                 ( !constants || binding.Space < constants->Space ) )
                constants = binding;
        }
        if ( constants )
            readConstants( *reflection.GetConstantBufferByName( constants->Name ) );

        const auto putBehind = [&]( std::uint32_t BindingCounts::*kind, std::uint32_t others )
        {
            if ( counts.*kind == 0 )
                return;
            check( firsts.*kind >= others ? S_OK : E_FAIL,
                "The registers of buffers have to follow those of textures in" );
            counts.*kind -= others;
        };
        putBehind( &BindingCounts::buffers, counts.textures );
        putBehind( &BindingCounts::accelerationStructures, counts.textures + counts.buffers );
        putBehind( &BindingCounts::bufferUavs, counts.textureUavs );
        check(
            std::max( counts.textures, counts.textureUavs ) <= RenderContext::cTextureUnits ? S_OK : E_FAIL,
            "There are not enough texture units for" );
        return counts;
    }

    static void noteUnits( const D3D12_SHADER_INPUT_BIND_DESC& binding, std::uint32_t& units )
    {
        const UINT end = std::min(
            binding.BindPoint + std::max( binding.BindCount, 1u ), UINT( RenderContext::cTextureUnits ) );
        for ( UINT unit = binding.BindPoint; unit < end; ++unit )
            units |= 1u << unit;
    }

    void readConstants( ID3D12ShaderReflectionConstantBuffer& buffer )
    {
        D3D12_SHADER_BUFFER_DESC description;
        check( buffer.GetDesc( &description ), "Cannot reflect constant buffer of" );
        m_result.constants.clear();
        m_result.constantBufferSize = description.Size;
        for ( UINT index = 0; index < description.Variables; ++index )
        {
            ID3D12ShaderReflectionVariable& variable = *buffer.GetVariableByIndex( index );
            D3D12_SHADER_VARIABLE_DESC place;
            check( variable.GetDesc( &place ), "Cannot reflect constant buffer variable of" );
            readConstant( cleanName( place.Name ), place.StartOffset, *variable.GetType() );
        }
    }

    void readConstant( const String& name, std::uint32_t offset, ID3D12ShaderReflectionType& type )
    {
        D3D12_SHADER_TYPE_DESC shape;
        check( type.GetDesc( &shape ), "Cannot retrieve constant description from" );
        offset += shape.Offset;
        const bool isInteger =
            shape.Type == D3D_SVT_INT || shape.Type == D3D_SVT_UINT || shape.Type == D3D_SVT_BOOL;
        if ( shape.Class == D3D_SVC_STRUCT )
            for ( UINT member = 0; member < shape.Members; ++member )
                readConstant( name + '.' + cleanName( type.GetMemberTypeName( member ) ), offset,
                    *type.GetMemberTypeByIndex( member ) );
        else if ( isInteger || shape.Type == D3D_SVT_FLOAT )
            m_result.constants.push_back( { .name = Vorl::IdString( name ),
                .offset = offset,
                .rows = shape.Rows,
                .columns = shape.Columns,
                .elements = std::max( shape.Elements, 1u ),
                .isInteger = isInteger,
                // A matrix may say for itself how it is packed.
                .isRowMajor = shape.Class == D3D_SVC_MATRIX_ROWS ||
                              ( shape.Class != D3D_SVC_MATRIX_COLUMNS && !m_columnMajorMatrices ),
                .index = std::uint32_t( m_result.constants.size() ) } );
    }

    const HlslCompiler& m_compiler;
    const HlslProgram& m_program;
    const bool m_columnMajorMatrices;
    HlslReflection m_result;
};

} // namespace

std::uint64_t BindingCounts::getHash() const
{
    return hashCombine( 0, constantBuffers, textures, samplers, buffers, textureUavs, bufferUavs,
        accelerationStructures, registerSpace );
}

void checkGraphicsBindings( const BindingCounts& counts )
{
    const auto refuse = []( const char* reason )
    { OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "Not Supported : " + String( reason ) ); };
    if ( counts.constantBuffers > 1 )
        refuse( "Only b0 register CBV supported" );
    if ( counts.textureUavs + counts.bufferUavs != 0 )
        refuse( "buffer UAV not supported (Graphics Root Signature)" );
}

HlslReflection reflectHlsl(
    const HlslCompiler& compiler, const HlslProgram& program, String bytes, bool columnMajorMatrices )
{
    return Analysis( compiler, program, columnMajorMatrices ).run( std::move( bytes ) );
}

} // namespace Ogre
