#pragma once

#include <vorl/gui/definition/GuiKey.h>
#include <vorl/math/Vector2.h>
#include <vorl/math/Vector4.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// A keyframe: what is added to an item's own offset, rotation and alpha, and what its scale is multiplied by.
struct GuiAnimationFrame
{
    static constexpr float cFramesPerSecond = 30;

    /// The bits of `mask`; a file has them as the letters "xystracf".
    static constexpr std::uint16_t cMaskX = 0x01, cMaskY = 0x02, cMaskAlpha = 0x20;

    explicit GuiAnimationFrame( std::uint32_t number = 0 )
        : frame_number( number )
    {
    }

    void Load( const PTree& node );

    /// Adds a node to that of the animation.
    void Save( PTree& animationNode ) const;

    static void Describe( TypeBuilder<GuiAnimationFrame>& type );

    std::uint32_t frame_number;
    Math::Vector4 color;
    Math::Vector2 offset;
    Math::Vector2 scale{ 1 };
    float rotation = 0;
    std::uint32_t texture_number = 0;
    std::int32_t loop = -1;
    std::uint16_t mask = 0;
};

/// The keyframes of one item, named "OWNER@GROUP" after the animation group that plays them.
struct GuiAnimationDef
{
    GuiAnimationDef() = default;
    GuiAnimationDef( UtfStringView name, UtfStringView prefix );

    /// The copy has keyframes of its own.
    GuiAnimationDef( const GuiAnimationDef& other );
    GuiAnimationDef& operator=( const GuiAnimationDef& ) = delete;

    SharedPtr<GuiAnimationFrame> GetOrAddFrame( std::uint32_t number );

    /// In seconds.
    float GetLength() const;

    /// Keyframes that the node does not have stay.
    void Load( const PTree& node );
    void Save( PTree& parentNode ) const;

    static void Describe( TypeBuilder<GuiAnimationDef>& type );

    Vector<SharedPtr<GuiAnimationFrame>> frames; ///< by rising numbers
    UtfString name;
};

/// The animations of one item.
struct GuiAnimationTimelineDef
{
    GuiAnimationTimelineDef() = default;

    /// The copy has animations of its own.
    GuiAnimationTimelineDef( const GuiAnimationTimelineDef& other );
    GuiAnimationTimelineDef& operator=( const GuiAnimationTimelineDef& ) = delete;

    /// By its whole name, or null.
    GuiAnimationDef* Find( UtfStringView name ) const;
    GuiAnimationDef* GetOrCreate( UtfStringView name, UtfStringView prefix );
    bool Erase( UtfStringView name );

    /// Reads the block "animations", and adds it to the node of an item.
    void Load( const PTree& block );
    void Save( PTree& itemNode ) const;

    static void Describe( TypeBuilder<GuiAnimationTimelineDef>& type );

    Vector<SharedPtr<GuiAnimationDef>> items;
};

/// The items whose animations are played together under a name.
struct GuiAnimationGroupDef
{
    explicit GuiAnimationGroupDef( UtfStringView name = {} )
        : name( name )
    {
    }

    /// Appends the names of the node's children.
    void LoadItems( const PTree& node );

    /// Unless it is there already.
    void AddItem( UtfStringView item );
    void Save( PTree& block ) const;

    static void Describe( TypeBuilder<GuiAnimationGroupDef>& type );

    Vector<UtfString> items; ///< "this", or paths
    UtfString name;
};

} // namespace Vorl
