#include <platform/hlsl/ReflectionObjects.h>

#include <deque>

#include <platform/com/Object.h>

// Looking things up by name, counts of instructions and interfaces of HLSL are not provided.

namespace Hlsl
{
namespace
{

template<class Item>
Item* FindAt( std::deque<Item>& items, std::size_t index )
{
    return index < items.size() ? &items[index] : nullptr;
}

/// A variable and its type at once.
class VariableReflection final
    : public ID3D12ShaderReflectionVariable
    , public ID3D12ShaderReflectionType
{
public:
    VariableReflection( const Variable& variable, bool isMember )
        : m_variable( variable )
        , m_isMember( isMember )
    {
        for ( const Variable& member : variable.members )
            m_members.emplace_back( member, true );
    }

    HRESULT GetDesc( D3D12_SHADER_VARIABLE_DESC* description ) override
    {
        *description = { m_variable.name.c_str(), m_variable.offset, m_variable.size,
            m_variable.used ? UINT( D3D_SVF_USED ) : 0 };
        return S_OK;
    }

    HRESULT GetDesc( D3D12_SHADER_TYPE_DESC* description ) override
    {
        *description = { m_variable.kind, m_variable.type, m_variable.rows, m_variable.columns,
            m_variable.elements, UINT( m_members.size() ), m_isMember ? m_variable.offset : 0, "" };
        return S_OK;
    }

    ID3D12ShaderReflectionType* GetType() override { return this; }

    ID3D12ShaderReflectionType* GetMemberTypeByIndex( UINT index ) override
    {
        return index < m_members.size() ? &m_members[index] : nullptr;
    }

    LPCSTR GetMemberTypeName( UINT index ) override
    {
        return index < m_members.size() ? m_variable.members[index].name.c_str() : nullptr;
    }

    // clang-format off
    ID3D12ShaderReflectionConstantBuffer* GetBuffer() override { return nullptr; }
    UINT GetInterfaceSlot( UINT ) override { return 0; }
    ID3D12ShaderReflectionType* GetMemberTypeByName( LPCSTR ) override { return nullptr; }
    HRESULT IsEqual( ID3D12ShaderReflectionType* ) override { return E_NOTIMPL; }
    ID3D12ShaderReflectionType* GetSubType() override { return nullptr; }
    ID3D12ShaderReflectionType* GetBaseClass() override { return nullptr; }
    UINT GetNumInterfaces() override { return 0; }
    ID3D12ShaderReflectionType* GetInterfaceByIndex( UINT ) override { return nullptr; }
    HRESULT IsOfType( ID3D12ShaderReflectionType* ) override { return E_NOTIMPL; }
    HRESULT ImplementsInterface( ID3D12ShaderReflectionType* ) override { return E_NOTIMPL; }

    // clang-format on

private:
    const Variable& m_variable;
    bool m_isMember;
    std::vector<VariableReflection> m_members;
};

class BufferReflection final : public ID3D12ShaderReflectionConstantBuffer
{
public:
    explicit BufferReflection( const Binding& binding )
        : m_binding( binding )
    {
        for ( const Variable& variable : binding.constants.members )
            m_variables.emplace_back( variable, false );
    }

    HRESULT GetDesc( D3D12_SHADER_BUFFER_DESC* description ) override
    {
        *description = { m_binding.name.c_str(),
            m_binding.type == D3D_SIT_CBUFFER ? D3D_CT_CBUFFER : D3D_CT_TBUFFER, UINT( m_variables.size() ),
            m_binding.constants.size };
        return S_OK;
    }

    ID3D12ShaderReflectionVariable* GetVariableByIndex( UINT index ) override
    {
        return FindAt( m_variables, index );
    }

    ID3D12ShaderReflectionVariable* GetVariableByName( LPCSTR ) override { return nullptr; }

    const std::string& GetName() const { return m_binding.name; }

private:
    const Binding& m_binding;
    std::deque<VariableReflection> m_variables;
};

/// What shaders and the functions of libraries tell alike.
template<class Base>
class BindingsReflection : public Base
{
public:
    explicit BindingsReflection( Function function )
        : m_function( std::move( function ) )
    {
        for ( const Binding& binding : m_function.bindings )
            if ( binding.type == D3D_SIT_CBUFFER || binding.type == D3D_SIT_TBUFFER )
                m_buffers.emplace_back( binding );
    }

    ID3D12ShaderReflectionConstantBuffer* GetConstantBufferByIndex( UINT index ) override
    {
        return FindAt( m_buffers, index );
    }

    ID3D12ShaderReflectionConstantBuffer* GetConstantBufferByName( LPCSTR name ) override
    {
        for ( BufferReflection& buffer : m_buffers )
            if ( buffer.GetName() == name )
                return &buffer;
        return nullptr;
    }

