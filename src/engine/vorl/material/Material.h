#pragma once

#include <span>

#include <OgrePrerequisites.h>
#include <OgreSharedPtr.h>

#include <contrib/ogre/material/MaterialRecord.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

class PassRecord;

/// How something looks: a "material" block of a script, with its programs and textures loaded.
///
///     const SharedPtr<Material> stone = ResourceManager::Instance()->Load<Material>( "stone" );
///     for ( const PassRecord* pass : stone->GetPasses() ) ...
///
/// Once it is loaded it is read without a lock. An edit to anything that it is made of gives a new one.
class Material final : public SelfAware<Material, Resource>
{
public:
    /// The material that is always there, and stands in for those that are not.
    static constexpr const char* cErrorName = "error";

    using SelfAware::SelfAware;
    ~Material() override;

    /// The library's material. It is never loaded or compiled there: GetPasses tells what to draw.
    const Ogre::MaterialPtr& GetOgreMaterial() const { return m_material; }

    MaterialRecord& GetRecord() { return m_record; }

    const MaterialRecord& GetRecord() const { return m_record; }

    /// The passes of its first technique that the graphics card can draw, else of its first one.
    std::span<const PassRecord* const> GetPasses() const { return { m_passes.data(), m_passes.size() }; }

    /// Whether the render system can run what GetPasses answers.
    bool CanBeDrawn() const { return m_canBeDrawn; }

    /// Takes over a material of the library that is complete, such as one made in code.
    void SetOgreMaterial( Ogre::MaterialPtr material );

    /// Keeps what it is made of for as long as it lives.
    void Hold( SharedPtr<Resource> part ) { m_parts.push_back( std::move( part ) ); }

private:
    Ogre::MaterialPtr m_material;
    MaterialRecord m_record;
    Vector<const PassRecord*> m_passes;
    bool m_canBeDrawn = false;
    Vector<SharedPtr<Resource>> m_parts;
};

} // namespace Vorl
