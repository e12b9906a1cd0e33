/*
 * Keeps a table of named looks, each with a function that changes a RenderRecord in place until it
 * draws that way. Looks gives out the whole table and FindLook a single entry. The functions
 * expect a record whose display list and default settings are already filled in, and they set only
 * what differs from these. Several build on simpler ones and then override a value, so the order
 * of their lines matters. Nothing is set back afterwards: a record that went through one look
 * carries its changes into the next.
 */
#include "host/Looks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "math/QelScalar.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"
#include "records/QelMaterial.h"
#include "scene/print/QelPrintDefaults.h"

namespace {

// Returns a reference into the record, so assignments through it change the record itself. The
// settings for the part beyond a clip plane are a separate set, which this doesn't reach.
QelRenderSettings& Settings(RenderRecord& record) {
    return record.renderState.currentRenderSettings;
}

// The style is a template argument so that each instance takes nothing but the record, as the
// other functions in the table do.
template <QelRenderStyle style>
void DrawFaces(RenderRecord& record) {
    Settings(record).face_style = style;
}

// With a crease angle only the edges that are as sharp, and the silhouettes.
void DrawLines(RenderRecord& record) {
    Settings(record).render_edges = 1;
    Settings(record).edgeColor = {0.1f, 0.12f, 0.2f};
}

// Faces and edges have separate switches. DrawLines turns on only the edges, so the faces have to
// be turned off here.
void DrawLinesAlone(RenderRecord& record) {
    DrawLines(record);
    Settings(record).render_faces = 0;
}

void DrawSharpLinesAlone(RenderRecord& record) {
    DrawLinesAlone(record);
    Settings(record).lineWidth = 2;
    // This turns the outlines of all faces into a selection: an edge where the faces bend by less
    // than 40 degrees is left out unless it is a silhouette.
    Settings(record).creaseAngle = 40;
}

void DrawPoints(RenderRecord& record) {
    Settings(record).render_points = 1;
    Settings(record).pointSize = 3;
    Settings(record).pointColor = {0.1f, 0.12f, 0.2f};
}

void DrawPointsAlone(RenderRecord& record) {
    DrawPoints(record);
    Settings(record).render_faces = 0;
}

// Faces and edges each have a style of their own, and both must be set to boxes. Otherwise the
// edges would keep the style they had before.
void DrawBoxes(RenderRecord& record) {
    DrawFaces<k3DStyleBoundingBox>(record);
    Settings(record).render_edges = 1;
    Settings(record).edge_style = k3DStyleBoundingBox;
}

// One side of the plane is gone, and its outline shows on what is left.
void Cut(RenderRecord& record) {
    QelClipPlaneSettings& plane = record.renderState.clipPlane;
    plane.enabled = plane.drawPlane = plane.drawIntersection = 1;
    plane.alignment = 2;
    plane.planeColor = {0.35f, 0.55f, 0.9f};
    plane.planeOpacity = 0.25f;
    plane.intersectionColor = {0.9f, 0.1f, 0.1f};
    record.renderState.useRaytracer = 0; // plane and outline are drawn by OpenGL in any case
    Settings(record).lineWidth = 3;
}

// What is cut away is there in another style.
void CutIntoStyles(RenderRecord& record) {
    // Cut comes first for the plane itself. The lines then go into the context settings, so the
    // current settings still shade the side that is kept.
    Cut(record);
    QelRenderSettings& context = record.renderState.contextRenderSettings;
    context.render_edges = 1;
    context.edgeColor = {0.1f, 0.12f, 0.2f};
}

void MakeOfGlass(RenderRecord& record) {
    for (QelMaterial* material : record.displayList->materials)
        if (!material->isGroundPlaneMaterial) {
            // A material that is already clearer stays so: 0.8 remains 0.8, while 0.2 rises to
            // 0.6. The ground is passed over and stays as it was.
            material->transparency = std::max(material->transparency, 0.6f);
            material->ior = 1.5f;
        }
}

// The display list must contain a ground material, because the result of the search is
// dereferenced at once.
QelMaterial* FindGround(const RenderRecord& record) {
    const QelMaterialList& materials = record.displayList->materials;
    return *std::find_if(materials.begin(), materials.end(), [](const QelMaterial* material) {
        return material->isGroundPlaneMaterial;
    });
}

void PolishGround(RenderRecord& record) { FindGround(record)->reflection = 0.6f; }

// Only the count is set here. The picture itself must already be in the record.
void HangPictureBehind(RenderRecord& record) { record.renderState.backgroundImageCount = 1; }

// The sky alone lights the model, which mirrors it a little.
void PutUnderTheSky(RenderRecord& record) {
    record.renderState.backgroundMode = 1;
    record.renderState.backgroundFromIBL = 1;
    // Visits just the direct children of the root, so lights deeper in the tree keep their
    // settings. Of those it meets, image based lights get highlights and the others lose them.
    QelDLNode* node = record.displayList->rootNode->firstChild;
    for (; node; node = node->nextSibling)
        if (node->nodetype == QelDLLightNode)
            node->light->specularOn = node->light->type == kQelLightImageBased;
    for (QelMaterial* material : record.displayList->materials)
        if (!material->isGroundPlaneMaterial) material->reflection = 0.15f;
}

void BlurOutsideFocus(RenderRecord& record) {
    record.renderState.focalBlur = 0.1f;
    record.renderState.focusFraction = 0.3f;
}

// The arrangements differ only in stereoType. The values for lens sheets are set for all of them,
// so that one function serves every arrangement.
template <QelRenderStyle arrangement>
void DrawViews(RenderRecord& record) {
    Settings(record).stereoEnabled = 1;
    Settings(record).stereoType = arrangement;
    Settings(record).eyeSeparation = 30; // a thirtieth of the way to the model, as for people
    // Eight views below each lens of a sheet.
    record.renderState.resolution = 320;
    // 320 / 40 = 8 pixels lie below each lens, one for each view. Change the two numbers together
    // to keep that ratio.
    Settings(record).linesPerInch = 40;
}

// Each half is as high as the picture, but half as wide. So that both show the whole model, the
// view is twice as wide.
void DrawSideBySide(RenderRecord& record) {
    DrawViews<k3DStereoSideBySideParallel>(record);
    const float halfAngle = QelDegToRad(record.renderState.fieldOfView) / 2;
    // The width of a view grows with the tangent of half its angle, so the tangent is doubled and
    // not the angle. From 60 degrees, tan 30 = 0.577 becomes 1.155, which gives about 98 degrees
    // rather than 120.
    record.renderState.fieldOfView = 2 * QelRadToDeg(std::atan(2 * std::tan(halfAngle)));
}

// Each texture has a space of its own: this is that of the first material with one.
template <QelRenderStyle style>
void DrawUnrolled(RenderRecord& record) {
    DrawFaces<style>(record);
    Settings(record).projection = QEL_PROJECT_UV;
    record.renderState.textureType = QelDiffuseMap;
    const QelMaterialList& materials = record.displayList->materials;
    const auto hasTexture = [](const QelMaterial* m) { return m->maps[QelDiffuseMap].map[0]; };
    const auto found = std::find_if(materials.begin(), materials.end(), hasTexture);
    // The filter is a position in the material list: if the third material is the first with a
    // diffuse texture, it becomes 2. When no material has one, the filter keeps its earlier value.
    if (found != materials.end()) record.renderState.materialFilter = int(found - materials.first);
}

// DrawLines leaves the face style alone, so the colours of the normals stay visible between the
// outlines.
void DrawUnrolledWithLines(RenderRecord& record) {
    DrawUnrolled<k3DStyleNormals>(record);
    DrawLines(record);
}

template <QelRenderStyle style>
void Draw(RenderRecord& record) {
    DrawFaces<style>(record);
    DrawLines(record);
    Settings(record).lineWidth = 2;
}

// The volume has its own switch and style, apart from those of faces and edges, which stay as they
// were.
template <QelRenderStyle style>
void DrawVolume(RenderRecord& record) {
    Settings(record).renderVolume = 1;
    Settings(record).volume_style = style;
}

// Cut also turns the ray tracer off and widens the lines, so both apply to the volume as well.
void CutVolume(RenderRecord& record) {
    DrawVolume<k3DStyleVolumeNormalBlended>(record);
    Cut(record);
}

// The textures are bumps, too. A printer has one colour, and lights of its own.
void PreviewPrint(RenderRecord& record) {
    QelInitPrintSettings(&record.printSettings);
    // This pointer leads into the same record, so the record must stay where it is for as long as
    // the render state is in use.
    record.renderState.printPreview = &record.printSettings.reliefMapsEnabled;
    for (QelMaterial* material : record.displayList->materials) {
        QelTextureMatProp& colors = material->maps[QelDiffuseMap];
        if (!colors.map[0]) continue;
        // The exchange moves the texture to the bump slot, replacing what was there, and leaves
        // the diffuse slot empty. The picture then shows relief in the one plain colour set below.
        // Materials without a diffuse texture were skipped above and keep their own colour.
        material->maps[QelBumpMap] = std::exchange(colors, {});
        material->diffuse = {0.75f, 0.72f, 0.66f};
    }
}

// For looks where the defaults, or the scene named in the table, already make the whole
// difference.
void LeaveAsItIs(RenderRecord&) {}

constexpr auto kOpenGL = LookMaker::kOpenGL, kRayTracer = LookMaker::kRayTracer,
               kBoth = LookMaker::kBoth;

// Names are the keys that FindLook searches for, so each must be unique: of two equal ones, only
// the first would be found. Entries that name no scene or extra text rely on the defaults of Look.
constexpr Look kLooks[] = {
    {"shaded", "lit and textured, with its shadow on the ground", kBoth, LeaveAsItIs},
    {"flat", "each face in one tone", kOpenGL, DrawFaces<k3DStyleFlat>},
    {"texture", "the textures alone, without light", kOpenGL, DrawFaces<k3DStyleUnlitTexture>},
    {"wireframe", "the outlines of all faces", kOpenGL, DrawLinesAlone},
    {"creases", "sharp edges and silhouettes alone", kOpenGL, DrawSharpLinesAlone},
    {"lines", "the outlines over the shaded faces", kBoth, DrawLines},
    {"points", "the corners alone", kOpenGL, DrawPointsAlone},
    {"dots", "the corners over the shaded faces", kBoth, DrawPoints},
    {"boxes", "the box around each part", kOpenGL, DrawBoxes},
    {"depth", "near is bright, far is dark", kOpenGL, DrawFaces<k3DStyleDepth>},
    {"normals", "the direction of the surface as a colour", kOpenGL, DrawFaces<k3DStyleNormals>},
    {"faces", "the number of each face as a colour, to find what was clicked", kOpenGL,
     DrawFaces<k3DStyleFaceIDs>},
    {"cut", "cut by a plane that shows, with the outline of the cut", kBoth, Cut},
    {"half", "one side of the plane shaded, the other as lines", kOpenGL, CutIntoStyles},
    {"glass", "all of coloured glass: the far shows through the near", kBoth, MakeOfGlass},
    {"mirror", "on a ground that mirrors", kBoth, PolishGround},
    {"picture", "in front of a picture", kBoth, HangPictureBehind},
    {"sky", "under a sky that lights it", kBoth, PutUnderTheSky},
    {"focus", "sharp in the focus, soft before and behind it", kBoth, BlurOutsideFocus},
    {"red-blue", "for glasses with a red and a blue side", kBoth, DrawViews<k3DStereoRedBlue>},
    {"rows", "for a screen whose rows go to different eyes", kBoth,
     DrawViews<k3DStereoHorizontalInterlaced>},
    {"side-by-side", "one half for each eye", kBoth, DrawSideBySide},
    {"lenses", "eight views for a sheet of lenses", kBoth, DrawViews<k3DStereoVerticalInterlaced>},
    {"eight-views", "for a screen that shows eight views at once", kBoth,
     DrawViews<k3DStereoAlioscopy>},
    {"unrolled", "how the faces lie in the texture", kOpenGL, DrawUnrolledWithLines},
    {"unrolled-faces", "the number of the face that each place of the texture belongs to", kOpenGL,
     DrawUnrolled<k3DStyleFaceIDs>},
    {"cartoon", "drawn with flat tones and outlines", kOpenGL, Draw<k3DStyleCartoon>},
    {"sketch", "drawn with a pen", kOpenGL, Draw<k3DStyleSketched>},
    {"scan", "as the volume that a scanner makes of it", kOpenGL,
     DrawVolume<k3DStyleVolumeNormalBlended>, LookScene::kScan},
    {"x-ray", "the brightest places of the volume", kOpenGL, DrawVolume<k3DStyleVolumeMIP>,
     LookScene::kScan},
    {"cut-scan", "the inside of the volume", kOpenGL, CutVolume, LookScene::kScan},
    {"relief", "as a 3D printer makes it, with the bumps of its materials", kBoth, PreviewPrint,
     LookScene::kModel, "ray traced, with the facets that the printer gets"},
    {"print", "as a 3D printer lays it down, thread by thread", kRayTracer, LeaveAsItIs,
     LookScene::kPrint},
};

} // namespace

// The table lives as long as the program, so the span and the pointers from FindLook stay valid.
std::span<const Look> Looks() { return kLooks; }

// The name must match exactly, including case. An unknown or empty name gives null, which the
// caller has to check.
const Look* FindLook(std::string_view name) {
    const auto look = std::ranges::find_if(kLooks, [=](const Look& l) { return l.name == name; });
    return look == std::end(kLooks) ? nullptr : look;
}
