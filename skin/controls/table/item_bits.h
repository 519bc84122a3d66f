// Private: one bit for each item of a table. Finding the next set bit looks at 64 items at a time.
#pragma once

#include <cstdint>
#include <stddef.h>
#include <vector>

class ItemBits {
public:
    bool Get(int32_t index) const {
        return words_[static_cast<size_t>(index) / 64] >> (static_cast<uint32_t>(index) % 64) & 1;
    }
    void Set(int32_t index, bool on);
    int32_t Count() const { return set_; }

    // The first set bit at or behind the index, or -1; the last set bit, or -1.
    int32_t Next(int32_t index) const;
    int32_t Last() const;

    // The items behind move by one.
    void Insert(int32_t index);
    void Erase(int32_t index);
    void Clear();
    // So many items, none of them set.
    void Fill(int32_t count);

private:
    std::vector<uint64_t> words_;
    int32_t size_ = 0;
    int32_t set_ = 0;
};
