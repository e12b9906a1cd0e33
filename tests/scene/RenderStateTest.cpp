/*
 * Checks the state of a view: which renderers and styles it uses, how it is split or changed for a
 * while, and how two states are compared and blended. The current settings describe the positive
 * side of the clip plane and the context settings the negative side, which counts while the plane
 * is enabled. Most tests build a state from these two sides and then query it. The scope tests
 * copy the state first and compare the bytes afterwards, so a field that is not put back shows up
 * wherever it lies.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <memory>

#include "scene/settings/QelObjectPlacements.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelRenderStyles.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

using State = std::unique_ptr<QelRenderState>;

State Fresh() {
    State state(new QelRenderState);
    QelInitRenderState(state.get());
    return state;
}

// A side that draws faces in this style; 0 draws none.
struct Side {
    uint64_t style = 0;
    bool edges = false;
    bool volume = false;
};

// Style 0 closes the face switch as well, so a side left at its defaults draws nothing.
void Set(QelRenderSettings* settings, const Side& side) {
    settings->render_faces = side.style != 0;
    settings->face_style = side.style;
    settings->render_edges = side.edges;
    settings->renderVolume = side.volume;
}

State Draws(const Side& positive, bool clipped = false, const Side& negative = {}) {
    State state = Fresh();
    state->clipPlane.enabled = clipped;
    // A visible plane would itself call for OpenGL and turn a purely ray traced state into a mix.
    state->clipPlane.drawPlane = 0;
    Set(&state->currentRenderSettings, positive);
    Set(&state->contextRenderSettings, negative);
    return state;
}

TEST(RenderState, StyleQueries) {
    constexpr uint64_t kRT = k3DStyleRayTraced, kSmooth = k3DStyleSmooth;
    struct Case {
        const char* name;
        Side positive;
        bool clipped;
        Side negative;
        // The columns follow the order of the checks in the loop below.
        bool raytraced, smoothOrRaytraced, mix, onlyShaded, shaded, graph, graphOrDepth;
    };
    // Edges or a volume beside smooth faces end "only shaded" but not "shaded". Edges on ray
    // traced faces do not make a mix; that takes a second kind of faces or a visible plane. Depth
    // passes as "only" without counting as "some", so the two answers have to be read separately.
    // A mix of both renderers counts as neither.
    const Case cases[] = {
        {"nothing drawn", {}, false, {}, 0, 0, 0, 0, 0, 0, 0},
        {"smooth", {kSmooth}, false, {}, 0, 1, 0, 1, 1, 0, 0},
        {"smooth with edges", {kSmooth, true}, false, {}, 0, 1, 0, 0, 1, 0, 0},
        {"ray traced", {kRT}, false, {}, 1, 1, 0, 1, 1, 0, 0},
        {"ray traced with edges", {kRT, true}, false, {}, 1, 1, 0, 0, 1, 0, 0},
        {"material preview", {k3DRenderMaterialPreview}, false, {}, 1, 0, 0, 0, 0, 0, 0},
        {"depth", {k3DStyleDepth}, false, {}, 0, 0, 0, 1, 0, 0, 1},
        {"cartoon", {k3DStyleCartoon}, false, {}, 0, 0, 0, 0, 0, 1, 1},
        {"sketch on the negative side", {kSmooth}, true, {k3DStyleSketched}, 0, 1, 0, 0, 1, 1, 1},
        {"sketch on the side of a plane that is off",
         {kSmooth},
         false,
         {k3DStyleSketched},
         0,
         1,
         0,
         1,
         1,
         0,
         0},
        {"both renderers", {kSmooth, true}, true, {kRT}, 1, 1, 1, 0, 0, 0, 0},
        {"volume", {kSmooth, false, true}, false, {}, 0, 1, 0, 0, 1, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const State state = Draws(c.positive, c.clipped, c.negative);
        EXPECT_EQ(QelRenderStateIsRaytraced(*state), c.raytraced);
        EXPECT_EQ(QelRenderStateUsesSmoothOrRaytraced(*state), c.smoothOrRaytraced);
        EXPECT_EQ(QelRenderStateCheckRaytraceMix(*state).Both(), c.mix);
        EXPECT_EQ(QelRenderStateCheckShadedFaces(*state).only, c.onlyShaded);
        EXPECT_EQ(QelRenderStateCheckShadedFaces(*state).some, c.shaded);
        EXPECT_EQ(QelRenderStateUsesMultiPassGraph(*state), c.graph);
        EXPECT_EQ(QelRenderStateUsesGraphOrDepthStyle(*state), c.graphOrDepth);
    }
}

TEST(RenderState, VisibleClipPlaneNeedsOpenGL) {
    const State state = Draws({k3DStyleRayTraced}, true, {k3DStyleRayTraced});
    state->clipPlane.drawPlane = 1;
    // A fully transparent plane shows nothing, so ray tracing can still do the whole picture.
    state->clipPlane.planeOpacity = 0;
    EXPECT_FALSE(QelRenderStateCheckRaytraceMix(*state).Both());
    state->clipPlane.planeOpacity = 0.1f;
    EXPECT_TRUE(QelRenderStateCheckRaytraceMix(*state).Both());
    state->clipPlane.planeOpacity = 0;
    // The intersection needs OpenGL even while the plane itself is transparent.
    state->clipPlane.drawIntersection = 1;
    EXPECT_TRUE(QelRenderStateCheckRaytraceMix(*state).Both());
}

TEST(RenderState, PlainViewHasNoStereoSectionOrBlur) {
    const State state = Draws({k3DStyleSmooth});
    EXPECT_TRUE(QelRenderStateIsPlainView(*state));
    // Blur counts with either sign. It is set back before stereo is tried, so that each check has
    // one cause.
    state->focalBlur = -1e-3f;
    EXPECT_FALSE(QelRenderStateIsPlainView(*state));
    state->focalBlur = 0;
    state->currentRenderSettings.stereoEnabled = 1;
    EXPECT_FALSE(QelRenderStateIsPlainView(*state));
}

TEST(RenderState, SplitSeparatesTheRenderers) {
    const State state = Draws({k3DStyleSmooth, true}, true, {k3DStyleRayTraced});
    state->clipPlane.drawPlane = 1;
    // The result is empty when there is no mix, so it must be tested before it is taken apart.
    const auto split = QelRenderStateSplitRaytraceMix(*state);
    ASSERT_TRUE(split);
    const auto& [gl, raytrace] = *split;
    // The OpenGL half keeps edges and plane, and its faces on both sides become an overlay for the
    // ray traced picture.
    EXPECT_EQ(gl.currentRenderSettings.face_style, k3DStyleRaytraceOverlay);
    EXPECT_EQ(gl.contextRenderSettings.face_style, k3DStyleRaytraceOverlay);
    EXPECT_TRUE(gl.currentRenderSettings.render_edges && gl.clipPlane.drawPlane);
    // This side was smooth before: in the ray traced half its faces are ray traced as well, and
    // what only OpenGL draws is switched off.
    EXPECT_EQ(raytrace.currentRenderSettings.face_style, k3DStyleRayTraced);
    EXPECT_FALSE(raytrace.currentRenderSettings.render_edges || raytrace.clipPlane.drawPlane);

    EXPECT_FALSE(QelRenderStateSplitRaytraceMix(*Draws({k3DStyleSmooth})));
}

TEST(RenderState, ContextOverrideIsPutBack) {
    auto settings = std::make_unique<QelRenderSettings>();
    QelInitRenderSettings(settings.get());
    settings->face_style = k3DStyleFlat;
    settings->render_edges = 1;

    // Faces on both sides: one look for all of them, without the section.
    const State both = Draws({k3DStyleSmooth}, true, {k3DStyleDepth, true});
    // A value outside the settings, to show that the bytes compared below reach beyond them.
    both->host33352[511] = 9;
    const auto before = std::make_unique<QelRenderState>(*both);
    {
        // The word override is special only after a function declaration, so it can serve as a
        // name here.
        const QelContextSettingsOverride override(settings.get(), both.get());
        EXPECT_EQ(both->contextRenderSettings.face_style, k3DStyleFlat);
        // The given settings have edges on, yet the context side gets none. Without the plane
        // there is a single look for the whole object.
        EXPECT_FALSE(both->contextRenderSettings.render_edges || both->clipPlane.enabled);
        EXPECT_TRUE(settings->render_faces);
    }
    // Leaving the block above has run the destructor, which restores the state, plane included.
    EXPECT_EQ(std::memcmp(before.get(), both.get(), sizeof *before), 0);

    // Faces on the negative side only.
    const State negative = Draws({}, true, {k3DStyleDepth});
    {
        const QelContextSettingsOverride override(settings.get(), negative.get());
        EXPECT_TRUE(negative->contextRenderSettings.render_faces && negative->clipPlane.enabled);
        // The override writes to the given settings too: the positive side had no faces, so they
        // must not appear now.
        EXPECT_FALSE(settings->render_faces);
    }
    EXPECT_EQ(negative->contextRenderSettings.face_style, k3DStyleDepth);
}

TEST(RenderState, FaceStylesComeBack) {
    const State state = Draws({k3DStyleSketched}, true, {k3DStyleRayTraced});
    // Both switches are turned on first, so that turning them off inside the scope is a real
    // change to undo.
    state->currentRenderSettings.render_shadows = 1;
    state->contextRenderSettings.trueRefractions = 1;
    const auto before = std::make_unique<QelRenderState>(*state);
    {
        const QelFaceStylesScope scope(state.get());
        Set(&state->currentRenderSettings, {k3DStyleDepth});
        Set(&state->contextRenderSettings, {k3DStyleDepth});
        state->currentRenderSettings.render_shadows = 0;
        state->contextRenderSettings.trueRefractions = 0;
    }
    EXPECT_EQ(std::memcmp(before.get(), state.get(), sizeof *before), 0);
}

TEST(RenderState, ComparisonCoversTheNearSideOnly) {
    const State a = Draws({k3DStyleSmooth}), b = Draws({k3DStyleSmooth});
    b->contextRenderSettings.render_faces = 1;
    // The scale has no effect while the view is in perspective, so it is ignored until both states
    // are orthographic.
    b->orthographicScale = 3;
    EXPECT_TRUE(QelRenderStateEqual(*a, *b));
    EXPECT_TRUE(QelRenderStateCameraEqual(*a, *b));
    a->orthographic = b->orthographic = 1;
    EXPECT_FALSE(QelRenderStateCameraEqual(*a, *b));
    b->objectPlacement.scales.z = 2;
    EXPECT_FALSE(QelRenderStateEqual(*a, *b));
}

TEST(RenderState, CameraBlendEndsAtBothViews) {
    const State a = Fresh(), b = Fresh(), out = Fresh();
    // Values that belong to the state and not to the camera: the serial is taken from the first
    // state even at the far end, while the stamp is cleared to 0.
    a->blendStamp = 5;
    a->viewSerial = 1;
    b->currentCameraPosition.position = {1, 2, 3, 40, 50, 60};
    b->fieldOfView = 10;
    b->focusPoint = {0, 1};
    *out = QelInterpolateRenderStateCamera(*a, *b, 1);
    // At 1 the camera must match the second view by the comparison, not just come near it.
    EXPECT_TRUE(QelRenderStateCameraEqual(*out, *b));
    EXPECT_EQ(out->viewSerial, 1);
    EXPECT_EQ(out->blendStamp, 0u);
    *out = QelInterpolateRenderStateCamera(*a, *b, 0);
    EXPECT_TRUE(QelRenderStateCameraEqual(*out, *a));
}

TEST(RenderState, OrbitKeepsTheDistanceToTheObject) {
    const State a = Fresh(), b = Fresh(), out = Fresh();
    // The six numbers are x, y, z and the three angles, so the second view is turned by 90 degrees
    // about y.
    a->currentCameraPosition.position = {0, 0, 10, 0, 0, 0};
    b->currentCameraPosition.position = {10, 0, 0, 0, 90, 0};
    for (const double t : {0.0, 0.25, 1.0}) {
        // The angle between the quaternions is half of that between the views.
        const double whole = M_PI / 4, wa = std::sin((1 - t) * whole) / std::sin(whole),
                     wb = std::sin(t * whole) / std::sin(whole);
        *out = QelInterpolateRenderStateCameraOrbit(*a, *b, t);
        EXPECT_NEAR(out->currentCameraPosition.position.x, 10 * wb, 1e-4);
        EXPECT_NEAR(out->currentCameraPosition.position.z, 10 * wa, 1e-4);
        EXPECT_NEAR(out->currentCameraPosition.position.yAngle, 90 * t, 1e-4);
    }
    // The same orientation twice has no arc.
    b->currentCameraPosition.position = {10, 0, 10, 0, 0, 0};
    *out = QelInterpolateRenderStateCameraOrbit(*a, *b, 0.25);
    EXPECT_NEAR(out->currentCameraPosition.position.x, 2.5, 1e-4);
}

TEST(RenderState, ClipPlaneBlendTakesTheFarSettingsAlong) {
    const State a = Fresh(), b = Fresh(), out = Fresh();
    b->clipPlane.tiltB = 90;
    b->contextRenderSettings.lineWidth = 4;
    b->currentRenderSettings.lineWidth = 4;
    *out = QelInterpolateRenderStateClipPlane(*a, *b, 0.5);
    // Tilt and line width of the context side are both halfway, 45 and 2. The current side gets
    // the same 4 in the second state but keeps the 0 of the first, since it does not belong to the
    // clip plane.
    EXPECT_EQ(out->clipPlane.tiltB, 45);
    EXPECT_EQ(out->contextRenderSettings.lineWidth, 2);
    EXPECT_EQ(out->currentRenderSettings.lineWidth, 0);
}

} // namespace
