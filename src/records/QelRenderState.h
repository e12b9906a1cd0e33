// The host's description of the frame to render, embedded in the RenderRecord. The engine works on
// it in place and writes back a few results. Fields named host... belong to the host.
#pragma once

#include "records/QelBoundingBox9.h"
#include "records/QelClipPlaneSettings.h"
#include "records/QelDocumentScaleRecord.h"
#include "records/QelDrawBuffer.h"
#include "records/QelHostFunctions.h"
#include "records/QelObjectPlacement.h"
#include "records/QelRenderSettings.h"
#include "records/engine/QelTileStats.h"

struct QelCanvasControlArray;
struct QelPreviewMaterial;
struct QelUVPaintOptions;

// Values of QelRenderState::renderQuality.
enum QelRenderQuality : int16_t {
    kRenderQualityLow = 0,   // interactive
    kRenderQualityHigh = 1,  // rendered in pieces
    kRenderQualityFinal = 2, // ray traced, progressively
};

struct QelRenderState {
    // Without OpenGL. The host clears it again after material previews and point projections, which
    // set it.
    uint8_t useRaytracer;
    uint8_t pad1[3];
    // Without angles it looks along the scene's -z axis, with y up. The angles turn it about the
    // scene's axes, first x (positive: it looks down), then y (to the left), then z (clockwise).
    QelPositionBlock currentCameraPosition;
    float fieldOfView; // degrees, from top to bottom
    QelObjectPlacement objectPlacement;
    uint8_t orthographic;
    uint8_t pad337[3];
    float orthographicScale; // height of the orthographic view in scene units
    int32_t viewSerial;
    uint32_t blendStamp; // 0 in interpolated states
    QelClipPlaneSettings clipPlane;
    QelRenderSettings contextRenderSettings; // on the negative side of the clip plane
    uint8_t host33352[512];
    QelRenderSettings currentRenderSettings; // of the frame
    uint8_t host66816[12];
    // 0 image, 1 sphere around the scene.
    int32_t backgroundMode;
    int32_t backgroundImageCount; // views in a multi-view background; at most 1024
    QelRect backgroundRect;       // pixels
    // Asks for textures as raw data, without colour conversion.
    uint8_t textureRequestFlag;
    uint8_t pad66853[3];
    int32_t host66856;
    uint8_t pad66860[4];
    QelDocumentScaleRecord documentScale;
    int16_t renderQuality; // QelRenderQuality
    uint8_t pad66898[2];
    // The texture that selector 114 is about; the bitwise complement of its id when it was removed.
    int32_t textureUpdateID;
    char textureUpdateName[2048];
    uint8_t host68952[2048];
    // The paint over the view. Texture updates fetch the texture's tileRect, which has changed.
    QelDrawBuffer paintBuffer;
    // The view in k3DStyleFaceIDs. If null, it follows the pixels of paintBuffer.
    const void* paintFaceIDBuffer;
    float paintFaceIDScale; // pixels of paintFaceIDBuffer per pixel of paintBuffer
    uint8_t pad71884[4];
    QelGetTextureSizeFunction getTextureSizeFunction;
    QelGetTextureFunction getTextureFunction;
    const QelMatrix* paintModelviewMatrix;    // texture space to viewport pixels; may be null
    QelSaveBufferFunction saveBufferFunction; // for diagnosis; may be null
    int32_t faceListCount;                    // below 1: no list
    uint8_t pad71924[4];
    const uint32_t* faceList; // scene-wide face ids: only these are drawn, in this order
    // Change stamp of the unrolled geometry. If it is positive, the engine may keep the geometry
    // between frames.
    double uvCacheTimestamp;
    int32_t materialFilter; // draw only faces of this material; -1: all
    int32_t textureType;    // QelMapType of the texture being painted
    QelImageSize paintTextureSize;
    uint8_t skipGL; // written by the engine: no OpenGL
    uint8_t pad71961[7];
    void* appData;     // handed to the texture functions; null: OpenGL draws no model
    int32_t viewCount; // of the set that stereoViewIndex counts in
    QelRect viewRect;  // the view in layer pixels
    // x: the degrees by which the host turns its canvas; y and z have no effect.
    QelVector3 axisWidgetOffset;
    int32_t screenBufferHeight;
    int32_t screenBufferWidth; // -2000: no screen buffer
    float pixelAspectRatio;    // 1 for square pixels; 0: nothing is drawn
    float resolution;          // pixels per inch
    uint8_t host72024;
    uint8_t clearColorWithDepth; // when drawing on screen
    int8_t hostGLState;          // -1: the host has no OpenGL; 1: it has a context to share
    uint8_t pad72027[5];
    QelShaderProviderCallback shaderProviderFunction;
    QelVector2 focusPoint;
    float focalBlur;     // strength of the depth of field; 0: off
    float focusFraction; // where the focus lies in the scene's depth range
    float focusDepth;    // written by the engine
    uint8_t pad72060[4];
    QelVector3* projectedPoints;  // point projection: in and out
    QelVector3* projectedNormals; // point projection: out
    uint32_t pointProjectionMode;
    int32_t pointProjectionArgument;
    // Of the final image: the host calls selector 101 with 0, 1, 2 and so on, until no tile of
    // `zuzTileStats` is active. Only 0 reads the scene, so begin with it again after any change.
    // The engine writes 0 here when a picture is finished early: count in a variable of your own.
    int32_t progressivePass;
    int32_t progressiveCounters[2];
    QelVector4 lightingEffectsPlane;    // a, b, c, d of the layer's plane
    QelBoundingBox9 initialBoundingBox; // the scene as first loaded
    QelTileStats zuzTileStats;
    float facingFalloffStart; // cosine; painted surfaces fade as they turn away
    float facingFalloffEnd;
    uint64_t usableGPUMemoryForTextures_Kilobytes;
    float adaptiveTilingThreshold; // ray tracing
    int32_t previewMaterialCount;
    uint64_t partialGPURelease; // selector 116 frees only the material textures
    const QelPreviewMaterial* previewMaterialTable;
    uint64_t previewMaterialsStamp; // changes with the table
    // Id of the mesh to preview; empty for none. The first byte also switches the preview
    // materials, and is called previewMaterials then.
    char geometryPreview[37];
    uint8_t host72277[43];
    uint8_t backgroundFromIBL; // the image-based light is the background
    uint8_t iblOff;            // no image-based light
    uint8_t host72322[154];
    int32_t surfaceShaderGeneration; // -2: the older surface shaders
    int32_t shadowQuality;           // 1 to 5; 0: the engine's choice
    uint8_t pad72484[4];
    // Receives the colour keys of the on-canvas controls in its allTileRect.
    QelDrawBuffer itemBuffer;
    QelCanvasControlArray* canvasControls; // written by the engine after an overlay pass
    uint32_t hoveredControlKey;            // colour key of the control under the cursor
    uint8_t lightingEffectsMode;           // the host's lighting-effects filter is running
    uint8_t pad73373[3];
    QelVector4 lightingEffectsReference; // where a spot light's outline is measured from
    uint8_t vertexBuffersDirty;          // cleared by the engine
    uint8_t pad73393[7];
    QelMatrix* projectionMatrixOut; // point projection; may be null
    QelMatrix* modelviewMatrixOut;  // point projection; may be null
    uint8_t cameraFramed;
    uint8_t host73417[19];
    uint8_t skipShadowMaps;
    uint8_t faceIDsInBoundingBoxMode; // written by the engine
    uint8_t textureKeysChanged;       // materials name other textures
    uint8_t pad73439;
    const QelUVPaintOptions* paintTextureRecord; // may be null
    const void* printPreview;                    // not null: a preview of the 3D print
    uint8_t host73456[8];
    uint8_t* groundPlaneBuilt; // the engine writes 1 there; may be null
    uint8_t meshRepairView;    // colours what was repaired
    uint8_t showToolPath;
    uint8_t pad73474[6];
};

