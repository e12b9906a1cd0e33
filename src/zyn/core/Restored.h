#pragma once

namespace ZYN {

// Puts a value back that is changed for a while.
template <class Value>
class Restored {
public:
    explicit Restored(Value* value) : mpValue(value), mSaved(*value) {}
    ~Restored() { *mpValue = mSaved; }
    Restored(const Restored&) = delete;
    Restored& operator=(const Restored&) = delete;

private:
    Value* const mpValue;
    const Value mSaved;
};

} // namespace ZYN
