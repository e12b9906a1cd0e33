// A request for a host texture. Build it with QelBuildTextureRequest; the host's texture functions
// get the address of `key`.
#pragma once

#include "records/QelTextureKey.h"

struct QelRenderState;

struct QelTextureRequest {
    uint32_t mapSlot; // QelMapType that the texture serves
    QelTextureKey key;
    uint8_t pad2076[4];
    const QelRenderState* renderState; // whose texture functions and appData are used
    uint8_t roundToPowerOfTwo;         // up
    uint8_t keepTwoChannels;           // otherwise two channels count as one
    uint8_t alphaFirst;
    uint8_t forceFullUpdate; // deliver the whole texture whatever the tile rectangle
    uint8_t expandToFourChannels;
    uint8_t topDownRows;
    uint8_t keepChannelPositions; // use those that the caller put into the response
    uint8_t pad2095;
    int16_t maxBitsPerChannel;
    uint8_t pad2098[2];
    int32_t maxTexWidth;
    int32_t maxTexHeight;
    int32_t widthDivisor; // applied after the caps; at least 1
    int32_t heightDivisor;
    uint8_t rawDataFlag;
    uint8_t pad2117[3];
    int32_t horizontalSubRects; // strips that the texture is fetched in; below 34
    int32_t verticalSubRects;
    int32_t subRectIndex; // the wanted strip; 0 is the leftmost
    uint8_t host2132[4];
    uint8_t isSubRect; // fetch only the rectangle below
    uint8_t pad2137[3];
    float uRange[2]; // start, end; 0 to 1
    float vRange[2];
    uint8_t flippedV; // vRange holds 1 - v
    uint8_t pad2157;
    int16_t fExactBitDepth; // 8 or 32 per channel; 0: as delivered
    int16_t mipLevel;       // halves the size this many times
    uint8_t pad2162[6];
};

QEL_RECORD_SIZE(QelTextureRequest, 2168);
QEL_RECORD_OFFSET(QelTextureRequest, mapSlot, 0);
QEL_RECORD_OFFSET(QelTextureRequest, key, 4);
QEL_RECORD_OFFSET(QelTextureRequest, renderState, 2080);
QEL_RECORD_OFFSET(QelTextureRequest, roundToPowerOfTwo, 2088);
QEL_RECORD_OFFSET(QelTextureRequest, keepTwoChannels, 2089);
QEL_RECORD_OFFSET(QelTextureRequest, alphaFirst, 2090);
QEL_RECORD_OFFSET(QelTextureRequest, forceFullUpdate, 2091);
QEL_RECORD_OFFSET(QelTextureRequest, expandToFourChannels, 2092);
QEL_RECORD_OFFSET(QelTextureRequest, topDownRows, 2093);
QEL_RECORD_OFFSET(QelTextureRequest, keepChannelPositions, 2094);
QEL_RECORD_OFFSET(QelTextureRequest, maxBitsPerChannel, 2096);
QEL_RECORD_OFFSET(QelTextureRequest, maxTexWidth, 2100);
QEL_RECORD_OFFSET(QelTextureRequest, maxTexHeight, 2104);
QEL_RECORD_OFFSET(QelTextureRequest, widthDivisor, 2108);
QEL_RECORD_OFFSET(QelTextureRequest, heightDivisor, 2112);
QEL_RECORD_OFFSET(QelTextureRequest, rawDataFlag, 2116);
QEL_RECORD_OFFSET(QelTextureRequest, horizontalSubRects, 2120);
QEL_RECORD_OFFSET(QelTextureRequest, verticalSubRects, 2124);
QEL_RECORD_OFFSET(QelTextureRequest, subRectIndex, 2128);
QEL_RECORD_OFFSET(QelTextureRequest, isSubRect, 2136);
QEL_RECORD_OFFSET(QelTextureRequest, uRange, 2140);
QEL_RECORD_OFFSET(QelTextureRequest, vRange, 2148);
QEL_RECORD_OFFSET(QelTextureRequest, flippedV, 2156);
QEL_RECORD_OFFSET(QelTextureRequest, fExactBitDepth, 2158);
QEL_RECORD_OFFSET(QelTextureRequest, mipLevel, 2160);
