#include "gl/volume/QelCgVolumeShader.h"

#include "base/QelLog.h"
#include "records/QelClipPlaneSettings.h"

namespace {

std::string DefinesFor(const QelVolumeLook& look) {
    std::string defines;
    if (look.colors == QelVolumeLook::Colors::kOwn) defines += "#define USE_VOLUME_COLOR\n";
    if (look.colors == QelVolumeLook::Colors::kSolid)
        defines += "#define USE_VOLUME_GRADIENT_SOLID_RENDERING\n";
    if (look.hasOpacity) defines += "#define USE_VOLUME_OPACITY\n";
    if (look.usesTransferTables) defines += "#define USE_VOLUME_1D_TRANSFER_FUNCTION\n";
    if (look.isShaded) defines += "#define USE_VOLUME_SHADING_GRADIENT\n";
    return defines;
}

const char* EntryFor(QelVolumeLook::Part part) {
    switch (part) {
        case QelVolumeLook::Part::kInside:
            return "fragUniversalVolumeShader";
        case QelVolumeLook::Part::kCutFace:
            return "fragUniversalVolumeClipPlaneShader";
        case QelVolumeLook::Part::kCutPlane:
            return "fragSimpleClipPlane";
    }
    return nullptr;
}

} // namespace

std::unique_ptr<QelCgVolumeShader> QelCgVolumeShader::Load(QelShaderProviderCallback provider,
                                                           const QelVolumeLook& look) {
    auto program = QelCgShader::Load(provider, {.cgFile = "volume_shaders.cg",
                                                .vertex = "vertVolume",
                                                .fragment = EntryFor(look.part),
                                                .defines = DefinesFor(look)});
    if (!program) return nullptr;
    return std::unique_ptr<QelCgVolumeShader>(new QelCgVolumeShader(std::move(program)));
}

QelCgVolumeShader::QelCgVolumeShader(std::unique_ptr<QelCgShader> program)
    : fProgram(std::move(program)),
      fModelViewProjection(fProgram->Find(QelCgStage::kVertex, "modelViewProj")),
      fVolume(fProgram->Find(QelCgStage::kFragment, "voltexture")),
      fTransferTexture(fProgram->Find(QelCgStage::kFragment, "transfer_function")),
      fUsesTransferTexture(fProgram->Find(QelCgStage::kFragment, "use_transfer_function")),
      fOpacity(fProgram->Find(QelCgStage::kFragment, "volume_opacity_multiplier")),
      fStepInTexture(fProgram->Find(QelCgStage::kFragment, "gradientSamplingDistancesTexture")),
      fStepInObject(fProgram->Find(QelCgStage::kFragment, "gradientSamplingDistancesObject")),
      fPlaneColor(fProgram->Find(QelCgStage::kFragment, "clippingPlaneColor")),
      fIntersectionColor(fProgram->Find(QelCgStage::kFragment, "clippingPlaneIntersectionColor")) {}

void QelCgVolumeShader::SetModelViewProjection(const QelSSEMatrix& matrix) {
    fProgram->Set(fModelViewProjection, matrix);
}

void QelCgVolumeShader::SetVolume(uint32_t texture) {
    if (fVolume) fProgram->SetTexture(fVolume, texture);
}

void QelCgVolumeShader::SetVoxelSize(const QelVector3& inTexture, const QelVector3& inObject) {
    fProgram->Set(fStepInTexture, inTexture);
    fProgram->Set(fStepInObject, inObject);
}

void QelCgVolumeShader::SetOpacity(uint32_t transferTexture, float multiplier, bool showsDensest) {
    fProgram->Set(fUsesTransferTexture, transferTexture ? 1.0f : 0.0f);
    if (transferTexture && fTransferTexture)
        fProgram->SetTexture(fTransferTexture, transferTexture);
    fProgram->Set(fOpacity, multiplier, showsDensest ? 1.0f : 0.0f);
}

void QelCgVolumeShader::SetCutColors(const QelClipPlaneSettings& cut, bool showsPlane) {
    fProgram->Set(fPlaneColor, cut.planeColor.x, cut.planeColor.y, cut.planeColor.z,
                  showsPlane ? cut.planeOpacity : 0);
    fProgram->Set(fIntersectionColor, cut.intersectionColor);
}

QelCgVolumeShader* QelVolumeShaders::Get(QelShaderProviderCallback provider,
                                         const QelVolumeLook& look) {
    auto [place, isNew] = fShaders.try_emplace(look);
    if (!isNew) return place->second.get();
    place->second = QelCgVolumeShader::Load(provider, look);
    if (!place->second)
        QelLogPrint("--- At least one shader produced an error, Volume will be disabled!\n");
    return place->second.get();
}
