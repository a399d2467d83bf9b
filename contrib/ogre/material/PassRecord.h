#pragma once

#include <OgreColourValue.h>
#include <OgreRenderSystem.h>

#include <contrib/ogre/material/ProgramSlot.h>
#include <contrib/ogre/material/UnitRecord.h>

namespace Vorl
{

/// The places for programs in a pass. The first five are those of ProgramStage.
enum class PassSlot : std::uint8_t
{
    Vertex,
    Fragment,
    Geometry,
    Compute,
    RayTracing,
    ShadowCasterVertex,
    ShadowCasterFragment,
    ShadowReceiverVertex,
    ShadowReceiverFragment,
    Count
};

/// What shaders get as "surface_outline_colour" and so on.
struct PassSurface
{
    Ogre::ColourValue outline{ 0, 0, 0, 1 };
    Ogre::ColourValue dissolve{ 0, 0, 0, 1 };
    Ogre::ColourValue subsurface{ 0, 0, 0, 1 };
    float glow = 1;
    float alpha = 1;
    std::array<float, 2> deform{};
    float shadowOcclusion = 1;
};

struct PassStencil
{
    bool check = false;
    Ogre::CompareFunction function = Ogre::CMPF_ALWAYS_PASS;
    std::uint32_t reference = 0;
    std::uint32_t mask = 0xFFFFFFFF;
    Ogre::StencilOperation failOperation = Ogre::SOP_KEEP;
    Ogre::StencilOperation passOperation = Ogre::SOP_KEEP;
    Ogre::StencilOperation depthFailOperation = Ogre::SOP_KEEP;
    bool twoSided = false;
};

/// The part of a PassRecord that a copy of its pass gets.
struct PassProperties
{
    IdString raytracingFeature; ///< such as "vegetation"
    PassSurface surface;
    PassStencil stencil;
    std::array<ProgramSlot, std::size_t( PassSlot::Count )> slots;
    Vector<UnitRecord> units; ///< one for each of the pass's texture units
};

/// What the engine adds to a pass of the rendering library, and keeps in that pass's user bindings. Blending, depth,
/// culling, the channels written and the samplers are the pass's own; its own program slots stay empty.
///
///     const ProgramSlot& vertex = record.GetSlot( PassSlot::Vertex );
///     if ( vertex.shader )
///         vertex.shader->fillConstantBuffer( memory, source, vertex.parameters );
class PassRecord : public PassProperties
{
public:
    /// The base of what drawing keeps with a pass.
    struct DrawData
    {
        virtual ~DrawData() = default;
    };

    explicit PassRecord( Ogre::Pass& pass );
    ~PassRecord();

    /// The record of a pass, which gets one if it has none. Needs OgreLock.
    static PassRecord& Of( Ogre::Pass& pass );

    /// Null when it has none.
    static const PassRecord* Find( const Ogre::Pass& pass );

    const Ogre::Pass& GetPass() const { return m_pass; }

    const ProgramSlot& GetSlot( PassSlot slot ) const { return slots[std::size_t( slot )]; }

    ProgramSlot& GetSlot( PassSlot slot ) { return slots[std::size_t( slot )]; }

    /// The record of one of the pass's units.
    UnitRecord& GetUnit( const Ogre::TextureUnitState& unit );

    /// Has a unit of the pass show these, one after the other. Needs OgreLock.
    void SetTextures( std::size_t unit, Vector<Ogre::TexturePtr> frames );

    /// What drawing keeps here, always of one type; `make()` answers a UniquePtr to it if there is none yet. Any thread
    /// may ask: of several that make one at once, all get the first one's.
    template<std::derived_from<DrawData> T, class Make>
    T& GetDrawData( Make make ) const
    {
        DrawData* data = m_drawData.load( std::memory_order_acquire );
        return static_cast<T&>( data ? *data : KeepDrawData( make() ) );
    }

private:
    DrawData& KeepDrawData( UniquePtr<DrawData> data ) const;

    Ogre::Pass& m_pass;
    mutable std::atomic<DrawData*> m_drawData = nullptr;
    mutable UniquePtr<DrawData> m_ownedDrawData;
};

/// Gives a material all techniques of another, with the records that the library's own copying leaves behind. Needs
/// OgreLock.
void CopyMaterial( const Ogre::Material& source, Ogre::MaterialPtr target );

} // namespace Vorl
