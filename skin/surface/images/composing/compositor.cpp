/*
 * Splits a target rectangle into pieces in which each examined layer keeps one kind, and calls
 * back once for each piece that has something to lock. Run takes a start point, PieceAt finds how
 * far the piece reaches from there, Draw locks the layers around the callback, and Remember notes
 * where drawing must go on below. PieceAt has to come before Draw, because it fills the layer
 * states and lowest_ that Draw reads.
 */
#include "skin/surface/images/composing/compositor.h"

#include "skin/engine/messages.h"

#include <algorithm>
#include <vector>

namespace {

// Made for a single call: it refers to the caller's list of layers without copying it, so the list
// must outlive Run.
class Compositor {
public:
    Compositor(std::span<const LayerEntry> layers, const RECT& target, LayerCallback callback, void* user)
        : entries_(layers), target_(target), callback_(callback), user_(user), layers_(layers.size()),
          spans_(layers.size()) {}

    void Run();

private:
    struct Layer {
        POINT point; // the start of the piece in the image's coordinates
        RunKind kind = RunKind::kNone;
        SpanExtra extra;
        bool isLocked = false;
    };

    RECT PieceAt(POINT start);
    int32_t Examine(int index, POINT start, int32_t width);
    void Draw(const RECT& piece);
    bool Lock(int index, LayerSpan* span);
    void Remember(const RECT& piece);

