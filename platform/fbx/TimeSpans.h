#pragma once

#include <optional>
#include <string>
#include <vector>

namespace Fbx
{

/// The files count time in these.
constexpr double TicksPerSecond = 46186158000;

/// From when to when the animations of a file last. The parser drops the keys outside, without which nobody knows
/// what happens inside, and fails where none remain. So this makes animations last for weeks before the file is
/// parsed, each a little longer than the one before, which tells them apart afterwards.
class TimeSpans
{
public:
    explicit TimeSpans( std::string& file );

    struct Span
    {
        double start; ///< in the parser's time
        double length;
    };

    /// The true span of the animation that lasts so long for the parser. All times are in seconds. Empty when the
    /// file does not say.
    std::optional<Span> Find( double seconds ) const;

private:
    std::vector<double> m_stops, m_starts;
};

} // namespace Fbx
