// Chooses the binder for a style.
#pragma once

#include <memory>

#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

// See-through materials may have to wait until all others are drawn.
enum class QelMaterialShare {
    kAll,
    kSolid,
    kSeeThrough,
    // The same in two steps, since what an image cuts out, such as leaves, is solid beside its
    // holes.
    kSolidParts,
    kSoftParts
};

// The pass must outlive the binder.
std::unique_ptr<QelMaterialBinder> QelMakeMaterialBinder(
    const QelPassInput& pass, const QelRenderMode& mode,
    QelMaterialShare share = QelMaterialShare::kAll);