    HRESULT GetResourceBindingDesc( UINT index, D3D12_SHADER_INPUT_BIND_DESC* description ) override
    {
        if ( index >= m_function.bindings.size() )
            return E_INVALIDARG;
        const Binding& binding = m_function.bindings[index];
        *description = { .Name = binding.name.c_str(),
            .Type = binding.type,
            .BindPoint = binding.slot,
            .BindCount = binding.count,
            .uFlags = binding.compares ? UINT( D3D_SIF_COMPARISON_SAMPLER ) : 0,
            .Dimension = binding.dimension,
            .Space = binding.space };
        return S_OK;
    }

    HRESULT GetResourceBindingDescByName( LPCSTR name, D3D12_SHADER_INPUT_BIND_DESC* description ) override
    {
        for ( UINT index = 0; index < m_function.bindings.size(); ++index )
            if ( m_function.bindings[index].name == name )
                return GetResourceBindingDesc( index, description );
        return E_INVALIDARG;
    }

    ID3D12ShaderReflectionVariable* GetVariableByName( LPCSTR ) override { return nullptr; }

protected:
    const Function m_function;
    std::deque<BufferReflection> m_buffers;
};

class ShaderReflection final : public BindingsReflection<Com::Object<ID3D12ShaderReflection>>
{
public:
    explicit ShaderReflection( Shader shader )
        : BindingsReflection( shader.functions.front() )
        , m_shader( std::move( shader ) )
    {
    }

    HRESULT GetDesc( D3D12_SHADER_DESC* description ) override
    {
        *description = { .ConstantBuffers = UINT( m_buffers.size() ),
            .BoundResources = UINT( m_function.bindings.size() ),
            .InputParameters = UINT( m_shader.inputs.size() ),
            .OutputParameters = UINT( m_shader.outputs.size() ) };
        return S_OK;
    }

    HRESULT GetInputParameterDesc( UINT index, D3D12_SIGNATURE_PARAMETER_DESC* description ) override
    {
        return Describe( m_shader.inputs, index, *description );
    }

    HRESULT GetOutputParameterDesc( UINT index, D3D12_SIGNATURE_PARAMETER_DESC* description ) override
    {
        return Describe( m_shader.outputs, index, *description );
    }

    // clang-format off
    HRESULT GetPatchConstantParameterDesc( UINT, D3D12_SIGNATURE_PARAMETER_DESC* ) override { return E_NOTIMPL; }
    UINT GetMovInstructionCount() override { return 0; }
    UINT GetMovcInstructionCount() override { return 0; }
    UINT GetConversionInstructionCount() override { return 0; }
    UINT GetBitwiseInstructionCount() override { return 0; }
    D3D_PRIMITIVE GetGSInputPrimitive() override { return D3D_PRIMITIVE_UNDEFINED; }
    BOOL IsSampleFrequencyShader() override { return FALSE; }
    UINT GetNumInterfaceSlots() override { return 0; }
    HRESULT GetMinFeatureLevel( D3D_FEATURE_LEVEL* ) override { return E_NOTIMPL; }
    UINT GetThreadGroupSize( UINT*, UINT*, UINT* ) override { return 0; }
    UINT64 GetRequiresFlags() override { return 0; }

    // clang-format on

private:
    static HRESULT Describe(
        const std::vector<Parameter>& parameters, UINT index, D3D12_SIGNATURE_PARAMETER_DESC& description )
    {
        if ( index >= parameters.size() )
            return E_INVALIDARG;
        const Parameter& parameter = parameters[index];
        description = { parameter.semantic.c_str(), parameter.index, index, parameter.systemValue,
            parameter.type, BYTE( ( 1 << parameter.components ) - 1 ) };
        return S_OK;
    }

    const Shader m_shader;
};

class FunctionReflection final : public BindingsReflection<ID3D12FunctionReflection>
{
public:
    using BindingsReflection::BindingsReflection;

    HRESULT GetDesc( D3D12_FUNCTION_DESC* description ) override
    {
        *description = { .ConstantBuffers = UINT( m_buffers.size() ),
            .BoundResources = UINT( m_function.bindings.size() ),
            .Name = m_decoratedName.c_str() };
        return S_OK;
    }

    ID3D12FunctionParameterReflection* GetFunctionParameter( INT ) override { return nullptr; }

private:
    const std::string m_decoratedName = "\x01?" + m_function.name + "@@YAXXZ";
};

class LibraryReflection final : public Com::Object<ID3D12LibraryReflection>
{
public:
    explicit LibraryReflection( const Shader& library )
    {
        for ( const Function& function : library.functions )
            m_functions.emplace_back( function );
    }

    HRESULT GetDesc( D3D12_LIBRARY_DESC* description ) override
    {
        *description = { .FunctionCount = UINT( m_functions.size() ) };
        return S_OK;
    }

    ID3D12FunctionReflection* GetFunctionByIndex( INT index ) override
    {
        return FindAt( m_functions, std::size_t( index ) );
    }

private:
    std::deque<FunctionReflection> m_functions;
};

} // namespace

HRESULT CreateReflection( Shader shader, REFIID iid, void** reflection )
{
    return shader.IsLibrary() ? Com::Create<LibraryReflection>( iid, reflection, shader )
                              : Com::Create<ShaderReflection>( iid, reflection, std::move( shader ) );
}

} // namespace Hlsl
