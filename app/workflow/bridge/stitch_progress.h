// Folds the passes of the engine, each of which counts from 0 to 100, into one bar.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

class StitchProgress {
public:
    // Where the passes begin on the bar, and where the last one ends.
    explicit StitchProgress(std::vector<int32_t> marks) : marks_(std::move(marks)), value_(marks_.front()) {}

    // A 0 after the bar has moved begins the next pass.
    void Report(int32_t percent) {
        percent = std::clamp(percent, 0, 100);
        if (percent == 0 && value_ > marks_[pass_] && !IsInLastPass())
            ++pass_;
        value_ = std::max(value_, marks_[pass_] + (marks_[pass_ + 1] - marks_[pass_]) * percent / 100);
    }
    int32_t Value() const { return value_; }
    bool IsInFirstPass() const { return pass_ == 0; }
    bool IsInLastPass() const { return pass_ + 2 >= marks_.size(); }

private:
    std::vector<int32_t> marks_;
    size_t pass_ = 0;
    int32_t value_;
};
