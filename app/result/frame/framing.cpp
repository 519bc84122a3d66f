#include "app/result/frame/framing.h"

#include "app/shell/base/strings.h"
#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/overlays/gdi_renderer.h"
#include "app/view/overlays/text_overlay.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "viewpane/viewpane.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace {

int32_t ShorterSide(SIZE picture) {
    return std::min(picture.cx, picture.cy);
}

// Twice as wide below, where the texts stand.
RECT MarginsFor(SIZE picture) {
    constexpr int32_t kMarginsInSide = 13;
    const int32_t margin = ShorterSide(picture) / kMarginsInSide;
    return {margin, margin, margin, 2 * ShorterSide(picture) / kMarginsInSide};
}

// Without a frame the picture reaches to its edges.
RECT MarginsOf(const CResultDoc& document) {
    return document.FrameStyle() != 0 ? document.FrameMargins() : RECT{};
}

// A text that would reach over the picture gets smaller, so that all of it can be read.
void ShrinkToFit(TextItem& item, SIZE picture, const CResultDoc& document) {
    const RECT margins = MarginsOf(document);
    item.shrinkage = 1;
    const SIZE size = CGdiRenderer::MeasureTextItem(item, 1);
    item.shrinkage = std::min({1.0, 1.0 * (picture.cx - margins.left - margins.right) / std::max(size.cx, 1),
                               1.0 * picture.cy / std::max(size.cy, 1)});
}

// It comes back to its place when the frame does, or when it gets smaller again.
void KeepInside(TextItem& item, SIZE picture) {
    const SIZE size = CGdiRenderer::MeasureTextItem(item, 1);
    const POINT place = {item.x + item.overhang.x, item.y + item.overhang.y};
    item.x = std::max(std::min(place.x, picture.cx - size.cx), 0);
    item.y = std::max(std::min(place.y, picture.cy - size.cy), 0);
    item.overhang = {place.x - item.x, place.y - item.y};
}

// A placeholder is in nobody's way: it doesn't show where it is covered.
RECT PlaceOf(const TextItem& item) {
    return IsPlaceholder(item) ? RECT{} : RectAt({item.x, item.y}, CGdiRenderer::MeasureTextItem(item, 1));
}

std::vector<RECT> PlacesOf(const CResultDoc& document) {
    std::vector<RECT> places;
    std::ranges::transform(document.Items(), std::back_inserter(places), PlaceOf);
    return places;
}

// Above or below the `taken` places, of which it would cover one, and until there is room where it belongs.
// The caption first goes farther down on the frame, since above it the picture begins.
void KeepClear(TextItem& item, const std::vector<RECT>& taken, SIZE picture) {
    const RECT own = PlaceOf(item);
    for (const bool isDownwards : {item.isCaption, !item.isCaption}) {
        RECT free = own;
        const auto findCovered = [&] {
            return std::ranges::find_if(taken,
                                        [&](const RECT& one) { return !IsEmpty(Intersect(one, free)); });
        };
        for (auto other = findCovered(); other != taken.end(); other = findCovered())
            free = Moved(free, 0, isDownwards ? other->bottom - free.top : other->top - free.bottom);
        if (free.top >= 0 && free.bottom <= picture.cy) {
            item.y += free.top - own.top;
            item.overhang.y -= free.top - own.top;
            return;
        }
    }
}

// Puts all texts where they belong, as far as the picture reaches there and no other text is in the way. The
// outermost stay, the caption gives way to all others, and what the user has moved stays where it is. Those
// that covered each other `before` still may: the user wants them so.
void Arrange(std::vector<TextItem>& items, const std::vector<RECT>& before, SIZE picture) {
    const auto isFixed = [](const TextItem& item) {
        return item.isMoved && item.overhang.x == 0 && item.overhang.y == 0;
    };
    for (TextItem& item : items) {
        if (!isFixed(item))
            KeepInside(item, picture);
    }
    std::vector<size_t> order(items.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t i) {
        const int32_t fromMiddle = std::abs(2 * (items[i].y + items[i].overhang.y) - picture.cy);
        return std::tuple(!isFixed(items[i]), items[i].isCaption, -fromMiddle);
    });
    std::vector<RECT> places(items.size());
    for (const size_t i : order) {
        std::vector<RECT> taken;
        for (size_t other = 0; other < items.size(); other++) {
            if (IsEmpty(Intersect(before[i], before[other])))
                taken.push_back(places[other]);
        }
        if (!isFixed(items[i]))
            KeepClear(items[i], taken, picture);
        places[i] = PlaceOf(items[i]);
    }
}

// The current text stays the current one.
void ReplaceMoved(CResultDoc& document, const std::vector<TextItem>& items) {
    const int32_t current = document.CurrentItem();
    for (int32_t i = 0; i < document.ItemCount(); i++) {
        const TextItem& shown = *document.GetItem(i);
        if (shown.x != items[i].x || shown.y != items[i].y)
            document.ReplaceItem(items[i], i);
    }
    document.SetCurrentItem(current);
    document.Notify();
}

TextItem MakeItem(std::u16string text, std::u16string_view face, double pointSize, COLORREF color) {
    TextItem item = {.text = std::move(text), .color = color, .pointSize = pointSize};
    item.font.lfWeight = FW_NORMAL;
    CopyText(item.font.lfFaceName, LF_FACESIZE, face);
    return item;
}

} // namespace

bool HasRoomForFrame(SIZE picture) {
    const RECT margins = MarginsFor(picture);
    return !IsTooLargeForLayer(
        {picture.cx + margins.left + margins.right, picture.cy + margins.top + margins.bottom});
}

