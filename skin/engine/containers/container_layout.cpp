// See the header for the order of the steps.
#include "skin/engine/containers/container_layout.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/containers/overlay_cell.h"
#include "skin/engine/elements/element.h"

#include <algorithm>

// Members are initialised in the order the header declares them, so wraps_ can read isHorizontal_
// and widthMode_, which stand before it. Only a row whose width does not fit its content can wrap,
// since a width taken from the content offers no edge to break at.
ContainerLayout::ContainerLayout(Container& container, OverlayItem* cell)
    : container_(container), cell_(cell), self_(container.self),
      isHorizontal_(Send(self_, kContainerIsHorizontal) != 0),
      isInOverlay_(Send(self_, kElementGetLayoutKind) == kLayoutOverlayCell),
      widthMode_(Send(self_, kElementGetWidthMode)), heightMode_(Send(self_, kElementGetHeightMode)),
      wraps_(container.wraps && widthMode_ != kSizeFit && isHorizontal_) {
    Send(self_, kElementGetRequestedSize, 0, &requested_);
    Send(self_, kElementGetMinimumSize, 0, &minimum_);
}

// Finish runs on every path, also when the children stay as they are, because the container's own
// size still has to be settled. For each line the order matters: its thickness is known only after
// the weighted lengths are, and placing needs both.
void ContainerLayout::Run() {
    std::vector<Line> lines;
    if (FindSpace()) {
        Collect();
        if (items_.empty()) {
            contentHeight_ = height_;
        } else {
            lines = BreakLines();
            for (Line& line : lines) {
                Distribute(line);
                Stretch(line);
                Place(line, lines.size() == 1);
            }
        }
    }
    Finish(lines);
}

void ContainerLayout::CollectForCell() {
    if (FindSpace())
        Collect();
}

// False when there is nothing to go by, and the children stay as they are.
bool ContainerLayout::FindSpace() {
    const RECT& insets = container_.insets;
    const SIZE actual = SizeOf(self_);
    // A height_ of 0 stands for an open height, and SizeInitially and Place test for it. With a
    // requested height of 100 and insets of 4 and 6 it is 90.
    height_ = requested_.cy > 0 ? requested_.cy - insets.top - insets.bottom : 0;
    if (requested_.cx > 0 || widthMode_ == kSizeFit)
        width_ = requested_.cx - insets.left - insets.right;
    else
        keepsChildren_ = heightMode_ != kSizeFit || actual.cx == 0;
    keepsChildren_ |= container_.isFrozen;
    if (keepsChildren_)
        contentHeight_ = actual.cy - insets.top - insets.bottom;
    return !keepsChildren_;
}

// ---- Collecting the children

void ContainerLayout::Collect() {
    const int count = Send(self_, kNodeChildCount);
    const AlignmentSplit& split = container_.split;
    for (int i = 0; i < count; i++) {
        ZelObject child = Send(self_, kNodeGetChild, i);
        const int kind = Send(child, kElementGetLayoutKind);
        // Positions in the split count from 1, and 0 means that there is no such group. With a
        // split of 2 and 3 the child at index 0 is head, index 1 is middle and those from index 2
        // on are tail. The end is tested first, so it wins where both apply.
        if (split.centre || split.end) {
            if (split.end > 0 && i >= split.end - 1)
                EnterGroup(AlignmentGroup::kTail);
            else if (split.centre > 0 && split.centre != split.end && i >= split.centre - 1)
                EnterGroup(AlignmentGroup::kMiddle);
            else
                group_ = AlignmentGroup::kHead;
        }
        if (kind == kLayoutSpacer)
            AddSpacer(child);
        else if (kind != kLayoutElement && kind != kLayoutOverlayCell)
            continue;
        else if (Send(child, kElementIsVisible))
            AddElement(child, kind, i + 1 < count);
        else
            SkipHidden();
    }
    if (cell_)
        return;
    // moreFollow counts hidden children too, so the last visible element may have left a gap with
    // nothing after it. A spacer at the end keeps its length.
    if (!items_.empty() && items_.back()->kind == LayoutItem::Kind::kGap)
        DropLast();
    SizeByPriority();
}

