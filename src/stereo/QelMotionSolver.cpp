/*
 * Estimates the motion between two views on construction and then warps them to any time asked
 * for. The settings pass through a host object, which also holds the views, while the flow object
 * does the computing. Masks are checked against the views before the host sees them, and the
 * host's "useMask" then decides which kind of estimate is made.
 */
#include "stereo/QelMotionSolver.h"

#include "base/QelAssert.h"

namespace {

// Describes the pixels without owning them, so the picture must outlive the use of the result. It
// must not be null.
QelMotionImage View(const QelSharedPicture& picture) {
    return {picture->width, picture->height, picture->bitsPerChannel, picture->pixels.data(),
            picture->RowBytes()};
}

bool IsLike(const QelViewPicture& a, const QelViewPicture& b) {
    return a.width == b.width && a.height == b.height && a.bitsPerChannel == b.bitsPerChannel;
}

// Nothing for masks that don't fit.
QelMotionClip MasksFor(const QelMotionClip& views, const QelMotionClip& masks) {
    // An incomplete pair passes as fitting, which also keeps null masks from being dereferenced.
    const bool fit =
        !masks.IsValid() || (IsLike(*masks.left, *views.left) && IsLike(*masks.right, *views.left));
    return QEL_ASSERT(fit, "The masks differ from the views in size or depth") ? masks
                                                                               : QelMotionClip();
}

} // namespace

// Both views must be there, as they are read without a check.
QelMotionSolver::QelMotionSolver(const QelMotionClip& views, const QelMotionClip& masks)
    : fHost(QelMakeStereoHost(views, MasksFor(views, masks))) {
    const QelMotionSettings settings = QelReadMotionSettings(fHost);
    const QelMotionImage left = View(views.left), right = View(views.right);
    if (!fHost.Get<bool>("useMask", 0)) {
        fFlow = std::make_unique<QelMotionFlow>(left, right, settings);
        return;
    }
    // Reached only if the masks were complete and fitted, so both pointers are set.
    const QelMotionMasks foreground = {View(masks.left), View(masks.right)};
    fFlow = std::make_unique<QelMotionFlow>(left, right, foreground, settings);
}

// Writes the time into the host, so calls on one solver must not overlap. Each call returns a new
// picture that callers may keep.
QelSharedPicture QelMotionSolver::Interpolate(double time) {
    fHost.Change("timingFrame", time);
    const QelViewPicture& left = *fHost.GetClip("Source").left;
    const auto picture =
        std::make_shared<QelViewPicture>(left.width, left.height, left.bitsPerChannel);
    fFlow->Interpolate(float(fHost.Get<double>("timingFrame", time)), picture->pixels.data(),
                       picture->RowBytes());
    return picture;
}
