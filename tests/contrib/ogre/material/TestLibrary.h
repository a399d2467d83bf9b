#pragma once

#include <sstream>

#include <OgreHighLevelGpuProgramManager.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <OgreRoot.h>

#include <contrib/ogre/material/ShaderProgram.h>
#include <vorl/ogre/HeadlessManagers.h>

/// A program of the language "test". Its source names its constants, each a register behind the one before:
/// "float tint 1 4 1" is a name with rows, columns and elements. The word "broken" does not compile.
class TestProgram final : public Vorl::ShaderProgram
{
public:
    static inline const Ogre::String cLanguage = "test";

    TestProgram( Ogre::ResourceManager* creator, const Ogre::String& name, Ogre::ResourceHandle handle,
        const Ogre::String& group )
        : ShaderProgram( creator, name, handle, group )
    {
        if ( createParamDictionary( "TestProgram" ) )
            setupBaseParamDictionary();
    }

    bool isSupported() const override { return !mCompileError; }

    const Ogre::String& getLanguage() const override { return cLanguage; }

private:
    void loadFromSource() override
    {
        Vorl::Vector<Vorl::ShaderConstant> constants;
        Vorl::ShaderConstant next;
        std::istringstream source( mSource );
        for ( std::string type, name; source >> type; ++next.index )
        {
            if ( type == "broken" )
                OGRE_EXCEPT( Ogre::Exception::ERR_RENDERINGAPI_ERROR, "it is broken" );
            source >> name >> next.rows >> next.columns >> next.elements;
            next.name = name.c_str();
            next.isInteger = type == "int";
            constants.push_back( next );
            next.offset += next.elements * next.GetElementStride();
        }
        setConstants( std::move( constants ), next.offset );
    }

    void unloadHighLevelImpl() override {}
};

/// The rendering library without a render system, with the language "test".
struct TestLibrary final : Ogre::HighLevelGpuProgramFactory
{
    TestLibrary()
    {
        logs.createLog( "", true, false, true );
        root.emplace( "", "", "" );
        managers.emplace();
        Ogre::MaterialManager::getSingleton().initialise();
        Ogre::HighLevelGpuProgramManager::getSingleton().addFactory( this );
    }

    const Ogre::String& getLanguage() const override { return TestProgram::cLanguage; }

    Ogre::GpuProgram* create( Ogre::ResourceManager* creator, const Ogre::String& name,
        Ogre::ResourceHandle handle, const Ogre::String& group, bool, Ogre::ManualResourceLoader* ) override
    {
        return new TestProgram( creator, name, handle, group );
    }

    Ogre::LogManager logs;
    std::optional<Ogre::Root> root;
    std::optional<Vorl::HeadlessManagers> managers;
};

/// The first floats of the constant buffer that parameters give.
inline std::vector<float> FillFloats(
    const Vorl::ProgramParameters& parameters, const Vorl::AutoParamDataSource& source, std::size_t count )
{
    std::vector<float> buffer( parameters.GetLayout().GetBufferSize() / sizeof( float ), -1 );
    parameters.Fill( buffer.data(), source, nullptr );
    buffer.resize( count );
    return buffer;
}
