#include "zyn/scene/RayQueryBuilder.h"

#include <algorithm>
#include <cfloat>

#include "zyn/core/Trace.h"

namespace ZYN {
namespace {

constexpr uint32_t kSmallLeaf = 5; // as many triangles aren't divided
constexpr float kMinExtent = 0.0001f;
constexpr int32_t kMaxOpenObjects = 4096; // more aren't opened for a search
// Triangles that reach across a split by less than this share of the node aren't cut, nor are any
// when the split costs so much less without.
constexpr float kBand = 0.15f;
constexpr float kUncut = 0.9f;
// Cuts for each triangle, on average. Where many long ones meet in a point, as in the middle of a
// disc, cutting would hardly ever end.
constexpr int64_t kMaxCuts = 8;

// The boxes around what lies below and above a plane. They are a little too large rather than too
// small: a ray must meet them wherever it meets the triangle.
void cutTriangle(const Triangle& triangle, int axis, float position, BBox* below, BBox* above) {
    for (int i = 0; i < 3; ++i) {
        const float4& v = *triangle.mpVertices[i];
        const float4& w = *triangle.mpVertices[(i + 1) % 3];
        if (v[axis] <= position) below->extend(v);
        if (v[axis] >= position) above->extend(v);
        if (std::max(v[axis], w[axis]) <= position || std::min(v[axis], w[axis]) >= position)
            continue;

        const float4 rounding = Max(Max(v, -v), Max(w, -w)) * (4 * FLT_EPSILON);
        const float4 crossing = v + (w - v) * ((position - v[axis]) / (w[axis] - v[axis]));
        for (float4 end : {crossing - rounding, crossing + rounding}) {
            end = clamp4(end, Min(v, w), Max(v, w));
            end[axis] = position;
            below->extend(end);
            above->extend(end);
        }
    }
}

// Cuts a triangle that reaches across the plane. True when there is something on both sides; else
// *lower is all of it, on whichever side it lies.
bool cutObject(int axis, float position, QueryObject* lower, QueryObject* upper) {
    const BBox whole = lower->mBounds;
    BBox below, above;
    cutTriangle(*lower->mpTriangle, axis, position, &below, &above);
    *upper = *lower;
    lower->mBounds = below.intersect(whole);
    upper->mBounds = above.intersect(whole);
    const bool isBelow = !lower->mBounds.isEmpty(), isAbove = !upper->mBounds.isEmpty();
    if (isBelow != isAbove) {
        if (isAbove) *lower = *upper;
        return false;
    }
    if (!isBelow) {
        // Rounding has left nothing. A triangle too many is better than a hole.
        lower->mBounds = upper->mBounds = whole;
        lower->mBounds.mvMax[axis] = upper->mBounds.mvMin[axis] = position;
    }
    return true;
}

// Moves an end of the box to where the objects end, when at least a fifth of the box is empty
// there.
bool cutEmptySpace(const BBox& objects, BBox* box) {
    const float4 most = box->extent() * 0.8f;
    for (int axis = 0; axis < 3; ++axis) {
        if (objects.mvMax[axis] >= box->mvMin[axis] + most[axis]) continue;
        box->mvMax[axis] = objects.mvMax[axis];
        return true;
    }
    for (int axis = 0; axis < 3; ++axis) {
        if (objects.mvMin[axis] <= box->mvMax[axis] - most[axis]) continue;
        box->mvMin[axis] = objects.mvMin[axis];
        return true;
    }
    return false;
}

// Objects may reach a little way across a split, and then belong to the side that holds more of
// them.
enum SIDE { SIDE_LEFT, SIDE_RIGHT, SIDE_BOTH };
SIDE sideOf(const BBox& object, const BBox& node, const TreeSplit& split) {
    const int axis = split.mnAxis;
    const float position = split.mfSplitPos;
    const float low = object.mvMin[axis], high = object.mvMax[axis];
    if (high <= position && (low < position || split.mbPlanarLeft)) return SIDE_LEFT;
    if (low >= position) return SIDE_RIGHT;

    const float nodeLow = node.mvMin[axis], nodeHigh = node.mvMax[axis];
    const float margin = kBand * (nodeHigh - nodeLow);
    if (nodeHigh - high <= low - nodeLow) {
        const float bandLow = position - margin < nodeLow ? position : position - margin;
        return low >= bandLow ? SIDE_RIGHT : SIDE_BOTH;
    }
    const float bandHigh = position + margin > nodeHigh ? position : position + margin;
    return high <= bandHigh ? SIDE_LEFT : SIDE_BOTH;
}

SIDE sideOfCentre(const BBox& object, const TreeSplit& split) {
    const float low = object.mvMin[split.mnAxis], high = object.mvMax[split.mnAxis];
    return low + high < 2 * split.mfSplitPos ? SIDE_LEFT : SIDE_RIGHT;
}

} // namespace

float RayQueryBuilder::BuildTask::cost() const { return mObjectBounds.halfSurface() * mnCount; }

void RayQueryBuilder::BuildTask::add(const QueryObject& object) {
    mObjectBounds.extend(object.mBounds);
    mnCount += object.mnCount;
}

bool RayQueryBuilder::BuildTask::isLeaf() const {
    const float4 extent = mBBox.extent();
    return mnCount <= kSmallLeaf || mbBadSplit || mnDepth >= RayQueryTree::kMaxBuildDepth ||
           std::max({extent.x, extent.y, extent.z}) <= kMinExtent;
}

const BuildNode* RayQueryBuilder::build(const QueryObject& scene) {
    clearTree();
    BuildTask task;
    task.add(scene);
    task.mBBox = scene.mBounds;
    task.mnEnd = 1;
    task.mnCuts = kMaxCuts * task.mnCount;
    BuildNode* node = mTreeAlloc.allocate(1);
    if (node && mObjects.push(scene) && buildNode(task, node)) return node;

    TracePrint("\t\t Clearing the tree... \n");
    clearTree();
    return nullptr;
}

void RayQueryBuilder::clearTree() {
    mObjects.clear();
    TracePrint("\t\t mTreeAlloc.clear()...\n");
    mTreeAlloc.clear();
    TracePrint("\t\t mLeafAlloc.clear() ...\n");
    mLeafAlloc.clear();
    TracePrint("\t\t clearTree done!..\n");
}

bool RayQueryBuilder::buildNode(BuildTask task, BuildNode* node) {
    for (;;) {
        if (task.isLeaf()) return makeLeaf(task, node);
        if (cutEmptySpace(task.mObjectBounds, &task.mBBox)) {
            ++task.mnDepth;
            continue;
        }

        TreeSplit split;
        if (!openForSearch(&task)) return false;
        const QueryObject* objects = mObjects.begin();
        if (!mSearch.findSplit(task.mBBox, objects + task.mnBegin, objects + task.mnEnd, &split))
            return makeLeaf(task, node);
        ZYN_QEL_ASSERT(split.mfSplitPos >= task.mBBox.mvMin[split.mnAxis] &&
                       split.mfSplitPos <= task.mBBox.mvMax[split.mnAxis]);

        BuildTask left, right;
        if (!divide(split, task, &left, &right)) return false;
        if (left.mnCount && right.mnCount) return buildChildren(left, right, node);
        task = left.mnCount ? left : right; // the split cut off nothing but empty space
    }
}

// The right child comes first: its objects are the last ones of the list.
bool RayQueryBuilder::buildChildren(const BuildTask& left, const BuildTask& right,
                                    BuildNode* node) {
    BuildNode* children = mTreeAlloc.allocate(2);
    if (!children) TracePrint("\t\t ERROR!!!! Failed to allocate nChildOrLeafCount=%d \n", 2);
    if (!children || !buildNode(right, children + 1) || !buildNode(left, children)) return false;
    *node = {};
    node->mpChildren = children;
    node->mBounds.extend(children[0].mBounds);
    node->mBounds.extend(children[1].mBounds);
    return true;
}

bool RayQueryBuilder::makeLeaf(const BuildTask& task, BuildNode* node) {
    *node = {};
    if (task.mnCount == 0) return true;
    mObjects.setSize(task.mnEnd);
    if (!openObjects(task.mnBegin, INT32_MAX)) return false;

    const QueryObject* objects = mObjects.begin() + task.mnBegin;
    const uint32_t count = mObjects.getSize() - task.mnBegin;
    const Triangle** triangles = mLeafAlloc.allocate(count);
    if (!triangles) return false;
    for (uint32_t i = 0; i < count; ++i) {
        node->mBounds.extend(objects[i].mBounds);
        triangles[i] = objects[i].mpTriangle;
    }
    node->mpTriangles = triangles;
    node->mnCount = count;

    // Triangles that rays treat alike stand together.
    const auto byFlags = [](const Triangle* a, const Triangle* b) {
        return (a->mFlags & 15) < (b->mFlags & 15);
    };
    if (!std::is_sorted(triangles, triangles + count, byFlags))
        std::stable_sort(triangles, triangles + count, byFlags);
    return true;
}

bool RayQueryBuilder::openForSearch(BuildTask* task) {
    mObjects.setSize(task->mnEnd);
    const uint32_t objects = task->mnEnd - task->mnBegin;
    if (objects != task->mnCount && !openObjects(task->mnBegin, kMaxOpenObjects)) return false;
    task->mnEnd = mObjects.getSize();
    return mSearch.reserve(task->mnEnd - task->mnBegin);
}

// Opens what isn't a triangle, from `begin` to the end of the list, while there are at most so
// many.
bool RayQueryBuilder::openObjects(int32_t begin, int32_t most) {
    for (int32_t i = begin; i < mObjects.getSize() && mObjects.getSize() - begin <= most;) {
        int32_t end = mObjects.getSize();
        if (mObjects.begin()[i].mnKind == QueryObject::TRIANGLE)
            ++i;
        else if (!open(i, &end))
            return false;
    }
    return true;
}

// Replaces an object by what is inside. From *unseenEnd on the list holds objects that are done
// with; the new ones come to stand before them.
bool RayQueryBuilder::open(int32_t i, int32_t* unseenEnd) {
    QueryObject* objects = mObjects.begin();
    const QueryObject opened = objects[i];
    const int32_t last = mObjects.getSize() - 1;
    objects[i] = objects[--*unseenEnd];
    objects[*unseenEnd] = objects[last];
    mObjects.setSize(last);

    return opened.open([&](const QueryObject& object) {
        if (!mObjects.push(object)) return false;
        std::swap(mObjects.begin()[*unseenEnd], mObjects.end()[-1]);
        ++*unseenEnd;
        return true;
    });
}

bool RayQueryBuilder::divide(const TreeSplit& split, const BuildTask& task, BuildTask* left,
                             BuildTask* right) {
    left->mnBegin = task.mnBegin;
    if (split.mbMedian || (task.mnCuts == 0 && !dividesWithoutCuts(split, task)))
        partitionMedian(task, left, right);
    else if (!partition(split, task, left, right))
        return false;
    left->mnEnd = right->mnBegin;
    right->mnEnd = mObjects.getSize();

    const int axis = split.mnAxis;
    left->mBBox = right->mBBox = task.mBBox;
    left->mBBox.mvMax[axis] = std::min(task.mBBox.mvMax[axis], left->mObjectBounds.mvMax[axis]);
    right->mBBox.mvMin[axis] = std::max(task.mBBox.mvMin[axis], right->mObjectBounds.mvMin[axis]);
    left->mnDepth = right->mnDepth = task.mnDepth + 1;

    // Each cut has added a triangle; those that are left are shared out.
    const int64_t count = int64_t(left->mnCount) + right->mnCount;
    const int64_t cuts = task.mnCuts - (count - task.mnCount);
    left->mnCuts = cuts * left->mnCount / count;
    right->mnCuts = cuts - left->mnCuts;

    // Triangles that were listed on both sides may cost rays more than the split saves them.
    const float most = task.mnCount * (task.mnCount <= 16 ? 1.0f : 1.5f);
    left->mbBadSplit = right->mbBadSplit =
        left->mnCount + right->mnCount > task.mnCount &&
        left->cost() + right->cost() > task.mBBox.halfSurface() * most;
    return true;
}

// Whether the position sends objects both ways when all stay whole.
bool RayQueryBuilder::dividesWithoutCuts(const TreeSplit& split, const BuildTask& task) const {
    const QueryObject* const objects = mObjects.begin();
    const SIDE first = sideOfCentre(objects[task.mnBegin].mBounds, split);
    return std::any_of(objects + task.mnBegin, objects + task.mnEnd, [&](const QueryObject& o) {
        return sideOfCentre(o.mBounds, split) != first;
    });
}

// Every cut makes one triangle more, for which rays pay in time and memory.
bool RayQueryBuilder::isWorthCutting(const TreeSplit& split, const BuildTask& task) const {
    BuildTask left, right;
    for (int32_t i = task.mnBegin; i < task.mnEnd; ++i) {
        const QueryObject& object = mObjects.begin()[i];
        (sideOfCentre(object.mBounds, split) == SIDE_LEFT ? left : right).add(object);
    }
    return !left.mnCount || !right.mnCount ||
           left.cost() + right.cost() > kUncut * split.mfCost * task.mBBox.halfSurface();
}

// Divides the objects by position: those of the left side come to stand first.
bool RayQueryBuilder::partition(const TreeSplit& split, const BuildTask& task, BuildTask* left,
                                BuildTask* right) {
    int64_t cuts = isWorthCutting(split, task) ? task.mnCuts : 0;
    int32_t i = task.mnBegin, unseenEnd = task.mnEnd;
    while (i < unseenEnd) {
        QueryObject& object = mObjects.begin()[i];
        const bool isTriangle = object.mnKind == QueryObject::TRIANGLE;
        SIDE side = sideOf(object.mBounds, task.mBBox, split);
        if (side == SIDE_BOTH && isTriangle && cuts <= 0)
            side = sideOfCentre(object.mBounds, split);
        if (side == SIDE_LEFT) {
            left->add(object);
            ++i;
        } else if (side == SIDE_RIGHT) {
            right->add(object);
            std::swap(object, mObjects.begin()[--unseenEnd]);
        } else if (!isTriangle) {
            if (!open(i, &unseenEnd)) return false;
        } else {
            // What takes the triangle's place is looked at once more.
            QueryObject upper;
            if (!cutObject(split.mnAxis, split.mfSplitPos, &object, &upper)) continue;
            --cuts;
            right->add(upper);
            if (!mObjects.push(upper)) return false;
        }
    }
    right->mnBegin = unseenEnd;
    return true;
}

// Divides the objects in the order that they have.
void RayQueryBuilder::partitionMedian(const BuildTask& task, BuildTask* left,
                                      BuildTask* right) const {
    right->mnBegin = task.mnBegin + (task.mnEnd - task.mnBegin) / 2;
    for (int32_t i = task.mnBegin; i < task.mnEnd; ++i)
        (i < right->mnBegin ? left : right)->add(mObjects.begin()[i]);
}

} // namespace ZYN
