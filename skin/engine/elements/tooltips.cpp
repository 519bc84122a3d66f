// A tip comes when the mouse has rested on an element, at once when another tip has just gone, and stays for
// some seconds. The element's handler may supply what it shows.
#include "skin/engine/elements/tooltips.h"

#include "platform/windows/window_painting.h"
#include "skin/engine/base/node.h"
#include "skin/engine/base/timers.h"
#include "skin/engine/element_calls.h"
#include "skin/engine/elements/element.h"

#include <cstddef>

namespace {

// kWaiting runs through the delay, kShown through the duration. A tip that closes leads to
// kJustHidden, in which the next element's tip skips the delay, and after a short while to kIdle.
enum class TipState { kWaiting, kShown, kIdle, kJustHidden };

// Times are counted in sixtieths of a second: 30 is half a second, 300 is five seconds and 6 a
// tenth.
constexpr int32_t kUsualDelay = 30;
constexpr int32_t kUsualDuration = 300;
constexpr int64_t kStillJustHidden = 6;

// The state shared by all timer clients. client is the one whose timer runs; besides a new client,
// one that receives kTooltipShow takes this place. hidden is the tick at which the last tip closed
// and counts only in kJustHidden.
struct Tips {
    ObjectRef surface; // the open tip
    ElementLink element;
    ZelObject client = nullptr; // the last one made
    int64_t hidden = 0;
    TipState state = TipState::kIdle;
    bool enabled = true;
    // The client of the element whose tip is being handled.
    ZelObject current = nullptr;
    ElementLink under; // the mouse, when it last moved
    bool wasPressed = false;
};

Tips& TheTips() {
    // The object is never deleted, so no destructor lets go of its references while the process
    // ends.
    static Tips& tips = *new Tips;
    return tips;
}

Element* Shown() {
    return Element::Of(TheTips().element);
}

int32_t Delay(const Element& element) {
    // The low 16 bits hold the delay and the high 16 the duration, and a zero half means the usual
    // value. 0x0078000A waits 10 ticks and shows for 120; 0x0000000A waits 10 and shows for 300.
    int32_t delay = static_cast<int32_t>(element.tooltipTiming & 0xFFFF);
    return delay ? delay : kUsualDelay;
}

int32_t Duration(const Element& element) {
    return element.tooltipTiming > 0xFFFF ? static_cast<int32_t>(element.tooltipTiming >> 16)
                                          : kUsualDuration;
}

bool HasCutText(ZelObject element) {
    // An element without text is done at once. Otherwise the drawable parts are searched for a
    // text block that reports itself cut, and the first one settles it.
    if (!Send(element, kTextGetString))
        return false;
    for (int i = 0, parts = Send(element, kElementPartCount); i < parts; i++) {
        ZelObject part = Send(element, kElementGetPart, 0, i);
        if (!Send(part, kLookIsDrawable))
            continue;
        for (int k = 0, canvases = Send(part, kLookCanvasCount); k < canvases; k++) {
            ZelObject canvas = Send(part, kLookGetCanvas, k);
            if (IsA(canvas, kClassTextBlock) && Send(canvas, kTextBlockIsCut))
                return true;
        }
    }
    return false;
}

TooltipQuery Ask(ZelObject element, uint32_t mode, Word* answer) {
    // The handler fills in the record, which is returned, while its own result goes to answer.
    // With kTooltipHasOwn that result alone matters; the content modes also use the size and the
    // root.
    TooltipQuery query = {sizeof(query), mode, 0, 0, nullptr};
    *answer = Notify(element, kNotifyTooltip, &query);
    return query;
}

bool BringsItsOwnTip(ZelObject element) {
    Word answer;
    Ask(element, kTooltipHasOwn, &answer);
    return answer != 0;
}

bool HasTip(ZelObject element) {
    // Any of three sources will do: the handler, the tooltip string or text that is cut. The
    // search through the parts comes last, so it is skipped when one of the others answers.
    return BringsItsOwnTip(element) || Send(Send(element, kElementGetTooltip), kTextGetLength) > 0 ||
           HasCutText(element);
}

void CloseTip() {
    // tips.surface is empty before the close message goes out, so a call that returns here during
    // it does not close the window twice.
    ObjectRef surface = std::move(TheTips().surface);
    Send(surface, kSurfaceClose);
}

void ShowTip() {
    Tips& tips = TheTips();
    CloseTip();
    // Handlers run below, and the element must outlive them even if they change the tree.
    ObjectRef element = ObjectRef::Keep(tips.element);
    if (!element)
        return;

    tagSurParamW record = {};
    // The record states its size as ending where placement begins, not as the whole structure.
    record.size = offsetof(tagSurParamW, placement);
    record.anchor = element;
    record.screenCoordinates = 1;
    ObjectRef content;
    if (BringsItsOwnTip(element)) {
        Word answer;
        TooltipQuery query =
            Ask(element, HasCutText(element) ? kTooltipContentCut : kTooltipContent, &answer);
        // The handler hands over its reference to the root, and content releases it at the end of
        // the function.
        content = ObjectRef::Take(query.root);
        SIZE size = {query.width, query.height};
        // The size is read again after this message, so the record carries whatever is in it then.
        Send(content, kSetSize, 0, &size);
        record.kind = kSurfaceOwnTip;
        record.root = content;
        record.width = size.cx;
        record.height = size.cy;
    } else {
        bool hasTip = Send(Send(element, kElementGetTooltip), kTextGet) > 0;
        // The text may have gone since HasTip said yes. Then the element is made to let go of its
        // tip and no window opens.
        if (!hasTip && !HasCutText(element))
            return DropTooltip();
        record.kind = kSurfaceTip;
        record.width = 1;
        // Is 0 when the tip shows the tooltip string and 1 when it stands in for cut text.
        record.tipSource = !hasTip;
    }
    tips.surface = ObjectRef::Take(Send(SurfaceOf(element), kSurfaceOpen, 0, &record));
}

void Reset() {
    Tips& tips = TheTips();
    // The timer belongs to the present client, so it is stopped before anyone changes tips.client.
    if (tips.element && tips.client)
        StopTimer(tips.client);
    tips.element = nullptr;
    const int64_t now = TicksNow();
    if (tips.surface) {
        CloseTip();
        tips.state = TipState::kJustHidden;
        // Without an open tip kJustHidden lasts until its time is over: for a tip closed at tick
        // 332 it still holds at 337 and becomes kIdle at 338. Crossing other elements in between
        // does not cut it short.
        tips.hidden = now;
    } else if (tips.state != TipState::kJustHidden || now >= tips.hidden + kStillJustHidden) {
        tips.state = TipState::kIdle;
    }
}

void SetElement(ZelObject element) {
    Tips& tips = TheTips();
    // The same element again must not restart the delay, or a slowly moving mouse would never see
    // a tip.
    if (tips.element == element)
        return;
    // Ends the previous element's tip first, which also decides the state that is tested below:
    // moving from an open tip makes it kJustHidden.
    Reset();
    tips.element = element;
    Element* shown = Shown();
    if (!shown)
        return;
    if (tips.state == TipState::kJustHidden && TicksNow() < tips.hidden + kStillJustHidden) {
        // Timer and state are set before ShowTip because that may end in DropTooltip; nothing here
        // then writes over what it leaves behind.
        StartTimer(tips.client, Duration(*shown), false);
        tips.state = TipState::kShown;
        ShowTip();
    } else {
        StartTimer(tips.client, Delay(*shown), false);
        tips.state = TipState::kWaiting;
    }
}

void Tick() {
    Tips& tips = TheTips();
    Element* shown = Shown();
    // The first tick ends the delay and starts the duration with the same client, the second
    // closes the tip. A tick in another state, or while waiting for an element that is gone, does
    // nothing.
    if (tips.state == TipState::kWaiting && shown) {
        StartTimer(tips.client, Duration(*shown), false);
        tips.state = TipState::kShown;
        ShowTip();
    } else if (tips.state == TipState::kShown) {
        Reset();
    }
}

} // namespace

