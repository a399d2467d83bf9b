#pragma once

#include <vorl/spline/HighLevel2DSpline.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

/// Straight lines from point to point. Files hold the points alone.
class HighLevelLinear2DSpline : public SelfAware<HighLevelLinear2DSpline, HighLevel2DSpline>
{
public:
    void SetPoints( ArrayView<const Math::Vector2> points ) override;
    Optional<Math::Vector2> Evaluate( float x ) const override;

    float GetLength() const override { return m_length; }

    Vector<Math::Vector2> GetPoints() const;

    static void Describe( TypeBuilder<HighLevelLinear2DSpline>& type );

private:
    struct Entry
    {
        Math::Vector2 point;
        float t; ///< the part of the length that lies before the point
    };

    float m_start = 0;
    float m_length = 0;
    Vector<Entry> m_entries;
};

} // namespace Vorl