void ContainerLayout::EnterGroup(AlignmentGroup group) {
    const AlignmentGroup before = std::exchange(group_, group);
    if (before == group || cell_)
        return;
    CloseSpacer();
    if (group == AlignmentGroup::kMiddle) {
        lastAction_ = LastAction::kEnteredMiddle;
        return;
    }
    // The gap or spacer between middle and tail goes to the tail: left in the middle group it
    // would add to that group's length and push the centred elements off the centre.
    if (before == AlignmentGroup::kMiddle && !items_.empty() && !items_.back()->IsElement())
        items_.back()->group = AlignmentGroup::kTail;
    lastAction_ = LastAction::kEnteredTail;
}

// Only for gaps and spacers, whose length is already in fixed_. A weighted element is not counted
// there, and one that fits its content may still be pointed to from byPriority_.
void ContainerLayout::DropLast() {
    fixed_ -= items_.back()->MainLength();
    items_.pop_back();
}

void ContainerLayout::AddGap() {
    items_.push_back(std::make_unique<LayoutItem>(LayoutItem::Kind::kGap, container_.spacing));
    items_.back()->group = group_;
    fixed_ += container_.spacing;
}

// A spacer stands in place of the gap before it. Of several in a row the first one counts.
void ContainerLayout::AddSpacer(ZelObject spacer) {
    // In the head and the middle a spacer counts only at the very start or directly after an
    // element. The tail also accepts one after a hidden child.
    const bool fits = lastAction_ == LastAction::kNone || lastAction_ == LastAction::kElement ||
                      (group_ == AlignmentGroup::kTail && lastAction_ == LastAction::kHidden);
    if (!fits || cell_)
        return;
    if (!items_.empty() && items_.back()->kind == LayoutItem::Kind::kGap)
        DropLast();
    items_.push_back(std::make_unique<LayoutItem>(LayoutItem::Kind::kSpacer, Send(spacer, kSpacerGetLength)));
    items_.back()->group = group_;
    fixed_ += items_.back()->MainLength();
    lastAction_ = LastAction::kSpacer;
}

// A spacer whose neighbour is hidden turns back into an ordinary gap.
void ContainerLayout::SkipHidden() {
    if (cell_)
        return;
    if (group_ == AlignmentGroup::kTail) {
        // In the tail the spacer is replaced at once. In the other groups kHiddenAfterSpacer only
        // remembers it: the next visible element keeps the spacer, while CloseSpacer replaces it
        // if the group ends first. kEnteredTail is left standing, so a spacer behind hidden
        // children at the start of the tail is still ignored.
        if (lastAction_ == LastAction::kSpacer)
            DemoteSpacer();
        if (lastAction_ != LastAction::kEnteredTail)
            lastAction_ = LastAction::kHidden;
    } else if (lastAction_ == LastAction::kSpacer) {
        lastAction_ = LastAction::kHiddenAfterSpacer;
    } else if (lastAction_ != LastAction::kHiddenAfterSpacer) {
        lastAction_ = LastAction::kHidden;
    }
}

void ContainerLayout::CloseSpacer() {
    if (lastAction_ != LastAction::kSpacer && lastAction_ != LastAction::kHiddenAfterSpacer)
        return;
    if (items_.size() == 1)
        DropLast();
    else
        DemoteSpacer();
}

void ContainerLayout::DemoteSpacer() {
    if (items_.empty() || items_.back()->kind != LayoutItem::Kind::kSpacer)
        return;
    // The gap must carry the group of the spacer, since group_ may already name the next one, and
    // Place adds up the lengths by group.
    const AlignmentGroup group = items_.back()->group;
    DropLast();
    if (container_.spacing > 0) {
        AddGap();
        items_.back()->group = group;
    }
}

