// The pictures of a stitch while the engine works. The engine asks for each of them several times, one after
// another, and only reads them. So the next ones are decoded on other cores meanwhile, and as many are kept
// as memory allows.
#pragma once

#include "app/decoding/upright_bitmap.h"
#include "outside/zelsys/zelsys.h"
#include "platform/background_threads.h"

#include <atomic>
#include <functional>
#include <future>
#include <memory>
#include <set>
#include <string>
#include <vector>

class PictureSupply {
public:
    // `paths` in the order in which they will probably be asked for, forwards or backwards; `room` is how
    // many may be held at once. Other paths are decoded when they are asked for. `patience` is for disks that
    // don't answer.
    PictureSupply(std::vector<std::u16string> paths, size_t room,
                  std::chrono::seconds patience = kLongPatience);
    // What is still lent then belongs to the borrower. Decoders whose disk is silent are left to themselves.
    ~PictureSupply();

    // How many pictures of so many bytes this machine can spare the memory for.
    static size_t RoomFor(uint64_t pictureBytes);

    // 0 or an ImagingError, which also ends the waiting for a disk that doesn't answer any more. While it
    // waits it keeps asking whether to go on.
    int32_t Lend(const std::u16string& path, HeapDib* dib, const std::function<bool()>& goOn);
    // False for a block that is not the supply's.
    bool TakeBack(HeapDib dib);
    // Starts on further pictures when cores have become free.
    void ReadAhead();
    // For when the engine needs the memory for its canvas.
    void HoldOnlyFew();
    // From now on, a picture that comes back is not expected to be asked for again.
    void BeginLastRound() { isLastRound_ = true; }

private:
    struct Picture {
        std::u16string path;
        bool isLent = false;
        std::atomic<bool> isDropped = false;
        HeapBlock dib; // these two are the decoder's until it is done
        int32_t error = 0;
        std::promise<void> done;
        std::future<void> decoding = done.get_future();

        bool IsDone() const;
    };

    std::shared_ptr<Picture> Find(const std::u16string& path) const;
    std::shared_ptr<Picture> Start(const std::u16string& path);
    void MoveTo(size_t position);
    const std::u16string& Ahead(size_t steps) const;
    bool IsAhead(const std::u16string& path) const;
    void MakeRoom();

    const std::vector<std::u16string> paths_;
    size_t room_;
    const std::chrono::seconds patience_;
    size_t position_ = 0; // of the picture last asked for
    bool goesBackwards_ = false, isLastRound_ = false;
    std::set<std::u16string> finished_;              // in the last round
    std::vector<std::shared_ptr<Picture>> pictures_; // each shared with its decoder
};
