// The reduced copies of each picture: made when it is loaded, fetched again when they were given up.
#include "platform/vector_code.h"
#include "stitch/session/rows.h"
#include "stitch/session/session.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr int kRowsPerStrip = 64;

// The smallest picture decides how many levels there are. One that has more pixels than this left at the
// coarsest is too large to match it, and the search would take hours.
constexpr int64_t kLargestCoarsestArea = 240 * 240;

// Each pixel is the rounded mean of 2 x 2; an odd last column or row is left out. It is quicker to work out
// the means at every column, side by side, and to take every second one.
VECTOR_CODE void HalveRow(const uint8_t* upper, const uint8_t* lower, uint8_t* target, int width) {
    constexpr int kStretch = 256; // pixels
    uint8_t means[6 * kStretch];
    for (int done = 0; done < width; done += kStretch) {
        const int count = std::min(width - done, kStretch);
        const uint8_t *a = upper + 6 * done, *b = lower + 6 * done;
        for (int i = 0; i < 6 * count - 3; ++i)
            means[i] = uint8_t((a[i] + a[i + 3] + b[i] + b[i + 3] + 2) / 4);
        for (int x = 0; x < count; ++x, target += 3)
            std::memcpy(target, means + 6 * x, 3);
    }
}

// The band is null where nobody is to hear of it.
int Halve(void* block, CImage& half, const ProgressBand* band) {
    CImage source;
    if (source.Attach(block) != 0 || source.Lock() != 0)
        return kStitchNoPicture;
    if (source.Width() < 2 || source.Height() < 2)
        return kStitchNoPicture;
    if (half.Create(source.Width() / 2, source.Height() / 2) != 0 || half.Lock() != 0)
        return kStitchNoMemory;
    const bool done = ForRows(0, half.Height(), kRowsPerStrip, band, [&](int y) {
        HalveRow(source.Row(2 * y), source.Row(2 * y + 1), half.Row(y), half.Width());
    });
    half.Unlock();
    return done && (!band || ReportProgress(band->end)) ? 0 : kStitchCancelled;
}

} // namespace

int StitchSession::LoadEntry(ImageEntry& entry, ProgressBand band) {
    if (!ReportProgress(band.start))
        return kStitchCancelled;
    if (entry.path.empty())
        return kStitchNoPicture;
    void* block = nullptr;
    if (const int error = LoadHostPicture(entry.path.c_str(), &block); error != 0)
        return error;
    if (!block)
        return 0;
    entry.levels.assign(coarsestLevel + 1, nullptr);
    entry.levels[0] = block;

    const auto build = [&]() -> int {
        int start = std::min(band.start + 2, band.end);
        if (!ReportProgress(start))
            return kStitchCancelled;
        CImage picture;
        if (picture.Attach(block) != 0 || !picture.IsRgb24())
            return kStitchNoPicture;
        entry.width = picture.Width();
        entry.height = picture.Height();
        largestWidth = std::max(largestWidth, entry.width);
        largestHeight = std::max(largestHeight, entry.height);
        if (int64_t{entry.width >> coarsestLevel} * (entry.height >> coarsestLevel) > kLargestCoarsestArea)
            return kStitchNoPicture;

        // Each level gets half of what is left of the band.
        for (int level = 1; level <= coarsestLevel; ++level) {
            const int end = start + (band.end - start) / 2;
            const ProgressBand share{start, end};
            CImage half;
            if (const int error = Halve(entry.levels[level - 1], half, &share); error != 0)
                return error;
            entry.levels[level] = half.Detach();
            start = end;
            if (level == 1)
                FreeLevel(entry, 0);
            if (level == 2 && alignmentLevel == 2)
                FreeLevel(entry, 1);
        }
        return ReportProgress(band.end) ? 0 : kStitchCancelled;
    };
    const int error = build();
    if (error != 0)
        FreeLevels(entry);
    return error;
}

void* StitchSession::GetLevel(ImageEntry& entry, int level) {
    if (level < 0 || level >= static_cast<int>(entry.levels.size()))
        return nullptr;
    void*& held = entry.levels[level];
    if (held)
        return held;
    if (level == 0) {
        void* block = nullptr;
        if (LoadHostPicture(entry.path.c_str(), &block) != 0 || !block)
            return nullptr;
        CImage picture;
        // The file may have changed since it was loaded first.
        if (picture.Attach(block) != 0 || !picture.IsRgb24() || picture.Width() != entry.width ||
            picture.Height() != entry.height) {
            ReleaseHostPicture(block);
            return nullptr;
        }
        return held = block;
    }
    const bool hadFullPicture = entry.levels[0] != nullptr;
    void* source = GetLevel(entry, level - 1);
    CImage half;
    if (source && Halve(source, half, nullptr) == 0)
        held = half.Detach();
    if (!hadFullPicture)
        FreeLevel(entry, 0);
    return held;
}

void StitchSession::FreeLevel(ImageEntry& entry, int level) {
    if (level < 0 || level >= static_cast<int>(entry.levels.size()))
        return;
    void* block = std::exchange(entry.levels[level], nullptr);
    if (level == 0)
        ReleaseHostPicture(block);
    else
        FreeBlock(block);
}

void StitchSession::FreeLevelOfAll(int level) {
    for (ImageEntry& entry : grid.entries)
        FreeLevel(entry, level);
}

void StitchSession::FreeLevels(ImageEntry& entry) {
    for (int level = 0; level < static_cast<int>(entry.levels.size()); ++level)
        FreeLevel(entry, level);
    entry.levels.clear();
}

LevelPicture::LevelPicture(StitchSession& session, ImageEntry& entry, int level)
    : session_(session), entry_(entry), level_(level) {
    entry.fullPictureReaders += level == 0;
    void* block = session.GetLevel(entry, level);
    if (!block || picture_.Attach(block) != 0 || picture_.Lock() != 0)
        error_ = kStitchNoPicture;
}

LevelPicture::~LevelPicture() {
    picture_.Free();
    if (level_ == 0 && --entry_.fullPictureReaders == 0)
        session_.FreeLevel(entry_, 0);
}