QEL_RECORD_SIZE(QelRenderState, 73480);
QEL_RECORD_OFFSET(QelRenderState, useRaytracer, 0);
QEL_RECORD_OFFSET(QelRenderState, currentCameraPosition, 4);
QEL_RECORD_OFFSET(QelRenderState, fieldOfView, 156);
QEL_RECORD_OFFSET(QelRenderState, objectPlacement, 160);
QEL_RECORD_OFFSET(QelRenderState, orthographic, 336);
QEL_RECORD_OFFSET(QelRenderState, orthographicScale, 340);
QEL_RECORD_OFFSET(QelRenderState, viewSerial, 344);
QEL_RECORD_OFFSET(QelRenderState, blendStamp, 348);
QEL_RECORD_OFFSET(QelRenderState, clipPlane, 352);
QEL_RECORD_OFFSET(QelRenderState, contextRenderSettings, 400);
QEL_RECORD_OFFSET(QelRenderState, host33352, 33352);
QEL_RECORD_OFFSET(QelRenderState, currentRenderSettings, 33864);
QEL_RECORD_OFFSET(QelRenderState, backgroundMode, 66828);
QEL_RECORD_OFFSET(QelRenderState, backgroundImageCount, 66832);
QEL_RECORD_OFFSET(QelRenderState, backgroundRect, 66836);
QEL_RECORD_OFFSET(QelRenderState, textureRequestFlag, 66852);
QEL_RECORD_OFFSET(QelRenderState, host66856, 66856);
QEL_RECORD_OFFSET(QelRenderState, documentScale, 66864);
QEL_RECORD_OFFSET(QelRenderState, renderQuality, 66896);
QEL_RECORD_OFFSET(QelRenderState, textureUpdateID, 66900);
QEL_RECORD_OFFSET(QelRenderState, textureUpdateName, 66904);
QEL_RECORD_OFFSET(QelRenderState, paintBuffer, 71000);
QEL_RECORD_OFFSET(QelRenderState, paintFaceIDBuffer, 71872);
QEL_RECORD_OFFSET(QelRenderState, paintFaceIDScale, 71880);
QEL_RECORD_OFFSET(QelRenderState, getTextureSizeFunction, 71888);
QEL_RECORD_OFFSET(QelRenderState, getTextureFunction, 71896);
QEL_RECORD_OFFSET(QelRenderState, paintModelviewMatrix, 71904);
QEL_RECORD_OFFSET(QelRenderState, saveBufferFunction, 71912);
QEL_RECORD_OFFSET(QelRenderState, faceListCount, 71920);
QEL_RECORD_OFFSET(QelRenderState, faceList, 71928);
QEL_RECORD_OFFSET(QelRenderState, uvCacheTimestamp, 71936);
QEL_RECORD_OFFSET(QelRenderState, materialFilter, 71944);
QEL_RECORD_OFFSET(QelRenderState, textureType, 71948);
QEL_RECORD_OFFSET(QelRenderState, paintTextureSize, 71952);
QEL_RECORD_OFFSET(QelRenderState, skipGL, 71960);
QEL_RECORD_OFFSET(QelRenderState, appData, 71968);
QEL_RECORD_OFFSET(QelRenderState, viewCount, 71976);
QEL_RECORD_OFFSET(QelRenderState, viewRect, 71980);
QEL_RECORD_OFFSET(QelRenderState, axisWidgetOffset, 71996);
QEL_RECORD_OFFSET(QelRenderState, screenBufferHeight, 72008);
QEL_RECORD_OFFSET(QelRenderState, screenBufferWidth, 72012);
QEL_RECORD_OFFSET(QelRenderState, pixelAspectRatio, 72016);
QEL_RECORD_OFFSET(QelRenderState, resolution, 72020);
QEL_RECORD_OFFSET(QelRenderState, clearColorWithDepth, 72025);
QEL_RECORD_OFFSET(QelRenderState, hostGLState, 72026);
QEL_RECORD_OFFSET(QelRenderState, shaderProviderFunction, 72032);
QEL_RECORD_OFFSET(QelRenderState, focusPoint, 72040);
QEL_RECORD_OFFSET(QelRenderState, focalBlur, 72048);
QEL_RECORD_OFFSET(QelRenderState, focusFraction, 72052);
QEL_RECORD_OFFSET(QelRenderState, focusDepth, 72056);
QEL_RECORD_OFFSET(QelRenderState, projectedPoints, 72064);
QEL_RECORD_OFFSET(QelRenderState, projectedNormals, 72072);
QEL_RECORD_OFFSET(QelRenderState, pointProjectionMode, 72080);
QEL_RECORD_OFFSET(QelRenderState, pointProjectionArgument, 72084);
QEL_RECORD_OFFSET(QelRenderState, progressivePass, 72088);
QEL_RECORD_OFFSET(QelRenderState, progressiveCounters, 72092);
QEL_RECORD_OFFSET(QelRenderState, lightingEffectsPlane, 72100);
QEL_RECORD_OFFSET(QelRenderState, initialBoundingBox, 72116);
QEL_RECORD_OFFSET(QelRenderState, zuzTileStats, 72152);
QEL_RECORD_OFFSET(QelRenderState, facingFalloffStart, 72192);
QEL_RECORD_OFFSET(QelRenderState, facingFalloffEnd, 72196);
QEL_RECORD_OFFSET(QelRenderState, usableGPUMemoryForTextures_Kilobytes, 72200);
QEL_RECORD_OFFSET(QelRenderState, adaptiveTilingThreshold, 72208);
QEL_RECORD_OFFSET(QelRenderState, previewMaterialCount, 72212);
QEL_RECORD_OFFSET(QelRenderState, partialGPURelease, 72216);
QEL_RECORD_OFFSET(QelRenderState, previewMaterialTable, 72224);
QEL_RECORD_OFFSET(QelRenderState, previewMaterialsStamp, 72232);
QEL_RECORD_OFFSET(QelRenderState, geometryPreview, 72240);
QEL_RECORD_OFFSET(QelRenderState, backgroundFromIBL, 72320);
QEL_RECORD_OFFSET(QelRenderState, iblOff, 72321);
QEL_RECORD_OFFSET(QelRenderState, surfaceShaderGeneration, 72476);
QEL_RECORD_OFFSET(QelRenderState, shadowQuality, 72480);
QEL_RECORD_OFFSET(QelRenderState, itemBuffer, 72488);
QEL_RECORD_OFFSET(QelRenderState, canvasControls, 73360);
QEL_RECORD_OFFSET(QelRenderState, hoveredControlKey, 73368);
QEL_RECORD_OFFSET(QelRenderState, lightingEffectsMode, 73372);
QEL_RECORD_OFFSET(QelRenderState, lightingEffectsReference, 73376);
QEL_RECORD_OFFSET(QelRenderState, vertexBuffersDirty, 73392);
QEL_RECORD_OFFSET(QelRenderState, projectionMatrixOut, 73400);
QEL_RECORD_OFFSET(QelRenderState, modelviewMatrixOut, 73408);
QEL_RECORD_OFFSET(QelRenderState, cameraFramed, 73416);
QEL_RECORD_OFFSET(QelRenderState, skipShadowMaps, 73436);
QEL_RECORD_OFFSET(QelRenderState, faceIDsInBoundingBoxMode, 73437);
QEL_RECORD_OFFSET(QelRenderState, textureKeysChanged, 73438);
QEL_RECORD_OFFSET(QelRenderState, paintTextureRecord, 73440);
QEL_RECORD_OFFSET(QelRenderState, printPreview, 73448);
QEL_RECORD_OFFSET(QelRenderState, groundPlaneBuilt, 73464);
QEL_RECORD_OFFSET(QelRenderState, meshRepairView, 73472);
QEL_RECORD_OFFSET(QelRenderState, showToolPath, 73473);
