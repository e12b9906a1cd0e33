// The view through glass. Since glass refracts, its program doesn't blend with the frame: it looks
// up what lies behind in a copy of the frame, and replaces the pixel.
#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "gl/frame/QelPassInput.h"
#include "gl/glass/QelGlassBody.h"
#include "gl/glass/QelGlassPlace.h"
#include "gl/surface/QelCgSurfaceShader.h"
#include "gl/textures/QelMadeTextures.h"

struct QelDLNode;
struct QelDrawItem;
struct QelGLCachedMaterial;
struct QelMesh;
struct QelSceneInput;

class QelGlassView {
public:
    explicit QelGlassView(const QelPassInput& pass) : fPass(pass) {}
    ~QelGlassView() { Blend(false); }
    QelGlassView(const QelGlassView&) = delete;
    QelGlassView& operator=(const QelGlassView&) = delete;

    // Whether bodies of the material bend the view. They are drawn whole, one after the other: each
    // shows by itself what is behind it.
    static bool IsGlass(const QelSceneInput& scene, const QelGLCachedMaterial& material);
    static std::vector<bool> FindGlass(const QelPassInput& pass); // by material

    void Begin(const QelDrawItem& item, const QelSurfaceTransforms& transforms);
    // Tells the program what is behind the scene and the mesh. Sets the blending, too.
    void Show(const QelGLCachedMaterial& material, QelCgSurfaceShader& program);
    // Instead of being mixed with the frame.
    bool Replaces() const { return fReplaces; }

private:
    void FindPlace();
    const QelGlassBody& GetBody();
    bool PrepareCopy(float ior);
    bool MakeCopy(int width, int height);
    void CopyFrame(const int (&viewport)[4]);
    void Blend(bool replaces);

    const QelPassInput& fPass;
    const QelDLNode* fNode = nullptr;
    const QelMesh* fMesh = nullptr;
    QelSurfaceTransforms fTransforms;
    QelSurfaceGlass fGlass;
    std::unordered_map<const QelMesh*, QelGlassBody> fBodies; // of glass
    std::unordered_set<const QelDLNode*> fPreparedFor;        // all that is behind them was there
    const QelMadeTextures::FrameCopy* fCopy = nullptr;        // none yet
    QelGlassPlace fPlace;                                     // of the current mesh
    std::vector<QelGlassPlace> fNew; // other meshes that aren't in the copy; those before, too
    std::optional<QelSurfaceBackdrop> fBackdrop;
    bool fReplaces = false;
    unsigned char fWroteDepth = 0; // before that
};
