// One of several renders that make a picture together, in this order: of its views, of the halves of
// a cut scene, or of the parts of a large tile.
#pragma once

struct QelViewShare {
    int number = 0;
    int count = 1;
};
