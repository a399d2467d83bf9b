#pragma once

#include <functional>
#include <source_location>

#include <vorl/config/CallbackList.h>
#include <vorl/gui/definition/GuiDef.h>
#include <vorl/gui/item/GuiGeometry.h>
#include <vorl/gui/item/GuiShape.h>

namespace Vorl
{

class GuiAnimationGroup;
class GuiGroup;
class GuiModel;
class GuiNavNode;
class GuiRootGroup;
class GuiScene;
class GuiScript;
class GuiScriptEventListener;
struct GuiAnimationInfo;

enum class GuiItemState : std::uint8_t
{
    Idle,
    Shown,   ///< it waits for its "OnShow"
    Showing, ///< that script runs
    Hiding   ///< "OnHide" runs: it is still drawn, but takes no hits
};

/// What animations add to an item's own offset, rotation and alpha, and multiply its scale by.
struct GuiAnimatedValues
{
    Math::Vector2 offset;
    Math::Vector2 scale{ 1 };
    float rotation = 0;
    float alpha = 0; ///< a group has nothing that would show it
};

/// One thing on a screen, made from a definition. Its group owns it; whoever may outlive it keeps GetWeak.
///
///     GuiItem* arrow = screen->FindItemByPath( "compass.arrow" );
///     arrow->SetRotation( heading );
///
/// x runs right and y down from the parent's top left corner. What is set takes its place with the next layout, and
/// hit tests see the places of the last one.
class GuiItem : public std::enable_shared_from_this<GuiItem>
{
public:
    using Visitor = std::function<void( GuiItem& )>;
    using Callbacks = CallbackList<void( GuiItem&, float seconds )>;

    GuiItem( const GuiDef& def, GuiScene& scene );
    virtual ~GuiItem();

    GuiItem( const GuiItem& ) = delete;
    GuiItem& operator=( const GuiItem& ) = delete;

    // Who it is.

    /// The hash of its kind: "group", "image" and so on.
    StringHash GetType() const { return m_type; }

    bool IsOfType( StringHash kind ) const { return m_type == kind; }

    const UtfString& GetIdText() const { return m_id; }

    /// No other item of the scene ever has this number; draw lists name it by that.
    std::uint64_t GetSerial() const { return m_serial; }

    std::weak_ptr<GuiItem> GetWeak() { return weak_from_this(); }

    /// Null unless it is a group.
    virtual GuiGroup* AsGroup() { return nullptr; }

    GuiScene& GetScene() const { return m_scene; }

    GuiGroup* GetParent() const { return m_parent; }

    /// Its screen; null only while it is being made.
    GuiRootGroup* GetRootGroup();

    /// The ids below an ancestor, or below the screen, with "." between them.
    UtfString GetPath( const GuiItem* ancestor = nullptr ) const;

    /// GetPath with the id of the screen in front.
    UtfString GetFullPath() const;

    const UtfString& GetDefinitionPath() const { return m_definitionPath; }

    /// Whether a fault of its file is to be told: once, however often the screen is opened, until that file changes.
    bool IsNewFault( UtfStringView fault );

    /// Logs one that is.
    void LogFault( const Message& fault, std::source_location location = std::source_location::current() );

    /// Calls a function with this item, and then with all below it.
    virtual void Visit( const Visitor& visitor ) { visitor( *this ); }

    // Showing.

    bool IsVisible() const { return m_isVisible; }

    /// Whether all above it are visible too.
    bool IsShownInTree() const;
    void SetVisible( bool visible );

    GuiItemState GetState() const { return m_state; }

    void SetState( GuiItemState state );

    /// It has been closed or removed, and goes at the end of the update.
    bool IsRemoved() const { return m_isRemoved; }

    /// That of a group tints all below it.
    const Math::Vector4& GetColor() const { return m_color; }

    void SetColor( const Math::Vector4& color );

    int GetImageIndex() const { return m_imageIndex; }

