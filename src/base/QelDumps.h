// Dumps engine state into the log. Nothing happens while the log is off, except in the functions
// that write files. What the library doesn't call is for clients.
#pragma once

#include <cstdint>
#include <span>

#include "records/QelBoundingBox9.h"
#include "records/QelTypes.h"

struct QelDisplayList;
struct QelDrawBuffer;
struct QelMaterial;
struct QelRenderState;

// Sixteen elements, column by column; a line of the log shows one row.
void QelLogMatrix(const float* elements);
void QelLogMatrixDouble(const double* elements);
inline void QelLogMatrix(const QelMatrix& matrix) { QelLogMatrix(matrix.m); }

void QelLogRect(const char* label, const QelRect& rectangle);
void QelLogTriangle(const char* label, std::span<const QelVector3, 3> corners);
void QelLogBoundingBox(const char* label, const QelBoundingBox9& box);
void QelLogDrawBuffer(const char* label, const QelDrawBuffer& buffer);

// What glCheckFramebufferStatus answered.
void QelLogFramebufferStatus(uint32_t status);

void QelLogMaterialTexture(const QelMaterial& material, int mapType);

// Lists the materials with their textures, and the slots whose texture name and id contradict each
// other. May be null.
void QelLogMaterialTally(const QelDisplayList* displayList);

// The range of each channel over the buffer's tile, for 16 and 32 bits per channel. May be null.
void QelLogHDRRange(const QelDrawBuffer* buffer);

// Lets the host write the buffer's tile as "<baseName>_<number>.png" into the Documents folder.
// Nothing happens when an argument is NULL or the host has no function for it.
void QelDumpBufferToPNG(const QelDrawBuffer* buffer, const char* baseName,
                        const QelRenderState* renderState);

// Writes the pixels of the buffer's tile, whose rows are dense, into the Documents folder as
// "<number>_<kind>_<width>_x_<height>.raw". Of a painted texture the kind is "Paint", of the stroke
// "PaintTex".
void QelDumpPaint(const QelDrawBuffer& buffer, const char* kind, int number);

// Writes the buffer's tile, of bytes, into the Documents folder: as it is, and as red, green and
// blue alone over dark red. The names tell the size and `style`. Each file has its own number.
void QelDumpBufferToRaw(const QelDrawBuffer& buffer, const char* baseName, uint64_t style);

// Any bytes as "tplugin_<id>_<number>.raw" into the host's folder.
void QelDumpRawBuffer(int64_t id, std::span<const uint8_t> bytes);
