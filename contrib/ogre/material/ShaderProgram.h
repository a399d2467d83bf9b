#pragma once

#include <OgreHighLevelGpuProgram.h>
#include <OgreStringVector.h>

#include <contrib/ogre/material/ProgramParameters.h>
#include <contrib/ogre/material/ProgramStage.h>

namespace Vorl
{

/// The base of the render systems' programs: it knows their kind and their constants, and fills constant buffers.
/// A render system compiles the source and tells what reflection has found:
///
///     void loadFromSource() override
///     {
///         m_code = Compile( getSource() );
///         setConstants( Reflect( m_code ), bufferSize );
///     }
///
/// Its constructor calls `if ( createParamDictionary( "Name" ) ) setupBaseParamDictionary();`. Programs of scripts
/// are loaded on any thread and without OgreLock.
class ShaderProgram : public Ogre::HighLevelGpuProgram
{
public:
    using HighLevelGpuProgram::HighLevelGpuProgram;

    /// The library has no type for ray tracing: there such a program counts as a compute program.
    static Ogre::GpuProgramType toLibraryType( ProgramStage stage );

    ProgramStage getStage() const;
    void setStage( ProgramStage stage );

    /// "includes_instance_data": it takes its matrices from the buffer of instances.
    bool isInstanceDataIncluded() const { return m_includesInstanceData; }

    void setInstanceDataIncluded( bool included ) { m_includesInstanceData = included; }

    /// The source of a file that has been read already.
    void setSourceOfFile( const Ogre::String& file, Ogre::String source );

    /// The files that its source has asked for, found or not: a change to one of them makes the program anew.
    const Ogre::StringVector& getIncludedFiles() const { return m_includedFiles; }

    /// Once for each, with an empty text for one that was not found.
    void addIncludedFile( const Ogre::String& file, const Ogre::String& text );

    /// Whether its source, or what that includes, has the word: a constant may be there that the compiler left out.
    bool mentions( std::string_view word ) const;

    /// Null until it is loaded.
    const SharedPtr<const ConstantLayout>& getConstantLayout() const { return m_layout; }

    /// In bytes; 0 without constants.
    std::uint32_t getConstantBufferSize() const { return m_layout ? m_layout->GetBufferSize() : 0; }

    /// Writes getConstantBufferSize() bytes, and answers how many of them are values. Parameters that were made for
    /// other constants are reported and write nothing. Any number of threads may call it.
    std::size_t fillConstantBuffer( void* destination, const AutoParamDataSource& source,
        const ProgramParameters& parameters, const CustomParameterSource* custom = nullptr ) const;

protected:
    /// The constants of the one buffer that is filled, and its size in bytes.
    void setConstants( Vector<ShaderConstant> constants, std::uint32_t bufferSize );

    /// The library's parameters, "includes_instance_data", and a "type" that knows all five kinds.
    void setupBaseParamDictionary() override;

    /// It has no other program behind it; one that named itself there would wait for itself.
    void createLowLevelImpl() override {}

    void buildConstantDefinitions() const override;

private:
    SharedPtr<const ConstantLayout> m_layout;
    Ogre::StringVector m_includedFiles;
    Ogre::String m_includedText;
    bool m_isRaytracing = false;
    bool m_includesInstanceData = false;
};

} // namespace Vorl
