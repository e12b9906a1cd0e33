// Builds the tree over a scene's triangles from the root down, on all threads. The tree doesn't
// depend on their number.
#pragma once

#include <mutex>
#include <span>
#include <vector>

#include "zyn/core/memory/Array1D.h"
#include "zyn/core/memory/ChunkAllocator.h"
#include "zyn/instances/RenderTree.h"
#include "zyn/rayquery/BuildNode.h"
#include "zyn/scene/SplitSearch.h"

namespace ZYN {

class RayQueryBuilder {
public:
    // The tree over the meshes; it lives until the next build, and as long as the builder. Null
    // when there is no memory.
    BuildNode* build(const std::vector<Ref<TransformedTriMesh>>& meshes);
    BuildNode* build(RenderTree& scene) { return build(scene.collectMeshes()); }
    void clear();

    // What the numbers in its leaves mean.
    const TriangleNumbers& getTriangles() const { return mNumbers; }

private:
    // What becomes one node of the tree. Its triangles stand at the beginning of its own part of
    // the list, and are divided there: a second list would take as much memory again.
    struct Task {
        uint32_t mnBegin, mnEnd;
        uint32_t mnCount = 0;
        int mnDepth = 0;
        BuildBox mBox;     // around the triangles
        BuildBox mCentres; // around twice their centres

        bool isLarge() const { return mnCount >= kLarge; }
        void add(const TriangleRef& triangle);
        void add(const Task& other);
    };
    static constexpr uint32_t kLarge = 1 << 15; // triangles that several threads share

    // Hands out nodes from runs that only one thread takes from.
    class Nodes {
    public:
        explicit Nodes(RayQueryBuilder* builder) : mpBuilder(builder) {}
        BuildNode* takePair();

    private:
        RayQueryBuilder* mpBuilder;
        BuildNode *mpNext = nullptr, *mpEnd = nullptr;
    };

    bool collectTriangles(const std::vector<Ref<TransformedTriMesh>>& meshes, Task* task);
    bool buildNode(const Task& task, BuildNode* node, Nodes* nodes); // false without memory
    bool buildChildren(const Task& left, const Task& right, BuildNode* node, Nodes* nodes);
    void divide(const Task& task, Task* left, Task* right);
    template <class Search>
    bool divideBy(Search* search, const Task& task, Task* left, Task* right);
    bool cut(const TreeSplit& uncut, const Task& task, Task* left, Task* right);
    template <class Search>
    void collect(const Task& task, Search* search) const;
    struct Run;
    template <class Sides>
    bool partition(const Task& task, Task* left, Task* right, const Sides& sides);
    template <class Sides>
    bool partitionRuns(const Task& task, Task* left, Task* right, const Sides& sides,
                       std::span<Run> runs);
    static void joinRuns(std::span<TriangleRef> triangles, std::span<const Run> runs,
                         uint32_t inLeft);
    void shareRoom(const Task& task, Task* left, Task* right);

    std::span<TriangleRef> listOf(const Task& task) {
        return {mList.begin() + task.mnBegin, task.mnCount};
    }
    std::span<const TriangleRef> listOf(const Task& task) const {
        return {mList.begin() + task.mnBegin, task.mnCount};
    }

    TriangleNumbers mNumbers;
    Array1D<TriangleRef> mList; // only during a build
    float mfLeastOverlap = 0;   // that cutting triangles is tried for
    std::mutex mMutex;          // guards mNodes
    ChunkAllocator<BuildNode> mNodes{1024};
};

} // namespace ZYN
