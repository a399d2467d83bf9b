#pragma once

#include <contrib/ogre/material/ShaderProgram.h>
#include <contrib/ogre/render/HlslCode.h>

#include <OgreHighLevelGpuProgramManager.h>

namespace Ogre
{

class HlslCompiler;
struct RenderCapabilities;

/// A program in HLSL. Scripts set "entry_point", "target", "preprocessor_defines", "column_major_matrices",
/// "enable_backwards_compatibility" and "required_capabilities". What does not compile is reported with the
/// compiler's words, and is not supported from then on.
class HlslProgram : public Vorl::ShaderProgram
{
public:
    /// What the library makes a resource of.
    struct Origin
    {
        ResourceManager* creator;
        const String& name;
        ResourceHandle handle;
        const String& group;
        bool isManual;
        ManualResourceLoader* loader;
    };

    HlslProgram( const Origin& origin, std::shared_ptr<const HlslCompiler> compiler );
    ~HlslProgram() override;

    /// Null unless it is loaded and supported.
    const std::shared_ptr<const HlslCode>& getCode() const { return m_code; }

    /// Code that was compiled earlier; loading takes it in place of a source.
    void setMicrocode( String bytes );

    /// Where the card has shader model 6.3, it becomes the newest of its kind.
    void setTarget( const String& target );

    bool isLibrary() const { return m_target == "lib_6_3"; }

    const String& getLanguage() const override;
    bool isSupported() const override;

protected:
    /// For a render system that makes an object of the code. Throws when it cannot.
    virtual void createShader( const HlslCode& ) {}

    void loadFromSource() override;
    void unloadHighLevelImpl() override;

private:
    /// The target that is compiled for.
    String getCompatibleTarget() const;
    void describeParameters();

    const std::shared_ptr<const HlslCompiler> m_compiler;
    String m_target;
    String m_entryPoint = "main";
    String m_requiredCapabilities;
    bool m_columnMajorMatrices = true;
    bool m_backwardsCompatibility = false;
    String m_microcode;
    std::shared_ptr<const HlslCode> m_code;
};

/// Makes the programs of the language "hlsl" while it lives; those that outlive it are unloaded.
class HlslProgramFactory : public HighLevelGpuProgramFactory
{
public:
    enum class Api
    {
        D3D11,
        D3D12 ///< throws when the newer compiler is missing
    };

    HlslProgramFactory( Api api, const RenderCapabilities& capabilities );
    ~HlslProgramFactory() override;

    const String& getLanguage() const override;
    GpuProgram* create( ResourceManager* creator, const String& name, ResourceHandle handle,
        const String& group, bool isManual, ManualResourceLoader* loader ) final;

protected:
    virtual HlslProgram* createProgram( const HlslProgram::Origin& origin );

    const std::shared_ptr<const HlslCompiler> m_compiler;
};

} // namespace Ogre
