#pragma once

#include <functional>

#include <vorl/gui/definition/GuiAnimationDef.h>
#include <vorl/gui/definition/GuiBind.h>
#include <vorl/gui/definition/GuiScriptDef.h>
#include <vorl/gui/definition/GuiTooltip.h>

namespace Vorl
{

class GuiGroupDef;

/// What a GUI file says of one item: its place, colour, animations, scripts, tooltip and bindings. Each kind of item
/// has a class below this one; groups own their children, and items are made from the tree:
///
///     GuiImageDef logo( "logo" );
///     logo.material = "gui/logo";
///     screen->AddChild( logo );
class GuiDef : public SelfAware<GuiDef>
{
public:
    /// The bits of `size_mode`: the sides that an item takes from its parent.
    static constexpr std::uint8_t cParentsWidth = 1, cParentsHeight = 2;

    GuiDef();
    explicit GuiDef( UtfStringView id, GuiGroupDef* parent = nullptr );

    /// The copy has animations and scripts of its own, and no parent.
    GuiDef( const GuiDef& other );
    GuiDef& operator=( const GuiDef& ) = delete;

    /// The "type" in files.
    virtual const UtfString& GetKind() const;

    /// Null for the classes that are no kind.
    virtual SharedPtr<GuiDef> Clone() const { return nullptr; }

    virtual void CollectMaterials( Vector<UtfString>& ) const {}

    /// Calls a function with this definition; a group passes it on to its children instead.
    virtual void Visit( const std::function<void( GuiDef& )>& visitor ) { visitor( *this ); }

    /// Takes the values of another of the same class, but not its id and parent. Animation groups and children are
    /// added to the present ones.
    virtual void CopyFrom( const GuiDef& source );

    /// Reads the definition's own node. Bad values are reported and passed over; false when the file is of no use.
    virtual bool Load( const PTree& node );

    /// Whether files may give it a key or block of that name.
    virtual bool HasKey( UtfStringView key ) const;

    /// Adds a node that Load reads back.
    virtual void Save( PTree& parentNode ) const;

    /// The ids from below `root`, or below the topmost group, down to this one, with "." between them.
    UtfString GetPath( const GuiDef* root = nullptr ) const;

    GuiAlignment GetAlignment() const { return alignment; }

    GuiAlignment GetAnchor() const { return anchor; }

    float GetRotation() const { return rotation; }

    float GetZOrder() const { return z_order; }

    bool IsVisible() const { return visible; }

    std::uint8_t GetSizeMode() const { return size_mode; }

    static void Describe( TypeBuilder<GuiDef>& type );

    Math::Vector4 color{ 1 };
    Math::Vector4 margin; ///< left, top, right, bottom
    Math::Vector2 offset;
    Math::Vector2 scale{ 1 };
    float rotation = 0; ///< in degrees
    float z_order = 0;
    std::uint8_t size_mode = 0;
    bool visible = true;
    bool hitbox_visible = true;                     ///< whether it takes hits at all
    GuiAlignment alignment = GuiAlignment::TopLeft; ///< its own point, which lies at the offset
    GuiAlignment anchor = GuiAlignment::TopLeft;    ///< the parent's point, from which the offset counts
    UtfString id;
    SharedPtr<GuiAnimationTimelineDef> m_animations = MakeShared<GuiAnimationTimelineDef>();
    Vector<SharedPtr<GuiAnimationGroupDef>> animation_groups;
    SharedPtr<GuiScriptDefMap> m_scriptDefs = MakeShared<GuiScriptDefMap>();
    GuiTooltip tooltip;
    GuiBindings bindings;
    GuiGroupDef* parent = nullptr;

protected:
    /// The id of what reflection makes, and the kind of the classes that are none.
    static constexpr const char* cUnsupported = "unsupported";

    /// The keys and blocks that all kinds have, but for "type".
    void SaveCommon( PTree& node ) const;

    /// The kind's own keys.
    virtual void SaveProperties( PTree& ) const {}

private:
    void ParseColor( UtfStringView text );
};

/// Stands in the place of a kind's base, and makes its operations from its `cKind` and the table of its `GetKeys`.
template<class Self, class Base>
class GuiDefKind : public SelfAware<Self, Base>
{
public:
    explicit GuiDefKind( UtfStringView id = GuiDef::cUnsupported, GuiGroupDef* parent = nullptr )
        : SelfAware<Self, Base>( id, parent )
    {
    }

    const UtfString& GetKind() const override
    {
        static const UtfString kind = Self::cKind;
        return kind;
    }

    SharedPtr<GuiDef> Clone() const override { return MakeShared<Self>( static_cast<const Self&>( *this ) ); }

    void CopyFrom( const GuiDef& source ) override
    {
        Base::CopyFrom( source );
        Self::GetKeys().Copy( static_cast<Self&>( *this ), dynamic_cast<const Self&>( source ) );
    }

    bool Load( const PTree& node ) override
    {
        const bool isSound = Base::Load( node );
        Self::GetKeys().Load( static_cast<Self&>( *this ), node );
        return isSound;
    }

    bool HasKey( UtfStringView key ) const override
    {
        return Self::GetKeys().Has( key ) || Base::HasKey( key );
    }

    /// A template, so that only the file that registers the kind compiles it.
    static void Describe( auto& type )
    {
        type.template Base<Base>();
        Self::GetKeys().Describe( type );
    }

protected:
    void SaveProperties( PTree& node ) const override
    {
        Base::SaveProperties( node );
        Self::GetKeys().Save( static_cast<const Self&>( *this ), node );
    }
};

} // namespace Vorl
