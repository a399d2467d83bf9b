#include <platform/d3d12/RootSignature.h>

#include <cstring>

#include <platform/com/Blob.h>

namespace D3D12
{
namespace
{

using Parameter = RootSignature::Parameter;

/// In 32-bit words; a table takes one, an address two.
constexpr UINT cMaxCost = 64;

bool Overlap( const Parameter& one, const Parameter& other )
{
    const bool meet = one.visibility == other.visibility || one.visibility == D3D12_SHADER_VISIBILITY_ALL ||
                      other.visibility == D3D12_SHADER_VISIBILITY_ALL;
    return meet && one.space == other.space && one.argument.kind == other.argument.kind &&
           one.argument.slot < other.argument.slot + other.argument.count &&
           other.argument.slot < one.argument.slot + one.argument.count;
}

/// Answers what is wrong, if anything. Both versions of the description call their members alike.
template<class Description>
std::string Translate( const Description& description, std::vector<Parameter>& parameters )
{
    using enum Gpu::Register;
    constexpr Gpu::Register cRangeKinds[] = { Read, Unordered, Constants, Sampler };
    constexpr Gpu::Register cViewKinds[] = { Constants, Read, Unordered };
    UINT cost = 0;
    for ( const auto& given : std::span( description.pParameters, description.NumParameters ) )
    {
        Parameter parameter{ .visibility = given.ShaderVisibility };
        if ( given.ParameterType >= D3D12_ROOT_PARAMETER_TYPE_CBV )
        {
            parameter.argument = { cViewKinds[given.ParameterType - D3D12_ROOT_PARAMETER_TYPE_CBV], false,
                given.Descriptor.ShaderRegister };
            parameter.space = given.Descriptor.RegisterSpace;
        }
        else if ( given.ParameterType == D3D12_ROOT_PARAMETER_TYPE_DESCRIPTOR_TABLE &&
                  given.DescriptorTable.NumDescriptorRanges == 1 )
        {
            const auto& range = *given.DescriptorTable.pDescriptorRanges;
            parameter.argument = {
                cRangeKinds[range.RangeType], true, range.BaseShaderRegister, range.NumDescriptors };
            parameter.space = range.RegisterSpace;
        }
        else
            return "Root constants and tables of several ranges are not provided";

        for ( const Parameter& earlier : parameters )
            if ( Overlap( earlier, parameter ) )
                return "The registers of root parameter " + std::to_string( parameters.size() ) +
                       " overlap with those of another";
        parameters.push_back( parameter );
        cost += parameter.argument.table ? 1 : 2;
    }
    return cost > cMaxCost && !( description.Flags & D3D12_ROOT_SIGNATURE_FLAG_LOCAL_ROOT_SIGNATURE )
               ? "The root signature is too large"
               : "";
}

template<class Description>
HRESULT Serialize( const Description& description, ID3DBlob** blob, ID3DBlob** errors )
{
    std::vector<Parameter> parameters;
    std::string error = Translate( description, parameters );
    if ( Gpu::GetMachine().TakeFailure( "D3D12SerializeRootSignature" ) )
        error = "It was asked to fail";
    if ( errors )
        *errors = error.empty() ? nullptr : Com::Make<Com::Blob<>>( error ).Detach();
    const std::string_view bytes(
        reinterpret_cast<const char*>( parameters.data() ), parameters.size() * sizeof( Parameter ) );
    *blob = error.empty() ? Com::Make<Com::Blob<>>( std::string( bytes ) ).Detach() : nullptr;
    return *blob ? S_OK : E_INVALIDARG;
}

} // namespace

bool Parameter::IsVisibleIn( Gpu::Stage stage ) const
{
    constexpr D3D12_SHADER_VISIBILITY cOwn[] = { D3D12_SHADER_VISIBILITY_VERTEX,
        D3D12_SHADER_VISIBILITY_PIXEL, D3D12_SHADER_VISIBILITY_GEOMETRY, D3D12_SHADER_VISIBILITY_ALL };
    return visibility == D3D12_SHADER_VISIBILITY_ALL || visibility == cOwn[std::size_t( stage )];
}

RootSignature::RootSignature( const Parent& parent, const void* serialized, SIZE_T size )
    : Child( parent )
    , parameters( size / sizeof( Parameter ) )
{
    if ( !parameters.empty() )
        std::memcpy(
            static_cast<void*>( parameters.data() ), serialized, parameters.size() * sizeof( Parameter ) );
}

} // namespace D3D12

HRESULT D3D12SerializeRootSignature( const D3D12_ROOT_SIGNATURE_DESC* description, D3D_ROOT_SIGNATURE_VERSION,
    ID3DBlob** blob, ID3DBlob** errors )
{
    return D3D12::Serialize( *description, blob, errors );
}

HRESULT D3D12SerializeVersionedRootSignature(
    const D3D12_VERSIONED_ROOT_SIGNATURE_DESC* description, ID3DBlob** blob, ID3DBlob** errors )
{
    return description->Version == D3D_ROOT_SIGNATURE_VERSION_1_0
               ? D3D12::Serialize( description->Desc_1_0, blob, errors )
               : D3D12::Serialize( description->Desc_1_1, blob, errors );
}
