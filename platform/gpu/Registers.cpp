#include <platform/gpu/Registers.h>

#include <algorithm>

namespace Gpu
{
namespace
{

constexpr std::uint64_t cMaxKeptBytes = 16 << 10;
constexpr Address cConstantAlignment = 256;

State GetNeededState( const Program::Need& need, Stage stage )
{
    if ( need.structure )
        return AccelerationStructure;
    if ( need.kind == Register::Read )
        return stage == Stage::Pixel ? PixelShaderResource : NonPixelShaderResource;
    return need.kind == Register::Constants ? VerticesAndConstants : UnorderedAccess;
}

/// The bytes of a resource that a test gets to see, as they are now.
std::vector<std::byte> GetKeptBytes(
    const Resource& resource, const Descriptor& descriptor, const Program::Need& need )
{
    if ( !resource.IsBuffer() )
        return Vulkan::ReadFirstBlock( resource );
    const std::uint64_t offset = descriptor.address - resource.GetAddress();
    const std::byte* bytes = Access::ReadBytes( resource, descriptor.address );
    return { bytes, bytes + ( need.constantBytes ? need.constantBytes
                                                 : std::min( resource.GetSize() - offset, cMaxKeptBytes ) ) };
}

} // namespace

void Registers::Bind( Register kind, unsigned slot, const Descriptor& descriptor, Access& access )
{
    if ( slot < cRegisterCount )
        m_descriptors[std::size_t( kind )][slot] = descriptor;
    else
        access.Complain( "binding", "there is no register " + std::to_string( slot ) );
}

void Registers::Bind( const Argument& argument, Address address, Access& access )
{
    if ( !argument.table )
        return Bind(
            argument.kind, argument.slot, address ? Descriptor::Buffer( address ) : Descriptor(), access );
    const Resource* heap =
        address ? access.FindAt( address, argument.count * sizeof( Descriptor ), "descriptor table" )
                : nullptr;
    const bool found = heap && heap->description.heap == Heap::Descriptors;
    for ( unsigned index = 0; index < argument.count; ++index )
        Bind( argument.kind, argument.slot + index,
            found ? reinterpret_cast<const Descriptor*>( address )[index] : Descriptor(), access );
}

void Registers::Use( const Program& program, Stage stage, Access& access, std::vector<Fed>* fed,
    std::vector<Bound>* bindings ) const
{
    static constexpr Descriptor cMissing;
    if ( fed )
        fed->clear();
    for ( const Program::Need& need : program.needs )
    {
        const Descriptor& descriptor =
            need.slot < cRegisterCount ? m_descriptors[std::size_t( need.kind )][need.slot] : cMissing;
        Resource* resource = nullptr;
        if ( descriptor.kind == Descriptor::OfTexture )
            resource = access.Find( descriptor.texture, need.variable );
        else if ( descriptor.kind == Descriptor::OfBuffer )
            resource = access.FindAt( descriptor.address, need.constantBytes, need.variable );
        else if ( descriptor.kind == Descriptor::Missing && access.IsStrict() )
            access.Complain(
                need.variable, "nothing is bound for " + program.name + " of " + program.sourceName );

        if ( need.kind == Register::Constants && descriptor.address % cConstantAlignment != 0 )
            access.Complain( need.variable, "constants begin at a multiple of 256 bytes" );
        if ( need.structure && resource )
            UseStructure( descriptor.address, StructureMark::TopLevel, access, need.variable );
        else
            access.Use( resource, GetNeededState( need, stage ), need.variable );

        if ( fed )
            fed->push_back( { &need, &descriptor, resource } );
        if ( bindings )
            bindings->push_back(
                { need.variable, stage, need.slot, resource ? resource->name : "", descriptor,
                    resource ? GetKeptBytes( *resource, descriptor, need ) : std::vector<std::byte>() } );
    }
}

void UseStructure( Address address, StructureMark mark, Access& access, std::string_view purpose )
{
    const std::byte* bytes = access.UseBytes( address, sizeof( mark ), AccelerationStructure, purpose );
    if ( bytes && std::memcmp( bytes, &mark, sizeof( mark ) ) != 0 )
        access.Complain( purpose, "the acceleration structure has not been built" );
}

} // namespace Gpu
