#pragma once

#include <vorl/gui/definition/GuiDef.h>

namespace Vorl
{

/// A definition that owns others by their ids, and makes them from the nodes of its own that have a "type".
///
///     GuiGroupDef row( "row" );
///     row.CreateDef<GuiTextLineDef>( "title" )->content = "menu_title";
///     const GuiDef* bar = screen.FindDef( "volume.bar" );
class GuiGroupDef : public GuiDefKind<GuiGroupDef, GuiDef>
{
public:
    using Children = Map<UtfString, SharedPtr<GuiDef>>;
    static constexpr const char* cKind = "group";
    static GuiKeys<GuiGroupDef> GetKeys();

    using GuiDefKind::GuiDefKind;
    GuiGroupDef( const GuiGroupDef& other );
    ~GuiGroupDef() override;

    /// A new child. That the name is taken is reported and gives null.
    template<class T>
    T* CreateDef( UtfStringView name )
    {
        return static_cast<T*>( Adopt( MakeShared<T>( name, this ) ) );
    }

    /// A new child of a kind by its name; one that does not exist gives a text line.
    GuiDef* CreateDef( UtfStringView name, StringHash kind );

    /// The descendant at a path of ids with "." between them, or null.
    GuiDef* FindDef( UtfStringView path ) const;
    bool HasChild( UtfStringView path ) const;

    void CollectMaterials( Vector<UtfString>& materials ) const override;
    void Visit( const std::function<void( GuiDef& )>& visitor ) override;
    void CopyFrom( const GuiDef& source ) override;
    bool Load( const PTree& node ) override;

    static void Describe( TypeBuilder<GuiGroupDef>& type );

    Math::Vector2 size{ -1 }; ///< along a side of -1 it is as large as its children
    Children children;
    bool allow_overflow = true;
    std::uint8_t container_type = 0; ///< 1 stacks the children along x, 2 along y

protected:
    void SaveProperties( PTree& node ) const override;
    void SaveChildren( PTree& node ) const;

    /// Makes a child from its node; false when the file is of no use.
    bool LoadChild( UtfStringView name, UtfStringView kind, const PTree& node );

private:
    GuiDef* Adopt( SharedPtr<GuiDef> child );
    void CopyChildren( const GuiGroupDef& source );
};

} // namespace Vorl
