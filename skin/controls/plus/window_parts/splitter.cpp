/*
 * Turns a drag of the bar into new sizes for the elements on both sides. Press opens a drag, Move
 * either splits at once or shifts an inverted outline, and Release splits for a moved outline,
 * closes the drag and notifies. TravelTo turns a pointer position into a travel within the minimum
 * sizes, and Split writes that travel into the layout specs. TravelTo reads the open drag, so it
 * has to run before EndDrag.
 */
#include "skin/controls/plus/window_parts/splitter.h"

#include "platform/rects.h"
#include "platform/system/text.h"
#include "skin/engine/element_calls.h"

#include <algorithm>
#include <vector>

namespace {

// The same numbers as in the rows of kFaces, so both must change together.
constexpr int kNormal = 0, kHovered = 1, kDisabled = 2;
constexpr int32_t kCursorUpDown = 6, kCursorLeftRight = 7;
constexpr int kFarthestNeighbour = 2; // one spacer may lie between

int32_t SpareOf(ZelObject element, LONG SIZE::*length) {
    SIZE minimum = {};
    Send(element, kElementGetMinimumSize, 0, &minimum);
    // Measured from the actual size, not the spec: 120 with a minimum of 80 leaves 40. It is never
    // negative, which also keeps the bounds of the clamp in TravelTo in order.
    return std::max(SizeOf(element).*length - minimum.*length, 0);
}

void Grow(ZelObject element, LONG SIZE::*length, int32_t growth) {
    SIZE spec = SpecOf(element);
    spec.*length += growth;
    Send(element, kElementSetSpec, 0, &spec);
}

// Gives all that share what is left in a container weights as large as they are, so that each keeps its size
// when one is changed.
void WeighBySize(ZelObject container, MessageOf<int32_t()> getMode, LONG SIZE::*length) {
    // Hidden children have no useful size, so their weights are scaled like the visible ones.
    // Visible weights 1 and 3 with sizes 100 and 300 add up to 4 and 400, so a hidden weight of 2
    // becomes 200.
    std::vector<ZelObject> hidden;
    double weights = 0, sizes = 0;
    ForEachChild(container, [&](ZelObject child, int) {
        if (Send(child, getMode) != kSizeWeighted)
            return;
        if (!Send(child, kElementIsVisible)) {
            hidden.push_back(child);
            return;
        }
        SIZE spec = SpecOf(child);
        weights += spec.*length;
        // At least 1, so that a child squeezed to nothing still has a weight.
        spec.*length = std::max<LONG>(SizeOf(child).*length, 1);
        sizes += spec.*length;
        Send(child, kElementSetSpec, 0, &spec);
    });
    for (ZelObject child : hidden)
        if (SIZE spec = SpecOf(child); weights > 0) {
            spec.*length = ToInt(spec.*length * sizes / weights);
            Send(child, kElementSetSpec, 0, &spec);
        }
}

// Of the mouse buttons and moves.
const PointerRecord* PointerOf(const Call& call) {
    return call.B(kElementInput).As<const PointerRecord*>();
}

} // namespace

void Splitter::OnCreate() {
    Send(self, kElementSetTakesFocus, 0);
}

void Splitter::OnCopy(ZelObject source) {
    FaceControl::OnCopy(source);
    // The capture belongs to the source, so a copy must not go on with its drag.
    drag_.reset();
}

int Splitter::ChooseFace(uint32_t state) const {
    if (!Send(self, kElementIsEnabled))
        return kDisabled;
    // Focus or a press rules out the hovered face, so the bar looks normal while it is dragged.
    return (state & (kStateFocus | kStateHovered | kStatePressed)) == kStateHovered ? kHovered : kNormal;
}

Word Splitter::Handle(const Call& call) {
    switch (call.message) {
    case kSplitterGetNames:
        return GetNames(call.A(kSplitterGetNames), call.B(kSplitterGetNames));
    case kSplitterSetNames:
        return SetNames(call.A(kSplitterSetNames), call.B(kSplitterSetNames));
    case kSplitterIsLive:
        return isLive_;
    case kSplitterSetLive:
        isLive_ = call.A(kSplitterSetLive);
        return 1;
    case kSplitterSetDirectionCursor:
        hasDirectionCursor_ = call.A(kSplitterSetDirectionCursor);
        return 1;
    case kElementShowCursor:
        ShowCursor();
        return 0;
    case kElementInput:
        return TakeInput(call);
    case kLoadProperty:
        if (int32_t isLive = 0; call.A(kLoadProperty) == Tag("rlmd")) {
            // A failed read leaves 0, which selects the outline.
            const bool read = Send(call.B(kLoadProperty), kFileReadInteger, 0, &isLive);
            isLive_ = isLive != 0;
            return read;
        }
        break;
    }
    return AnswerOrBase(call);
}

