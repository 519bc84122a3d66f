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
    for (int32_t i = 0; TextItem* item = document.GetItem(i); i++) {
        item->x += sign * margins.left;
        item->y += sign * margins.top;
        ShrinkToFit(*item, size, document);
        KeepInside(*item, size);
    }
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
    document.ReplaceItem(changed, index);
}
