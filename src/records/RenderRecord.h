// The block of memory that host and engine share. The host owns it, keeps it alive as long as the
// engine, and passes it with every selector; the engine works on it in place during the call.
// Fields named host... belong to the host.
#pragma once

#include "records/QelDrawBuffer.h"
#include "records/QelHostFunctions.h"
#include "records/QelRenderState.h"
#include "records/controls/QelOverlayState.h"
#include "records/print/QelPrintSettings.h"

class QelGLEngine;
struct QelDisplayList;
struct QelScene;

// The interfaceVersion that every selector but 0 and 123 requires.
constexpr uint32_t kQelRenderRecordVersion = 3000;

struct RenderRecord {
    uint8_t host0[24];
    QelScene** data; // both pointers may be null
    uint8_t host32[1112];
    QelDrawBuffer drawBuffer; // the destination
    QelRenderState renderState;
    QelGLEngine* enginePtr; // written by the engine, as the fields below; null without one
    uint8_t engineReadyFlags[2];
    uint16_t renderModeCount;
    uint8_t pad75508[4];
    char16_t** renderModeNames; // localisation keys; null until the list is reported
    uint8_t host75520[8];
    // The low byte is the kind of the style: 1 volume, 2 face, 4 line, 8 point, 16 stereo.
    uint64_t* renderModeDescriptors;
    uint64_t* renderModeStyles; // QelRenderStyle
    uint8_t host75544[8];
    uint8_t glUsable;
    uint8_t shadersUsable;
    uint8_t shadersCompiled;
    uint8_t host75555[13];
    uint8_t styleStatusFlag;
    uint8_t engineAnsweredFlag; // set by selector 122
    uint8_t pad75570[6];
    // From the host, as the fields below: bytes for textures, as decimal text; null for the
    // default.
    const char* gpuMemoryBudget;
    uint8_t host75584[16];
    QelAllocateFunction allocateFunction; // used only as a pair with freeFunction
    QelFreeFunction freeFunction;
    uint32_t interfaceVersion; // kQelRenderRecordVersion; selector 123 writes it
    uint8_t pad75620[4];
    // Null once it has cancelled a render: then call for no further passes of that picture.
    QelProgressFunction progressFunction;
    QelOverlayState overlayState;
    QelDisplayList* displayList; // null: no model is drawn
    QelPrintSettings printSettings;
};

QEL_RECORD_SIZE(RenderRecord, 88472);
QEL_RECORD_OFFSET(RenderRecord, data, 24);
QEL_RECORD_OFFSET(RenderRecord, drawBuffer, 1144);
QEL_RECORD_OFFSET(RenderRecord, renderState, 2016);
QEL_RECORD_OFFSET(RenderRecord, enginePtr, 75496);
QEL_RECORD_OFFSET(RenderRecord, engineReadyFlags, 75504);
QEL_RECORD_OFFSET(RenderRecord, renderModeCount, 75506);
QEL_RECORD_OFFSET(RenderRecord, renderModeNames, 75512);
QEL_RECORD_OFFSET(RenderRecord, renderModeDescriptors, 75528);
QEL_RECORD_OFFSET(RenderRecord, renderModeStyles, 75536);
QEL_RECORD_OFFSET(RenderRecord, glUsable, 75552);
QEL_RECORD_OFFSET(RenderRecord, shadersUsable, 75553);
QEL_RECORD_OFFSET(RenderRecord, shadersCompiled, 75554);
QEL_RECORD_OFFSET(RenderRecord, styleStatusFlag, 75568);
QEL_RECORD_OFFSET(RenderRecord, engineAnsweredFlag, 75569);
QEL_RECORD_OFFSET(RenderRecord, gpuMemoryBudget, 75576);
QEL_RECORD_OFFSET(RenderRecord, allocateFunction, 75600);
QEL_RECORD_OFFSET(RenderRecord, freeFunction, 75608);
QEL_RECORD_OFFSET(RenderRecord, interfaceVersion, 75616);
QEL_RECORD_OFFSET(RenderRecord, progressFunction, 75624);
QEL_RECORD_OFFSET(RenderRecord, overlayState, 75632);
QEL_RECORD_OFFSET(RenderRecord, displayList, 77280);
QEL_RECORD_OFFSET(RenderRecord, printSettings, 77288);