void SetFrame(ZelObject picture, CResultDoc& document, bool on) {
    if (!picture || on == (document.FrameStyle() != 0))
        return;
    const std::vector<RECT> before = PlacesOf(document);
    SIZE size = PictureSize(picture);
    if (on)
        document.SetFrameMargins(MarginsFor(size));
    document.SetFrameStyle(on);
    const RECT margins = document.FrameMargins();
    const int32_t sign = on ? 1 : -1;
    size.cx += sign * (margins.left + margins.right);
    size.cy += sign * (margins.top + margins.bottom);
    Send(picture, kPictureSetSize, 0, &size);
    MoveLayerBy(Send(picture, kPictureGetLayer, 1), sign * margins.left, sign * margins.top);
    std::vector<TextItem> items = document.Items();
    for (TextItem& item : items) {
        item.x += sign * margins.left;
        item.y += sign * margins.top;
        ShrinkToFit(item, size, document);
        KeepInside(item, size);
    }
    Arrange(items, before, size);
    for (int32_t i = 0; TextItem* item = document.GetItem(i); i++)
        *item = items[i];
}

bool IsOnFrame(const TextItem& item, SIZE picture, const CResultDoc& document) {
    const SIZE size = CGdiRenderer::MeasureTextItem(item, 1);
    const RECT margins = document.FrameMargins();
    const RECT inside = {margins.left, margins.top, picture.cx - margins.right, picture.cy - margins.bottom};
    return document.FrameStyle() != 0 && !Contains(inside, {item.x + size.cx / 2, item.y + size.cy / 2});
}

double PointSizeFor(SIZE picture, double points) {
    constexpr double kReferenceSide = 480;
    return ShorterSide(picture) * points / kReferenceSide;
}

TextItem MakeDefaultItem(SIZE picture, COLORREF color) {
    constexpr double kPoints = 12;
    constexpr int32_t kLinesInHeight = 16, kLinesInWidth = 15;
    constexpr double kLinesBelow = 0.3;
    TextItem item = MakeItem(GetSkinString(kStringPlaceholderText), GetSkinString(kStringDefaultFont),
                             PointSizeFor(picture, kPoints), color);
    const int32_t line = picture.cy < picture.cx ? picture.cy / kLinesInHeight : picture.cx / kLinesInWidth;
    item.x = (picture.cx - CGdiRenderer::MeasureTextItem(item, 1).cx) / 2;
    item.y = ToInt(picture.cy - line - kLinesBelow * line);
    return item;
}

void MoveAboveTexts(TextItem& item, const CResultDoc& document) {
    const auto placeOf = [](const TextItem& text) {
        return RectAt({text.x, text.y}, CGdiRenderer::MeasureTextItem(text, 1));
    };
    const auto isCovered = [&](const TextItem& other) {
        return !IsPlaceholder(other) && !IsEmpty(Intersect(placeOf(item), placeOf(other)));
    };
    const int32_t line = std::max(HeightOf(placeOf(item)), 1);
    while (item.y >= line && std::ranges::any_of(document.Items(), isCovered))
        item.y -= line;
}

TextItem MakeCaption(const std::u16string& words, COLORREF color, SIZE picture, const CResultDoc& document) {
    constexpr double kPoints = 8, kLeastPointSize = 6;
    TextItem item = MakeItem(std::u16string(kCaptionPrefix) + words, GetSkinString(kStringDefaultFont),
                             std::max(PointSizeFor(picture, kPoints), kLeastPointSize), color);
    item.alignment = kTextRight;
    item.isCaption = true;
    ShrinkToFit(item, picture, document);
    const RECT margins = MarginsOf(document);
    item.x = picture.cx - CGdiRenderer::MeasureTextItem(item, 1).cx - margins.right;
    item.y = picture.cy - margins.bottom;
    KeepInside(item, picture);
    KeepClear(item, PlacesOf(document), picture);
    return item;
}

int32_t FindCaption(const CResultDoc& document) {
    const auto found = std::ranges::find_if(document.Items(), &TextItem::isCaption);
    return found == document.Items().end() ? kNoItem : static_cast<int32_t>(found - document.Items().begin());
}

void ReplaceAnchored(CResultDoc& document, int32_t index, TextItem changed, SIZE picture) {
    const TextItem* before = document.GetItem(index);
    if (!before)
        return;
    ShrinkToFit(changed, picture, document);
    const int32_t oldWidth = CGdiRenderer::MeasureTextItem(*before, 1).cx;
    const int32_t width = CGdiRenderer::MeasureTextItem(changed, 1).cx;
    changed.x = before->x;
    changed.y = before->y;
    changed.overhang = before->overhang;
    if (changed.alignment == kTextRight)
        changed.x += oldWidth - width;
    else if (changed.alignment == kTextCentred)
        changed.x += oldWidth / 2 - width / 2;
    KeepInside(changed, picture);
    ReplaceText(document, index, changed, picture);
}

void ReplaceText(CResultDoc& document, int32_t index, const TextItem& changed, SIZE picture) {
    std::vector<TextItem> items = document.Items();
    items[index] = changed;
    Arrange(items, PlacesOf(document), picture);
    document.ReplaceItem(items[index], index);
    ReplaceMoved(document, items);
}

void ReturnTexts(CResultDoc& document, SIZE picture) {
    std::vector<TextItem> items = document.Items();
    Arrange(items, PlacesOf(document), picture);
    ReplaceMoved(document, items);
}
