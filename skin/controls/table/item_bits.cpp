#include "skin/controls/table/item_bits.h"

#include <bit>

void ItemBits::Set(int32_t index, bool on) {
    if (Get(index) == on)
        return;
    words_[static_cast<size_t>(index) / 64] ^= uint64_t{1} << (static_cast<uint32_t>(index) % 64);
    set_ += on ? 1 : -1;
}

int32_t ItemBits::Next(int32_t index) const {
    if (!set_ || index >= size_)
        return -1;
    size_t at = static_cast<size_t>(index) / 64;
    uint64_t word = words_[at] & ~uint64_t{0} << (static_cast<uint32_t>(index) % 64);
    while (!word) {
        if (++at == words_.size())
            return -1;
        word = words_[at];
    }
    return static_cast<int32_t>(at * 64) + std::countr_zero(word);
}

int32_t ItemBits::Last() const {
    for (size_t at = set_ ? words_.size() : 0; at--;)
        if (words_[at])
            return static_cast<int32_t>(at * 64) + 63 - std::countl_zero(words_[at]);
    return -1;
}

void ItemBits::Insert(int32_t index) {
    if (size_++ % 64 == 0)
        words_.push_back(0);
    const size_t first = static_cast<size_t>(index) / 64;
    for (size_t at = words_.size() - 1; at > first; at--)
        words_[at] = words_[at] << 1 | words_[at - 1] >> 63;
    const uint64_t below = (uint64_t{1} << (static_cast<uint32_t>(index) % 64)) - 1;
    uint64_t& word = words_[first];
    word = (word & below) | (word & ~below) << 1;
}

void ItemBits::Erase(int32_t index) {
    Set(index, false);
    const size_t first = static_cast<size_t>(index) / 64;
    const uint64_t below = (uint64_t{1} << (static_cast<uint32_t>(index) % 64)) - 1;
    uint64_t& word = words_[first];
    word = (word & below) | (word >> 1 & ~below);
    for (size_t at = first + 1; at < words_.size(); at++) {
        words_[at - 1] |= words_[at] << 63;
        words_[at] >>= 1;
    }
    if (--size_ % 64 == 0)
        words_.pop_back();
}

void ItemBits::Clear() {
    *this = {};
}

void ItemBits::Fill(int32_t count) {
    if (!set_ && size_ == count)
        return;
    words_.assign((static_cast<size_t>(count) + 63) / 64, 0);
    size_ = count;
    set_ = 0;
}
