#pragma once

#include <array>

#include <vorl/base/SmallVector.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// How loud a sound is at a distance: fully up to its reference distance, less by its roll-off factor from there on,
/// and not at all beyond the maximum distance.
class DistanceCurve
{
public:
    /// The maximum that a device's curves are made for unless it is told another.
    static constexpr float cDefaultMaxDistance = 200;

    virtual ~DistanceCurve() = default;

    virtual float Evaluate( float distance ) const = 0;

    /// Whether a curve can be made of the three.
    static bool IsValid(
        float referenceDistance, float rolloffFactor, float maxDistance = cDefaultMaxDistance );

    /// Where the gain counts as fallen to a minimum.
    static float ComputeMinGainDistance( float referenceDistance, float rolloffFactor, float minGain );

    /// Where curves without a maximum distance end.
    static float ComputeReach( float referenceDistance, float rolloffFactor );

    /// The inverse-distance law.
    static float ComputeGain(
        float referenceDistance, float rolloffFactor, float maxDistance, float distance );
};

/// Straight lines through seven points of the law, the last of which is silent.
class DistanceCurveXAudio2 final : public DistanceCurve
{
public:
    /// The three are valid.
    DistanceCurveXAudio2( float referenceDistance, float rolloffFactor, float maxDistance );

    float Evaluate( float distance ) const override;

private:
    struct Point
    {
        float distance;
        float gain;
    };

    std::array<Point, 7> m_curvePoints;
};

class DistanceCurveNull final : public DistanceCurve
{
public:
    float Evaluate( float ) const override { return 1; }
};

/// Makes one curve for each pair of reference distance and roll-off factor, and numbers them.
class DistanceCurveFactory
{
public:
    static constexpr std::int16_t cNoCurve = -1;

    explicit DistanceCurveFactory( float maxDistance )
        : m_maxDistance( maxDistance )
    {
    }

    virtual ~DistanceCurveFactory() = default;

    /// For the curves that are made from now on.
    void SetMaxDistance( float maxDistance ) { m_maxDistance = maxDistance; }

    /// A pair that gives no curve is reported and answers cNoCurve.
    std::int16_t GetCurveId( float referenceDistance, float rolloffFactor );

    /// Null for cNoCurve; another id that was not given out ends the program.
    const DistanceCurve* GetCurve( std::int16_t id ) const;

    const DistanceCurve* GetCurve( float referenceDistance, float rolloffFactor )
    {
        return GetCurve( GetCurveId( referenceDistance, rolloffFactor ) );
    }

protected:
    /// Null when the pair gives none.
    virtual UniquePtr<DistanceCurve> CreateCurve( float referenceDistance, float rolloffFactor ) const = 0;

    float m_maxDistance;

private:
    struct Entry
    {
        float referenceDistance;
        float rolloffFactor;
        UniquePtr<DistanceCurve> curve;
    };

    SmallVector<Entry, 32> m_curves;
};

class DistanceCurveFactoryXAudio2 final : public DistanceCurveFactory
{
    using DistanceCurveFactory::DistanceCurveFactory;
    UniquePtr<DistanceCurve> CreateCurve( float referenceDistance, float rolloffFactor ) const override;
};

class DistanceCurveFactoryNull final : public DistanceCurveFactory
{
    using DistanceCurveFactory::DistanceCurveFactory;

    UniquePtr<DistanceCurve> CreateCurve( float, float ) const override
    {
        return MakeUnique<DistanceCurveNull>();
    }
};

} // namespace Vorl
