#pragma once

namespace ZYN {

// Runs once when a loop is stopped, while workers are still busy: it may only set flags that they
// read.
class OnAbortFunction {
public:
    virtual void onAbort() {}

protected:
    ~OnAbortFunction() = default;
};

} // namespace ZYN
