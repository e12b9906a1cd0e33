#include "engine/plan/QelRenderModeList.h"

#include <span>

#include "base/QelLog.h"
#include "records/QelRenderStyle.h"
#include "records/RenderRecord.h"

namespace {

#define QEL_MODE_NAME(key, name) u"$$$/Tolvane3DPlugin/RenderMode/" key u"=" name

constexpr char16_t kNormalBlended[] = QEL_MODE_NAME(u"NormalBlendedVolume", u"Normal");
constexpr char16_t kMIP[] = QEL_MODE_NAME(u"MIP", u"Maximum Intensity Projection");
constexpr char16_t kAlphaBlended[] = QEL_MODE_NAME(u"AlphaBlendedVolume", u"Alpha Blended");
constexpr char16_t kTransfer[] = QEL_MODE_NAME(u"TransferFunction", u"Transfer Function");
constexpr char16_t kShadedVolume[] = QEL_MODE_NAME(u"ShadedVolume", u"Solid Shaded Volume");
constexpr char16_t kSmooth[] = QEL_MODE_NAME(u"Smooth", u"Solid");
constexpr char16_t kUnlitTexture[] = QEL_MODE_NAME(u"UnlitTexture", u"Unlit Texture");
constexpr char16_t kFlat[] = QEL_MODE_NAME(u"Flat", u"Flat");
constexpr char16_t kConstant[] = QEL_MODE_NAME(u"Constant", u"Constant");
constexpr char16_t kBoundingBox[] = QEL_MODE_NAME(u"BoundingBox", u"Bounding Box");
constexpr char16_t kNormals[] = QEL_MODE_NAME(u"Normals", u"Normals");
constexpr char16_t kDepthMap[] = QEL_MODE_NAME(u"DepthMap", u"Depth Map");
constexpr char16_t kPaintMask[] = QEL_MODE_NAME(u"PaintMask", u"Paint Mask");
constexpr char16_t kCartoon[] = QEL_MODE_NAME(u"ExternalXMLFile", u"Cartoon");
constexpr char16_t kLightingOnly[] = QEL_MODE_NAME(u"LightingOnly", u"Lighting Only");
constexpr char16_t kRedBlue[] = QEL_MODE_NAME(u"RedBlue", u"Red/Blue");
constexpr char16_t kVertical[] = QEL_MODE_NAME(u"VerticalInterlaced", u"Vertical Interlaced");
constexpr char16_t kHorizontal[] = QEL_MODE_NAME(u"HorizontalInterlaced", u"Horizontal Interlaced");
constexpr char16_t kParallel[] = QEL_MODE_NAME(u"SideBySideParallel", u"Side-by-Side Parallel");
constexpr char16_t kCrossEyed[] = QEL_MODE_NAME(u"SideBySideCrossEyed", u"Side-by-Side Cross-Eyed");
constexpr char16_t kMirrorSplit[] =
    QEL_MODE_NAME(u"SideBySideMirrorSplit", u"Side-by-Side Mirror Split");
constexpr char16_t kAlioscopy[] = QEL_MODE_NAME(u"Alioscopy", u"Alioscopy");
constexpr char16_t kSketch[] = QEL_MODE_NAME(u"Sketch", u"Sketch");

struct Mode {
    const char16_t* name;
    uint64_t descriptor;
    uint64_t style;
};

constexpr Mode kAllModes[] = {
    {kNormalBlended, 0x40000001, k3DStyleVolumeNormalBlended},
    {kMIP, 0x40000041, k3DStyleVolumeMIP},
    {kAlphaBlended, 0x40000041, k3DStyleVolumeAlphaBlended},
    {kTransfer, 0x40000061, k3DStyleVolumeTransferFunction},
    {kShadedVolume, 0x40000041, k3DStyleVolumeShaded},
    {kSmooth, 0x20007E02, k3DStyleSmooth},
    {kUnlitTexture, 0x1082, k3DStyleUnlitTexture},
    {kFlat, 0x1002, k3DStyleFlat},
    {kConstant, 0x1102, k3DStyleConstant},
    {kBoundingBox, 0x102, k3DStyleBoundingBox},
    {kNormals, 0x1002, k3DStyleNormals},
    {kDepthMap, 0x1002, k3DStyleDepth},
    {kPaintMask, 0x1002, k3DStylePaintMask},
    {kCartoon, 0x102, k3DStyleCartoon},
    {kLightingOnly, 0xF02, k3DDiffuseLightingOnly},
    {kConstant, 0x80078004, k3DStyleConstant},
    {kFlat, 0x80058004, k3DStyleFlat},
    {kSmooth, 0x80058004, k3DStyleSmooth},
    {kBoundingBox, 0x10004, k3DStyleBoundingBox},
    {kConstant, 0x100380008, k3DStyleConstant},
    {kFlat, 0x100280008, k3DStyleFlat},
    {kSmooth, 0x100280008, k3DStyleSmooth},
    {kBoundingBox, 0x80008, k3DStyleBoundingBox},
    {kRedBlue, 0x200400010, k3DStereoRedBlue},
    {kVertical, 0x200C00010, k3DStereoVerticalInterlaced},
    {kHorizontal, 0x200C00010, k3DStereoHorizontalInterlaced},
    {kParallel, 0x200C00010, k3DStereoSideBySideParallel},
    {kCrossEyed, 0x200C00010, k3DStereoSideBySideCrossEyed},
    {kMirrorSplit, 0x200C00010, k3DStereoSideBySideMirrorSplit},
    {kAlioscopy, 0x200C00010, k3DStereoAlioscopy},
    {kSketch, 0x1082, k3DStyleSketched},
};

// For a card without programs: what the ray tracer can draw in place of OpenGL.
constexpr Mode kMinimalModes[] = {
    {kSmooth, 0x20007E02, k3DStyleSmooth},
    {kUnlitTexture, 0x1082, k3DStyleUnlitTexture},
    {kFlat, 0x1002, k3DStyleFlat},
    {kConstant, 0x80078004, k3DStyleConstant},
    {kBoundingBox, 0x10004, k3DStyleBoundingBox},
    {kConstant, 0x100380008, k3DStyleConstant},
    {kBoundingBox, 0x80008, k3DStyleBoundingBox},
    {kRedBlue, 0x400010, k3DStereoRedBlue},
    {kVertical, 0x200C00010, k3DStereoVerticalInterlaced},
    {kHorizontal, 0x200C00010, k3DStereoHorizontalInterlaced},
    {kParallel, 0x200C00010, k3DStereoSideBySideParallel},
    {kCrossEyed, 0x200C00010, k3DStereoSideBySideCrossEyed},
    {kMirrorSplit, 0x200C00010, k3DStereoSideBySideMirrorSplit},
};

constexpr Mode kModesWithoutGL[] = {
    {kSmooth, 0x20007E02, k3DStyleSmooth},
    {kUnlitTexture, 0x1082, k3DStyleUnlitTexture},
    {kRedBlue, 0x400010, k3DStereoRedBlue},
    {kVertical, 0x200C00010, k3DStereoVerticalInterlaced},
    {kParallel, 0x200C00010, k3DStereoSideBySideParallel},
    {kCrossEyed, 0x200C00010, k3DStereoSideBySideCrossEyed},
    {kMirrorSplit, 0x200C00010, k3DStereoSideBySideMirrorSplit},
};

std::span<const Mode> GetModes(QelRenderModeSet set) {
    if (set == QelRenderModeSet::kWithoutGL) return kModesWithoutGL;
    if (set == QelRenderModeSet::kMinimalGL) return kMinimalModes;
    return kAllModes;
}

} // namespace

