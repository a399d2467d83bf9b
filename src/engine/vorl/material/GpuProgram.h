#pragma once

#include <contrib/ogre/material/ProgramSlot.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

/// A program that a script declares, compiled where there is a render system for it.
class GpuProgram final : public SelfAware<GpuProgram, Resource>
{
public:
    using SelfAware::SelfAware;
    ~GpuProgram() override;

    /// The program with its "default_params", as a pass begins with it.
    const ProgramSlot& GetDefaults() const { return m_defaults; }

private:
    friend class GpuProgramPlugin;

    Ogre::GpuProgramPtr m_program; ///< as declared; that of the defaults may be a delegate
    ProgramSlot m_defaults;
    Vector<SharedPtr<Resource>> m_delegates;
};

} // namespace Vorl
