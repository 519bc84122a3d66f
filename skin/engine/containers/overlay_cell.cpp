// A cell takes one place in the flow of the container around it. Its children lie on top of each other there,
// each aligned on its own.
#include "skin/engine/containers/overlay_cell.h"

#include "skin/engine/element_calls.h"
#include "skin/engine/elements/element.h"

#include <algorithm>

Word OverlayCell::Handle(const Call& call) {
    switch (call.message) {
    case kElementHitTest: {
        // Only what lies in it is ever hit.
        ZelObject hit = call.Base().As<ZelObject>();
        return hit == self ? nullptr : hit;
    }
    // Answering 0 makes a repaint skip the cell when it intersects the bounds of the ancestors, so
    // the cell itself does not clip its children.
    case kElementGetBounds:
        return 0;
    case kElementGetLayoutSpec:
        return 1;
    case kElementGetLayoutKind:
        return kLayoutOverlayCell;
    case kContainerIsHorizontal:
        // A cell has no direction of its own. Nested cells pass the question up until a container
        // that is not a cell answers.
        return Send(Send(self, kElementGetParent), kContainerIsHorizontal);
    case kGetAlignment:
        return call.A(kGetAlignment) ? horizontalAlignment : verticalAlignment;
    case kSetAlignment: {
        int32_t value = call.B(kSetAlignment);
        // The exchange stores the new value and yields the old one, so setting the same alignment
        // again asks for no layout.
        if (std::exchange(call.A(kSetAlignment) ? horizontalAlignment : verticalAlignment, value) != value)
            Send(self, kElementLayoutChanged);
        return 1;
    }
    case kLoadProperty:
        if (call.A(kLoadProperty) == Tag("halg"))
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &horizontalAlignment);
        if (call.A(kLoadProperty) == Tag("valg"))
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &verticalAlignment);
        break;
    }
    return call.Base();
}

// When the cell yields no Container, children_ stays null and SetSize falls back to the plain
// behaviour of LayoutItem.
OverlayItem::OverlayItem(ZelObject cell, bool isHorizontal, SIZE room) : LayoutItem(cell, isHorizontal) {
    Request(room);
    if (Container* container = Container::Of(cell)) {
        children_ = std::make_unique<ContainerLayout>(*container, this);
        children_->CollectForCell();
    }
}

// Folds the rules of one child into those of the cell, so it is called once per child. A weighted
// child makes the cell weighted on that axis; among fixed lengths the largest wins. A child that
// is already sized counts with its actual size.
void OverlayItem::Merge(LayoutItem& child) {
    const SIZE size = SizeOf(child.element);
    const bool isWeighted = child.heightMode == kSizeWeighted;
    if (heightMode == kSizeWeighted && isWeighted) {
        minimum.cy = std::max(minimum.cy, child.minimum.cy);
        spec.cy = std::max(spec.cy, child.spec.cy);
    } else if (heightMode == kSizeWeighted) {
        const LONG wanted = child.heightMode == kSizeFit ? child.minimum.cy : child.spec.cy;
        minimum.cy = std::max(minimum.cy, child.sized ? size.cy : wanted);
    } else if (isWeighted) {
        // The cell turns from fixed to weighted here. The length gathered so far becomes a lower
        // limit: a spec of 30 and a child minimum of 20 give a minimum of 30, and spec takes over
        // the child's value.
        minimum.cy = std::max(spec.cy, child.minimum.cy);
        spec.cy = child.spec.cy;
        heightMode = kSizeWeighted;
    } else {
        spec.cy = std::max(spec.cy, child.sized ? size.cy : child.spec.cy);
        heightMode = kSizeFixed;
    }

    // A width that is settled already counts as it is, whatever rule it came from.
    if (widthMode == kSizeWeighted) {
        const LONG wanted = child.widthMode == kSizeWeighted ? child.minimum.cx : child.spec.cx;
        minimum.cx = std::max(minimum.cx, child.sized ? size.cx : wanted);
    } else if (!child.sized && child.widthMode == kSizeWeighted) {
        minimum.cx = std::max(spec.cx, child.minimum.cx);
        spec.cx = child.spec.cx;
        widthMode = kSizeWeighted;
    } else {
        spec.cx = std::max(spec.cx, child.sized ? size.cx : child.spec.cx);
        widthMode = kSizeFixed;
    }
}

