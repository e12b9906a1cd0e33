#include "engine/plan/QelReportBadInput.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/QelAssert.h"
#include "math/QelVector.h"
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
    {&QelBoundingBox9::xMin, "Bad minX value!"},
    {&QelBoundingBox9::yMin, "Bad minY value!"},
    {&QelBoundingBox9::zMin, "Bad minZ value!"},
    {&QelBoundingBox9::xMax, "Bad maxX value!"},
    {&QelBoundingBox9::yMax, "Bad maxY value!"},
    {&QelBoundingBox9::zMax, "Bad maxZ value!"},
    {&QelBoundingBox9::xCentre, "The box's xCentre is invalid"},
    {&QelBoundingBox9::yCentre, "The box's yCentre is invalid"},
    {&QelBoundingBox9::zCentre, "The box's zCentre is invalid"},
};

constexpr Value<QelPositionRecord> kPositionValues[] = {
    {&QelPositionRecord::x, "Bad X position coordinate!"},
    {&QelPositionRecord::y, "Bad Y position coordinate!"},
    {&QelPositionRecord::z, "Bad Z position coordinate!"},
    {&QelPositionRecord::xAngle, "Bad xAngle position coordinate!"},
    {&QelPositionRecord::yAngle, "Bad yAngle position coordinate!"},
    {&QelPositionRecord::zAngle, "Bad zAngle position coordinate!"},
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
    QEL_ASSERT(IsFinite(scales), "The object's scales aren't finite", scales.x, scales.y, scales.z);
}
