// Where frame and texts go on a picture: what the frame page and the text dialog do to the document.
#pragma once

#include "app/view/overlays/result_document.h"
#include "outside/zelbase/zelbase.h"

#include <string_view>

struct FrameColors {
    COLORREF frame;
    COLORREF text; // of new texts, which stand on the frame
};

constexpr FrameColors kFrameColorTable[] = {{0xFFFFFF, 0x000000}, {0x8F8F8F, 0xFFFFFF}, {0x4E4E4E, 0xFFFFFF},
                                            {0x000000, 0xFFFFFF}, {0xCCDBE0, 0x39154F}, {0x83A7B4, 0x253138},
                                            {0xA89E94, 0x362C23}, {0xBCBEAC, 0x15293F}, {0x3A5A49, 0xFFFFFF},
                                            {0x15293F, 0xCCDBE1}, {0x252557, 0xFFFFFF}, {0x542113, 0xFFFFFF}};
constexpr int32_t kFrameColorCount = std::size(kFrameColorTable);

// Whether the picture could still be saved with a frame around it.
bool HasRoomForFrame(SIZE picture);

// Makes room for the frame around the picture's one layer, or takes that room away, and moves the texts
// along, so that none comes to lie on another. The caller notifies the document's views.
void SetFrame(ZelObject picture, CResultDoc& document, bool on);

// Whether the middle of a text stands on the frame, and not on the picture.
bool IsOnFrame(const TextItem& item, SIZE picture, const CResultDoc& document);

// Sizes of letters grow with the picture: `points` is the size on one whose shorter side has 480 pixels.
double PointSizeFor(SIZE picture, double points);

// The placeholder text, in the middle of the lower edge.
TextItem MakeDefaultItem(SIZE picture, COLORREF color);
// So far that it covers none of them.
void MoveAboveTexts(TextItem& item, const CResultDoc& document);

// What the text of every caption begins with. No field shows it.
constexpr std::u16string_view kCaptionPrefix = u"© ";

// At the right, below the picture where there is a frame, and clear of the texts.
TextItem MakeCaption(const std::u16string& words, COLORREF color, SIZE picture, const CResultDoc& document);
// kNoItem when there is none.
int32_t FindCaption(const CResultDoc& document);

// Puts the changed item in the place of the one at `index`. The edge or the middle that it is aligned to
// stays where it was, as far as the picture and, for the caption, the other texts allow.
void ReplaceAnchored(CResultDoc& document, int32_t index, TextItem changed, SIZE picture);
