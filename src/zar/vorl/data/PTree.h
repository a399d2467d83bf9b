#pragma once

#include <utility>

#include <vorl/base/Deque.h>
#include <vorl/base/Lexical.h>
#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>

namespace Vorl
{

/// A tree of texts: each node has a value and named children in the order in which they were added. Names
/// may repeat. A path names a descendant, "window.title" the first "title" of the first "window"; the empty
/// path is the node itself.
///
///     for ( const auto& [name, item] : tree.GetChild( "items" ) )
///         Load( name, item.GetValueView( "title", "untitled" ) );
class PTree
{
public:
    using Children = List<std::pair<UtfString, PTree>>;

    const UtfString& GetValue() const { return m_value; }

    void SetValue( UtfStringView value ) { m_value = value; }

    Children::iterator begin() { return m_children.begin(); }

    Children::iterator end() { return m_children.end(); }

    Children::const_iterator begin() const { return m_children.begin(); }

    Children::const_iterator end() const { return m_children.end(); }

    bool HasChildren() const { return !m_children.empty(); }

    void ClearChildren() { m_children.clear(); }

    /// Appends a child, also when there is one of that name already.
    PTree& AddChild( UtfStringView name, UtfStringView value = {} );
    PTree& AddChild( UtfStringView name, PTree tree );

    /// Moves the children of another tree behind the present ones.
    void TakeChildren( PTree& other ) { m_children.splice( m_children.end(), other.m_children ); }

    /// The node at the path, or null.
    const PTree* FindChild( UtfStringView path ) const;
    PTree* FindChild( UtfStringView path );

    bool HasChild( UtfStringView path ) const { return FindChild( path ) != nullptr; }

    /// The node at the path; that there is none ends the run.
    const PTree& GetChild( UtfStringView path ) const;
    PTree& GetChild( UtfStringView path );

    /// The node at the path; that there is none is reported and gives an empty tree.
    const PTree& GetChildOrEmpty( UtfStringView path ) const;

    /// The value at the path, or the default where there is no such node.
    UtfString GetValue( UtfStringView path, UtfStringView defaultValue ) const;
    UtfStringView GetValueView( UtfStringView path, UtfStringView defaultValue ) const;
    const UtfString& GetValueRef( UtfStringView path, const UtfString& defaultValue ) const;
    const UtfString& GetValueRef( UtfStringView path, UtfString&& defaultValue ) const = delete;

    /// GetValue that tells whether the node exists.
    bool TryGetValue( UtfStringView path, UtfString& value, UtfStringView defaultValue ) const;
    bool TryGetValueView( UtfStringView path, UtfStringView& value, UtfStringView defaultValue ) const;

    /// The value at the path as a number. A text that is none is reported and gives 0.
    template<class Number>
    Number Get( UtfStringView path, Number defaultValue ) const
    {
        TryGet( path, defaultValue, defaultValue );
        return defaultValue;
    }

    template<class Number>
    bool TryGet( UtfStringView path, Number& value, std::type_identity_t<Number> defaultValue ) const
    {
        const PTree* child = FindChild( path );
        value = child ? lexical_cast<Number>( child->m_value ) : defaultValue;
        return child != nullptr;
    }

    /// Sets the value at the path and makes the nodes on the way that are missing.
    void Put( UtfStringView path, UtfStringView value );

    template<class Number>
    void Put( UtfStringView path, Number value ) requires std::is_arithmetic_v<Number>
    {
        Put( path, WriteValue( value ) );
    }

    static void Describe( auto& type )
    {
        type.Field( "children", &PTree::m_children );
        type.Field( "attributes", &PTree::m_attributes );
        type.Field( "value", &PTree::m_value );
    }

private:
    Children m_children;
    Map<UtfString, UtfString> m_attributes;
    UtfString m_value;
};

} // namespace Vorl
