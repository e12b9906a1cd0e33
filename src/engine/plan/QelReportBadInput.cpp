#include "engine/plan/QelReportBadInput.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/QelAssert.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/frame/QelBoundRecord.h"

namespace {

template <class Record>
struct Value {
    float Record::*value;
    const char* message;
};

constexpr Value<QelBoundingBox9> kBoxValues[] = {
    {&QelBoundingBox9::xMin, "The box's xMin is invalid"},
    {&QelBoundingBox9::yMin, "The box's yMin is invalid"},
    {&QelBoundingBox9::zMin, "The box's zMin is invalid"},
    {&QelBoundingBox9::xMax, "The box's xMax is invalid"},
    {&QelBoundingBox9::yMax, "The box's yMax is invalid"},
    {&QelBoundingBox9::zMax, "The box's zMax is invalid"},
    {&QelBoundingBox9::xCentre, "The box's xCentre is invalid"},
    {&QelBoundingBox9::yCentre, "The box's yCentre is invalid"},
    {&QelBoundingBox9::zCentre, "The box's zCentre is invalid"},
};

constexpr Value<QelPositionRecord> kPositionValues[] = {
    {&QelPositionRecord::x, "The position's x is invalid"},
    {&QelPositionRecord::y, "The position's y is invalid"},
    {&QelPositionRecord::z, "The position's z is invalid"},
    {&QelPositionRecord::xAngle, "The position's xAngle is invalid"},
    {&QelPositionRecord::yAngle, "The position's yAngle is invalid"},
    {&QelPositionRecord::zAngle, "The position's zAngle is invalid"},
};

template <class Record>
bool IsValid(const Record& record, std::span<const Value<Record>> values) {
    constexpr float kLargest = 1e20f;
    return std::ranges::all_of(values, [&](const Value<Record>& entry) {
        return QEL_ASSERT(std::fabs(record.*entry.value) <= kLargest, entry.message,
                          record.*entry.value);
    });
}

bool IsValid(const QelBoundingBox9& box) { return IsValid<QelBoundingBox9>(box, kBoxValues); }
bool IsValid(const QelPositionRecord& position) {
    return IsValid<QelPositionRecord>(position, kPositionValues);
}

} // namespace

void QelReportBadInput(const QelBoundRecord& bound) {
    const QelRenderState& state = *bound.state;
    const QelObjectPlacement& placement = state.objectPlacement;
    QEL_ASSERT(IsValid(placement.currentObjectPosition.position),
               "The object's position is invalid");
    QEL_ASSERT(IsValid(state.currentCameraPosition.position), "The camera's position is invalid");
    QEL_ASSERT(IsValid(bound.scene->globalBoundingBox), "The scene's box is invalid");
    QEL_ASSERT(IsValid(state.initialBoundingBox), "The object's initial box is invalid");
    const QelVector3& scales = placement.scales;
    QEL_ASSERT(std::isfinite(scales.x) && std::isfinite(scales.y) && std::isfinite(scales.z),
               "The object's scales aren't finite", scales.x, scales.y, scales.z);
}
