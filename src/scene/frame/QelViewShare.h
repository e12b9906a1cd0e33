// One of several renders that make a picture together, in this order: of its views, of the halves
// of a cut scene, of the parts of a large tile, or of the passes that a picture gets in one call.
#pragma once

struct QelViewShare {
    int number = 0;
    int count = 1;
};
