// The programs that a volume's slices are drawn with. The host's text has one for each way to look
// at a volume.
#pragma once

#include <map>
#include <memory>

#include "gl/shaders/QelCgShader.h"

struct QelClipPlaneSettings;

// What a program shows of a volume.
struct QelVolumeLook {
    enum class Part { kInside, kCutFace, kCutPlane };
    enum class Colors { kOwn, kByDensity, kSolid };

    Part part = Part::kInside;
    Colors colors = Colors::kOwn;
    bool hasOpacity = false; // it is then where its images are opaque, however dark
    bool usesTransferTables = false;
    bool isShaded = false;

    auto operator<=>(const QelVolumeLook&) const = default;
};

class QelCgVolumeShader {
public:
    // Null when the program can't be built.
    static std::unique_ptr<QelCgVolumeShader> Load(QelShaderProviderCallback provider,
                                                   const QelVolumeLook& look);

    void SetModelViewProjection(const QelSSEMatrix& matrix);
    void SetVolume(uint32_t texture);
    // The distance from one voxel to the next, in the texture and in the object.
    void SetVoxelSize(const QelVector3& inTexture, const QelVector3& inObject);
    // `texture` may be 0. With `showsDensest` the densest voxel wins instead of covering others.
    void SetOpacity(uint32_t transferTexture, float multiplier, bool showsDensest);
    // `showsPlane` is false where the plane is seen already, or not at all.
    void SetCutColors(const QelClipPlaneSettings& cut, bool showsPlane);

    void Bind() const { fProgram->Bind(); }
    void Unbind() const { fProgram->Unbind(); }

private:
    explicit QelCgVolumeShader(std::unique_ptr<QelCgShader> program);

    const std::unique_ptr<QelCgShader> fProgram;
    const QelShaderParameter fModelViewProjection, fVolume, fTransferTexture, fUsesTransferTexture,
        fOpacity, fStepInTexture, fStepInObject, fPlaneColor, fIntersectionColor;
};

// Each program is made when it is first asked for.
class QelVolumeShaders {
public:
    // Null when the program can't be built; that isn't tried again.
    QelCgVolumeShader* Get(QelShaderProviderCallback provider, const QelVolumeLook& look);

private:
    std::map<QelVolumeLook, std::unique_ptr<QelCgVolumeShader>> fShaders;
};