int32_t Splitter::GetNames(char* before, char* after) const {
    if (!before || !after)
        return -1;
    CopyText(before, kSplitterNameSize, nameBefore_);
    CopyText(after, kSplitterNameSize, nameAfter_);
    return 0;
}

int32_t Splitter::SetNames(const char* before, const char* after) {
    if (!before || !after)
        return -1;
    // Cut to 31 characters, so that the name and its final zero fit the buffer that GetNames
    // fills.
    nameBefore_ = std::string_view(before).substr(0, kSplitterNameSize - 1);
    nameAfter_ = std::string_view(after).substr(0, kSplitterNameSize - 1);
    return 0;
}

// The layout file may name two cursors with a comma between them: for left and right, and for up and down.
void Splitter::ShowCursor() {
    if (!hasDirectionCursor_ || !Send(self, kElementGetParent))
        return;
    char names[kSplitterNameSize] = {};
    CursorRecord cursor = {};
    Send(self, kElementGetCursor, &cursor.id, names);
    std::string name = names;
    // From "a,b" a bar between side by side elements takes "a" and one between stacked elements
    // takes "b". A single name serves both, and no name selects one of the two numbered cursors.
    const size_t comma = name.find(',');
    if (name.empty())
        cursor.id = IsSideBySide() ? kCursorLeftRight : kCursorUpDown;
    else if (IsSideBySide())
        name = name.substr(0, comma);
    else if (comma != name.npos && comma + 1 < name.size())
        name = name.substr(comma + 1);
    // Points into the local string, which has to live until the message has been sent.
    cursor.name = name.empty() ? nullptr : name.c_str();
    Send(SurfaceOf(self), kSurfaceSetCursor, self, &cursor);
}

// ---- Dragging

Word Splitter::TakeInput(const Call& call) {
    // Notifications and layout run other code, so the splitter holds on to itself until the input
    // is handled.
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.A(kElementInput)) {
    case Input::kLeftDown:
        return Press(call);
    case Input::kMove:
        return Move(call);
    case Input::kLeftUp:
        return Release(call, true);
    case Input::kDeactivated:
        return Release(call, false);
    case Input::kCaptureLost:
        GiveUpDrag();
        return call.Base();
    default:
        return call.Base();
    }
}

Word Splitter::Press(const Call& call) {
    const PointerRecord* pointer = PointerOf(call);
    if (!pointer || !IsUsable(self))
        return 0;
    // Clears away a drag that never saw its release, along with its outline.
    EndDrag();
    Zel0SetGValue(kSlotCapture, self);
    Zel0SetGValue(kSlotDrag, self);
    drag_ = Drag{{pointer->x, pointer->y}, RectAt(SurfacePositionOf(self), SizeOf(self)), {}};
    if (!isLive_)
        DrawOutline(drag_->start);
    Notify(self, kNotifyPress, call.B(kElementInput));
    return call.Base();
}

Word Splitter::Move(const Call& call) {
    if (!drag_ || Zel0GetGValue(kSlotCapture) != self || !(StateOf(self) & kStatePressed))
        return 0;
    // Positions count from the bar itself. A live bar moves along, so each step yields only the
    // travel still missing; with an outline the bar stays, and the travel is the whole way from
    // the press.
    const int32_t travel = TravelTo(PointerOf(call));
    if (isLive_)
        Split(travel);
    else if (IsSideBySide())
        DrawOutline(Moved(drag_->start, IsRightToLeft() ? -travel : travel, 0));
    else
        DrawOutline(Moved(drag_->start, 0, travel));
    return call.Base();
}

Word Splitter::Release(const Call& call, bool isButtonUp) {
    const ZelObject holder = Zel0GetGValue(kSlotCapture);
    // Worked out first, because the split and EndDrag below change the layout and the pressed
    // state.
    const bool isClick = holder == self && isButtonUp && (StateOf(self) & kStateHovered);
    // A live drag has no outline and has changed the sizes already, so it does not split again
    // here.
    const bool hasOutlineMoved = drag_ && drag_->outline && !AreEqual(*drag_->outline, drag_->start);
    // Only the button applies the outline; deactivation just drops it.
    if (isButtonUp && hasOutlineMoved && IsUsable(self))
        Split(TravelTo(PointerOf(call)));
    EndDrag();
    if (holder == self)
        Zel0SetGValue(kSlotCapture, nullptr);
    if (!holder || !IsUsable(self))
        return 0;
    if (isClick) // the pointer does not come in again
        ShowCursor();
    call.Base();
    return Notify(self, isClick ? kNotifyClick : kNotifyPressEnded,
                  isButtonUp ? call.B(kElementInput) : Word());
}