    const std::span<const LayerEntry> entries_;
    const RECT target_;
    const LayerCallback callback_;
    void* const user_;
    std::vector<Layer> layers_;
    std::vector<LayerSpan> spans_;
    int lowest_ = 0; // the lowest layer that was examined for the piece
    // Where the pieces below those already drawn start, the topmost and then leftmost last.
    std::vector<POINT> pending_;
};

void Compositor::Run() {
    POINT at = {target_.left, target_.top};
    // Pieces are taken from left to right until the right edge, then from the topmost open point.
    // As pending_ is sorted, a point at the bottom edge means that the others lie there too, and
    // the loop can end.
    while (at.x >= target_.left && at.x < target_.right && at.y >= target_.top && at.y < target_.bottom) {
        const RECT piece = PieceAt(at);
        if (piece.left < piece.right && piece.top < piece.bottom) {
            Draw(piece);
            Remember(piece);
            if (piece.right < target_.right) {
                at.x = piece.right;
                continue;
            }
        }
        // An empty piece also leads here. It means that the place right of the last piece was
        // drawn earlier.
        if (pending_.empty())
            return;
        at = pending_.back();
        pending_.pop_back();
    }
}

int32_t Compositor::Examine(int index, POINT start, int32_t width) {
    Layer& layer = layers_[index];
    const LayerEntry& entry = entries_[index];
    layer.point = {start.x - entry.x, start.y - entry.y};
    layer.kind = RunKind::kNone;
    if (!entry.image)
        return width;
    int32_t length = 0;
    layer.kind = Send(entry.image, kImageVisibleRun, &layer.point, &length);
    // A layer that shows nothing puts no limit on the width. The others can only make it smaller,
    // so what was found for the layers above still holds.
    return layer.kind == RunKind::kNone ? width : std::min(width, length);
}

RECT Compositor::PieceAt(POINT start) {
    int32_t width = target_.right - start.x;
    // The search goes from the top down and stops at the first opaque layer. The layer just under
    // it is still examined, since an opaque alpha needs the colours of its pair.
    for (lowest_ = static_cast<int>(entries_.size()) - 1; lowest_ >= 0; lowest_--) {
        width = Examine(lowest_, start, width);
        if (layers_[lowest_].kind == RunKind::kOpaque) {
            if (lowest_ > 0)
                width = Examine(--lowest_, start, width);
            break;
        }
    }
    lowest_ = std::max(lowest_, 0);

    // Rows are asked for only now that the width is final, because a wider run might hold for
    // fewer rows.
    int32_t height = target_.bottom - start.y;
    for (int i = static_cast<int>(entries_.size()) - 1; i >= lowest_; i--) {
        Layer& layer = layers_[i];
        layer.extra = {};
        layer.extra.access = entries_[i].access;
        RunInfo info = {};
        RunQuery query = {&layer.point, width, &info, &layer.extra};
        if (entries_[i].image && Send(entries_[i].image, kImageVisibleRows, 0, &query))
            height = std::min(height, info.rows);
    }
    RECT piece = {start.x, start.y, start.x + width, start.y + height};
    // Further to the right the rows may be drawn already.
    for (POINT next : pending_)
        if (next.y > piece.top && next.x >= piece.left && next.x < piece.right)
            piece.right = next.x;
    return piece;
}

bool Compositor::Lock(int index, LayerSpan* span) {
    const LayerEntry& entry = entries_[index];
    Layer& layer = layers_[index];
    PixelSpan pixels = {};
    PixelAccess access = {&pixels, &layer.point, &layer.extra, entry.access};
    if (!entry.image || !Send(entry.image, kImageLock, 0, &access))
        return false;
    // The mark is set as soon as a lock succeeds, so Draw also unlocks a colour layer whose alpha
    // could not be locked.
    layer.isLocked = true;
    *span = {entry.image,  pixels.pixels,          pixels.stride,
             pixels.value, layer.extra.tileOffset, layer.extra.tileSize};
    return true;
}

void Compositor::Draw(const RECT& piece) {
    const int count = static_cast<int>(entries_.size());
    // Seven layers give 6, with one layer to draw on, and six give 4, with two.
    const int below = count - (count % 2 ? 1 : 2); // the layers under what is drawn on
    std::fill(spans_.begin(), spans_.end(), LayerSpan{});
    // The pairs that show end right below the target, in their order; empty ones lie under them.
    int free = below;
    // Pairs are taken from the top and packed upwards. With below at 6, a transparent pair at 4 is
    // skipped and an opaque one at 2 moves to 4. Slots 0 to 3 stay empty, which the callback
    // recognises by their null image.
    for (int pair = below - 2; pair >= 0 && pair >= lowest_; pair -= 2) {
        const RunKind alpha = layers_[pair + 1].kind;
        if (alpha == RunKind::kNone || alpha == RunKind::kTransparent)
            continue;
        LayerSpan spans[2];
        if (Lock(pair, &spans[0]) && Lock(pair + 1, &spans[1])) {
            free -= 2;
            std::copy_n(spans, 2, &spans_[free]);
        }
    }
    bool any = free < below;
    for (int i = below; i < count; i++)
        any |= Lock(i, &spans_[i]);
    if (any) {
        const POINT origin = {piece.left, piece.top};
        const SIZE size = {piece.right - piece.left, piece.bottom - piece.top};
        callback_(spans_.data(), &origin, &size, user_);
    }
    // Unlocking waits until the callback is done with the pixels. The exchange clears the mark for
    // the next piece.
    for (int i = 0; i < count; i++)
        if (std::exchange(layers_[i].isLocked, false))
            Send(entries_[i].image, kImageUnlock, 0, &layers_[i].extra);
}

void Compositor::Remember(const RECT& piece) {
    // A wide piece can cover starts that were noted at its own top row. With (0, 11) and (8, 11)
    // open, a piece from the first that reaches beyond 8 makes the second needless.
    std::erase_if(pending_, [&](POINT p) {
        return p.x >= piece.left && p.x < piece.right && p.y >= piece.top && p.y < piece.bottom;
    });
    const POINT next = {piece.left, piece.bottom};
    const auto isBefore = [](POINT a, POINT b) { return a.y != b.y ? a.y > b.y : a.x > b.x; };
    pending_.insert(std::ranges::lower_bound(pending_, next, isBefore), next);
}

} // namespace

void CompositeLayers(std::span<const LayerEntry> layers, const RECT& target, LayerCallback callback,
                     void* user) {
    if (!layers.empty() && callback && target.left < target.right && target.top < target.bottom)
        Compositor(layers, target, callback, user).Run();
}
