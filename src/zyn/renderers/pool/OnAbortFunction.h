#pragma once

namespace ZYN {

// Runs once when a loop is stopped. Workers are still busy then, so it may only set flags for them.
class OnAbortFunction {
public:
    virtual void onAbort() {}

protected:
    ~OnAbortFunction() = default;
};

} // namespace ZYN
