// What one sees through glass. Glass bends the view, so its program looks up by itself what lies
// behind it, in a copy of the frame, and replaces what is there.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "gl/context/objects/QelGLTexture.h"
#include "gl/frame/QelGLPass.h"
#include "gl/surface/QelCgSurfaceShader.h"

struct QelDLNode;
struct QelDrawItem;
struct QelGLCachedMaterial;
struct QelMesh;

class QelGlassView {
public:
    explicit QelGlassView(const QelGLPass& pass) : fPass(pass) {}
    ~QelGlassView() { Blend(false); }
    QelGlassView(const QelGlassView&) = delete;
    QelGlassView& operator=(const QelGlassView&) = delete;

    void Begin(const QelDrawItem& item, const QelSurfaceTransforms& transforms);
    // Tells the program what is behind the scene and the mesh. Sets the blending, too.
    void Show(const QelGLCachedMaterial& material, QelCgSurfaceShader& program);

private:
    bool IsGlass(const QelGLCachedMaterial& material) const;
    float GetSize(); // of the mesh, in eye space
    bool CopyFrame();
    bool PrepareCopy(int width, int height);
    void Blend(bool replaces);

    const QelGLPass& fPass;
    const QelDLNode* fNode = nullptr;
    const QelMesh* fMesh = nullptr;
    QelSurfaceTransforms fTransforms;
    QelSurfaceGlass fGlass;
    std::unordered_map<const QelMesh*, float> fSizes; // of those of glass; 0: they bend nothing
    std::unordered_set<const QelDLNode*> fCopiedFor;  // all that is behind them was there
    std::unique_ptr<QelGLTexture2D> fColors, fDepths;
    std::optional<QelSurfaceBackdrop> fBackdrop;
    bool fReplaces = false;
};
