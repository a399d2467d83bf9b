#pragma once

#include <vorl/base/Variant.h>
#include <vorl/math/Aabb2.h>

namespace Vorl
{

/// The component of an axis: 0 is x, 1 is y.
inline float& Along( Math::Vector2& vector, int axis )
{
    return axis == 0 ? vector.x : vector.y;
}

inline float Along( const Math::Vector2& vector, int axis )
{
    return axis == 0 ? vector.x : vector.y;
}

/// The view that the interface is laid out for. Points of the pointer come as -1 to 1, with y up; pixels count from
/// the top left corner.
struct GuiViewData
{
    Math::Vector2 size{ 1280, 720 };

    Math::Vector2 ToPixels( Math::Vector2 point ) const
    {
        return Math::Vector2( point.x + 1, 1 - point.y ) * size / 2;
    }

    Math::Vector2 ToPoint( Math::Vector2 pixels ) const
    {
        return { 2 * pixels.x / size.x - 1, 1 - 2 * pixels.y / size.y };
    }
};

/// Takes the places in an item to those in its parent, or in the view.
struct GuiTransform
{
    Math::Vector2 xAxis{ 1, 0 };
    Math::Vector2 yAxis{ 0, 1 };
    Math::Vector2 origin;

    Math::Vector2 Turn( Math::Vector2 direction ) const { return xAxis * direction.x + yAxis * direction.y; }

    Math::Vector2 operator*( Math::Vector2 place ) const { return Turn( place ) + origin; }

    GuiTransform operator*( const GuiTransform& inner ) const
    {
        return { Turn( inner.xAxis ), Turn( inner.yAxis ), *this * inner.origin };
    }

    /// The way back; nothing where the item has been scaled to no area.
    Optional<Math::Vector2> Undo( Math::Vector2 place ) const
    {
        const float area = xAxis.x * yAxis.y - xAxis.y * yAxis.x;
        if ( area == 0 )
            return std::nullopt;
        place -= origin;
        return Math::Vector2( place.x * yAxis.y - place.y * yAxis.x, place.y * xAxis.x - place.x * xAxis.y ) /
               area;
    }

    /// The upright box around an item of that size.
    Math::Aabb2 GetBounds( Math::Vector2 size ) const
    {
        const Math::Vector2 across = xAxis * size.x, down = yAxis * size.y, zero;
        return { origin + Min( across, zero ) + Min( down, zero ),
            origin + Max( across, zero ) + Max( down, zero ) };
    }

    bool operator==( const GuiTransform& ) const = default;
};

inline bool Contains( const Math::Aabb2& box, Math::Vector2 place )
{
    return place.x >= box.min.x && place.x <= box.max.x && place.y >= box.min.y && place.y <= box.max.y;
}

inline Math::Aabb2 Unite( const Math::Aabb2& a, const Math::Aabb2& b )
{
    return { Min( a.min, b.min ), Max( a.max, b.max ) };
}

/// Boxes that do not meet give one without area.
inline Math::Aabb2 Intersect( const Math::Aabb2& a, const Math::Aabb2& b )
{
    const Math::Vector2 min = Max( a.min, b.min );
    return { min, Max( min, Min( a.max, b.max ) ) };
}

} // namespace Vorl
