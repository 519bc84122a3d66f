/*
 * Scrolls either a content element that does its own scrolling or, without one, the frame by
 * shifting its insets. A layout outside a measurement first runs UpdateBars, which settles the
 * bars and sends their ranges to the link; then the base lays out the parts. A link set by the
 * program takes precedence over the one Build makes from bars found in the layout. Measuring lays
 * the pane out itself, so isMeasuring has to be set around it to keep UpdateBars from running
 * again.
 */
#include "skin/controls/scrolling/scroll_pane.h"

#include "skin/controls/scrolling/scroll_link.h"

#include <algorithm>
#include <set>
#include <span>
#include <utility>

void ScrollPane::OnDestroy() {
    Send(content, kContentSetPane, 0, nullptr);
    for (const ObjectRef& link : {ownLink, builtLink})
        Send(link, kLinkSetPane, 0, nullptr);
}

Word ScrollPane::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kPaneSetPolicy: {
        const bool isHorizontal = call.A(kPaneSetPolicy);
        const ScrollPolicy policy = call.B(kPaneSetPolicy);
        PolicyOf(isHorizontal) = policy;
        // With kWhenNeeded the bar stays as it is until a layout runs UpdateBars.
        if (policy != ScrollPolicy::kWhenNeeded)
            Send(Link(), kLinkShowBar, isHorizontal, policy == ScrollPolicy::kAlways);
        return 0;
    }
    case kPaneGetPolicy:
        return PolicyOf(call.A(kPaneGetPolicy));
    case kPaneSetContent:
        SetContent(call.B(kPaneSetContent));
        return 0;
    case kPaneGetContent:
        return content.Get();
    case kPaneSetLink:
        SetLink(call.B(kPaneSetLink));
        return 0;
    case kPaneGetLink:
        return Link();
    case kPaneGetFrameSizes:
        return GetFrameSizes(call.A(kPaneGetFrameSizes), call.B(kPaneGetFrameSizes));
    case kPaneScroll:
    case kPaneScrollWithBars:
        if (POINT* wanted = call.B(kPaneScroll)) {
            // When the frame scrolls, this replaces the wish with the clamped position, which is
            // then passed on. kPaneScroll is what the link sends after a bar has moved, so the
            // bars are not set again for it.
            ScrollTo(wanted);
            if (call.message == kPaneScroll)
                Notify(self, kNotifyPaneScrolled, wanted);
            else
                Send(Link(), kLinkSetPositions, 0, wanted);
        }
        return 0;
    case kPaneGetPosition: {
        POINT* out = call.B(kPaneGetPosition);
        if (!out)
            return 0;
        *out = position;
        // A content's own info overrides the pane's position and is counted from its minimum:
        // position 130 with minimum 100 gives 30.
        ScrollInfo info;
        if (Send(content, kContentGetInfo, 1, &info))
            out->x = info.position - info.minimum;
        if (Send(content, kContentGetInfo, 0, &info))
            out->y = info.position - info.minimum;
        return 1;
    }
    case kElementLayOut:
        if (!isMeasuring)
            UpdateBars();
        break;
    case kLoadProperty:
        if (const uint32_t tag = call.A(kLoadProperty);
            call.b && (tag == Tag("hssm") || tag == Tag("vssm"))) {
            int32_t value = 0;
            const bool read = Send(call.B(kLoadProperty), kFileReadInteger, 0, &value);
            if (read)
                PolicyOf(tag == Tag("hssm")) = static_cast<ScrollPolicy>(value);
            return read;
        }
        break;
    case kLoaded:
        Build();
        break;
    }
    return call.Base();
}

void ScrollPane::SetContent(ZelObject wanted) {
    const ObjectRef old = std::exchange(content, ObjectRef::Keep(wanted));
    Send(old, kContentSetPane, 0, nullptr);
    Send(wanted, kContentSetPane, 0, self);
    Send(self, kElementLayoutChanged);
}

void ScrollPane::SetLink(ZelObject wanted) {
    const ObjectRef old = std::exchange(ownLink, ObjectRef::Keep(wanted));
    Send(old, kLinkSetPane, 0, nullptr);
    Send(wanted, kLinkSetPane, 0, self);
    Send(self, kElementLayoutChanged);
}

// ---- Its parts

