/*
 * Lays out a frame's margins and the texts on a picture, in the picture's pixels. SetFrame,
 * MakeCaption and ReplaceAnchored place a text in the same order: ShrinkToFit settles its size,
 * KeepInside pulls it into the picture, and KeepClear or KeepLift then sets it among the others.
 * What a text has to give way is added to its overhang, so position plus overhang is the place it
 * belongs to, and a later step can bring it back there. The size must come first, because the
 * other steps measure the text.
 */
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

namespace {

int32_t ShorterSide(SIZE picture) {
    return std::min(picture.cx, picture.cy);
}

// Twice as wide below, where the texts stand.
RECT MarginsFor(SIZE picture) {
    // The lower margin is reckoned from the side and not from the rounded margin, so it can be a
    // pixel more than twice as wide: a shorter side of 1000 gives 76, and 153 below.
    constexpr int32_t kMarginsInSide = 13;
    const int32_t margin = ShorterSide(picture) / kMarginsInSide;
    return {margin, margin, margin, 2 * ShorterSide(picture) / kMarginsInSide};
}

// Without a frame the picture reaches to its edges.
RECT MarginsOf(const CResultDoc& document) {
    // SetFrame leaves the margins in the document when it takes the frame away, so the style has
    // to be asked first.
    return document.FrameStyle() != 0 ? document.FrameMargins() : RECT{};
}

// A text that would reach over the picture gets smaller, so that all of it can be read.
void ShrinkToFit(TextItem& item, SIZE picture, const CResultDoc& document) {
    const RECT margins = MarginsOf(document);
    // Back to full size before measuring, so that an earlier shrinkage plays no part. The result
    // is at most 1: a text 1250 wide with 1000 between the margins gets 0.8. Taking at least 1 for
    // the measured size avoids a division by zero.
    item.shrinkage = 1;
    const SIZE size = CGdiRenderer::MeasureTextItem(item, 1);
    item.shrinkage = std::min({1.0, 1.0 * (picture.cx - margins.left - margins.right) / std::max(size.cx, 1),
                               1.0 * picture.cy / std::max(size.cy, 1)});
}

// It comes back to its place when the frame does, or when it gets smaller again.
void KeepInside(TextItem& item, SIZE picture) {
    const SIZE size = CGdiRenderer::MeasureTextItem(item, 1);
    // In a picture 1000 wide, a text 100 wide that belongs at 950 goes to 900 and keeps an
    // overhang of 50. Once it is only 60 wide, the sum is 950 again, and it goes to 940 with 10
    // left over. The limit of 0 is applied last, so a text larger than the picture starts at its
    // left or upper edge.
    const POINT place = {item.x + item.overhang.x, item.y + item.overhang.y};
    item.x = std::max(std::min(place.x, picture.cx - size.cx), 0);
    item.y = std::max(std::min(place.y, picture.cy - size.cy), 0);
    item.overhang = {place.x - item.x, place.y - item.y};
}

// Where the text stands now, without its overhang.
RECT PlaceOf(const TextItem& item) {
    return RectAt({item.x, item.y}, CGdiRenderer::MeasureTextItem(item, 1));
}

// The placeholder is in nobody's way: it doesn't show where it is covered.
bool AreInTheWay(const TextItem& one, const TextItem& other) {
    return !IsPlaceholder(one) && !IsPlaceholder(other) && !IsEmpty(Intersect(PlaceOf(one), PlaceOf(other)));
}

// Farther out, or else farther in, where it would cover one of the others. Its own place is remembered.
void KeepClear(TextItem& item, const std::vector<TextItem>& others, SIZE picture) {
    const RECT own = PlaceOf(item);
    // A text whose middle is in the lower half tries the way down first, any other the way up. If
    // both ways lead out of the picture, it stays where it is and goes on covering.
    const bool isBelow = own.top + own.bottom > picture.cy;
    for (const bool goesDown : {isBelow, !isBelow}) {
        TextItem moved = item;
        const auto findCovered = [&] {
            return std::ranges::find_if(others, [&](const TextItem& one) { return AreInTheWay(moved, one); });
        };
        // Each step goes just past the text that was found, always in the same direction, and may
        // run into the next one. So the search is repeated until nothing is covered, and it can't
        // go back and forth.
        for (auto other = findCovered(); other != others.end(); other = findCovered())
            moved.y = goesDown ? PlaceOf(*other).bottom : other->y - HeightOf(own);
        if (moved.y >= 0 && moved.y + HeightOf(own) <= picture.cy) {
            // Must come before the new position is set: the sum of position and overhang stays the
            // same.
            item.overhang.y += item.y - moved.y;
            item.y = moved.y;
            return;
        }
    }
}

// What gave way to another text stays as much farther in when it changes.
void KeepLift(TextItem& changed, TextItem before, SIZE picture) {
    // An overhang can come from the edge of the picture or from another text. KeepInside on the
    // copy takes out the second part, and the difference is the lift. A text at 700 with an
    // overhang of 100 would go to 800 by itself, so the changed one is put 100 above its own place
    // too.
    const int32_t y = before.y;
    KeepInside(before, picture);
    const int32_t room = picture.cy - HeightOf(PlaceOf(changed));
    const int32_t lifted = std::max(std::min(changed.y + y - before.y, room), 0);
    changed.overhang.y += changed.y - lifted;
    changed.y = lifted;
}

// The outermost stay, and the caption gives way to all others. Those that covered each other `before` still
// may: the user wants them so.
void SetApart(CResultDoc& document, const std::vector<TextItem>& before, SIZE picture) {
    std::vector<int32_t> order(before.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](int32_t i) {
        const TextItem& item = *document.GetItem(i);
        // Sorted by the place a text belongs to, not by the one it was moved to, or the order
        // would depend on earlier moves. False sorts before true, which puts the caption last.
        const RECT place = Moved(PlaceOf(item), 0, item.overhang.y);
        return std::pair(item.isCaption, std::min(picture.cy - place.bottom, place.top));
    });
    for (auto i = order.begin(); i != order.end(); ++i) {
        // Only texts that already have their final place count as obstacles, so the first in the
        // order doesn't move at all.
        std::vector<TextItem> others;
        for (auto other = order.begin(); other != i; ++other) {
            if (!AreInTheWay(before[*i], before[*other]))
                others.push_back(*document.GetItem(*other));
        }
        KeepClear(*document.GetItem(*i), others, picture);
    }
}