void ContainerLayout::AddElement(ZelObject child, int kind, bool moreFollow) {
    std::unique_ptr<LayoutItem> item;
    if (kind == kLayoutOverlayCell)
        item = std::make_unique<OverlayItem>(child, isHorizontal_, SIZE{width_, height_});
    else
        item = std::make_unique<LayoutItem>(child, isHorizontal_);
    SizeInitially(*item);
    LayoutItem* added = item.get();
    AddItem(std::move(item), moreFollow);
    if (!isInOverlay_ && added->MainMode() == kSizeFit) {
        const int priority = Send(child, kElementGetPriority);
        // The map is walked from the lowest key up, so a child with priority 0 is filed under -1
        // and comes before those with positive priorities. Equal priorities keep the order of the
        // children.
        byPriority_[priority ? priority : -1].push_back(added);
    }
}

// What a child is offered in a horizontal line, before it is known what the others leave.
SIZE ContainerLayout::OfferedSize(LayoutItem& item) const {
    if (!isHorizontal_)
        return {item.widthMode == kSizeFit || item.widthMode == kSizeWeighted
                    ? std::max<LONG>(width_, item.minimum.cx)
                    : item.spec.cx,
                0};
    LONG height = item.spec.cy;
    // When lines wrap, the height of the line is not known yet, so a weighted height starts from
    // its minimum and Stretch raises it later. Otherwise it gets the inner height but no less than
    // its minimum: height 50 and minimum 80 offer 80.
    if (item.heightMode == kSizeWeighted)
        height = wraps_ ? item.minimum.cy : std::max<LONG>(height_, item.minimum.cy);
    else if (item.heightMode == kSizeFit)
        height = 0;
    return {width_, height};
}

void ContainerLayout::SizeInitially(LayoutItem& item) {
    SIZE size = OfferedSize(item);
    if (isHorizontal_) {
        if (item.widthMode == kSizeFit) {
            if (isInOverlay_)
                item.SetSize(size, SizeStep::kInitial);
            return;
        }
        if (item.widthMode != kSizeWeighted)
            size.cx = item.spec.cx;
        if (item.widthMode == kSizeWeighted || item.heightMode == kSizeWeighted)
            item.Request(size);
        else
            item.SetSize(size, SizeStep::kInitial);
        return;
    }
    uint8_t resolved = kSizeFixed;
    switch (item.heightMode) {
    case kSizeFit:
        if (!isInOverlay_)
            return;
        resolved = kSizeFit;
        break;
    case kSizeWeighted:
        // Weights can share only a known height. Without one the child takes its minimum and
        // counts as settled, so Distribute finds no weighted child in a column of open height.
        if (height_ > 0) {
            item.Request(size);
            item.CrossMode() = kSizeFixed;
            return;
        }
        size.cy = item.minimum.cy;
        resolved = kSizeResolved;
        break;
    default:
        size.cy = item.spec.cy;
    }
    item.SetSize(size, SizeStep::kInitial);
    item.MainMode() = resolved;
    item.CrossMode() = kSizeFixed;
}

void ContainerLayout::AddItem(std::unique_ptr<LayoutItem> item, bool moreFollow) {
    item->group = group_;
    if (cell_) {
        cell_->Merge(*item);
        items_.push_back(std::move(item));
        return;
    }
    lastAction_ = LastAction::kElement;
    // Along the flow, the spec of a weighted item is its weight and not a length, so only its
    // minimum counts as room. An item that fits its content but has no size yet is left out of the
    // totals until SizeByPriority adds it.
    if (item->MainMode() == kSizeWeighted) {
        weights_ += item->Main(item->spec);
        minimums_ += item->Main(item->minimum);
    } else if (item->MainMode() != kSizeFit || item->sized) {
        fixed_ += item->MainLength();
    }
    items_.push_back(std::move(item));
    if (moreFollow && container_.spacing)
        AddGap();
}

