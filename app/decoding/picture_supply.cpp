/*
 * Decodes the pictures of a list ahead of the one last asked for and lends out their bitmaps. Lend
 * moves the position, drops what is no longer ahead, waits for the wanted picture and uses the
 * waiting time to start others; TakeBack makes a block free to be dropped or lent again. Only
 * Decode runs elsewhere and it touches no member, so the list of pictures has no lock, and calls
 * must not overlap.
 */
#include "app/decoding/picture_supply.h"

#include "app/decoding/upright_bitmap.h"
#include "platform/system/memory.h"
#include "platform/system/system.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace {

constexpr uint64_t kMostBytesHeld = uint64_t{1536} << 20;
constexpr uint64_t kShareOfMemory = 6;
// All but JPEG pictures take twice their size while they are decoded.
constexpr unsigned kMostDecoders = 6;
constexpr size_t kFew = 5;
constexpr size_t kShareForFew = 6; // of the room: many small pictures take as little as a few large ones

} // namespace

// The size is taken from `paths_`, which is declared first and so already filled; `paths` is empty
// by then. With no paths the room is 0, which keeps Ahead from dividing by zero. A room of 60
// gives 10 for the few, a room of 12 gives 5.
PictureSupply::PictureSupply(std::vector<std::u16string> paths, size_t room)
    : paths_(std::move(paths)), room_(std::min(room, paths_.size())),
      few_(std::max(kFew, room / kShareForFew)) {
    KeepFreedMemory(); // the engine takes and frees much of it
    ReadAhead();
}

PictureSupply::~PictureSupply() {
    // The borrower frees a lent block, so it must be released before the entries go. Only decoded
    // pictures are ever lent, so `decoded` is there.
    for (const auto& picture : pictures_)
        if (picture->isLent)
            picture->decoded->dib.Release();
    pictures_.clear();
    ReturnFreedMemory();
}

size_t PictureSupply::RoomFor(uint64_t pictureBytes) {
    MEMORYSTATUS memory{};
    GlobalMemoryStatus(&memory);
    const uint64_t bytes = std::min<uint64_t>(memory.dwTotalPhys / kShareOfMemory, kMostBytesHeld);
    // With 16 GB the limit of 1536 MB applies, which holds 22 pictures of 72,000,000 bytes. At
    // least two are allowed even on a small machine, and a size of 0 counts as 1.
    return std::max<uint64_t>(bytes / std::max<uint64_t>(pictureBytes, 1), 2);
}

int32_t PictureSupply::Lend(const std::u16string& path, HeapDib* dib, const Patience& patience) {
    if (const auto at = std::ranges::find(paths_, path); at != paths_.end())
        MoveTo(at - paths_.begin());
    // After the move, because what may go is judged from the new position.
    MakeRoom();
    std::shared_ptr<Picture> picture = Find(path);
    // Every loan has a block of its own, so that it is freed once whoever frees it.
    if (!picture || picture->isLent)
        picture = Start(path);
    // Only now, so that the wanted picture is counted among those at work before others are
    // started.
    ReadAhead();
    if (!picture->decoded) {
        bool isWanted = true;
        // Starting others can move the entries of `pictures_`, but `picture` shares ownership and
        // stays valid. `isWanted` later tells a cancelled wait from one that took too long.
        const auto goOn = [&] {
            ReadAhead();
            return isWanted = !patience.goOn || patience.goOn();
        };
        picture->decoded = picture->decoder.Wait({patience.time, goOn});
        if (!picture->decoded) {
            std::erase(pictures_, picture);
            return isWanted ? kDiskIsSilent : int32_t{kImagingCancelled};
        }
    }
    *dib = picture->decoded->dib.Handle();
    // A failed picture has no block and is not lent. While its entry is kept, asking again gives
    // the same error without decoding.
    picture->isLent = bool(picture->decoded->dib);
    return picture->decoded->error;
}

bool PictureSupply::TakeBack(HeapDib dib) {
    const auto lent = std::ranges::find_if(pictures_, [&](const auto& picture) {
        return picture->isLent && picture->decoded->dib.Handle() == dib;
    });
    if (lent == pictures_.end())
        return false;
    (*lent)->isLent = false;
    // Noted before room is made, so that the picture is dropped at once and not read ahead again.
    if (isLastRound_)
        finished_.insert((*lent)->path);
    MakeRoom();
    return true;
}

void PictureSupply::ReadAhead() {
    // The number of cores may be reported as 0, which counts as one.
    const ptrdiff_t decoders = std::clamp(std::thread::hardware_concurrency(), 1u, kMostDecoders);
    ptrdiff_t atWork =
        std::ranges::count_if(pictures_, [](const auto& picture) { return !picture->decoder.HasEnded(); });
    for (size_t i = 0; i < room_ && atWork < decoders; ++i) {
        const std::u16string& path = Ahead(i);
        if (!Find(path) && !finished_.contains(path)) {
            Start(path);
            ++atWork;
        }
    }
}

std::shared_ptr<PictureSupply::Picture> PictureSupply::Find(const std::u16string& path) const {
    const auto found =
        std::ranges::find_if(pictures_, [&](const auto& picture) { return picture->path == path; });
    return found == pictures_.end() ? nullptr : *found;
}

PictureSupply::Decoded PictureSupply::Decode(const std::u16string& path) {
    Decoded decoded;
    decoded.dib = LoadUprightDib(path, &decoded.error);
    return decoded;
}

std::shared_ptr<PictureSupply::Picture> PictureSupply::Start(const std::u16string& path) {
    return pictures_.emplace_back(std::make_shared<Picture>(path));
}

void PictureSupply::HoldOnlyFew() {
    room_ = std::min(room_, few_);
    MakeRoom();
    if (!std::exchange(holdsFew_, true))
        ReturnFreedMemory();
}

// A series that was taken from right to left is stitched from its end.
void PictureSupply::MoveTo(size_t position) {
    // Only a step to a neighbour tells the direction: from 5 to 4 means backwards. A jump or a
    // repeated request leaves it as it was.
    if (position + 1 == position_ || position == position_ + 1)
        goesBackwards_ = position < position_;
    position_ = position;
}

const std::u16string& PictureSupply::Ahead(size_t steps) const {
    // The list is a ring. With 10 paths, position 2 and 4 steps backwards, (2 + 10 - 4) % 10 gives
    // 8. Adding the size first keeps the unsigned sum from going below zero.
    return paths_[(position_ + (goesBackwards_ ? paths_.size() - steps : steps)) % paths_.size()];
}

bool PictureSupply::IsAhead(const std::u16string& path) const {
    for (size_t steps = 0; steps < room_; ++steps)
        if (Ahead(steps) == path)
            return !finished_.contains(path);
    return false;
}

void PictureSupply::MakeRoom() {
    // Lent pictures and those still being decoded stay, even if not ahead, so more than `room_`
    // can be held for a while. A later call drops them.
    std::erase_if(pictures_, [&](const auto& picture) {
        return !picture->isLent && picture->decoder.HasEnded() && !IsAhead(picture->path);
    });
}
