/*
 * Gathers a client's spheres, tubes and cones and has a tree built over them for tracing.
 * beginPrimitives creates the build state, without which the calls that add something do nothing,
 * and buildTree drops it again. Shapes are constructed in chunked memory, and mPrimitives points
 * to them in the order of adding. A shape looks up its pre-shader when it is added, so shaders
 * have to be registered after beginPrimitives and before the shapes that use them.
 */
#include "zyn/scene/PrimitiveCollection.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <new>

#include "zyn/core/Trace.h"
#include "zyn/core/memory/GrowableArray.h"
#include "zyn/primitives/RoundedCone.h"
#include "zyn/primitives/RoundedCylinder.h"
#include "zyn/primitives/Sphere.h"
#include "zyn/ray/Shader.h"
#include "zyn/scene/PrimitiveCollectionPreShader.h"

namespace ZYN {

// The memory for primitives doubles between these sizes, in cache lines.
static constexpr uint64_t kFirstChunk = 64, kLargestChunk = 1 << 17;

// The client's input between beginPrimitives and endPrimitives.
struct PrimitiveCollection::BuildState {
    GrowableArray<PathPoint> mPathPoints; // of the path that is being built
    bool mbClosedPath = false;
    int32_t mnShaderID = 0;
};

PrimitiveCollection::PrimitiveCollection() : mMemory(kFirstChunk) {}

// Defined here because the unique_ptr to BuildState can only be destroyed where that type is
// complete.
PrimitiveCollection::~PrimitiveCollection() = default;

void PrimitiveCollection::setLightCollection(const Ref<ILightCollection>& lights) {
    mpLightCollection = Ref<LightCollection>(lights);
}

void PrimitiveCollection::setSecondLightCollection(const Ref<ILightCollection>& lights) {
    mpSecondLightCollection = Ref<LightCollection>(lights);
}

// A second call before the end is ignored and keeps what was added. Otherwise the tree goes first,
// then the pointers to the shapes, and only then the shapes' memory.
void PrimitiveCollection::beginPrimitives() {
    if (mpBuild) return;
    mpBuild = std::make_unique<BuildState>();
    mTree.clear();
    mPrimitives.clear();
    mMemory.clear();
    mPreShaders.clear();
}

void PrimitiveCollection::endPrimitives() { buildTree(false); }

void PrimitiveCollection::endMovedPrimitives() { buildTree(true); }

void PrimitiveCollection::buildTree(bool asBefore) {
    mpBuild.reset();
    if (!mPrimitives.empty() && !mTree.build(&mPrimitives, asBefore)) throw std::bad_alloc();
}

bool PrimitiveCollection::registerShader(int32_t id, const Ref<IShader>& shader) {
    const Ref<Shader> surface(shader);
    if (!mpBuild || !surface || id < 0) return false;
    // A new id gets an empty entry here, which is filled below. An id that is taken keeps its
    // first shader.
    std::unique_ptr<PreShader>& preShader = mPreShaders[id];
    ZYN_QEL_ASSERT(!preShader, "There is already a shader with this id");
    if (preShader) return false;
    preShader = std::make_unique<PrimitiveCollectionPreShader>(surface.get(), *this);
    return true;
}

void PrimitiveCollection::setCurrentShaderID(int32_t id) {
    if (mpBuild) mpBuild->mnShaderID = id;
}

void PrimitiveCollection::setTubeRadii(float a, float b, int upAxis) {
    Matrix4 squash = Matrix4::identity();
    // With a = 2 and b = 1 this axis is scaled by 0.5, while the others keep 1.
    squash[upAxis][upAxis] = b / a;
    const bool isPossible = setMatrix(squash);
    ZYN_QEL_ASSERT(isPossible, "The tube radii aren't usable");
}

// Does nothing, since each point has its own radius.
void PrimitiveCollection::setTubeRadius(float) {}

// The assertion lets shapes stand directly one after another, which addCones and addPath count on.
// A new chunk is to be as large as what is reserved already, within the limits: after 256 lines,
// another 256.
template <class Shape>
PrimitiveCollection::CacheLine* PrimitiveCollection::takeMemory(uint64_t count) {
    static_assert(sizeof(Shape) % sizeof(CacheLine) == 0);
    mMemory.setChunkSize(std::clamp(mMemory.getReserved(), kFirstChunk, kLargestChunk));
    CacheLine* memory = mMemory.allocate(count * (sizeof(Shape) / sizeof(CacheLine)));
    if (!memory) throw std::bad_alloc();
    return memory;
}

const PreShader* PrimitiveCollection::findPreShader(int32_t shaderID) const {
    const auto preShader = mPreShaders.find(shaderID);
    return preShader == mPreShaders.end() ? nullptr : preShader->second.get();
}

template <class Shape, class... Points>
Shape* PrimitiveCollection::addPrimitive(const Points&... points) {
    Shape* shape = new (takeMemory<Shape>(1)) Shape(points..., *this);
    shape->mpPreShader = findPreShader(mpBuild->mnShaderID);
    mPrimitives.push_back(shape);
    return shape;
}

void PrimitiveCollection::addCones(const Cone* cones, int32_t count) {
    if (!mpBuild || count < 1) return;
    constexpr int32_t kOwnThread = 1 << 10; // as many cones are worth a thread
    auto* const room = reinterpret_cast<char*>(takeMemory<RoundedCone>(count));
    const size_t before = mPrimitives.size();
    // Each cone has its own slot before the threads start, so they need no lock. The pointer is
    // taken after resizing, which may move the array.
    mPrimitives.resize(before + count);
    Primitive** const added = mPrimitives.data() + before;
    tbb::parallel_for(tbb::blocked_range<int32_t>(0, count, kOwnThread), [&](const auto& range) {
        for (int32_t i = range.begin(); i < range.end(); ++i) {
            PathPoint start = cones[i].mEnds[0], end = cones[i].mEnds[1];
            start.mbCap = end.mbCap = true;
            if (!RoundedCone::areValid(start, end)) continue;
            added[i] = new (room + i * sizeof(RoundedCone)) RoundedCone(start, end, *this);
            added[i]->mpPreShader = findPreShader(cones[i].mnShaderID);
        }
    });
    // Closes the gaps that invalid cones left, in order: p0, null, p2 become p0, p2.
    mPrimitives.erase(std::remove(mPrimitives.begin() + before, mPrimitives.end(), nullptr),
                      mPrimitives.end());
}

void PrimitiveCollection::addSphere(const PathPoint& point) {
    if (mpBuild && Sphere::isValid(point)) addPrimitive<Sphere>(point);
}

// A joint belongs to the segment that starts there, so only the last segment of an open path has a
// ball at its end.
template <class Segment>
void PrimitiveCollection::addPath() {
    if (!mpBuild) return;
    GrowableArray<PathPoint>& points = mpBuild->mPathPoints;
    const int32_t count = points.getSize();
    // Four points make three segments, or four when closed, the last from point 3 to point 0. A
    // single point of an open path makes none.
    const int32_t segments = mpBuild->mbClosedPath ? count : count - 1;
    Segment* previous = nullptr;
    for (int32_t i = 0; i < segments; ++i) {
        PathPoint start = points[i];
        PathPoint end = points[(i + 1) % count];
        start.mbCap = true;
        end.mbCap = i == count - 2 && !mpBuild->mbClosedPath;
        Segment* added = nullptr;
        if (Segment::areValid(start, end)) added = addPrimitive<Segment>(start, end);
        // Only for a shape directly behind its predecessor in memory: not after a segment that was
        // skipped, nor across two chunks.
        if (previous && added == previous + 1) added->continueFrom(previous);
        previous = added;
    }
    // The next path starts without points, but stays closed or open as set.
    points.setSize(0);
}

void PrimitiveCollection::addCylinderPath() { addPath<RoundedCylinder>(); }

void PrimitiveCollection::addConePath() { addPath<RoundedCone>(); }

void PrimitiveCollection::setCylinderPathClosed(bool closed) {
    if (mpBuild) mpBuild->mbClosedPath = closed;
}

void PrimitiveCollection::setConePathClosed(bool closed) { setCylinderPathClosed(closed); }

// Cone paths use the same points and flag, so finish one path before starting another of either
// kind.
bool PrimitiveCollection::addCylinderPathPoint(const PathPoint& point) {
    return mpBuild && mpBuild->mPathPoints.push(point);
}

bool PrimitiveCollection::addConePathPoint(const PathPoint& point) {
    return addCylinderPathPoint(point);
}

} // namespace ZYN
