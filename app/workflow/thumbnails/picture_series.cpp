/*
 * Finds the run of pictures taken around an anchor: it gathers the entries like it, sorts their
 * indexes by capture time, walks outwards while the pauses stay short, and trims the farther end
 * down to the wanted number.
 */
#include "app/workflow/thumbnails/picture_series.h"

#include "app/shell/base/paths.h"

#include <algorithm>

namespace {

constexpr int64_t kLongestPause = 40;   // seconds
constexpr ptrdiff_t kLongestChain = 50; // to each side, with the anchor

bool IsLike(const PictureEntry& a, const PictureEntry& b) {
    return a.info.captureTime != 0 && a.info.model == b.info.model && a.info.width == b.info.width &&
           a.info.height == b.info.height && a.info.orientation == b.info.orientation &&
           FindExtension(a.path) == FindExtension(b.path);
}

} // namespace

std::vector<int32_t> FindSeries(std::span<const PictureEntry* const> entries, int32_t anchor, int32_t most) {
    if (anchor < 0 || anchor >= std::ssize(entries) || !entries[anchor] ||
        entries[anchor]->info.captureTime == 0)
        return {};
    std::vector<int32_t> alike;
    for (int32_t i = 0; i < std::ssize(entries); ++i)
        if (entries[i] && IsLike(*entries[i], *entries[anchor]))
            alike.push_back(i);
    // Stable, so pictures with the same capture time keep the order of the entries.
    std::ranges::stable_sort(alike, {}, [&](int32_t i) { return entries[i]->info.captureTime; });
    const auto timeAt = [&](ptrdiff_t position) { return entries[alike[position]]->info.captureTime; };

    const ptrdiff_t middle = std::ranges::find(alike, anchor) - alike.begin();
    ptrdiff_t first = middle, last = middle;
    // Pauses are measured between neighbours, not from the anchor: times 0, 30 and 60 form one
    // chain, though its ends lie 60 seconds apart.
    while (first > 0 && middle - first + 1 < kLongestChain &&
           timeAt(first) - timeAt(first - 1) <= kLongestPause)
        --first;
    while (last + 1 < std::ssize(alike) && last - middle + 1 < kLongestChain &&
           timeAt(last + 1) - timeAt(last) <= kLongestPause)
        ++last;
    // Of two that are equally far the later one stays.
    while (last - first >= std::max(most, 1)) {
        // With the anchor at 100 and the ends at 70 and 120, 30 >= 20 drops the first. The anchor
        // itself is never dropped, even when `most` is 0.
        const bool dropsFirst = first < middle && (last == middle || timeAt(middle) - timeAt(first) >=
                                                                         timeAt(last) - timeAt(middle));
        dropsFirst ? ++first : --last;
    }
    return {alike.begin() + first, alike.begin() + last + 1};
}