TextItem MakeItem(std::u16string text, std::u16string_view face, double pointSize, COLORREF color) {
    TextItem item = {.text = std::move(text), .color = color, .pointSize = pointSize};
    item.font.lfWeight = FW_NORMAL;
    CopyText(item.font.lfFaceName, LF_FACESIZE, face);
    return item;
}

} // namespace

bool HasRoomForFrame(SIZE picture) {
    // The margins are added first, because a picture that fits a layer by itself may be too large
    // with them.
    const RECT margins = MarginsFor(picture);
    return !IsTooLargeForLayer(
        {picture.cx + margins.left + margins.right, picture.cy + margins.top + margins.bottom});
}

void SetFrame(ZelObject picture, CResultDoc& document, bool on) {
    if (!picture || on == (document.FrameStyle() != 0))
        return;
    // A copy from before the move: SetApart needs it to tell which texts covered each other
    // already.
    const std::vector<TextItem> before = document.Items();
    SIZE size = PictureSize(picture);
    if (on)
        document.SetFrameMargins(MarginsFor(size));
    document.SetFrameStyle(on);
    // When the frame goes, the stored margins are taken off again. They can't be worked out anew
    // from the framed size: 1300 by 1300 gets margins of 100 and 200 below, and the resulting 1500
    // by 1600 would give 115.
    const RECT margins = document.FrameMargins();
    const int32_t sign = on ? 1 : -1;
    size.cx += sign * (margins.left + margins.right);
    size.cy += sign * (margins.top + margins.bottom);
    Send(picture, kPictureSetSize, 0, &size);
    MoveLayerBy(Send(picture, kPictureGetLayer, 1), sign * margins.left, sign * margins.top);
    // GetItem ends the loop with null after the last text. The style is already switched here, and
    // ShrinkToFit depends on that for the width it allows.
    for (int32_t i = 0; TextItem* item = document.GetItem(i); i++) {
        item->x += sign * margins.left;
        item->y += sign * margins.top;
        ShrinkToFit(*item, size, document);
        KeepInside(*item, size);
    }
    SetApart(document, before, size);
}