    void SetImageIndex( int index );

    // Its place.

    Math::Vector2 GetOffset() const { return m_offset; }

    void SetOffset( Math::Vector2 offset );

    Math::Vector2 GetSize() const { return m_size; }

    /// Along a side of -1 it is as large as what it shows.
    void SetSize( Math::Vector2 size );

    /// In degrees, clockwise.
    float GetRotation() const { return m_rotation; }

    void SetRotation( float degrees );

    Math::Vector2 GetScale() const { return m_scale; }

    void SetScale( Math::Vector2 scale );

    float GetZOrder() const { return m_zOrder; }

    const GuiAnimatedValues& GetAnimated() const { return m_animated; }

    void SetAnimated( const GuiAnimatedValues& values );

    /// From where its offset leads to its top left corner, were it of that size.
    Math::Vector2 GetAlignmentOffset( Math::Vector2 size ) const;

    /// Whether the groups around it cut all of it off.
    bool IsCutOff() const;

    /// From its own places to pixels of the view.
    const GuiTransform& GetViewTransform() const { return m_placement.transform; }

    /// For GuiScene::GetPose; -1 while it has none in that set.
    int GetPoseIndex( int poseSet ) const;

    /// Has the next layout look at it. All setters do that by themselves.
    void SetNeedsUpdate();

    // Hits. `force` tests one that is hidden too.

    /// Whether a point of the pointer lies in its box.
    bool ContainsPoint( Math::Vector2 point, const GuiViewData& view, bool force = false ) const;

    /// Whether it takes hits, and the point lies in its shape where that is not clipped.
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) const;

    /// HitTest where `local` gets the point as a place in the item, also where it misses.
    bool HitTestLocal(
        Math::Vector2 point, Math::Vector2& local, const GuiViewData& view, bool force = false ) const;

    // What it shares with its definition.

    const SharedPtr<GuiAnimationTimelineDef>& GetAnimations() const { return m_animations; }

    /// The first of that name, or null.
    SharedPtr<const GuiAnimationGroupDef> FindAnimationGroup( UtfStringView name ) const;

    /// The script of an event, or null.
    SharedPtr<const GuiScriptDef> FindScript( StringHash event ) const;

    /// Its own copy; null without a "gui_id".
    GuiTooltip* GetTooltip() const { return m_tooltip.get(); }

    // What acts on it.

    /// The node that makes it a widget, or null.
    GuiNavNode* GetNavNode() const { return m_navNode.lock().get(); }

    void SetNavNode( GuiNavNode* node );

    /// Starts it at once, in place of the one before; not while the item is being hidden. Null does nothing.
    void StartScript( SharedPtr<const GuiScriptDef> def );

    /// There is one at a time; null takes it away.
    void SetScriptEventListener( GuiScriptEventListener* listener );

    SharedPtr<GuiAnimationGroup> StartAnimationGroup(
        const GuiAnimationGroupDef& def, const GuiAnimationInfo& info );

    // The program's part in it.

    /// They are called once in every frame, before the layout.
    Callbacks& GetCallbacks();

    /// The model of its screen, or null.
    const GuiModel* GetModel();

    /// Follows the model and the language; the scene calls it when either has changed.
    virtual void Refresh();

    /// Has the next layout make what it draws anew.
    virtual void Invalidate();

    static void Describe( TypeBuilder<GuiItem>& type );

protected:
    /// What an item hands down to its children.
    struct Placement
    {
        GuiTransform transform;
        Math::Vector4 tint{ 1 };
        Math::Aabb2 clip;
        float restScale = 1; ///< that of the transform without animations

        bool operator==( const Placement& ) const = default;
    };

    /// Takes the value of a binding; false for a key that it cannot be driven by.
    virtual bool SetProperty( UtfStringView key, const ValueVariant& value );

    /// Adds what it draws at its present size, in its own places.
    virtual void BuildShape( GuiShape& ) {}

