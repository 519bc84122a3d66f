// The pictures of a stitch while the engine works. The engine asks for each of them several times, one after
// another, and only reads them. So the next ones are decoded on other cores meanwhile, and as many are kept
// as memory allows.
#pragma once

#include "app/decoding/upright_bitmap.h"
#include "outside/zelsys/zelsys.h"
#include "platform/errand.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

class PictureSupply {
public:
    // `paths` in the order in which they will probably be asked for, forwards or backwards; `room` is how
    // many may be held at once. Other paths are decoded when they are asked for.
    PictureSupply(std::vector<std::u16string> paths, size_t room);
    // What is still lent then belongs to the borrower.
    ~PictureSupply();

    // How many pictures of so many bytes this machine can spare the memory for.
    static size_t RoomFor(uint64_t pictureBytes);

    // 0, an ImagingError, or kDiskIsSilent.
    static constexpr int32_t kDiskIsSilent = 1;
    int32_t Lend(const std::u16string& path, HeapDib* dib, const Patience& patience);
    // False for a block that is not the supply's.
    bool TakeBack(HeapDib dib);
    // Starts on further pictures when cores have become free.
    void ReadAhead();
    // For when the engine needs the memory for its canvas.
    void HoldOnlyFew();
    // From now on, a picture that comes back is not expected to be asked for again.
    void BeginLastRound() { isLastRound_ = true; }

private:
    struct Decoded {
        HeapBlock dib;
        int32_t error = 0;
    };
    struct Picture {
        explicit Picture(const std::u16string& path) : path(path), decoder(path, Decode, path) {}

        const std::u16string path;
        Errand<Decoded> decoder;
        std::optional<Decoded> decoded; // once it was asked for
        bool isLent = false;
    };

    static Decoded Decode(const std::u16string& path);
    std::shared_ptr<Picture> Find(const std::u16string& path) const;
    std::shared_ptr<Picture> Start(const std::u16string& path);
    void MoveTo(size_t position);
    const std::u16string& Ahead(size_t steps) const;
    bool IsAhead(const std::u16string& path) const;
    void MakeRoom();

    const std::vector<std::u16string> paths_;
    size_t room_;
    const size_t few_;
    size_t position_ = 0; // of the picture last asked for
    bool goesBackwards_ = false, isLastRound_ = false, holdsFew_ = false;
    std::set<std::u16string> finished_; // in the last round
    std::vector<std::shared_ptr<Picture>> pictures_;
};