// Inverting twice takes it away.
void Splitter::DrawOutline(std::optional<RECT> outline) {
    // Inverting the same rectangle twice would make the outline vanish.
    if (drag_->outline && outline && AreEqual(*drag_->outline, *outline))
        return;
    // Inverts the old rectangle to remove it and the new one to show it. An empty argument only
    // removes.
    for (const std::optional<RECT>& each : {std::exchange(drag_->outline, outline), outline})
        if (each)
            Send(SurfaceOf(self), kSurfaceInvert, 0, &*each);
}

void Splitter::EndDrag() {
    Send(self, kElementDropDrag);
    if (!drag_)
        return;
    // Needs the outline stored in drag_, so it comes before the reset.
    DrawOutline({});
    drag_.reset();
    const StateChange released = {kStatePressed, 0};
    Send(self, kElementChangeState, 0, &released);
}

// The bar goes back.
void Splitter::GiveUpDrag() {
    // With an outline no size has changed yet, so ending the drag is enough.
    if (drag_ && isLive_) {
        const POINT now = SurfacePositionOf(self);
        PointerRecord start = {};
        // Makes up the pointer position that leads the bar back. Started at 200, now at 230 and
        // pressed at 4, it gives -26, and TravelTo subtracts the press to get -30.
        start.x = drag_->press.x + drag_->start.left - now.x;
        start.y = drag_->press.y + drag_->start.top - now.y;
        Split(TravelTo(&start));
    }
    EndDrag();
}

// ---- The two elements

bool Splitter::IsSideBySide() const {
    return Send(Send(self, kElementGetParent), kContainerIsHorizontal);
}

Splitter::Neighbours Splitter::FindNeighbours() const {
    // One name is enough to turn the siblings off; the side without a name then has no element,
    // and TravelTo answers 0.
    if (nameBefore_.empty() && nameAfter_.empty())
        return {Sibling(-1), Sibling(1)};
    const ZelObject root = Send(Send(self, kElementGetRoot), kRootGetElement);
    const auto find = [&](const std::string& name) {
        return name.empty() ? nullptr : FindBelow(root, name.c_str());
    };
    return {find(nameBefore_), find(nameAfter_)};
}

ZelObject Splitter::Sibling(int step) const {
    const ZelObject parent = Send(self, kElementGetParent);
    int own = 0;
    ForEachChild(parent, [&](ZelObject child, int index) { own = child == self ? index : own; });
    // With the children list, spacer, bar and view, the bar has index 2: the step back skips the
    // spacer at 1 and finds the list at 0. A hidden sibling ends the search with null.
    for (int distance = 1; distance <= kFarthestNeighbour && own + step * distance >= 0; distance++) {
        const ZelObject sibling = Send(parent, kContainerGetChild, own + step * distance);
        if (sibling && Zel0GetType(sibling) != kClassSpacer)
            return Send(sibling, kElementIsVisible) ? sibling : nullptr;
    }
    return nullptr;
}

// By how much the element before the bar is to grow. Neither goes below its minimum.
int32_t Splitter::TravelTo(const PointerRecord* pointer) const {
    const auto [before, after] = FindNeighbours();
    if (!pointer || !before || !after)
        return 0;
    // Mirrored, the element before the bar lies to its right, so a pull to the left makes it grow.
    const int32_t across = pointer->x - drag_->press.x;
    const int32_t travel = !IsSideBySide() ? pointer->y - drag_->press.y : IsRightToLeft() ? -across : across;
    const auto length = IsSideBySide() ? &SIZE::cx : &SIZE::cy;
    // With 40 to spare before the bar, a travel of -60 becomes -40.
    return std::clamp(travel, -SpareOf(before, length), SpareOf(after, length));
}

// An element that takes what is left follows by itself; two of them get their sizes as weights.
void Splitter::Split(int32_t travel) {
    // TravelTo answers 0 when an element is missing, so past this point both are there.
    if (!travel)
        return;
    const auto [before, after] = FindNeighbours();
    const auto length = IsSideBySide() ? &SIZE::cx : &SIZE::cy;
    const MessageOf<int32_t()> getMode = IsSideBySide() ? kElementGetWidthMode : kElementGetHeightMode;
    const int32_t modeBefore = Send(before, getMode), modeAfter = Send(after, getMode);
    // An element that fits its content does not take its size from a drag, so neither side is
    // changed.
    if (modeBefore == kSizeFit || modeAfter == kSizeFit)
        return;
    const bool areWeighted = modeBefore == kSizeWeighted && modeAfter == kSizeWeighted;
    // Once weights equal sizes, a travel of 30 can be added to one weight and taken from the other
    // like a length.
    if (areWeighted)
        for (ZelObject each : {before, after})
            WeighBySize(Send(each, kElementGetParent), getMode, length);
    // With a fixed 200 before the bar and a weighted element after it, a travel of 30 only sets
    // the first to 230.
    if (areWeighted || modeBefore == kSizeFixed)
        Grow(before, length, travel);
    if (areWeighted || modeAfter == kSizeFixed)
        Grow(after, length, -travel);
}
