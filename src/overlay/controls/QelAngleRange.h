// Rings show a value as an angle: half a turn is the end of its range, to either side of zero. The
// host converts drags back the same way, with the first function.
#pragma once

constexpr float QelAngleToRange(float degrees, float range) { return range * degrees / 180; }
constexpr float QelRangeToAngle(float value, float range) { return value / range * 180; }
