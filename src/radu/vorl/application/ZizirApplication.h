#pragma once

#include <vorl/application/ApplicationWin32.h>

namespace Ogre
{
class Root;
}

namespace Vorl
{

/// The application with the rendering library. A program does its work in Work: the library's meshes,
/// skeletons, materials and images can be used there, also without a window and a render system.
///
///     struct Converter : ZizirApplication
///     {
///         void Work() override { RequestExit( Convert( GetArguments() ) ? 0 : 1 ); }
///     };
class ZizirApplication : public ApplicationWin32
{
public:
    explicit ZizirApplication( ApplicationDesc desc );
    ~ZizirApplication() override;

    void Shutdown() override;

protected:
    /// The program's work before the first frame.
    virtual void Work() = 0;

    /// Gives the root a render system, with its window and its buffers. Programs that draw do, and have all
    /// modules that are linked from Work on; false means that there is none, and that buffers lie in ordinary
    /// memory.
    virtual bool InitRenderSystem( Ogre::Root& ) { return false; }

    /// After the modules have ended, and before the root does.
    virtual void ShutdownRenderSystem() {}

    /// A program that reads and writes no images says so: loading their codecs takes longer than all else of its
    /// start-up.
    virtual bool UsesImages() const { return true; }

private:
    struct RenderingLibrary;

    void PreRun() final;

    UniquePtr<RenderingLibrary> m_renderingLibrary;
};

} // namespace Vorl