    virtual Math::Aabb2 GetBox() const { return { {}, m_size }; }

    virtual bool IsInShape( Math::Vector2 local ) const { return Contains( GetBox(), local ); }

    /// How large it is unless it is told otherwise.
    void SetContentSize( Math::Vector2 size );

    void SetNeedsShape();

    /// Layout has two passes. The first finds the sizes that groups have by their children.
    virtual void Measure() {}

    /// The second places the children; all of them, or only those that need it.
    virtual void ArrangeChildren( bool ) {}

    Math::Vector2 m_wantedSize{ -1 };
    Placement m_placement;

private:
    friend class GuiGroup;
    friend class GuiPainter;
    friend class GuiRootGroup;
    friend class GuiScene;
    friend class GuiScriptHost;

    struct Binding
    {
        UtfString key;
        GuiBind bind;
        Optional<ValueVariant> shown; ///< nothing until the model has had the field
    };

    /// Where a stack puts a child: along which axis, and how far. Axis -1 for no stack.
    struct StackPlace
    {
        int axis = -1;
        float distance = 0;
    };

    bool IsDrawn() const { return !m_isRemoved && ( m_isVisible || m_state == GuiItemState::Hiding ); }

    /// It has become visible, or its screen has opened.
    void Show();
    void Hide();

    /// Finishes the script of the last showing or hiding; one that has not begun is dropped.
    void EndTransition();

    /// Has the script of this showing or hiding start in the next update.
    void BeginTransition( StringHash event, GuiItemState withScript, GuiItemState without );
    void PrepareScript( GuiScript& script );
    void OnScriptEnded( const GuiScript& script );

    Math::Vector2 GetSizeIn( Math::Vector2 parentSize ) const;
    GuiTransform GetTransformIn(
        Math::Vector2 parentSize, StackPlace stack, const GuiAnimatedValues& animated ) const;
    void Arrange( Math::Vector2 parentSize, const Placement& parent, StackPlace stack );

    // What every layout of its group reads stands together.
    bool m_needsUpdate = true; ///< it, or something below it
    bool m_needsShape = true;
    bool m_isVisible;
    bool m_isRemoved = false;
    bool m_takesHits;
    GuiItemState m_state = GuiItemState::Idle;
    std::uint8_t m_sizeMode;
    Math::Vector2 m_alignment; ///< as points of a box of size 1
    Math::Vector2 m_anchor;
    Math::Vector2 m_offset;
    Math::Vector2 m_scale;
    float m_rotation;
    Math::Vector4 m_margin;
    Math::Vector2 m_contentSize;
    Math::Vector2 m_size;
    Math::Vector2 m_parentSize; ///< in the last layout
    Math::Vector2 m_arrangedSize{ -1 };

    GuiAnimatedValues m_animated;
    Math::Vector4 m_color;
    float m_zOrder;
    int m_imageIndex = 0;
    int m_poseSlot = -1;
    GuiShape m_shape;
    GuiDrawRange m_drawn; ///< its part of the draw list

    GuiScene& m_scene;
    GuiGroup* m_parent = nullptr;
    StringHash m_type;
    std::uint64_t m_serial;
    UtfString m_id;
    UtfString m_definitionPath;
    SharedPtr<GuiAnimationTimelineDef> m_animations;
    Vector<SharedPtr<GuiAnimationGroupDef>> m_animationGroups;
    SharedPtr<GuiScriptDefMap> m_scriptDefs;
    UniquePtr<GuiTooltip> m_tooltip;
    Vector<Binding> m_bindings;
    UniquePtr<Callbacks> m_callbacks;
    std::weak_ptr<GuiNavNode> m_navNode;
    SharedPtr<GuiScript> m_transition; ///< its "OnShow" or "OnHide"
    SharedPtr<GuiScript> m_script;
    GuiScriptEventListener* m_scriptEventListener = nullptr;
};

} // namespace Vorl
