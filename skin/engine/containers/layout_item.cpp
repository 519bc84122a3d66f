/*
 * Gives a layout one kind of entry for child elements and for bare lengths. An element entry
 * copies the child's size rules once, when it is built, and works by messages to the child from
 * then on. Length answers the requested size until SetSize has run and the actual size afterwards,
 * so sizes must be settled before Place, which derives its offset from the actual size.
 */
#include "skin/engine/containers/layout_item.h"

#include "skin/engine/elements/element.h"

// The length is stored in spec.cx, so horizontal stays true here whatever way the container runs:
// Main then finds the length and Cross finds 0.
LayoutItem::LayoutItem(Kind itemKind, int32_t length)
    : kind(itemKind), horizontal(true), widthMode(kSizeFixed), spec{length, 0} {}

LayoutItem::LayoutItem(ZelObject child, bool isHorizontal)
    : kind(Kind::kElement), element(ObjectRef::Keep(child)), horizontal(isHorizontal) {
    LayoutSpec own = {};
    Send(child, kElementGetLayoutSpec, 0, &own);
    widthMode = own.widthMode;
    heightMode = own.heightMode;
    spec = own.spec;
    minimum = own.minimum;
}

SIZE LayoutItem::Requested() const {
    SIZE size = {};
    Send(element, kElementGetRequestedSize, 0, &size);
    return size;
}

SIZE LayoutItem::Length() const {
    return !IsElement() ? spec : sized ? SizeOf(element) : Requested();
}

int LayoutItem::MainLength() const {
    SIZE length = Length();
    return Main(length);
}

int LayoutItem::CrossLength() const {
    SIZE length = Length();
    return Cross(length);
}

void LayoutItem::Request(SIZE size) {
    Send(element, kElementSetRequestedSize, 0, &size);
}

void LayoutItem::SetSize(SIZE size, SizeStep) {
    if (!IsElement())
        return;
    // The request must come first, because an element measures its content at the requested width
    // when it lays itself out.
    Request(size);
    Send(element, kElementLayOut);
    sized = true;
}

void LayoutItem::Place(POINT position, int thickness) {
    SIZE size = SizeOf(element);
    // With a thickness of 40 and an element 30 across, room is 10: centred moves it by 5, at the
    // end by 10, any other alignment by 0.
    int room = thickness - Cross(size);
    int alignment = Send(element, kElementGetAlignment);
    int offset = alignment == kPlacedInCenter ? room / 2 : alignment == kPlacedAtEnd ? room : 0;
    (horizontal ? position.y : position.x) += offset;
    Send(element, kSetPosition, 0, &position);
    Send(element, kElementPlace, 0, &position);
}

void LayoutItem::Move(int distance) {
    POINT position = {};
    Send(element, kElementGetLayoutPosition, 0, &position);
    (horizontal ? position.x : position.y) += distance;
    Send(element, kSetPosition, 0, &position);
    Send(element, kElementPlace, 0, &position);
}