// The child that comes first may take all that the others leave, the later ones what they would like.
void ContainerLayout::SizeByPriority() {
    std::vector<std::pair<LayoutItem*, int>> waiting;
    int wanted = 0;
    for (const auto& [priority, items] : byPriority_)
        for (LayoutItem* item : items) {
            SIZE preferred = {};
            Send(item->element, kGetPreferredSize, 0, &preferred);
            waiting.emplace_back(item, item->Main(preferred));
            wanted += waiting.back().second;
        }
    byPriority_.clear();
    for (auto [item, preferred] : waiting) {
        // From here wanted holds only the later children. With a width of 300 and two children
        // that prefer 80 and 100, the first is offered 300 - 100 = 200; if it takes 120, the
        // second is offered 180. The preferred length is the lower limit, so the line may
        // overflow.
        wanted -= preferred;
        SIZE size = OfferedSize(*item);
        if (isHorizontal_ && !wraps_ && item->widthMode == kSizeFit)
            size.cx = std::max(width_ - (minimums_ + fixed_ + wanted), preferred);
        item->SetSize(size, SizeStep::kInitial);
        if (!isHorizontal_) {
            item->MainMode() = kSizeFit;
            item->CrossMode() = kSizeFixed;
        }
        fixed_ += item->MainLength();
    }
}

// ---- Lines

void ContainerLayout::Count(Line& line, size_t index) {
    LayoutItem& item = *items_[index];
    if (item.kind == LayoutItem::Kind::kGap && index == line.first) {
        line.first++;
    } else if (item.MainMode() == kSizeWeighted) {
        line.weights += item.Main(item.spec);
        line.minimums += item.Main(item.minimum);
    } else {
        line.fixed += item.MainLength();
    }
}

void ContainerLayout::Store(std::vector<Line>& lines, Line line, size_t last) {
    if ((!line.fixed && !line.weights && !line.minimums) || last < line.first)
        return;
    if (line.fixed > 0 && items_[last]->kind == LayoutItem::Kind::kGap) {
        line.fixed -= items_[last]->MainLength();
        if (last == line.first)
            return;
        last--;
    }
    line.last = last;
    lines.push_back(line);
}

std::vector<ContainerLayout::Line> ContainerLayout::BreakLines() {
    if (!wraps_ || minimums_ + fixed_ <= width_)
        return {{0, items_.size() - 1, fixed_, weights_, minimums_, 0}};
    std::vector<Line> lines;
    Line line;
    for (size_t i = 0; i < items_.size(); i++) {
        LayoutItem& item = *items_[i];
        const int length = item.MainMode() == kSizeWeighted ? item.Main(item.minimum) : item.MainLength();
        // A weighted item counts with its minimum here, as its share is settled only once the line
        // is. The first item of a line does not break it, however long it is, which keeps i - 1
        // within the line.
        const bool breaks = line.fixed + line.minimums + length > width_ && i != line.first;
        if (breaks) {
            Store(lines, line, i - 1);
            line = {};
            line.first = i;
        }
        Count(line, i);
        // What is longer than the line has one of its own.
        if (breaks && length > width_) {
            Store(lines, line, i);
            line = {};
            line.first = i + 1;
        }
    }
    Store(lines, line, items_.size() - 1);
    return lines;
}

void ContainerLayout::SetMain(Line& line, LayoutItem& item, int length) {
    SIZE size = item.Requested();
    item.Main(size) = length;
    // SetSize waits when the height is weighted as well, because the thickness of the line is
    // found only in Stretch. Adding the new length makes fixed the full length of the line once
    // Distribute is through.
    if (isHorizontal_ && item.CrossMode() == kSizeWeighted)
        item.Request(size);
    else
        item.SetSize(size, SizeStep::kWeighted);
    line.fixed += item.MainLength();
}

