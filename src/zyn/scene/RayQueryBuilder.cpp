#include "zyn/scene/RayQueryBuilder.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#include <tbb/parallel_reduce.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "zyn/core/Trace.h"
#include "zyn/geometry/TriangleBlock.h"
#include "zyn/rayquery/RayQueryTree.h"

namespace ZYN {
namespace {

constexpr uint32_t kOwnThread = 1 << 12; // as many triangles are worth a thread
// From here on triangles are halved in the order that they have, which ends before the tree gets
// too deep: no list has 2^32. One level is for the node above two builds.
constexpr int kDeep = RayQueryTree::kMaxBuildDepth - 33;

// Room for cuts: each makes one triangle more, for which rays pay in memory. Few triangles may be
// cut often.
constexpr double kCutsPerTriangle = 0.2, kFewCuts = 10000;
constexpr float kNodesPerTriangle = 0.75f, kFewNodes = 1024;
// Cutting is tried where the sides of a node share that much of its surface and of the scene's, and
// done where it lowers the cost so far.
constexpr float kShareOfNode = 0.45f, kShareOfScene = 0.001f;
constexpr float kWorthCutting = 0.95f;

// Divides triangles in the order that they have.
struct Halves {
    uint32_t mnCount;
    SIDE sideOf(const TriangleRef&, uint32_t place) const {
        return place < mnCount / 2 ? SIDE_LEFT : SIDE_RIGHT;
    }
};

} // namespace

void RayQueryBuilder::Task::add(const TriangleRef& triangle) {
    const BuildBox box = triangle.getBox();
    mBox.extend(box);
    mCentres.extend(box.doubleCentre());
    ++mnCount;
}

void RayQueryBuilder::Task::add(const Task& other) {
    mBox.extend(other.mBox);
    mCentres.extend(other.mCentres);
    mnCount += other.mnCount;
}

BuildNode* RayQueryBuilder::Nodes::takePair() {
    constexpr int kRun = 512;
    if (mpNext == mpEnd) {
        const std::lock_guard lock(mpBuilder->mMutex);
        mpNext = mpBuilder->mNodes.allocate(kRun);
        mpEnd = mpNext ? mpNext + kRun : nullptr;
        if (!mpNext) return nullptr;
    }
    return std::exchange(mpNext, mpNext + 2);
}

BuildNode* RayQueryBuilder::build(const std::vector<Ref<TransformedTriMesh>>& meshes) {
    clear();
    Task task;
    Nodes nodes(this);
    if (collectTriangles(meshes, &task)) {
        // All in one piece, as a rule: heaps keep small blocks instead of giving them back.
        mNodes.setChunkSize(
            static_cast<uint64_t>(std::max(task.mnCount * kNodesPerTriangle, kFewNodes)));
        BuildNode* root = nodes.takePair();
        if (root && buildNode(task, root, &nodes)) return root;
    }

    TracePrint("\t\t Clearing the tree... \n");
    clear();
    return nullptr;
}

void RayQueryBuilder::clear() {
    for (Array1D<TriangleRef>& list : mLists)
        list.clear();
    TracePrint("\t\t mTreeAlloc.clear()...\n");
    mNodes.clear();
    TracePrint("\t\t clearTree done!..\n");
}

bool RayQueryBuilder::collectTriangles(const std::vector<Ref<TransformedTriMesh>>& meshes,
                                       Task* task) {
    struct Part {
        const Triangle* mpTriangles;
        uint32_t mnCount, mnFirst;
    };
    std::vector<Part> parts;
    uint64_t count = 0;
    for (const Ref<TransformedTriMesh>& mesh : meshes) {
        parts.push_back({mesh->getElements(), static_cast<uint32_t>(mesh->mnElementCount),
                         static_cast<uint32_t>(count)});
        count += mesh->mnElementCount;
    }
    const double room = count * (1 + kCutsPerTriangle) + kFewCuts;
    if (room > INT32_MAX) return false;
    for (Array1D<TriangleRef>& list : mLists)
        if (!list.resize(static_cast<int32_t>(room), false)) return false;

    TriangleRef* const list = mLists[0].begin();
    const auto collectPart = [&](const Part& part) {
        tbb::parallel_for(tbb::blocked_range<uint32_t>(0, part.mnCount, kOwnThread),
                          [&](const auto& range) {
                              for (uint32_t k = range.begin(); k < range.end(); ++k)
                                  list[part.mnFirst + k] = TriangleRef(part.mpTriangles[k]);
                          });
    };
    const size_t partsAtOnce = parts.size() * kOwnThread / (count + 1) + 1;
    tbb::parallel_for(
        tbb::blocked_range<size_t>(0, parts.size(), partsAtOnce), [&](const auto& range) {
            std::for_each(parts.begin() + range.begin(), parts.begin() + range.end(), collectPart);
        });
    *task = tbb::parallel_reduce(
        tbb::blocked_range<uint32_t>(0, static_cast<uint32_t>(count), kOwnThread), Task(),
        [&](const auto& range, Task sum) {
            for (uint32_t i = range.begin(); i < range.end(); ++i)
                sum.add(list[i]);
            return sum;
        },
        [](Task a, const Task& b) {
            a.add(b);
            return a;
        });
    task->mnBegin = 0;
    task->mnEnd = static_cast<uint32_t>(room);
    mfLeastOverlap = kShareOfScene * task->mBox.halfSurface();
    return true;
}

bool RayQueryBuilder::buildNode(const Task& task, BuildNode* node, Nodes* nodes) {
    if (task.mnCount <= TriangleBlock::kSize) {
        makeLeaf(task, node);
        return true;
    }
    Task left, right;
    divide(task, &left, &right);
    return buildChildren(left, right, node, nodes);
}

bool RayQueryBuilder::buildChildren(const Task& left, const Task& right, BuildNode* node,
                                    Nodes* nodes) {
    BuildNode* children = nodes->takePair();
    if (!children) {
        TracePrint("\t\t ERROR!!!! Failed to allocate nChildOrLeafCount=%d \n", 2);
        return false;
    }
    *node = {};
    node->mpChildren = children;
    node->mbLarge = left.mnCount + right.mnCount >= 2 * kOwnThread;
    node->mBounds.mvMin = _mm_min_ps(left.mBox.mLow, right.mBox.mLow);
    node->mBounds.mvMax = _mm_max_ps(left.mBox.mHigh, right.mBox.mHigh);
    if (std::min(left.mnCount, right.mnCount) < kOwnThread)
        return buildNode(left, children, nodes) && buildNode(right, children + 1, nodes);

    bool isLeftBuilt = false, isRightBuilt = false;
    tbb::parallel_invoke(
        [&] {
            Nodes own(this);
            isLeftBuilt = buildNode(left, children, &own);
        },
        [&] {
            Nodes own(this);
            isRightBuilt = buildNode(right, children + 1, &own);
        });
    return isLeftBuilt && isRightBuilt;
}

void RayQueryBuilder::makeLeaf(const Task& task, BuildNode* node) const {
    *node = {};
    if (task.mnCount == 0) return;
    node->mBounds.mvMin = task.mBox.mLow;
    node->mBounds.mvMax = task.mBox.mHigh;
    node->mpTriangles = listOf(task);
    node->mnCount = task.mnCount;
}

void RayQueryBuilder::divide(const Task& task, Task* left, Task* right) {
    if (task.mnDepth < kDeep) {
        if (task.mnCount <= OrderSearch::kMost) {
            OrderSearch search(listOf(task), task.mnCount);
            if (divideBy(&search, task, left, right)) return;
        } else {
            CentreSearch search(task.mCentres);
            collect(task, &search);
            if (divideBy(&search, task, left, right)) return;
        }
    }
    partition(task, left, right, Halves{task.mnCount});
}

// False when all centres are the same.
template <class Search>
bool RayQueryBuilder::divideBy(Search* search, const Task& task, Task* left, Task* right) {
    const TreeSplit& split = search->findSplit();
    return split.isFound() &&
           (cut(split, task, left, right) || partition(task, left, right, *search));
}

// Divides by a plane when that is worth the cuts, compared with the split that needs none.
bool RayQueryBuilder::cut(const TreeSplit& uncut, const Task& task, Task* left, Task* right) {
    const float least = std::max(mfLeastOverlap, kShareOfNode * task.mBox.halfSurface());
    const bool hasRoom = task.mnEnd - task.mnBegin > task.mnCount;
    if (!hasRoom || !(uncut.overlap() > least)) return false;
    SpaceSearch search(task.mBox);
    collect(task, &search);
    return search.findSplit().mfCost < kWorthCutting * uncut.mfCost &&
           partition(task, left, right, search);
}

template <class Search>
void RayQueryBuilder::collect(const Task& task, Search* search) const {
    const TriangleRef* const triangles = listOf(task);
    if (!task.isLarge()) return search->collect(triangles, triangles + task.mnCount);

    const Search empty = *search;
    *search = tbb::parallel_reduce(
        tbb::blocked_range<uint32_t>(0, task.mnCount, kOwnThread), empty,
        [&](const auto& range, Search part) {
            part.collect(triangles + range.begin(), triangles + range.end());
            return part;
        },
        [](Search a, const Search& b) {
            a.add(b);
            return a;
        });
}

// Counts and writes what goes from one run of the triangles to each side.
struct RayQueryBuilder::Run {
    uint32_t mnLeft = 0, mnRight = 0; // triangles; later where they are written to
    Task mLeft, mRight;
};

template <class Sides>
bool RayQueryBuilder::partition(const Task& task, Task* left, Task* right, const Sides& sides) {
    if (!task.isLarge()) {
        Run run;
        return partitionRuns(task, left, right, sides, {&run, 1});
    }
    std::array<Run, 64> runs;
    return partitionRuns(task, left, right, sides, runs);
}

// Writes the triangles of both sides to the other list. False, with nothing done, when they don't
// fit or one side stays empty.
template <class Sides>
bool RayQueryBuilder::partitionRuns(const Task& task, Task* left, Task* right, const Sides& sides,
                                    std::span<Run> runs) {
    const auto forEachRun = [&](const auto& work) {
        const auto run = [&](size_t i) {
            work(&runs[i], static_cast<uint32_t>(task.mnCount * i / runs.size()),
                 static_cast<uint32_t>(task.mnCount * (i + 1) / runs.size()));
        };
        if (runs.size() == 1)
            run(0);
        else
            tbb::parallel_for(size_t(0), runs.size(), run);
    };

    const TriangleRef* const from = listOf(task);
    forEachRun([&](Run* run, uint32_t begin, uint32_t end) {
        for (uint32_t i = begin; i < end; ++i) {
            const SIDE side = sides.sideOf(from[i], i);
            run->mnLeft += side != SIDE_RIGHT;
            run->mnRight += side != SIDE_LEFT;
        }
    });
    uint32_t inLeft = 0, inRight = 0;
    for (Run& run : runs) {
        inLeft += std::exchange(run.mnLeft, inLeft);
        inRight += std::exchange(run.mnRight, inRight);
    }
    const uint32_t room = task.mnEnd - task.mnBegin;
    if (!inLeft || !inRight || inLeft + inRight > room) return false;

    // What room is left for cuts is shared out.
    const uint64_t free = room - inLeft - inRight;
    const uint32_t middle =
        task.mnBegin + inLeft + static_cast<uint32_t>(free * inLeft / (inLeft + inRight));
    TriangleRef* const to = mLists[task.mnList ^ 1].begin();
    forEachRun([&](Run* run, uint32_t begin, uint32_t end) {
        TriangleRef* toLeft = to + task.mnBegin + run->mnLeft;
        TriangleRef* toRight = to + middle + run->mnRight;
        for (uint32_t i = begin; i < end; ++i) {
            const SIDE side = sides.sideOf(from[i], i);
            if constexpr (std::is_same_v<Sides, SpaceSearch>) {
                if (side == SIDE_BOTH) {
                    *toLeft = *toRight = from[i];
                    sides.cut(toLeft, toRight);
                    run->mLeft.add(*toLeft++);
                    run->mRight.add(*toRight++);
                    continue;
                }
            }
            if (side == SIDE_LEFT)
                run->mLeft.add(*toLeft++ = from[i]);
            else
                run->mRight.add(*toRight++ = from[i]);
        }
    });
    *left = *right = {};
    for (const Run& run : runs) {
        left->add(run.mLeft);
        right->add(run.mRight);
    }
    left->mnBegin = task.mnBegin;
    left->mnEnd = right->mnBegin = middle;
    right->mnEnd = task.mnEnd;
    left->mnList = right->mnList = task.mnList ^ 1;
    left->mnDepth = right->mnDepth = task.mnDepth + 1;
    return true;
}

} // namespace ZYN