// Stores a size worked out from the children. Unlike LayoutItem::SetSize it sends no
// kElementLayOut, since the children have been laid out one by one; setting sized makes Length
// answer the new size.
void OverlayItem::TakeSize(SIZE size) {
    Request(size);
    Send(element, kElementSetActualSize, 0, &size);
    sized = true;
}

// The weighted step settles the children along the main axis, the stretched step those still open.
// The cell then takes the largest width and height found, not the given size: children of 80 by 20
// and 50 by 40 make it 80 by 40.
void OverlayItem::SetSize(SIZE given, SizeStep step) {
    if (step == SizeStep::kInitial || !children_ || (step == SizeStep::kStretched && !horizontal))
        return LayoutItem::SetSize(given, step);
    SIZE largest = {};
    for (const auto& child : children_->Items()) {
        SIZE size = child->Requested();
        if (step == SizeStep::kWeighted) {
            if (child->MainMode() == kSizeWeighted)
                Main(size) = Main(given);
            // In a row the height of such a child is known only in the stretched step, so its
            // width is merely requested now and its own layout waits.
            if (horizontal && child->CrossMode() == kSizeWeighted) {
                child->Request(size);
                size = child->Requested();
            } else {
                child->SetSize(size, step);
                size = SizeOf(child->element);
            }
            // Marks the main axis as settled, so that the stretched step does not widen this child
            // again.
            child->MainMode() = kSizeResolved;
        } else {
            const bool isWide = child->MainMode() == kSizeWeighted;
            const bool isHigh = child->CrossMode() == kSizeWeighted;
            if (isWide)
                size.cx = given.cx;
            if (isHigh)
                size.cy = given.cy;
            // A child with nothing left to stretch is not laid out again; its present size still
            // counts towards the largest.
            if (isWide || isHigh) {
                child->SetSize(size, step);
                child->CrossMode() = kSizeResolved;
            }
            size = SizeOf(child->element);
        }
        largest = {std::max(largest.cx, size.cx), std::max(largest.cy, size.cy)};
    }
    TakeSize(largest);
}

namespace {

// A room of 30 gives 0 at the start, 30 at the end and 15 for every other value, so an unknown
// alignment means centred.
int AlignedAt(int alignment, int room) {
    return alignment == kPlacedAtStart ? 0 : alignment == kPlacedAtEnd ? room : room / 2;
}

void AlignChildren(ZelObject cell) {
    const int horizontal = Send(cell, kGetAlignment, 1);
    const int vertical = Send(cell, kGetAlignment, 0);
    const SIZE room = SizeOf(cell);
    for (int i = 0, count = Send(cell, kContainerChildCount); i < count; i++) {
        ZelObject child = Send(cell, kContainerGetChild, i);
        // A nested cell aligns its own children by its own settings before it is aligned here as a
        // whole.
        if (IsA(child, kClassOverlayCell))
            AlignChildren(child);
        const SIZE size = SizeOf(child);
        // A child without an area keeps the position it had.
        if (size.cx <= 0 || size.cy <= 0)
            continue;
        POINT at = {AlignedAt(horizontal, room.cx - size.cx), AlignedAt(vertical, room.cy - size.cy)};
        Send(child, kSetPosition, 0, &at);
        Send(child, kElementPlace, 0, &at);
    }
}

} // namespace

void OverlayItem::Place(POINT position, int thickness) {
    LayoutItem::Place(position, thickness);
    AlignChildren(element);
}
