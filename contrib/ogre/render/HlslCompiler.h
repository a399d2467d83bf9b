#pragma once

#include <platform/hlsl/Dxc.h>

#include <contrib/ogre/render/HlslProgram.h>
#include <contrib/ogre/render/RenderCapabilities.h>

namespace Ogre
{

/// The shader compiler of a render system: the newer one where the card has shader model 6.3. Any number of
/// threads compile at once.
class HlslCompiler
{
public:
    struct Settings
    {
        String entryPoint;
        String target;
        bool columnMajorMatrices;
        bool backwardsCompatibility;
    };

    HlslCompiler( HlslProgramFactory::Api api, const RenderCapabilities& capabilities );

    /// The code of the program's source, with its defines. What is wrong is reported and thrown.
    String compile( HlslProgram& program, const Settings& settings ) const;

    /// An ID3D12ShaderReflection or an ID3D12LibraryReflection of compiled code; it stays null when there is none.
    void reflect( const String& code, REFIID iid, void** reflection ) const;

    /// "D3D11" or "D3D12", for messages.
    const char* getApiName() const { return m_apiName; }

    const RenderCapabilities& getCapabilities() const { return m_capabilities; }

private:
    struct Result
    {
        String code;
        String errors;
    };

    Result compileWithDxc( HlslProgram& program, const Settings& settings ) const;
    Result compileWithFxc( HlslProgram& program, const Settings& settings ) const;

    template<class Interface>
    ComPtr<Interface> createDxc( REFCLSID name, const char* what ) const;

    const char* const m_apiName;
    const RenderCapabilities m_capabilities;
    DxcCreateInstanceProc m_dxcCreateInstance = nullptr;
};

/// The macros of a text such as "A;B=2,C", in which A and C are 1.
std::vector<std::pair<String, String>> parseHlslDefines( std::string_view text );

} // namespace Ogre