void ContainerLayout::Distribute(Line& line) {
    if (line.weights <= 0)
        return;
    std::vector<LayoutItem*> weighted;
    for (size_t i = line.first; i <= line.last; i++)
        if (items_[i]->MainMode() == kSizeWeighted)
            weighted.push_back(items_[i].get());

    int64_t room = (isHorizontal_ ? width_ : height_) - line.fixed;
    int64_t weights = line.weights;
    auto share = [&](LayoutItem& item) {
        // Rounded, and room and weights then shrink with every item served, so that the last one
        // gets exactly the rest. Room 100 with weights 1 and 2: (100 * 1 + 1) / 3 = 33, then (67 *
        // 2 + 1) / 2 = 67.
        return weights >= 1 ? static_cast<int>((room * item.Main(item.spec) + (weights >> 1)) / weights) : 0;
    };
    auto setMinimum = [&](LayoutItem& item) {
        SetMain(line, item, item.Main(item.minimum));
        item.MainMode() = kSizeResolved;
    };
    if (line.minimums >= room) {
        for (LayoutItem* item : weighted)
            setMinimum(*item);
        return;
    }
    // Whose share is below its minimum gets that, and the others share again.
    while (weights > 0) {
        // The search starts over after each hit, as a minimum granted to one lowers the shares of
        // the others. Room 100, equal weights and a minimum of 80 for the first: its share of 50
        // is too small, it gets 80, and the other is left with 20.
        auto small = std::ranges::find_if(
            weighted, [&](LayoutItem* item) { return share(*item) < item->Main(item->minimum); });
        if (small == weighted.end())
            break;
        LayoutItem& item = **small;
        setMinimum(item);
        room -= item.MainLength();
        weights -= item.Main(item.spec);
        weighted.erase(small);
    }
    for (LayoutItem* item : weighted) {
        SetMain(line, *item, share(*item));
        room -= item->MainLength();
        weights -= item->Main(item->spec);
        item->MainMode() = kSizeResolved;
    }
}

void ContainerLayout::Stretch(Line& line) {
    for (size_t i = line.first; i <= line.last; i++)
        if (items_[i]->IsElement())
            line.thickness = std::max(line.thickness, items_[i]->CrossLength());
    if (!isHorizontal_)
        return;
    for (size_t i = line.first; i <= line.last; i++) {
        LayoutItem& item = *items_[i];
        if (item.CrossMode() != kSizeWeighted)
            continue;
        SIZE size = item.Requested();
        if (!item.sized || size.cy != line.thickness) {
            size.cy = line.thickness;
            item.SetSize(size, SizeStep::kStretched);
        }
        item.CrossMode() = kSizeResolved;
    }
}

// ---- Placing

void ContainerLayout::Place(Line& line, bool isOnly) {
    const RECT& insets = container_.insets;
    if (hadThickness_)
        contentHeight_ += container_.lineSpacing;
    int thickness = line.thickness;
    if (isHorizontal_) {
        const int room = !height_ && heightMode_ == kSizeFit ? minimum_.cy : height_;
        // A row that does not wrap fills the inner height, so that its children can be aligned
        // across all of it. Wrapping rows stay as thick as their thickest child.
        if (!wraps_)
            thickness = std::max(thickness, room);
    } else {
        thickness = widthMode_ == kSizeFit ? std::max<int>(minimum_.cx, line.thickness) : width_;
    }

    int sums[4] = {};
    int at = 0;
    const bool isReversed = isHorizontal_ && ConfiguredValue(kConfigRightToLeft);
    for (size_t step = 0; step <= line.last - line.first; step++) {
        // From right to left the items are taken from the last to the first, but the position
        // still grows from the left inset; Align then moves the row to the right.
        LayoutItem& item = *items_[isReversed ? line.last - step : line.first + step];
        if (item.IsElement())
            item.Place(isHorizontal_ ? POINT{insets.left + at, insets.top + contentHeight_}
                                     : POINT{insets.left, insets.top + contentHeight_ + at},
                       thickness);
        const int length = item.MainLength();
        at += length;
        sums[static_cast<int>(item.group)] += length;
    }
    Align(line, isOnly, sums[1], sums[2], sums[3]);

    placedThickness_ = thickness;
    if (isHorizontal_) {
        contentHeight_ += thickness;
        hadThickness_ = thickness > 0;
    } else {
        contentHeight_ = line.fixed;
    }
}

