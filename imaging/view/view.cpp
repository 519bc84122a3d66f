/*
 * Keeps the state of a view and gives the exported functions access to it. Each change of a
 * property is told to the view's cache before it is stored, so that the cache can compare the old
 * value with the new one. Pictures, views and caches refer to each other by handles that are
 * looked up at each use, and a lookup that finds nothing is treated as having none. Showing a
 * picture attaches the view to it and starts a new list of visibilities, whose entries follow the
 * picture's layers by position, counted from 1.
 */
#include "imaging/view/view.h"

#include "imaging/view/display_gamma.h"
#include "imaging/view/view_cache.h"

#include <algorithm>

// ---- Life

CView::~CView() {
    // The cache goes first, as it holds a reference to this view.
    DestroyObject(cache);
    if (CPicture* shown = Picture())
        shown->DetachView(Handle());
    zelDestroyBlock(background);
}

CViewCache* CView::Cache() const {
    return Find<CViewCache>(cache);
}

CViewCache& CView::EnsureCache() {
    // The handle is kept in place of the object; from here on the view owns the cache.
    if (!Cache())
        cache = MakeObject<CViewCache>(*this).release()->Handle();
    return *Cache();
}

void CView::Show(ZelPicture* newPicture) {
    // Told while the old picture is still the current one. Setting the same picture again
    // invalidates nothing, but still attaches anew and resets the visibilities.
    if (newPicture != picture)
        Notify(kViewPicture, &newPicture);
    if (CPicture* before = Picture())
        before->DetachView(Handle());
    picture = newPicture;
    if (CPicture* now = Picture()) {
        now->AttachView(Handle());
        visibility.assign(now->LayerCount(), kAsTheLayer);
    }
}

// ---- What the picture says

void CView::Notify(int32_t code, const void* data) {
    // Without a cache nothing has been composed that could be out of date, so none is made for
    // this.
    if (CViewCache* shown = Cache())
        shown->Invalidate(code, data);
}

void CView::InsertVisibility(int32_t position) {
    // Position 3 goes to index 2. Position 0 becomes -1, which turns into a huge size_t and is
    // clamped to the end, so the entry is appended.
    const auto index = std::clamp<size_t>(position - 1, 0, visibility.size());
    visibility.insert(visibility.begin() + static_cast<ptrdiff_t>(index), kAsTheLayer);
}

void CView::RemoveVisibility(int32_t position) {
    if (position >= 1 && static_cast<size_t>(position) <= visibility.size())
        visibility.erase(visibility.begin() + (position - 1));
}

// ---- Properties

// Sums of coordinates stay far from overflowing.
static void CheckPlace(std::initializer_list<int32_t> coordinates) {
    // Twice this is 2147483646, so the sum or difference of two such coordinates still fits into
    // 32 bits.
    constexpr int32_t kFarthest = (1 << 30) - 1;
    for (int32_t value : coordinates)
        if (value < -kFarthest || value > kFarthest)
            throw CodedError(kImagingArgument);
}

