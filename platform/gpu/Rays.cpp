#include <platform/gpu/Rays.h>

#include <utility>

namespace Gpu
{
namespace
{

constexpr Address cStructureAlignment = 256;
constexpr Address cTableAlignment = 64;
constexpr std::uint64_t cRecordAlignment = 32;

template<class Value>
Value Load( const std::byte* bytes )
{
    Value value;
    std::memcpy( static_cast<void*>( &value ), bytes, sizeof( value ) );
    return value;
}

std::uint64_t Count( const Elements& elements )
{
    return elements.stride ? elements.size / elements.stride : 0;
}

} // namespace

void RunBuild( const Commands::Build& build, Access& access, Work* work )
{
    const StructureMark mark = build.topLevel ? StructureMark::TopLevel : StructureMark::BottomLevel;
    const std::uint64_t count = build.topLevel
                                    ? Count( build.elements )
                                    : Count( build.indices.address ? build.indices : build.elements ) / 3;
    if ( build.result % cStructureAlignment != 0 || build.scratch % cStructureAlignment != 0 )
        access.Complain( "build", "structures and scratch areas begin at multiples of 256 bytes" );
    if ( build.source )
        UseStructure( build.source, mark, access, "update" );
    if ( build.indices.size )
        access.UseBytes(
            build.indices.address, build.indices.size, NonPixelShaderResource, "indices of a build" );
    const std::byte* input = build.elements.size
                                 ? access.UseBytes( build.elements.address, build.elements.size,
                                       NonPixelShaderResource, "input of a build" )
                                 : nullptr;

    // An instance ends with the address of its structure; without one it is inactive.
    for ( std::uint64_t instance = 1; build.topLevel && input && instance <= count; ++instance )
        if ( const auto address =
                 Load<Address>( input + instance * build.elements.stride - sizeof( Address ) ) )
            UseStructure( address, StructureMark::BottomLevel, access, "instance" );

    access.UseBytes( build.scratch, GetStructureSize( count ), UnorderedAccess, "scratch area" );
    if ( std::byte* result =
             access.UseBytes( build.result, GetStructureSize( count ), AccelerationStructure, "build" ) )
        std::memcpy( result, &mark, sizeof( mark ) );
    if ( !work )
        return;
    work->build = build;
    if ( input )
        work->buildInput.assign( input, input + build.elements.size );
}

void RunRays( const Commands::DispatchRays& rays, PipelineId id, const Pipeline& pipeline,
    const Registers& globals, Access& access, Work* work )
{
    if ( rays.generation.size == 0 )
        access.Complain( "rays", "there is no record that generates them" );
    for ( const Elements& table : { rays.generation, rays.misses, rays.hits } )
    {
        if ( table.size == 0 )
            continue;
        if ( table.address % cTableAlignment != 0 || table.stride % cRecordAlignment != 0 )
            access.Complain(
                "shader table", "tables begin at multiples of 64 bytes, and records at multiples of 32" );
        const std::byte* bytes =
            access.UseBytes( table.address, table.size, NonPixelShaderResource, "shader table" );
        const std::uint64_t stride = table.stride ? table.stride : table.size;
        for ( std::uint64_t at = 0; bytes && at + sizeof( ShaderIdentifier ) <= table.size; at += stride )
        {
            const auto identifier = Load<ShaderIdentifier>( bytes + at );
            Work::Record* record = work ? &work->records.emplace_back() : nullptr;
            if ( identifier.pipeline == 0 )
                continue;
            const Program* program =
                identifier.pipeline == id && identifier.program < pipeline.rayPrograms.size()
                    ? &pipeline.rayPrograms[identifier.program]
                    : nullptr;
            if ( !program || sizeof( identifier ) + program->recordArguments.size() * sizeof( Address ) >
                                 std::min( stride, table.size - at ) )
            {
                access.Complain( "shader table", program ? "a record is too short for " + program->name
                                                         : "a record is not of this pipeline" );
                continue;
            }

            Registers registers = globals;
            const std::byte* next = bytes + at + sizeof( identifier );
            for ( const Argument& argument : program->recordArguments )
                registers.Bind(
                    argument, Load<Address>( std::exchange( next, next + sizeof( Address ) ) ), access );
            registers.Use( *program, Stage::Compute, access, nullptr, record ? &record->bindings : nullptr );
            if ( record )
                record->program = program->name;
        }
    }
}

} // namespace Gpu
