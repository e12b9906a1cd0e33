// One of several renders that make a picture together, in this order: of its views, of the halves
// of a cut scene, of the parts of a large tile, or of the passes that a picture gets in one call.
#pragma once

struct QelRenderShare {
    int number = 0;
    int count = 1;

    // The place among all, if each of them is made of several and this one has come to `part`.
    QelRenderShare At(const QelRenderShare& part) const {
        return {number * part.count + part.number, count * part.count};
    }
};
