// The engine behind the plug-in's entry. It owns everything that is kept between calls, and calls
// the steps of a frame in order. Each step gets what it needs as arguments; none of them knows the
// engine.
#pragma once

#include "engine/QelGLEngine.h"
#include "engine/passes/QelControlsPass.h"
#include "engine/passes/QelDrawnStylePass.h"
#include "engine/passes/QelPicturePlace.h"
#include "engine/passes/QelRaytracePass.h"
#include "engine/passes/QelTextureSpacePass.h"
#include "engine/pixels/QelRepairColors.h"
#include "engine/plan/QelDefaultLights.h"
#include "engine/plan/QelGLReadiness.h"
#include "engine/plan/QelRenderModeList.h"
#include "gl/QelGLResources.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/settings/QelCrossSection.h"
#include "stereo/QelImageInterpolator.h"

class QelCameraView;

class QelEngine : public QelGLEngine {
public:
    QelEngine();
    ~QelEngine() override;

    void SetRenderRecord(RenderRecord* record) override;
    void ReadGPUMemoryBudget() override;
    bool Init(QelErrorCode* error) override;
    void PrepareRenderer(QelErrorCode* error) override;
    void DoBeginRender(QelErrorCode* error) override;
    void Render(QelErrorCode* error) override;
    void DoEndRender(QelErrorCode* error, bool readBack) override;
    void UpdateTexture(QelErrorCode* error, const QelTextureKey& key) override;
    void ReleaseGPUResources() override;
    void UpdateStyleStatusFlag() override;
    void InvalidateVolumeRenderer() override;
    void SetStatusFlag(QelErrorCode* error) override;

private:
    // From selector 119 to 120, or for one call of 101. The host has its own OpenGL context back
    // after each of them.
    struct OpenRender {
        bool hasContext = false;
        QelPicturePlace place = QelPicturePlace::kNowhere;
        uint32_t postProcessing = 0;
    };
    class RenderScope;

    void StartGL();
    // Runs a step between two frames with the engine's context, if there is one. Returns whether it
    // went well. The host has its own context back in any case.
    template <class Step>
    bool UseGL(Step step);
    void ReleaseRenderers();
    void GiveUp(QelErrorCode* error); // after an error of OpenGL
    void StartGLWhenWanted();
    QelGLReadiness AskGL() const;
    void Open();
    void Close();
    void ReadBack(const QelBoundRecord& bound);
    // Turns what a step throws into the host's error. The log gets the step's name.
    template <class Step>
    void Guard(const char* name, QelErrorCode* error, Step step);

    // The steps of Render(). They throw when the frame can't be made.
    void RenderCall();
    bool IsSwitchedOff() const;
    // What the frame is to find in place of the host's values.
    void CorrectForFrame(RenderRecord& record);
    // All that follows works on the frame's own record.
    void RequireScreen(const QelBoundRecord& bound) const; // if the picture goes there
    void RenderFrame(const QelBoundRecord& bound);
    void RenderInParts(const QelBoundRecord& bound, const QelFramePlan& plan);
    // Draws the area as a frame of its own, and copies to the picture what both show.
    void RenderPart(const QelBoundRecord& bound, const QelRect& area, QelDrawBuffer* picture);
    void DrawPicture(const QelBoundRecord& bound, const QelFramePlan& plan,
                     const QelGLCamera& camera);
    void UpdateGL(const QelBoundRecord& bound);
    QelSceneInput DescribeScene(const QelBoundRecord& bound);
    void MakeRoomForPicture(const QelBoundRecord& bound, const QelFramePlan& plan);
    QelGLFrame BeginGLFrame(const QelBoundRecord& bound, const QelFramePlan& plan);
    QelPicturePlace DrawViews(const QelBoundRecord& bound, const QelFramePlan& plan,
                              QelGLFrame* frame, const QelGLCamera& camera);
    // The one of a stereo set that the host asks for.
    QelPicturePlace DrawNamedView(const QelBoundRecord& bound, QelCameraView& cameraView,
                                  const QelGLCamera& camera);
    // One view; of a 3D printer's room, with all that stands there.
    QelPicturePlace DrawSingleView(const QelBoundRecord& bound, QelCameraView& cameraView,
                                   QelGLFrame* frame, const QelGLView& view);
    QelPicturePlace DrawTextureSpace(const QelBoundRecord& bound, QelGLFrame* frame,
                                     const QelGLCamera& camera);
    void ShowViewsOnScreen(const QelBoundRecord& bound, const QelFramePlan& plan,
                           const QelGLCamera& camera);

    QelBoundRecord fBound; // the host's record
    QelRenderModeList fRenderModes;
    QelDefaultLights fDefaultLights;
    QelLastCrossSection fLastCut;
    bool fShowsDrawnStyle = false;               // in the last picture, which then is a single view
    std::vector<const QelLight*> fPreviewLights; // in place of the scene's
    uint32_t fGPUTextureBudget = 0;              // bytes
    int fTextureUpdates = 0;                     // for the log

    // OpenGL starts with the first frame that wants it, and anew after a release.
    enum class GLStatus {
        kNotStarted,
        kPutOff,  // the host only wants the ray tracer; the engine set the record's skipGL itself
        kStarted, // or found to be unusable
        kFailed,  // there are no pictures from then on
    };
    GLStatus fGLStatus = GLStatus::kNotStarted;
    QelGLResources fGL{[this] {
        QelGLSupplementalRenderer* const all[] = {&fDrawnStyles, &fControls, &fInterpolator};
        for (QelGLSupplementalRenderer* renderer : all)
            renderer->ReleaseGLResources();
    }};
    QelDrawnStylePass fDrawnStyles;
    QelControlsPass fControls;
    QelRepairColors fRepairColors;

    QelImageInterpolator fInterpolator;
    QelRaytracePass fRaytracePass{&fInterpolator};
    QelTextureSpacePass fTextureSpacePass;
    std::optional<OpenRender> fOpen;
};
