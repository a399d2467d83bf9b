#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/gui/definition/GuiGroupDef.h>
#include <vorl/gui/item/GuiItem.h>

namespace Vorl
{

/// An item that owns others. It may stack them, and clips them when it has a size and allows no overflow.
///
///     auto* name = list->AddChild( rowDef )->AsGroup()->Find<GuiTextLine>( "name" );
class GuiGroup : public GuiItem
{
public:
    /// The values of GetStackDirection that stack.
    static constexpr std::uint8_t cStackAlongX = 1, cStackAlongY = 2;

    GuiGroup( const GuiGroupDef& def, GuiScene& scene );
    ~GuiGroup() override;

    GuiGroup* AsGroup() override { return this; }

    void Visit( const Visitor& visitor ) override;

    /// The highest z order first, equal ones by falling id. Drawing and stacking go from the end to the front.
    const Vector<GuiItem*>& GetChildren() const { return m_children; }

    /// A direct child, or null.
    GuiItem* FindChild( StringHash id ) const;

    /// The descendant at a path of ids with "." between them, or null.
    GuiItem* FindItemByPath( UtfStringView path ) const;

    bool HasItemAtPath( UtfStringView path ) const { return FindItemByPath( path ) != nullptr; }

    /// The descendant at a path of ids; null too where it is of another class.
    template<class Item>
    Item* Find( UtfStringView path ) const
    {
        return dynamic_cast<Item*>( FindItemByPath( path ) );
    }

    /// Makes a child and shows it. An id that is taken and a kind without maker are reported and give null.
    GuiItem* AddChild( const GuiDef& def );

    /// Destroys a child. During an update it is hidden and found no more, and goes at the end.
    void RemoveChild( GuiItem& child );

    std::uint8_t GetStackDirection() const { return m_stackDirection; }

    bool AllowsOverflow() const { return m_allowsOverflow; }

    /// Whether nothing of its children is drawn or hit outside its box.
    bool Clips() const;

    /// Around its children where they rest, without their animations; empty when it has none.
    Math::Aabb2 GetBoundingBox() const;

private:
    friend class GuiScene;

    Math::Aabb2 GetBox() const override;
    void Measure() override;
    void ArrangeChildren( bool all ) override;

    /// 0 for x, 1 for y, -1 where it does not stack.
    int GetStackAxis() const;

    /// Calls a function with each child and its place in the stack, from the back to the front.
    template<class Function>
    void ForEachPlace( Math::Vector2 size, Function function ) const;

    /// How large it has to be for its children to lie inside. A negative side is not known yet.
    Math::Vector2 GetSizeForChildren( Math::Vector2 size ) const;
    GuiItem* MakeChild( const GuiDef& def );

    Vector<GuiItem*> m_children;
    UnorderedMap<StringHash, SharedPtr<GuiItem>> m_owned; ///< by id
    std::uint8_t m_stackDirection;
    bool m_allowsOverflow;
};

} // namespace Vorl