bool IsOnFrame(const TextItem& item, SIZE picture, const CResultDoc& document) {
    const SIZE size = CGdiRenderer::MeasureTextItem(item, 1);
    const RECT margins = document.FrameMargins();
    const RECT inside = {margins.left, margins.top, picture.cx - margins.right, picture.cy - margins.bottom};
    return document.FrameStyle() != 0 && !Contains(inside, {item.x + size.cx / 2, item.y + size.cy / 2});
}

double PointSizeFor(SIZE picture, double points) {
    constexpr double kReferenceSide = 480;
    // With a shorter side of 960, 12 points become 24.
    return ShorterSide(picture) * points / kReferenceSide;
}

TextItem MakeDefaultItem(SIZE picture, COLORREF color) {
    constexpr double kPoints = 12;
    constexpr int32_t kLinesInHeight = 16, kLinesInWidth = 15;
    constexpr double kLinesBelow = 0.3;
    TextItem item = MakeItem(GetSkinString(kStringPlaceholderText), GetSkinString(kStringDefaultFont),
                             PointSizeFor(picture, kPoints), color);
    // In a picture of 1600 by 800 a line is 50, and the text starts 1.3 lines above the lower
    // edge, at 735.
    const int32_t line = picture.cy < picture.cx ? picture.cy / kLinesInHeight : picture.cx / kLinesInWidth;
    item.x = (picture.cx - CGdiRenderer::MeasureTextItem(item, 1).cx) / 2;
    item.y = ToInt(picture.cy - line - kLinesBelow * line);
    return item;
}

void MoveAboveTexts(TextItem& item, const CResultDoc& document) {
    const auto isCovered = [&](const TextItem& other) {
        // Only the other text is asked whether it is a placeholder. AreInTheWay would also skip
        // the new item if it is one itself.
        return !IsPlaceholder(other) && !IsEmpty(Intersect(PlaceOf(item), PlaceOf(other)));
    };
    // At least 1, or a text without height would keep the loop running. It ends when less than a
    // line is left above, so the text doesn't leave the picture.
    const int32_t line = std::max(HeightOf(PlaceOf(item)), 1);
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
    // Without a frame this is the lower edge itself. KeepInside then lifts the caption by its
    // height and notes that as overhang, which lets it drop below the picture once a frame is
    // added.
    item.y = picture.cy - margins.bottom;
    KeepInside(item, picture);
    KeepClear(item, document.Items(), picture);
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
    // The position that came with `changed` is ignored; only the document's counts. Callers may
    // therefore pass an item whose place is out of date.
    changed.x = before->x;
    changed.y = before->y;
    changed.overhang = before->overhang;
    if (changed.alignment == kTextRight)
        changed.x += oldWidth - width;
    else if (changed.alignment == kTextCentred)
        changed.x += oldWidth / 2 - width / 2;
    KeepInside(changed, picture);
    if (changed.isCaption) {
        std::vector<TextItem> others = document.Items();
        // Texts the caption covered before don't push it away now. Its own old entry is in the
        // list too and drops out the same way, as it covers itself.
        std::erase_if(others, [&](const TextItem& one) { return AreInTheWay(*before, one); });
        KeepClear(changed, others, picture);
    } else if (before->overhang.y != 0) {
        KeepLift(changed, *before, picture);
    }
    document.ReplaceItem(changed, index);
}
