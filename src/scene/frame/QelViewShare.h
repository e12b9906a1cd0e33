// One of several views that are drawn one by one, in this order, and mixed in memory.
#pragma once

struct QelViewShare {
    int number = 0;
    int count = 1;
};