void CheckTooltip(ZelObject rootElement, const POINT& point) {
    POINT origin = {};
    Send(rootElement, kGetPosition, 0, &origin);
    // The hit test wants a point relative to the root element.
    POINT local = {point.x - origin.x, point.y - origin.y};
    ObjectRef kept = ObjectRef::Keep(Send(rootElement, kElementHitTest, kHitVisible, &local));
    Element* element = Element::Of(kept);
    // The press is forgotten as soon as another element, or none, lies under the mouse.
    if (TheTips().under != kept) {
        TheTips().under = kept;
        TheTips().wasPressed = false;
    }
    if (TheTips().wasPressed) // the user knows what it does, and the tip may cover the next button
        return;
    // current outlives the window: when Tick has closed the tip on time, further moves over the
    // same element return here and do not open it again. Another element makes the old one let go
    // first.
    if (ZelObject current = TheTips().current) {
        if (element && element->tooltipClient == current)
            return;
        DropTooltip();
    }
    // While somebody holds the mouse no new tip starts, though the old one has been dropped above.
    if (!element || Zel0GetGValue(kSlotCapture))
        return;
    if (!HasTip(kept))
        return;
    if (!element->tooltipClient)
        element->tooltipClient = ObjectRef::New(kClassTimerClient);
    // Set before the message, so that a tip opened at once already counts as being handled.
    TheTips().current = element->tooltipClient;
    Send(element->tooltipClient, kTooltipShow, 0, kept.Get());
}

void DropTooltip() {
    Tips& tips = TheTips();
    // Holds the element through the message, during which tips.element may be cleared.
    ObjectRef element = ObjectRef::Keep(tips.element);
    Send(element, kElementDropTooltip);
    tips.current = nullptr;
    tips.wasPressed = false;
}