void ScrollPane::Build() {
    frame = ObjectRef::Keep(FindBelow(self, "frame"));
    Send(frame, kContentFound, 0, self);
    Send(frame, kLinkFound, 0, self);
    // What scrolls may have bars of the same names inside, so it is not there while they are looked for.
    const ObjectRef standIn = ObjectRef::New(kClassElement);
    Send(standIn, kElementMove, Send(frame, kElementGetParent), frame);
    Send(frame, kElementMove, nullptr);
    ConnectBars();
    Send(frame, kElementMove, Send(standIn, kElementGetParent), standIn);
    Send(standIn, kElementMove, nullptr);
    if (builtLink)
        MeasureBars();
}

void ScrollPane::ConnectBars() {
    const ZelObject horizontal = FindBelow(self, "horiscrl");
    const ZelObject vertical = FindBelow(self, "vertscrl");
    Send(builtLink, kLinkSetPane, 0, nullptr);
    builtLink = horizontal || vertical ? ObjectRef::New(kClassScrollLink) : ObjectRef();
    Send(builtLink, kLinkSetPane, 0, self);
    Send(builtLink, kLinkSetHorizontalBar, 0, horizontal);
    Send(builtLink, kLinkSetVerticalBar, 0, vertical);
    Send(builtLink, kLinkSetHorizontalPlace, 0, FindBelow(self, "horicontainer"));
    Send(builtLink, kLinkSetVerticalPlace, 0, FindBelow(self, "vertcontainer"));
    Send(builtLink, kLinkSetCorner, 0, FindBelow(self, "corner"));
}

// What the bars take from the frame: its size without them and with them.
void ScrollPane::MeasureBars() {
    std::vector<std::pair<ObjectRef, bool>> before;
    const ScrollLink* link = ScrollLink::Of(builtLink);
    // Bars and their containers up to the pane are shown first, as a bar in a hidden container
    // would take no room.
    for (ZelObject bar : {link->horizontal.bar.Get(), link->vertical.bar.Get()})
        for (ZelObject at = bar; at && at != self; at = Send(at, kElementGetParent)) {
            before.emplace_back(ObjectRef::Keep(at), (StateOf(at) & kStateVisible) != 0);
            Send(at, kElementSetVisible, 1);
        }
    isMeasuring = true;
    // The trial size itself matters little, as the difference counts: a frame of 1024 by 768
    // without bars and 1007 by 751 with them gives a thickness of 17 each way.
    constexpr SIZE kTrial = {1024, 768};
    Send(self, kElementSetRequestedSize, 0, &kTrial);
    SIZE sizes[2];
    for (int shown : {0, 1}) {
        Send(builtLink, kLinkShowBar, 1, shown);
        Send(builtLink, kLinkShowBar, 0, shown);
        Send(self, kElementLayOut);
        sizes[shown] = SizeOf(frame);
    }
    barThickness = {sizes[0].cx - sizes[1].cx, sizes[0].cy - sizes[1].cy};
    isMeasuring = false;
    for (const auto& [element, wasVisible] : before)
        Send(element, kElementSetVisible, wasVisible);
}

// ---- Which bars

int32_t ScrollPane::ByPolicy(int32_t bars) const {
    // kAlways sets the bit and any other fixed policy clears it, whatever was asked; kWhenNeeded
    // leaves it alone.
    const auto decide = [&](ScrollPolicy policy, int32_t bar) {
        if (policy != ScrollPolicy::kWhenNeeded)
            bars = policy == ScrollPolicy::kAlways ? bars | bar : bars & ~bar;
    };
    decide(horizontalPolicy, kPaneHorizontalBar);
    decide(verticalPolicy, kPaneVerticalBar);
    return bars;
}

bool ScrollPane::GetFrameSizes(intptr_t count, FrameSize* sizes) {
    if (count <= 0 || !sizes || !frame)
        return false;
    // Without the flag this layout would run UpdateBars, which comes back here through ChooseBars.
    isMeasuring = true;
    Send(self, kElementLayOut);
    const SIZE now = SizeOf(frame);
    int32_t hasHorizontal = 0, hasVertical = 0;
    Send(builtLink, kLinkIsBarShown, 1, &hasHorizontal);
    Send(builtLink, kLinkIsBarShown, 0, &hasVertical);
    for (FrameSize& size : std::span(sizes, static_cast<size_t>(count))) {
        // Policies count only for the built bars; with the program's link the caller's bars are
        // taken as they are.
        const int32_t bars = !ownLink && builtLink ? ByPolicy(size.bars) : size.bars;
        const int32_t getsHorizontal = (bars & kPaneHorizontalBar) != 0;
        const int32_t getsVertical = (bars & kPaneVerticalBar) != 0;
        // One layout serves every combination asked for: if the frame is 483 wide beside a
        // vertical bar of 17, it is 483 + (1 - 0) * 17 = 500 without it.
        size.width = now.cx + (hasVertical - getsVertical) * barThickness.cx;
        size.height = now.cy + (hasHorizontal - getsHorizontal) * barThickness.cy;
    }
    isMeasuring = false;
    return true;
}

