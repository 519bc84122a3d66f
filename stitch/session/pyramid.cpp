// The reduced copies of each picture: made when it is loaded, fetched again when they were given up.
#include "platform/vector_code.h"
#include "stitch/session/rows.h"
#include "stitch/session/session.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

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

BlockOwner Halve(const CImage& source) {
    if (source.Width() < 2 || source.Height() < 2)
        throw CodedError(kStitchNoPicture);
    CImage half;
    half.Create(source.Width() / 2, source.Height() / 2);
    ForRows(0, half.Height(),
            [&](int y) { HalveRow(source.Row(2 * y), source.Row(2 * y + 1), half.Row(y), half.Width()); });
    return BlockOwner(half.Detach());
}

SIZE SizeOfPicture(const BlockOwner& block) {
    CImage picture;
    picture.Attach(block.get());
    if (!picture.IsRgb24())
        throw CodedError(kStitchNoPicture);
    return {picture.Width(), picture.Height()};
}

} // namespace

void StitchSession::LoadEntry(ImageEntry& entry, ProgressBand band) {
    ReportProgress(band.start);
    if (entry.path.empty())
        throw CodedError(kStitchNoPicture);
    BlockOwner picture;
    if (const int error = LoadHostPicture(entry.path.c_str(), picture))
        throw CodedError(error);
    if (!picture)
        return;
    const SIZE size = SizeOfPicture(picture);
    if (int64_t{size.cx >> coarsestLevel} * (size.cy >> coarsestLevel) > kLargestCoarsestArea)
        throw CodedError(kStitchNoPicture);
    entry.width = size.cx;
    entry.height = size.cy;
    largestWidth = std::max(largestWidth, entry.width);
    largestHeight = std::max(largestHeight, entry.height);
    entry.levels.resize(coarsestLevel + 1);
    entry.levels[0] = std::move(picture);

    // Each level gets half of what is left of the band.
    band.start = std::min(band.start + 2, band.end);
    for (int level = 1; level <= coarsestLevel; ++level) {
        ReportProgress(band.start);
        band.start = band.At(1, 2);
        GetLevel(entry, level);
        if (level == 2 && alignmentLevel == 2)
            entry.levels[1].reset();
    }
}

void* StitchSession::GetLevel(ImageEntry& entry, int level) {
    if (level < 0 || level >= std::ssize(entry.levels))
        throw CodedError(kStitchNoPicture);
    BlockOwner& held = entry.levels[level];
    if (held)
        return held.get();
    if (level > 0) {
        held = Halve(*LevelPicture(*this, entry, level - 1));
        return held.get();
    }
    BlockOwner picture;
    if (LoadHostPicture(entry.path.c_str(), picture) == kStitchNoMemory)
        throw std::bad_alloc();
    // The file may have changed since it was loaded first.
    if (const SIZE size = SizeOfPicture(picture); size.cx != entry.width || size.cy != entry.height)
        throw CodedError(kStitchNoPicture);
    held = std::move(picture);
    return held.get();
}

void StitchSession::FreeLevelOfAll(int level) {
    for (ImageEntry& entry : grid.entries)
        if (level < std::ssize(entry.levels))
            entry.levels[level].reset();
}

LevelPicture::LevelPicture(StitchSession& session, ImageEntry& entry, int level)
    : entry_(entry), level_(level) {
    picture_.Attach(session.GetLevel(entry, level));
    entry.fullPictureReaders += level == 0;
}

LevelPicture::~LevelPicture() {
    picture_.Free();
    if (level_ == 0 && --entry_.fullPictureReaders == 0)
        entry_.levels[0].reset();
}
