#pragma once

#include <platform/gpu/Access.h>
#include <platform/gpu/Work.h>
#include <platform/gpu/vulkan/Painter.h>

namespace Gpu
{

/// What is bound to the registers of one stage.
class Registers
{
public:
    void Bind( Register kind, unsigned slot, const Descriptor& descriptor, Access& access );
    /// Follows the address to its buffer or its descriptors.
    void Bind( const Argument& argument, Address address, Access& access );

    /// Checks all that a program uses, and lists it for Vulkan and for tests where there are such lists.
    void Use( const Program& program, Stage stage, Access& access, std::vector<Fed>* fed,
        std::vector<Bound>* bindings ) const;

private:
    std::array<std::array<Descriptor, cRegisterCount>, cRegisterKinds> m_descriptors;
};

/// What a build leaves at the start of its memory.
enum class StructureMark : std::uint64_t
{
    BottomLevel = 0xB0770A11E7E1B017,
    TopLevel = 0x70B1E7E1B017B017
};

/// Complains unless such a structure has been built at the address.
void UseStructure( Address address, StructureMark mark, Access& access, std::string_view purpose );

} // namespace Gpu