void ContainerLayout::MoveGroup(const Line& line, int distance, const AlignmentGroup* group) {
    for (size_t i = line.first; distance && i <= line.last; i++)
        if (items_[i]->IsElement() && (!group || items_[i]->group == *group))
            items_[i]->Move(distance);
}

void ContainerLayout::Align(Line& line, bool isOnly, int head, int middle, int tail) {
    const RECT& insets = container_.insets;
    const AlignmentSplit& split = container_.split;
    const bool isReversed = isHorizontal_ && ConfiguredValue(kConfigRightToLeft);
    // One of several lines moves as a whole, so only a split at the first child has an effect:
    // centre 1 centres each line, end 1 moves it to the end, which is the left side when reading
    // from right to left.
    if (!isOnly) {
        const int room = width_ - line.fixed;
        const bool isCentred = split.centre == 1 && split.end <= 0;
        if (isCentred)
            MoveGroup(line, room >> 1);
        else if ((split.end == 1) != isReversed)
            MoveGroup(line, room);
        return;
    }

    int length;
    if (isHorizontal_)
        length = widthMode_ == kSizeFit ? std::max<int>(0, minimum_.cx - insets.left - insets.right) : width_;
    else
        length =
            std::max<int>(height_, heightMode_ == kSizeFit ? minimum_.cy - insets.top - insets.bottom : 0);
    const int room = length - tail - head - middle;
    if (line.fixed >= length || (!split.centre && !split.end)) {
        if (isReversed && !split.centre && !split.end && widthMode_ != kSizeFit)
            MoveGroup(line, room);
        return;
    }
    // The middle is centred in the whole line, as far as the other groups leave it that place.
    const AlignmentGroup kMiddle = AlignmentGroup::kMiddle;
    const AlignmentGroup last = isReversed ? AlignmentGroup::kHead : AlignmentGroup::kTail;
    const int before = isReversed ? tail : head;
    const int after = isReversed ? head : tail;
    int centre = 0;
    // If centring would push the middle into the group behind it, it is set directly before that
    // group. If the group in front reaches past the centred start, the middle stays where it is.
    // Length 200 and three groups of 20: (200 - 20) / 2 - 20 = 70, so the middle moves from 20 to
    // 90.
    if (middle + 2 * after > length)
        centre = room;
    else if (middle + 2 * before < length)
        centre = ((length - middle) >> 1) - before;
    if (centre > 0)
        MoveGroup(line, centre, &kMiddle);
    if (room > 0)
        MoveGroup(line, room, &last);
}

void ContainerLayout::Finish(const std::vector<Line>& lines) {
    const RECT& insets = container_.insets;
    SIZE size = {requested_.cx, contentHeight_ + insets.top + insets.bottom};
    const bool leavesParts = container_.backgroundMode != kBackgroundWhole;
    if (container_.backgroundMode == kBackgroundBehindChildren)
        Send(self_, kElementUpdateChildrenBounds);
    // A width that fits its content is known only now and is written back as the requested size.
    // Such a container does not wrap, so lines[0] is its only line and that line's fixed is the
    // whole length.
    if (widthMode_ == kSizeFit) {
        if (keepsChildren_)
            size.cx = SizeOf(self_).cx;
        else
            size.cx = insets.left + insets.right +
                      (!isHorizontal_  ? placedThickness_
                       : lines.empty() ? fixed_
                                       : lines[0].fixed);
        if (heightMode_ != kSizeFit)
            size.cy = requested_.cy;
        size.cx = std::max(size.cx, minimum_.cx);
        Send(self_, kElementSetRequestedSize, 0, &size);
    }
    Send(self_, kElementFinishSize, leavesParts, &size);
    if (leavesParts) {
        SIZE parts = {};
        Send(self_, kElementGetPartsSize, 0, &parts);
        Send(container_.normal, kSetSize, 0, &parts);
        Send(container_.disabled, kSetSize, 0, &parts);
    }
}
