// The jobs behind the selectors, each run on the host's calling thread. Without a record they do
// nothing, and most need an engine in it.
#pragma once

#include "records/engine/QelErrorCode.h"

struct RenderRecord;

// Puts a new engine into the record. The host asks for it only while there is none.
void DoPrepareU3DRenderer(QelErrorCode* error, RenderRecord* record);

// Makes the engine first when there is none. When that fails, the buffer shows a red cross.
void DoRender(QelErrorCode* error, RenderRecord* record);

void DoDestroyEngine(QelErrorCode* error, RenderRecord* record);
void DoRenderStateChanged(QelErrorCode* error, RenderRecord* record);
void DoPrepareScene(QelErrorCode* error, RenderRecord* record);
void DoUpdateTexture(QelErrorCode* error, RenderRecord* record);
void DoReleaseResources(QelErrorCode* error, RenderRecord* record);
void DoRebindRecord(QelErrorCode* error, RenderRecord* record);

// The brackets around a render work on the record as it was bound last. Opening one without a
// buffer or an engine is an error; closing it is not.
void DoBeginRenderSelector(QelErrorCode* error, RenderRecord* record);
void DoEndRender(QelErrorCode* error, RenderRecord* record);

void DoSetStatusFlag(QelErrorCode* error, RenderRecord* record);
