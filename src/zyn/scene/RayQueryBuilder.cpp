#include "zyn/scene/RayQueryBuilder.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#include <tbb/parallel_reduce.h>

#include <algorithm>
#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "zyn/core/Trace.h"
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
    constexpr int kRun = 128;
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
        if (root && buildNode(task, root, &nodes)) {
            mList.clear(); // makes room for the finished tree
            return root;
        }
    }

    TracePrint("\t\t Clearing the tree... \n");
    clear();
    return nullptr;
}

void RayQueryBuilder::clear() {
    mList.clear();
    mNumbers.clear();
    TracePrint("\t\t mTreeAlloc.clear()...\n");
    mNodes.clear();
    TracePrint("\t\t clearTree done!..\n");
}

bool RayQueryBuilder::collectTriangles(const std::vector<Ref<TransformedTriMesh>>& meshes,
                                       Task* task) {
    struct Part {
        std::span<const Triangle> mTriangles;
        uint32_t mnFirst, mnFirstNumber; // in the list, and as the leaves name it
    };
    std::vector<Part> parts;
    uint64_t count = 0;
    for (const Ref<TransformedTriMesh>& mesh : meshes) {
        const std::span triangles(mesh->getElements(), size_t(mesh->mnElementCount));
        const std::optional<uint32_t> firstNumber = mNumbers.add(triangles);
        if (!firstNumber) return false;
        parts.push_back({triangles, static_cast<uint32_t>(count), *firstNumber});
        count += triangles.size();
    }
    const double room = count * (1 + kCutsPerTriangle) + kFewCuts;
    if (room > INT32_MAX || !mList.resize(static_cast<int32_t>(room), false)) return false;

    TriangleRef* const list = mList.begin();
    const auto collectPart = [&](const Part& part) {
        const auto partCount = static_cast<uint32_t>(part.mTriangles.size());
        tbb::parallel_for(tbb::blocked_range<uint32_t>(0, partCount, kOwnThread),
                          [&](const auto& range) {
                              for (uint32_t k = range.begin(); k < range.end(); ++k)
                                  list[part.mnFirst + k] =
                                      TriangleRef(part.mTriangles[k], part.mnFirstNumber + k);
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
    if (task.mnCount <= BuildNode::kMostTriangles) {
        *node = BuildNode(task.mBox, listOf(task));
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
    BuildBox box = left.mBox;
    box.extend(right.mBox);
    *node = BuildNode(box, children, left.mnCount + right.mnCount >= 2 * kOwnThread);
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

void RayQueryBuilder::divide(const Task& task, Task* left, Task* right) {
    if (task.mnDepth < kDeep) {
        if (task.mnCount <= OrderSearch::kMost) {
            OrderSearch search(listOf(task).data(), task.mnCount);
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
    SpaceSearch search(task.mBox, mNumbers);
    collect(task, &search);
    return search.findSplit().mfCost < kWorthCutting * uncut.mfCost &&
           partition(task, left, right, search);
}

template <class Search>
void RayQueryBuilder::collect(const Task& task, Search* search) const {
    const TriangleRef* const triangles = listOf(task).data();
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

// Part of a node's triangles, which one thread divides: those of the left side come to stand before
// the others.
struct RayQueryBuilder::Run {
    uint32_t mnBegin, mnEnd;
    uint32_t mnMiddle = 0;
    uint32_t mnCuts = 0; // triangles on both sides; later those of the runs before
    Task mLeft, mRight;

    template <class Sides>
    void divide(std::span<TriangleRef> triangles, TriangleRef* cuts, const Sides& sides);
};

// Where a triangle is cut, its upper part goes to `cuts`.
template <class Sides>
void RayQueryBuilder::Run::divide(std::span<TriangleRef> triangles, TriangleRef* cuts,
                                  const Sides& sides) {
    const auto isLeft = [&](uint32_t place) {
        const SIDE side = sides.sideOf(triangles[place], place);
        if constexpr (std::is_same_v<Sides, SpaceSearch>) {
            if (side == SIDE_BOTH) {
                *cuts = triangles[place];
                sides.cut(&triangles[place], cuts);
                mRight.add(*cuts++);
            }
        }
        return side != SIDE_RIGHT;
    };
    uint32_t begin = mnBegin, end = mnEnd;
    while (begin < end) {
        if (isLeft(begin)) {
            mLeft.add(triangles[begin++]);
            continue;
        }
        while (--end > begin && !isLeft(end))
            mRight.add(triangles[end]);
        mRight.add(triangles[begin]);
        if (end == begin) break;
        std::swap(triangles[begin], triangles[end]);
        mLeft.add(triangles[begin++]);
    }
    mnMiddle = begin;
}

template <class Sides>
bool RayQueryBuilder::partition(const Task& task, Task* left, Task* right, const Sides& sides) {
    if (!task.isLarge()) {
        Run run;
        return partitionRuns(task, left, right, sides, {&run, 1});
    }
    std::array<Run, 64> runs;
    return partitionRuns(task, left, right, sides, runs);
}

// False, with nothing done, when there is no room for the cuts or one side stays empty.
template <class Sides>
bool RayQueryBuilder::partitionRuns(const Task& task, Task* left, Task* right, const Sides& sides,
                                    std::span<Run> runs) {
    const std::span<TriangleRef> triangles = listOf(task);
    for (size_t i = 0; i < runs.size(); ++i) {
        runs[i].mnBegin = static_cast<uint32_t>(triangles.size() * i / runs.size());
        runs[i].mnEnd = static_cast<uint32_t>(triangles.size() * (i + 1) / runs.size());
    }
    const auto forEachRun = [&](const auto& work) {
        if (runs.size() == 1)
            work(runs[0]);
        else
            tbb::parallel_for(size_t(0), runs.size(), [&](size_t i) { work(runs[i]); });
    };

    if constexpr (std::is_same_v<Sides, SpaceSearch>) {
        uint32_t cuts = 0;
        forEachRun([&](Run& run) {
            for (uint32_t i = run.mnBegin; i < run.mnEnd; ++i)
                run.mnCuts += sides.sideOf(triangles[i], i) == SIDE_BOTH;
        });
        for (Run& run : runs)
            cuts += std::exchange(run.mnCuts, cuts);
        if (cuts > task.mnEnd - task.mnBegin - task.mnCount) return false;
    }
    forEachRun([&](Run& run) {
        run.divide(triangles, triangles.data() + triangles.size() + run.mnCuts, sides);
    });
    *left = *right = {};
    for (const Run& run : runs) {
        left->add(run.mLeft);
        right->add(run.mRight);
    }
    if (!left->mnCount || !right->mnCount) return false;
    if (runs.size() > 1) joinRuns(triangles, runs, left->mnCount);
    shareRoom(task, left, right);
    return true;
}

// Brings the left triangles of all runs to the front: those that stand too far behind change places
// with right ones.
void RayQueryBuilder::joinRuns(std::span<TriangleRef> triangles, std::span<const Run> runs,
                               uint32_t inLeft) {
    struct Exchange {
        uint32_t mnFront, mnBehind, mnCount;
    };
    std::vector<Exchange> exchanges;
    const Run* from = &runs.back();
    uint32_t fromEnd = from->mnMiddle;
    for (const Run& run : runs) {
        const uint32_t end = std::min(run.mnEnd, inLeft);
        for (uint32_t place = run.mnMiddle; place < end;) {
            const uint32_t fromBegin = std::max(from->mnBegin, inLeft);
            if (fromEnd <= fromBegin) {
                fromEnd = (--from)->mnMiddle;
                continue;
            }
            const uint32_t count = std::min(end - place, fromEnd - fromBegin);
            fromEnd -= count;
            exchanges.push_back({place, fromEnd, count});
            place += count;
        }
    }
    tbb::parallel_for(size_t(0), exchanges.size(), [&](size_t i) {
        const auto [front, behind, count] = exchanges[i];
        TriangleRef* const first = triangles.data() + front;
        std::swap_ranges(first, first + count, triangles.data() + behind);
    });
}

// What room is left for cuts is shared out. The right triangles stand behind the left ones.
void RayQueryBuilder::shareRoom(const Task& task, Task* left, Task* right) {
    const uint64_t count = left->mnCount + right->mnCount;
    const uint64_t free = task.mnEnd - task.mnBegin - count;
    const auto forLeft = static_cast<uint32_t>(free * left->mnCount / count);
    left->mnBegin = task.mnBegin;
    left->mnEnd = right->mnBegin = task.mnBegin + left->mnCount + forLeft;
    right->mnEnd = task.mnEnd;
    left->mnDepth = right->mnDepth = task.mnDepth + 1;

    // Only as many move as have to.
    const uint32_t moving = std::min(forLeft, right->mnCount);
    TriangleRef* const from = mList.begin() + task.mnBegin + left->mnCount;
    std::copy_n(from, moving, from + forLeft + right->mnCount - moving);
}

} // namespace ZYN