void HideTooltip() {
    // Closes an open tip or ends the wait for one. The flag then keeps CheckTooltip from starting
    // again until the mouse reaches another element or DropTooltip clears it.
    Reset();
    TheTips().wasPressed = true;
}

void TimerClient::OnCreate() {
    Tips& tips = TheTips();
    // Reset has to run while client still names the old one, since it stops that client's timer.
    if (tips.client)
        Reset();
    tips.client = self;
}

void TimerClient::OnDestroy() {
    Tips& tips = TheTips();
    // An older client that goes away must not end the tip of a newer one. Both pointers to this
    // object are cleared because they hold no reference.
    if (tips.client == self) {
        Reset();
        tips.client = nullptr;
    }
    if (tips.current == self)
        tips.current = nullptr;
    StopAllTimers(self);
}

Word TimerClient::Handle(const Call& call) {
    Tips& tips = TheTips();
    switch (call.message) {
    case kTooltipShow:
        if (tips.enabled) {
            tips.client = self;
            SetElement(call.B(kTooltipShow));
        }
        return 0;
    case kTooltipSetEnabled:
        // The switch is shared, so it works for all elements whichever client gets the message. It
        // does not close a tip that is already open.
        tips.enabled = call.A(kTooltipSetEnabled);
        return 0;
    case kTooltipIsEnabled:
        return tips.enabled;
    case kTooltipTextChanged:
        if (!tips.surface)
            return 0;
        // With something left to show the open window is just painted again; otherwise the tip
        // closes.
        if (HasTip(ObjectRef::Keep(tips.element)))
            InvalidateRect(Send(tips.surface, kSurfaceGetWindow), nullptr, TRUE);
        else
            Reset();
        return 0;
    case kTimerStart:
        // The second argument may name another object to receive the ticks; without it the client
        // gets them itself.
        return StartTimer(call.B(kTimerStart) ? call.B(kTimerStart) : self, call.A(kTimerStart), false);
    case kTimerStop:
        return StopTimer(call.B(kTimerStop) ? call.B(kTimerStop) : self);
    case kElementNotify:
        if (call.A(kElementNotify) == kNotifyTimer)
            Tick();
        return 0;
    }
    return call.Base();
}

// ---- What elements do

template <class Character>
void Element::SetTooltip(MessageOf<bool(Unused, const Character* text)> setter, const Character* text) {
    // Null takes the string object away. Any other text goes into the existing string, or a new
    // one, and the client is told afterwards because it reads the new text to decide whether the
    // tip stays.
    if (!text) {
        tooltip = OwnObject();
        return;
    }
    if (!tooltip)
        tooltip = ObjectRef::New(kClassString);
    Send(tooltip, setter, 0, text);
    Send(tooltipClient, kTooltipTextChanged);
}

template <class Character>
ZelObject Element::OpenPopup(PopupRecord<Character>* popup,
                             MessageOf<ZelObject(Unused, SurfaceRecord<Character>* record)> open) {
    ZelObject surface = popup ? SurfaceOf(self) : nullptr;
    if (!surface)
        return nullptr;
    SurfaceRecord<Character> record = {};
    record.size = sizeof(record);
    record.kind = kSurfacePopup;
    record.anchor = self;
    record.root = popup->root;
    record.layoutPath = popup->layoutPath;
    record.resourceSet = popup->resourceSet;
    record.x = popup->x;
    record.y = popup->y;
    record.width = popup->width;
    record.height = popup->height;
    // Bit 0 of placement says that x and y are screen coordinates, and the rest then no longer
    // counts: 3 gives screenCoordinates 1 and placement 0, while 2 gives 0 and 2.
    record.screenCoordinates = popup->placement & 1;
    record.placement = record.screenCoordinates ? 0 : popup->placement;
    // A caller with a shorter record may not have option at all. It is read only if the stated
    // size covers the whole field, and is 1 otherwise.
    bool hasOption = popup->size >= offsetof(PopupRecord<Character>, option) + sizeof(popup->option);
    record.option = hasOption ? popup->option : 1;
    ZelObject opened = Send(surface, open, 0, &record);
    // The caller's record gets the actual root and size back, but stays untouched if nothing was
    // opened.
    if (opened) {
        popup->root = record.root;
        popup->width = record.width;
        popup->height = record.height;
    }
    return opened;
}

// The bodies are in this file, so both character types are instantiated here for callers elsewhere
// to link with.
template void Element::SetTooltip(MessageOf<bool(Unused, const char16_t*)>, const char16_t*);
template void Element::SetTooltip(MessageOf<bool(Unused, const char*)>, const char*);
template ZelObject Element::OpenPopup(PopupRecord<char16_t>*,
                                      MessageOf<ZelObject(Unused, SurfaceRecord<char16_t>*)>);
template ZelObject Element::OpenPopup(PopupRecord<char>*, MessageOf<ZelObject(Unused, SurfaceRecord<char>*)>);
