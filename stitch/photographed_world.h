// For tests: a host that hands photographs of the painted world to the engine.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "stitch/painted_world.h"
#include "stitch/session/host_callbacks.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <map>
#include <numbers>
#include <string>
#include <vector>

// A photograph's name doubles as its path. Its pixels are painted only when loadImage asks for
// that path, into a fresh block laid out as a bitmap header followed by its rows. The callbacks
// find this object through userData, so it must outlive their use, whereas the host's memory is
// counted in statics.
class PhotographedWorld : public PaintedWorld {
public:
    explicit PhotographedWorld(const std::vector<Photograph>& photographs) {
        for (const Photograph& photograph : photographs) {
            const std::u16string path(photograph.name.begin(), photograph.name.end());
            // When a name comes twice, the album keeps the later photograph, though both get a
            // path and a size.
            album_[path] = photograph;
            // The new units are zero and the copy fills at most 259 of the 260, so each path ends
            // in a zero.
            paths_.resize(paths_.size() + kPathUnits);
            path.copy(paths_.data() + paths_.size() - kPathUnits, kPathUnits - 1);
            sizes_.push_back({photograph.width, photograph.height});
        }
    }

    // Callbacks handed out earlier hold the address of this object, and a copy would not be what
    // they report to.
    PhotographedWorld(const PhotographedWorld&) = delete;
    // The engine keeps the callbacks of the last stitch.
    ~PhotographedWorld() { SetHost({}); }

    // In the order given; the engine may write a new order into the paths.
    char16_t* Paths() { return paths_.data(); }
    // These stay in the order of construction, even when the paths have been reordered.
    const ImageSize* Sizes() const { return sizes_.data(); }
    int Count() const { return int(sizes_.size()); }
    std::string Names() const {
        std::string names;
        // Goes from slot to slot in the buffer, so it tells the order that the paths have now.
        for (const char16_t* path = paths_.data(); path < paths_.data() + paths_.size(); path += kPathUnits) {
            names += names.empty() ? "" : " ";
            for (const char16_t* unit = path; *unit; ++unit)
                names += char(*unit);
        }
        return names;
    }

    StitchCallbacks Callbacks() {
        StitchCallbacks callbacks{};
        callbacks.userData = this;
        callbacks.progress = [](int32_t percent, int32_t* cancel, void* world) {
            auto& self = *static_cast<PhotographedWorld*>(world);
            self.reports.push_back(percent);
            // Only a report of 100 counts down: with throwAtEnd at 1 the first one passes and the
            // second throws. From -1 it moves away from 0.
            if (percent == 100 && self.throwAtEnd-- == 0)
                throw std::exception();
            *cancel = int(self.reports.size()) == self.cancelAt;
        };
        callbacks.loadImage = [](const char16_t* path, void** dib, void* world) {
            return static_cast<PhotographedWorld*>(world)->Develop(path, dib);
        };
        callbacks.releaseImage = [](void** dib, void*) {
            Free(*dib);
            *dib = nullptr;
        };
        callbacks.fetchResult = [](void* dib, void* world) {
            const std::vector<uint8_t>& shown = static_cast<PhotographedWorld*>(world)->shown;
            if (shown.empty())
                return int32_t{kStitchNoPicture};
            std::copy(shown.begin(), shown.end(), static_cast<uint8_t*>(dib));
            return int32_t{0};
        };
        // This callback gets no user data, so roomFor is static. With roomFor at 2, two calls get
        // a block and the third gets null.
        callbacks.allocate = [](uint32_t bytes) { return roomFor-- > 0 ? Allocate(bytes) : nullptr; };
        callbacks.lock = [](void* block) { return block; };
        callbacks.unlock = [](void*) { return 0; };
        callbacks.free = Free;
        return callbacks;
    }

    std::vector<int> reports;                  // every percentage that the engine told
    std::vector<uint8_t> shown;                // the block of the result that the host shows
    // Counted from 1 and by the size of reports, so clearing them starts the count again; -1 never
    // matches.
    int cancelAt = -1;                         // the number of the report that is answered with a cancel
    int throwAtEnd = -1;                       // after so many reports that a step has ended
    // Shared by all worlds, and pictures count here too, as Develop uses the same Allocate.
    static inline std::atomic<int> blocks = 0; // of the host's memory, not yet given back
    static inline std::atomic<int> roomFor = INT_MAX; // so many more blocks

private:
    static constexpr int kPathUnits = 260;

    static void* Allocate(size_t bytes) {
        ++blocks;
        return std::calloc(1, bytes);
    }
    static void Free(void* block) {
        --blocks;
        std::free(block);
    }

    int32_t Develop(const char16_t* path, void** dib) const {
        // Looks at roomFor without using it up: pictures fail once it is spent, but don't bring
        // that nearer.
        if (roomFor <= 0)
            return kStitchNoMemory;
        // An unknown path returns before anything is allocated and leaves dib untouched.
        const auto found = album_.find(path);
        if (found == album_.end())
            return 77;
        const int width = found->second.width, height = found->second.height;
        const int stride = RowStride(width);
        // Zeroed memory leaves the other header fields at 0, which for biCompression means
        // uncompressed pixels.
        auto* block = static_cast<uint8_t*>(Allocate(sizeof(BITMAPINFOHEADER) + size_t(stride) * height));
        auto* header = reinterpret_cast<BITMAPINFOHEADER*>(block);
        header->biSize = sizeof *header;
        header->biWidth = width;
        // A positive height says that the lowest row comes first, which is how Expose fills them.
        header->biHeight = height;
        header->biPlanes = 1;
        header->biBitCount = 24;
        Expose(found->second, block + sizeof *header, stride);
        *dib = block;
        return 0;
    }

    std::map<std::u16string, Photograph> album_;
    std::vector<char16_t> paths_;
    std::vector<ImageSize> sizes_;
};