// Answers the number of bytes taken, or 0 for a null buffer and for an unknown property. Values
// that are refused throw before anything is stored or told to the cache.
int32_t CView::SetField(int32_t id, const void* buffer, int32_t size) {
    if (!buffer)
        return 0;
    // Stores a value after the cache has heard of it.
    const auto store = [&](auto& field, auto isSame) {
        const auto value = TakeWhole<std::remove_reference_t<decltype(field)>>(buffer, size);
        // The order matters for scrolling: the cache subtracts the new position from the one that
        // the view still has. Stored first, the distance would be 0.
        if (!isSame(value, field))
            Notify(id, &value);
        field = value;
        return static_cast<int32_t>(sizeof(value));
    };
    const auto isEqual = [](const auto& a, const auto& b) { return a == b; };
    switch (id) {
    case kViewRect: {
        const auto place = TakeWhole<RECT>(buffer, size);
        CheckPlace({place.left, place.top, place.right, place.bottom});
        if (WidthOf(place) >= kLayerSideLimit || HeightOf(place) >= kLayerSideLimit)
            throw CodedError(kImagingArgument);
        return store(rect, [](const RECT& a, const RECT& b) { return AreEqual(a, b); });
    }
    case kViewZoom: {
        const auto factor = TakeWhole<ZoomFactor>(buffer, size);
        // Both are used as factors and divisors later on, so neither may be 0 or negative.
        if (factor.numerator <= 0 || factor.denominator <= 0)
            throw CodedError(kImagingArgument);
        // Compares the two numbers, not the ratio: going from 1/1 to 2/2 counts as a change.
        return store(zoom, [](const ZoomFactor& a, const ZoomFactor& b) {
            return a.numerator == b.numerator && a.denominator == b.denominator;
        });
    }
    case kViewScroll: {
        const auto origin = TakeWhole<POINT>(buffer, size);
        CheckPlace({origin.x, origin.y});
        return store(scroll, [](const POINT& a, const POINT& b) { return a.x == b.x && a.y == b.y; });
    }
    case kViewPicture:
        // Show tells the cache itself and also has to detach and attach, so this does not go
        // through store.
        Show(TakeWhole<ZelPicture*>(buffer, size));
        return sizeof(picture);
    case kViewWindow:
        return store(window, isEqual);
    case kViewBackground:
        return store(background, isEqual);
    case kViewTransparent:
        return store(isTransparent, isEqual);
    case kViewColorManaged:
        return store(isColorManaged, isEqual);
    case kViewGammaRed:
    case kViewGammaGreen:
    case kViewGammaBlue:
        // The gammas are not fields of the view, and the cache does nothing on these codes: its
        // tiles stay as they are. Red has index 0 and the ids count down from it.
        return store(DisplayGamma()[kViewGammaRed - id], isEqual);
    }
    return 0;
}

int32_t CView::GetField(int32_t id, void* buffer, int32_t size) {
    switch (id) {
    case kViewRect:
        return GiveField(rect, buffer, size);
    case kViewZoom:
        return GiveField(zoom, buffer, size);
    case kViewScroll:
        return GiveField(scroll, buffer, size);
    case kViewPicture:
        return GiveField(picture, buffer, size);
    case kViewWindow:
        return GiveField(window, buffer, size);
    case kViewBackground:
        // No block of its own answers 0, and the buffer is left alone.
        return background ? GiveField(background, buffer, size) : 0;
    case kViewTransparent:
        return GiveField(isTransparent, buffer, size);
    case kViewColorManaged:
        return GiveField(isColorManaged, buffer, size);
    case kViewGammaRed:
    case kViewGammaGreen:
    case kViewGammaBlue:
        return GiveField(DisplayGamma()[kViewGammaRed - id], buffer, size);
    }
    return 0;
}

// ---- Exports

ZelView* zelCreateView(HWND window, int32_t* error) {
    // The caller owns the view and ends it with zelDestroyView.
    return AnswerOrError(error, [&]() -> ZelView* { return MakeObject<CView>(window).release()->Handle(); });
}

ZelView* zelCloneView(ZelView* view, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelView* {
        auto source = Find<CView>(view);
        if (!source)
            return nullptr;
        // Only the zoom and the quality are taken over. The copy has no window, no picture and an
        // empty rectangle until they are set.
        auto copy = MakeObject<CView>(nullptr);
        copy->zoom = source->zoom;
        copy->quality = source->quality;
        return copy.release()->Handle();
    });
}

int32_t zelDestroyView(ZelView* view) {
    return Answer([&] {
        DestroyObject(Find<CView>(view));
        return 0;
    });
}

int32_t zelGetLayerVisibility(ZelView* view, int32_t position) {
    auto found = Find<CView>(view);
    if (!found)
        return 0;
    const bool isLayer = position >= 1 && static_cast<size_t>(position) <= found->visibility.size();
    return isLayer ? found->visibility[position - 1] : int32_t{kImagingArgument};
}

int32_t zelSetLayerVisibility(ZelView* view, int32_t position, int32_t value) {
    return Answer([&]() -> int32_t {
        auto found = Find<CView>(view);
        if (!found)
            return 0;
        if (position < 1 || static_cast<size_t>(position) > found->visibility.size())
            return kImagingArgument;
        // Stored before the cache is told, unlike in SetField: this notice only marks an area, and
        // the new value is read when that area is composed.
        const int32_t before = std::exchange(found->visibility[position - 1], value);
        CPicture* picture = found->Picture();
        if (const CLayer* layer = picture ? picture->Layer(position) : nullptr) {
            const RECT changed = layer->ShownArea();
            found->Notify(kNoticeVisibility, &changed);
        }
        return before;
    });
}