// The fewest bars with which all can be seen.
ScrollPane::Fit ScrollPane::ChooseBars() {
    // Fixed policies make combinations coincide, so the set saves layouts; being sorted, it tries
    // no bars first and both last.
    std::set<int32_t> distinct;
    for (int32_t bars : {0, 1, 2, 3})
        distinct.insert(ByPolicy(bars));
    Fit fit = {};
    for (int32_t bars : distinct) {
        FrameSize size = {bars, 0, 0};
        if (!GetFrameSizes(1, &size))
            return fit;
        fit.bars = bars;
        fit.frame = {size.width, size.height};
        isMeasuring = true;
        Send(frame, kElementSetRequestedSize, 0, &fit.frame);
        Send(frame, kElementLayOut);
        isMeasuring = false;
        Send(frame, kContainerGetChildrenSize, 0, &fit.content);
        const bool isWide = fit.content.cx > fit.frame.cx;
        const bool isHigh = fit.content.cy > fit.frame.cy;
        const bool hasHorizontal = bars & kPaneHorizontalBar;
        const bool hasVertical = bars & kPaneVerticalBar;
        // Accepted if each bar left to need is there exactly when its direction overflows. Content
        // of 490 by 900 in a frame of 500 by 400 is too high; a vertical bar of 17 leaves a width
        // of 483, now too narrow, so both bars come out.
        if ((horizontalPolicy != ScrollPolicy::kWhenNeeded || isWide == hasHorizontal) &&
            (verticalPolicy != ScrollPolicy::kWhenNeeded || isHigh == hasVertical))
            return fit;
    }
    return fit; // both
}

// ---- Scrolling

void ScrollPane::Apply(const Fit& fit, POINT* wanted) {
    // The wish is clamped in place: content 900 in a frame of 400 allows 0 to 500. Content smaller
    // than the frame makes the upper limit negative, and the outer max turns that into 0.
    wanted->x = std::max(0, std::min(wanted->x, fit.content.cx - fit.frame.cx));
    wanted->y = std::max(0, std::min(wanted->y, fit.content.cy - fit.frame.cy));
    position = *wanted;
    // Opposite insets cancel out, so the inside moves without changing its size.
    const RECT insets = {-position.x, -position.y, position.x, position.y};
    Send(frame, kSetInsets, 0, &insets);
}

void ScrollPane::ScrollTo(POINT* wanted) {
    if (content)
        Send(content, kContentScroll, 0, wanted);
    else if (frame)
        Apply(ChooseBars(), wanted);
}

void ScrollPane::UpdateBars() {
    const ZelObject link = Link();
    if (!frame || !link)
        return;
    ScrollInfo across, down;
    int32_t bars = 0;
    if (content) {
        across.mask = down.mask = 0;
        Send(content, kContentGetInfo, 1, &across);
        Send(content, kContentGetInfo, 0, &down);
        bars = ByPolicy((across.page < across.maximum ? kPaneHorizontalBar : 0) |
                        (down.page < down.maximum ? kPaneVerticalBar : 0));
    } else {
        const Fit fit = ChooseBars();
        // The old position is clamped again, since the content may have shrunk or the frame grown
        // since the last layout.
        POINT kept = position;
        Apply(fit, &kept);
        // The page is the frame's length, so the bar's last position, maximum minus page, equals
        // the limit in Apply.
        across = {sizeof(across), kScrollAll, 0, fit.content.cx, kept.x, fit.frame.cx, 1, fit.frame.cx};
        down = {sizeof(down), kScrollAll, 0, fit.content.cy, kept.y, fit.frame.cy, 1, fit.frame.cy};
        bars = fit.bars;
    }
    Send(link, kLinkSetInfo, 1, &across);
    Send(link, kLinkSetInfo, 0, &down);
    Send(link, kLinkShowBar, 1, (bars & kPaneHorizontalBar) != 0);
    Send(link, kLinkShowBar, 0, (bars & kPaneVerticalBar) != 0);
}
