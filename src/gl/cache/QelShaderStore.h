// The programs that draw surfaces, each compiled when it is first asked for. Materials that need
// the same program share it.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "gl/surface/QelCgSurfaceShader.h"

class QelLightStore;
class QelMaterialStore;
class QelPreviewMaterials;
class QelSurroundings;
struct QelGLSupports;
struct QelRenderState;
struct QelSceneInput;

// Whether lit surfaces are drawn with the older programs, in Cg: because the host or the card needs
// them, or to investigate a failure.
bool QelWantsCgSurfaces(const QelRenderState& state, const QelGLSupports& supports);

enum class QelSurfaceVariant : uint8_t {
    kSoftShadows, // the full program
    kHardShadows,
    kNoShadows,
    kShadowCaster,
    kShadowTint, // how transparent things tint the light
    kUnlitTexture,
    kPaintMask,
    kUntextured, // lit, without any map: the all-white style
};

enum class QelBackgroundProgram : uint8_t { kPicture, kSurroundings };

class QelShaderStore {
public:
    // Before each frame: what the programs depend on.
    void Refresh(const QelSceneInput& scene, const QelMaterialStore& materials,
                 const QelLightStore& lights, const QelPreviewMaterials& previews,
                 const QelSurroundings& surroundings, const QelGLSupports& supports);
    // Those that failed to compile get another chance, too.
    void Clear();
    // There are none for materials until the next Refresh().
    void Withdraw() { fMaterialsAreServed = false; }

    // All return null when there is no such program: fixed-function OpenGL takes over. The unlit
    // variant shows the map of slot `shown`. Only a program for cut surfaces leaves out what lies
    // beyond a plane.
    QelCgSurfaceShader* ForMaterial(int material, QelSurfaceVariant variant,
                                    QelMapType shown = QelDiffuseMap, bool isCut = true);
    QelCgSurfaceShader* ForGeometryPreview();
    QelCgSurfaceShader* ForShadowCatcher(bool softShadows);
    QelCgShader* Depth() { return Get(kDepth); }
    QelCgShader* UVMode() { return Get(kUVMode); }
    QelCgShader* ConstantColor() { return Get(kConstantColor); }
    QelCgShader* Background(QelBackgroundProgram what) {
        return Get(what == QelBackgroundProgram::kPicture ? kPicture : kSurroundings);
    }

    // Whether every material can be drawn with a program. The ground's isn't: it catches shadows.
    bool ServesAllMaterials(QelSurfaceVariant variant = QelSurfaceVariant::kNoShadows,
                            bool isCut = true);

private:
    enum Special { kDepth, kUVMode, kConstantColor, kPicture, kSurroundings, kSpecialCount };

    // A program, or null for one that doesn't compile.
    struct Surface {
        QelShaderKey key;
        std::unique_ptr<QelCgSurfaceShader> program;
    };
    struct SpecialProgram {
        bool isTried = false;
        std::unique_ptr<QelCgShader> program;
    };

    QelShaderKey CommonKey() const;
    QelCgSurfaceShader* Get(const QelShaderKey& key);
    QelCgShader* Get(Special special);

    QelShaderProviderCallback fProvider = nullptr;
    bool fUseCg = false;
    bool fMaterialsAreServed = true;
    bool fRecompiles = false; // the host asked for it in the last frame
    bool fSkyShines = false;
    bool fShowsRepairs = false;
    int fLightCount = 0;
    QelLightTally fLights;
    std::vector<QelShaderKey> fMaterials;              // keys of the full programs
    std::vector<bool> fIsDrawn;                        // whether they are needed, by material
    std::array<bool, kMax3DMapTypes> fGroundMaps = {}; // of the ground plane's material
    std::vector<Surface> fSurfaces;
    std::vector<Surface> fCatchers;
    std::array<SpecialProgram, kSpecialCount> fSpecials;
};
