#include "zyn/instances/RenderTree.h"

#include <algorithm>

#include "zyn/core/Trace.h"
#include "zyn/instances/BaseGeometryInst.h"
#include "zyn/rayquery/GroundPlane.h"

namespace ZYN {

static uint32_t stampOf(const TimeStampedObject* object) {
    return object ? object->getChangeStamp() : 0;
}

RenderTree::~RenderTree() {
    for (const Ref<RenderTree>& child : mChildren)
        child->mpParent = nullptr;
}

void RenderTree::addChild(const Ref<RenderTree>& child) {
    if (!child) return;
    const bool isAnotherInstance = !child->isOwnedBy(mpBaseGeomInst);
    ZYN_QEL_ASSERT(isAnotherInstance, "An instance can't stand below itself");
    if (!isAnotherInstance) return;
    mChildren.push_back(child);
    child->mnPlace = mChildren.size() - 1;
    child->setParent(this);
}

Ref<RenderTree> RenderTree::takeChild(size_t place) {
    const Ref<RenderTree> removed = mChildren[place];
    mChildren[place] = mChildren.back();
    mChildren[place]->mnPlace = place;
    mChildren.pop_back();
    removed->setParent(nullptr);
    invalidate();
    return removed;
}

void RenderTree::setParent(RenderTree* parent) {
    mpParent = parent;
    updateTransforms();
}

const BBox& RenderTree::getBounds() {
    if (!mbValid) updateBounds();
    return mBounds;
}

uint32_t RenderTree::getPrimitiveCount() {
    if (!mbValid) updateBounds();
    return mnPrimitiveCount;
}

void RenderTree::updateBounds() {
    mpBaseGeomInst->ensureLoaded();
    const Geometry* geometry = mpBaseGeomInst->getGeometry();
    mnGeometryStamp = stampOf(geometry);
    mpLeafGeometry = mpBaseGeomInst->createTransformedGeometry(mMatrix);
    mbComplete = mpLeafGeometry ? mpLeafGeometry->isComplete()
                                : !dynamic_cast<const TriangleMesh*>(geometry);
    mBounds = mpLeafGeometry ? mpLeafGeometry->mBounds : BBox();
    mnPrimitiveCount = mpLeafGeometry ? mpLeafGeometry->mnElementCount : 0;
    for (const Ref<RenderTree>& child : mChildren) {
        mBounds.extend(child->getBounds());
        mnPrimitiveCount += child->getPrimitiveCount();
        mbComplete &= child->isComplete();
    }
    mbValid = true;
}

void RenderTree::updateTransforms() {
    invalidate();
    const Transformer* transformer = mpBaseGeomInst->getOwnTransformer();
    mnTransformerStamp = stampOf(transformer);

    // The scene is built for the rest position: what moves by itself stands where its group does.
    mMatrix = mpParent ? mpParent->mMatrix : Matrix4::identity();
    if (transformer && !transformer->isTimeDependent())
        mMatrix = mMatrix * transformer->getMatrix(0);
    for (const Ref<RenderTree>& child : mChildren)
        child->updateTransforms();
}

void RenderTree::invalidate() {
    mpLeafGeometry = nullptr;
    const uint32_t now = NextChangeStamp();
    for (RenderTree* node = this; node; node = node->mpParent) {
        node->mbValid = false;
        node->mnChangeStamp = now;
    }
}

void RenderTree::refresh() {
    if (mpParent) mpParent->refreshPlace();
    refreshContents();
}

// Edited transformers, from the root down to here.
void RenderTree::refreshPlace() {
    if (mpParent) mpParent->refreshPlace();
    if (stampOf(mpBaseGeomInst->getOwnTransformer()) != mnTransformerStamp) updateTransforms();
}

void RenderTree::refreshContents() {
    if (stampOf(mpBaseGeomInst->getOwnTransformer()) != mnTransformerStamp)
        updateTransforms();
    else if (!mbComplete || stampOf(mpBaseGeomInst->getGeometry()) != mnGeometryStamp)
        invalidate();
    for (const Ref<RenderTree>& child : mChildren)
        child->refreshContents();
}

std::vector<Ref<TransformedTriMesh>> RenderTree::collectMeshes() {
    getBounds();
    std::vector<Ref<TransformedTriMesh>> meshes;
    visitMeshes([&](const Ref<TransformedTriMesh>& mesh) { meshes.push_back(mesh); });
    return meshes;
}

bool RenderTree::hasSwitchedSince(uint32_t stamp) const {
    return (mpLeafGeometry && mpLeafGeometry->hasSwitchedSince(stamp)) ||
           std::ranges::any_of(
               mChildren, [stamp](const auto& child) { return child->hasSwitchedSince(stamp); });
}

void RenderTree::addToMeshLight(EmissiveTriangles* light) {
    if (mpLeafGeometry) mpLeafGeometry->addEmissiveTriangles(light);
    for (const Ref<RenderTree>& child : mChildren)
        child->addToMeshLight(light);
}

void RenderTree::collectGround(GroundPlane* ground) const {
    if (mpLeafGeometry && mpLeafGeometry->isGround())
        ground->add(mpLeafGeometry->getElements(), mpLeafGeometry->mnElementCount);
    for (const Ref<RenderTree>& child : mChildren)
        child->collectGround(ground);
}

void RenderTree::collectVolumes(std::vector<const TransformedGeometry*>* meshes) const {
    if (mpLeafGeometry && mpLeafGeometry->hasVolume()) meshes->push_back(mpLeafGeometry.get());
    for (const Ref<RenderTree>& child : mChildren)
        child->collectVolumes(meshes);
}

} // namespace ZYN
