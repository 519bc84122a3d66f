// A region that is copied with its owner.
#pragma once

#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"

#include <utility>

class Region {
public:
    Region() = default;
    // Takes over the handle: the destructor deletes it, so the caller must not.
    explicit Region(HRGN region) : region_(region) {}
    Region(const Region& other) {
        if (!other.region_)
            return;
        // CombineRgn needs an existing region to write to, hence the empty one first.
        region_ = CreateRectRgn(0, 0, 0, 0);
        CombineRgn(region_, other.region_, nullptr, RGN_COPY);
    }
    // The parameter is already a copy; after the swap it deletes the old handle.
    Region& operator=(Region other) noexcept {
        std::swap(region_, other.region_);
        return *this;
    }
    ~Region() {
        if (region_)
            DeleteObject(region_);
    }
    HRGN Get() const { return region_; }
    explicit operator bool() const { return region_ != nullptr; }

private:
    HRGN region_ = nullptr;
};