void QelRenderModeList::Report(RenderRecord* record, QelRenderModeSet set) {
    if (record->renderModeNames) {
        QelLogPrint("+++ Render Mode list already reported to Quillmere, skipping this step. \n");
        return;
    }
    fNames.clear(); // an earlier report may have run out of memory halfway
    fDescriptors.clear();
    fStyles.clear();
    const std::span<const Mode> modes = GetModes(set);
    QelLogPrint("+++ Reporting %d rendermodes to Quillmere... \n", int(modes.size()));
    for (const Mode& mode : modes) {
        // The host's type isn't const, but it only reads them.
        fNames.push_back(const_cast<char16_t*>(mode.name));
        fDescriptors.push_back(mode.descriptor);
        fStyles.push_back(mode.style);
    }
    fRecord = record;
    record->renderModeNames = fNames.data();
    record->renderModeDescriptors = fDescriptors.data();
    record->renderModeStyles = fStyles.data();
    record->renderModeCount = static_cast<uint16_t>(fNames.size());
    QelLogPrint("+++ %d rendermodes reported OK. \n", record->renderModeCount);
}

void QelRenderModeList::Withdraw() {
    if (!fRecord || fRecord->renderModeNames != fNames.data()) return;
    fRecord->renderModeNames = nullptr;
    fRecord->renderModeDescriptors = nullptr;
    fRecord->renderModeStyles = nullptr;
    fRecord->renderModeCount = 0;
}
