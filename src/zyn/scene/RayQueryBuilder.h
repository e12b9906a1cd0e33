// Finds the tree over a scene's triangles, from the root down. It begins with the scene as a single
// object, and opens objects only where a split needs to know what is inside, so that parts of the
// scene that lie apart are separated as wholes. A triangle that reaches far across a split is cut,
// and listed on both sides.
#pragma once

#include "zyn/core/ChunkAllocator.h"
#include "zyn/rayquery/RayQueryTree.h"
#include "zyn/scene/SplitSearch.h"

namespace ZYN {

class RayQueryBuilder {
public:
    // The tree over everything in the object; it lives until the next build, and as long as the
    // builder. Null when there is no memory.
    const BuildNode* build(const QueryObject& scene);
    void clearTree();

private:
    // What becomes one node of the tree. Its objects are the last ones of the list when its turn
    // comes; what nodes before it have appended is dropped.
    struct BuildTask {
        BBox mBBox;         // the node's share of space
        BBox mObjectBounds; // what its objects fill of it
        int32_t mnBegin = 0, mnEnd = 0;
        uint32_t mnCount = 0; // triangles
        int64_t mnCuts = 0;   // triangles that may still be cut in here
        int32_t mnDepth = 0;
        bool mbBadSplit = false; // the split above wasn't worth it

        bool isLeaf() const;
        float cost() const; // of testing all of it, for rays that reach it
        void add(const QueryObject& object);
    };

    // These answer false when there is no memory.
    bool buildNode(BuildTask task, BuildNode* node);
    bool buildChildren(const BuildTask& left, const BuildTask& right, BuildNode* node);
    bool makeLeaf(const BuildTask& task, BuildNode* node);
    bool openForSearch(BuildTask* task);
    bool openObjects(int32_t begin, int32_t most);
    bool open(int32_t i, int32_t* unseenEnd);
    bool divide(const TreeSplit& split, const BuildTask& task, BuildTask* left, BuildTask* right);
    bool partition(const TreeSplit& split, const BuildTask& task, BuildTask* left,
                   BuildTask* right);

    bool dividesWithoutCuts(const TreeSplit& split, const BuildTask& task) const;
    bool isWorthCutting(const TreeSplit& split, const BuildTask& task) const;
    void partitionMedian(const BuildTask& task, BuildTask* left, BuildTask* right) const;

    GrowableArray<QueryObject> mObjects;
    SplitSearch mSearch;
    ChunkAllocator<BuildNode> mTreeAlloc{1024};
    ChunkAllocator<const Triangle*> mLeafAlloc{1024};
};

} // namespace ZYN
