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
    kWithHoles // of what is see-through: solid but for what an image cuts out
};

// The pass must outlive the binder.
std::unique_ptr<QelMaterialBinder> QelMakeMaterialBinder(
    const QelPassInput& pass, const QelRenderMode& mode,
    QelMaterialShare share = QelMaterialShare::kAll);
