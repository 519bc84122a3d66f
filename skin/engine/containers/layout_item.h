// Private: one entry of a container's layout, for as long as it runs.
#pragma once

#include "skin/engine/engine.h"

#include <memory>
#include <vector>

// Which step of the layout sets a size.
enum class SizeStep { kInitial, kWeighted, kStretched };

// The parts of a line: at its start, centred, at its end.
enum class AlignmentGroup { kHead = 1, kMiddle = 2, kTail = 3 };

// The main axis is the one along which the container's children follow each other.
class LayoutItem {
public:
    enum class Kind { kElement, kSpacer, kGap };

    // A spacer, or the gap that a container leaves between its children.
    LayoutItem(Kind itemKind, int32_t length);
    LayoutItem(ZelObject child, bool isHorizontal);
    virtual ~LayoutItem() = default;
    LayoutItem(const LayoutItem&) = delete;
    LayoutItem& operator=(const LayoutItem&) = delete;

    bool IsElement() const { return kind == Kind::kElement; }
    uint8_t& MainMode() { return horizontal ? widthMode : heightMode; }
    uint8_t& CrossMode() { return horizontal ? heightMode : widthMode; }
    LONG& Main(SIZE& pair) const { return horizontal ? pair.cx : pair.cy; }
    LONG& Cross(SIZE& pair) const { return horizontal ? pair.cy : pair.cx; }

    SIZE Requested() const;
    // What it takes up: its size once the layout has set one, until then what it was asked to be.
    SIZE Length() const;
    int MainLength() const;
    int CrossLength() const;

    // Only notes the size; the element lays itself out when the other axis is known too.
    void Request(SIZE size);
    virtual void SetSize(SIZE size, SizeStep step);
    // Across the line the element's own alignment decides.
    virtual void Place(POINT position, int thickness);
    void Move(int distance);

    Kind kind;
    AlignmentGroup group = AlignmentGroup::kHead;
    ObjectRef element; // a handler may remove it during the layout
    bool sized = false;
    bool horizontal;
    uint8_t widthMode = 0, heightMode = 0;
    SIZE spec = {};
    SIZE minimum = {};
};

using LayoutItems = std::vector<std::unique_ptr<LayoutItem>>;
