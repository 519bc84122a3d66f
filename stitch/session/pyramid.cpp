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
void* Halve(const CImage& source, const ProgressBand* band) {
    if (source.Width() < 2 || source.Height() < 2)
        throw CodedError(kStitchNoPicture);
    CImage half;
    half.Create(source.Width() / 2, source.Height() / 2);
    half.Lock();
    ForRows(0, half.Height(), kRowsPerStrip, band,
            [&](int y) { HalveRow(source.Row(2 * y), source.Row(2 * y + 1), half.Row(y), half.Width()); });
    if (band)
        ReportProgress(band->end);
    return half.Detach();
}

SIZE SizeOfPicture(void* block) {
    CImage picture;
    picture.Attach(block);
    if (!picture.IsRgb24())
        throw CodedError(kStitchNoPicture);
    return {picture.Width(), picture.Height()};
}

} // namespace

void StitchSession::LoadEntry(ImageEntry& entry, ProgressBand band) {
    ReportProgress(band.start);
    if (entry.path.empty())
        throw CodedError(kStitchNoPicture);
    HostPicture picture;
    if (const int error = LoadHostPicture(entry.path.c_str(), picture))
        throw CodedError(error);
    if (!picture)
        return;
    entry.levels.assign(coarsestLevel + 1, nullptr);
    entry.levels[0] = picture.release();
    try {
        BuildLevels(entry, {std::min(band.start + 2, band.end), band.end});
    } catch (...) {
        FreeLevels(entry);
        throw;
    }
}

void StitchSession::BuildLevels(ImageEntry& entry, ProgressBand band) {
    ReportProgress(band.start);
    const SIZE size = SizeOfPicture(entry.levels[0]);
    entry.width = size.cx;
    entry.height = size.cy;
    largestWidth = std::max(largestWidth, entry.width);
    largestHeight = std::max(largestHeight, entry.height);
    if (int64_t{entry.width >> coarsestLevel} * (entry.height >> coarsestLevel) > kLargestCoarsestArea)
        throw CodedError(kStitchNoPicture);

    // Each level gets half of what is left of the band.
    for (int level = 1; level <= coarsestLevel; ++level) {
        const ProgressBand share{band.start, band.start + (band.end - band.start) / 2};
        entry.levels[level] = Halve(*LevelPicture(*this, entry, level - 1), &share);
        band.start = share.end;
        if (level == 2 && alignmentLevel == 2)
            FreeLevel(entry, 1);
    }
    ReportProgress(band.end);
}

void* StitchSession::GetLevel(ImageEntry& entry, int level) {
    if (level < 0 || level >= static_cast<int>(entry.levels.size()))
        throw CodedError(kStitchNoPicture);
    void*& held = entry.levels[level];
    if (held)
        return held;
    if (level == 0) {
        HostPicture picture;
        if (LoadHostPicture(entry.path.c_str(), picture) == kStitchNoMemory)
            throw std::bad_alloc();
        // The file may have changed since it was loaded first.
        if (const SIZE size = SizeOfPicture(picture.get()); size.cx != entry.width || size.cy != entry.height)
            throw CodedError(kStitchNoPicture);
        return held = picture.release();
    }
    return held = Halve(*LevelPicture(*this, entry, level - 1), nullptr);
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
    entry.keypoints.clear();
}

LevelPicture::LevelPicture(StitchSession& session, ImageEntry& entry, int level)
    : session_(session), entry_(entry), level_(level) {
    picture_.Attach(session.GetLevel(entry, level));
    entry.fullPictureReaders += level == 0;
}

LevelPicture::~LevelPicture() {
    picture_.Free();
    if (level_ == 0 && --entry_.fullPictureReaders == 0)
        session_.FreeLevel(entry_, 0);
}
