// The tables of the element's messages, one for each of its concerns.
#include "skin/engine/elements/element.h"

#include "skin/engine/base/element_registry.h"
#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"
#include "skin/engine/base/slots.h"
#include "skin/engine/base/timers.h"
#include "skin/engine/elements/tooltips.h"

Word Element::Handle(const Call& call) {
    if (call.message.group == kTextGet.group)
        return HandleText(call);
    return AnswerWithFirst<&Element::AnswerMeasures, &Element::AnswerLayout, &Element::AnswerPlace,
                           &Element::AnswerState, &Element::AnswerTree, &Element::AnswerParts,
                           &Element::AnswerNotifications, &Element::AnswerAnimations, &Element::AnswerFocus,
                           &Element::AnswerCursor, &Element::AnswerTimers, &Element::AnswerTooltips>(call);
}

std::optional<Word> Element::AnswerMeasures(const Call& call) {
    switch (call.message) {
    case kMeasure:
        if (SIZE* content = call.b)
            *content = {};
        return requested.cy;
    case kGetSize:
    case kElementGetPartsSize:
        if (SIZE* out = call.b)
            *out = size;
        return call.b != 0;
    case kGetPosition:
        if (POINT* out = call.b)
            *out = position;
        return call.b != 0;
    case kSetSize:
        if (const SIZE* wanted = call.b) {
            SIZE before = requested;
            SetRequested(*wanted);
            if (before.cx != requested.cx || before.cy != requested.cy)
                Send(self, kElementRelayout);
        }
        return call.b != 0;
    case kSetPosition:
        if (const POINT* wanted = call.b)
            layoutPosition = *wanted;
        return call.b != 0;
    case kGetPreferredSize:
        GetPreferred(call.a != 0, call.b);
        return 0;
    case kElementGetWidthMode:
        return widthMode;
    case kElementGetHeightMode:
        return heightMode;
    case kElementSetWidthMode:
    case kElementSetHeightMode:
        (call.message == kElementSetWidthMode ? widthMode : heightMode) = static_cast<uint8_t>(call.a);
        Send(self, kElementRelayout);
        return 0;
    case kElementGetMinimumSize:
    case kElementGetSpec:
    case kElementGetMaximumSize:
        if (SIZE* out = call.b)
            *out = call.message == kElementGetSpec          ? spec
                   : call.message == kElementGetMinimumSize ? minimum
                                                            : maximum;
        return call.b != 0;
    case kElementSetMinimumSize:
    case kElementSetSpec:
    case kElementSetMaximumSize:
        if (const SIZE* wanted = call.b) {
            (call.message == kElementSetSpec          ? spec
             : call.message == kElementSetMinimumSize ? minimum
                                                      : maximum) = *wanted;
            Send(self, kElementRelayout);
        }
        return call.b != 0;
    case kElementStoreMinimumSize:
    case kElementStoreSpec:
        if (const SIZE* wanted = call.b)
            (call.message == kElementStoreSpec ? spec : minimum) = *wanted;
        return call.b != 0;
    case kElementGetAlignment:
        return alignment;
    case kElementSetAlignment:
        if (alignment != call.a) {
            alignment = static_cast<int32_t>(call.a);
            Send(self, kElementRelayout);
        }
        return 1;
    case kElementGetPriority:
        return priority;
    case kElementSetPriority:
        return std::exchange(priority, static_cast<int32_t>(call.a));
    }
    return {};
}

std::optional<Word> Element::AnswerLayout(const Call& call) {
    switch (call.message) {
    case kElementGetRequestedSize:
        if (SIZE* out = call.b)
            *out = requested;
        return 0;
    case kElementSetRequestedSize:
        if (const SIZE* wanted = call.b)
            SetRequested(*wanted);
        return 0;
    case kElementGetLayoutPosition:
        if (POINT* out = call.b)
            *out = layoutPosition;
        return 0;
    case kElementPlace:
        if (const POINT* wanted = call.b; wanted && (wanted->x != position.x || wanted->y != position.y)) {
            position = *wanted;
            Send(Send(self, kElementGetRoot), kRootRequest, kRequestParts);
        }
        return 1;
    case kElementSetActualSize:
        if (const SIZE* wanted = call.b)
            SetSize(*wanted);
        return call.b != 0;
    case kElementFinishSize:
        return FinishSize(call.a != 0, call.b);
    case kElementLayOut:
        return LayOut();
    case kElementGetLayoutSpec:
        if (LayoutSpec* out = call.b)
            *out = {widthMode, heightMode, spec, minimum};
        return call.b != 0;
    case kElementGetLayoutKind:
        return kLayoutElement;
    case kElementLayoutChanged:
        LayoutChanged();
        return 1;
    case kElementRelayout:
        Relayout();
        return 1;
    case kElementRedraw:
        Redraw();
        return 1;
    case kElementRepaint:
        Repaint(call.b);
        return 1;
    }
    return {};
}

std::optional<Word> Element::AnswerPlace(const Call& call) {
    switch (call.message) {
    case kElementGetSurfacePosition:
    case kElementGetPartsOrigin:
        if (POINT* out = call.b)
            GetSurfacePosition(out);
        return call.b != 0;
    case kElementGetBounds:
        return GetBounds(call.b);
    case kElementGetVisibleBounds:
        return Send(self, kElementIsVisible) ? Send(self, kElementGetBounds, 0, call.b) : Word(0);
    case kGetEffectiveInsets:
        return GetEffectiveInsets(call.b);
    case kElementHitTest:
        return Send(self, kElementIsInside, call.a, call.b) ? self : nullptr;
    case kElementIsInside:
        return IsInside(static_cast<int>(call.a), call.b);
    }
    return {};
}

std::optional<Word> Element::AnswerState(const Call& call) {
    switch (call.message) {
    case kElementGetState:
        return state;
    case kElementIsVisible:
        return HasWithAncestors(kStateVisible);
    case kElementIsEnabled:
        return HasWithAncestors(kStateEnabled);
    case kElementSetVisible:
        return SetShown(kStateVisible, call.a != 0);
    case kElementSetEnabled:
        return SetShown(kStateEnabled, call.a != 0);
    case kElementStoreVisible:
    case kElementStoreEnabled: {
        uint32_t bit = call.message == kElementStoreVisible ? kStateVisible : kStateEnabled;
        state = call.a ? state | bit : state & ~bit;
        return 0;
    }
    case kElementChangeState:
        if (const StateChange* change = call.b)
            ChangeState(change->mask, change->on != 0);
        return 0;
    case kElementSetTakesDoubleClicks:
        state = call.a ? state | kStateDoubleClicks : state & ~kStateDoubleClicks;
        return 0;
    case kElementTakesDoubleClicks:
        return (state & kStateDoubleClicks) != 0;
    }
    return {};
}

std::optional<Word> Element::AnswerTree(const Call& call) {
    switch (call.message) {
    case kElementMove:
        return Send(self, kNodeMove, call.a, call.b);
    case kElementGetParent:
        return Send(self, kNodeGetParent);
    case kElementGetName:
        return Send(self, kNodeGetName, call.a, call.b);
    case kElementSetName:
        return Send(self, kNodeSetName, call.a, call.b);
    case kElementPassParent:
        Send(self, kNodeSetParent, call.a, call.b);
        return 0;
    case kElementGetRoot:
        return Send(TopOf(self), kContainerGetRoot);
    case kElementGetWindow:
        return Send(SurfaceOf(self), kSurfaceGetWindow);
    case kElementFindWindow:
        return Send(Send(self, kElementGetParent), kElementFindWindow);
    case kElementSurfaceChanged: {
        for (int i = 0; ZelObject child = Send(self, kContainerGetChild, i); i++)
            Send(child, kElementSurfaceChanged);
        return 0;
    }
    case kNodeSetParent:
        // Only what has no parent is listed.
        if (call.b ? (state & kStateRegistered) != 0 : (state & kStateRegistered) == 0) {
            (call.b ? LeaveRegistry : EnterRegistry)(self);
            state ^= kStateRegistered;
        }
        return call.Base();
    case kNodeRemoveChild:
        return RemoveChild(call);
    case kNodeScriptApplied:
        Send(self, kElementStateChanged, call.a);
        return call.Base();
    }
    return {};
}

// Images and texts that it draws. The plain element has none.
std::optional<Word> Element::AnswerParts(const Call& call) {
    switch (call.message) {
    case kElementPartCount:
    case kElementGetPart:
        return 0;
    case kElementDrawnPartCount:
        return FadePicture() ? Word(1) : Send(self, kElementPartCount, call.a, call.b);
    case kElementGetDrawnPart:
        if (ZelObject picture = FadePicture())
            return picture;
        return Send(self, kElementGetPart, call.a, call.b);
    case kElementSetFadeName: {
        const char* name = call.a;
        if (!SameName(fadeName, name ? name : ""))
            fadeName = name ? name : "";
        return 0;
    }
    case kElementGetFadeName:
        return CopyName(fadeName, call.a, call.b);
    case kElementHidesChildren:
        return FindFromAncestors(self, fadeName.c_str()) != nullptr;
    case kResourcesChanged:
    case kResourcesSettled:
        for (int i = 0, count = PartCount(); i < count; i++)
            Send(Part(i), call.message, call.a, call.b);
        return 0;
    case kLoadProperty:
        return LoadProperty(static_cast<uint32_t>(call.a), call.b);
    case kElementGetAnimatedProperty:
        return GetAnimatedProperty(static_cast<uint32_t>(call.a), call.b);
    case kElementGetLayoutFile: {
        LayoutSource* from = call.b ? static_cast<LayoutSource*>(call.b) : source.Get();
        ObjectRef file = ObjectRef::New(kClassLayoutFile);
        Send(file, kFileUseSource, 0, from);
        return file.Release();
    }
    }
    return {};
}

std::optional<Word> Element::AnswerNotifications(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakeInput(static_cast<Input>(static_cast<intptr_t>(call.a)), call.b);
    case kElementNotify:
        return Notify(static_cast<uint32_t>(call.a), call.b);
    case kElementSetHandler:
        handler = call.a;
        handlerUser = call.b;
        return 1;
    case kElementGetHandler:
        if (intptr_t* user = call.b)
            *user = handlerUser;
        return handler;
    case kElementAddListener:
        if (!call.a)
            return 0;
        listeners.push_back(std::make_shared<Listener>(Listener{call.a, call.b}));
        return listeners.back().get();
    case kElementRemoveListener:
        std::erase_if(listeners, [&](const std::shared_ptr<Listener>& listener) {
            return listener.get() == static_cast<Listener*>(call.b) && (listener->removed = true);
        });
        return 1;
    }
    return {};
}

std::optional<Word> Element::AnswerAnimations(const Call& call) {
    switch (call.message) {
    case kElementAddStartedAnimation:
        AddAnimation(startedAnimations, call.a);
        return 0;
    case kElementAddStoppedAnimation:
        AddAnimation(stoppedAnimations, call.a);
        return 0;
    case kElementStartedAnimationCount:
        return startedAnimations.size();
    case kElementStoppedAnimationCount:
        return stoppedAnimations.size();
    case kElementRemoveStartedAnimation:
    case kElementRemoveStoppedAnimation: {
        auto& names = call.message == kElementRemoveStartedAnimation ? startedAnimations : stoppedAnimations;
        if (call.a >= 0 && call.a < static_cast<intptr_t>(names.size()))
            names.erase(names.begin() + call.a);
        return 0;
    }
    case kElementGetStartedAnimation:
    case kElementGetStoppedAnimation: {
        auto& names = call.message == kElementGetStartedAnimation ? startedAnimations : stoppedAnimations;
        const NameRequest* request = call.b;
        if (!request || call.a < 0 || call.a >= static_cast<intptr_t>(names.size()))
            return 0;
        return CopyName(names[static_cast<size_t>(call.a)], request->size, request->buffer);
    }
    case kElementTriggerState:
        TriggerState(static_cast<int>(call.a), static_cast<int>(call.b));
        return 0;
    }
    return {};
}

std::optional<Word> Element::AnswerFocus(const Call& call) {
    switch (call.message) {
    case kElementKey:
        return TakeKey(static_cast<int>(call.a), call.b);
    case kElementCanTakeFocus:
        return CanTakeFocus(call.b);
    case kElementSetAccelerator:
        key = static_cast<int32_t>(call.a);
        keyModifiers = static_cast<int32_t>(call.b);
        return 1;
    case kElementGetFocusTarget:
        return self;
    case kElementGetFocusGroupName:
        CopyName(focusGroup, kLongestName + 1, call.b);
        return 0;
    case kElementSetFocusGroupName: {
        const char* name = call.b;
        std::string_view text = name ? name : "";
        if (text.size() > kLongestName)
            return 0;
        focusGroup = text;
        return 1;
    }
    case kElementGetFocusGroup:
        return FocusGroup();
    case kElementSetTakesFocus:
        takesFocus = static_cast<int32_t>(call.a);
        return 1;
    case kElementGetFocusParent:
        return focusToParent ? Send(self, kElementGetParent) : Word(0);
    case kElementSetFocusToParent:
        focusToParent = call.a != 0;
        return 1;
    case kElementLeaveFocus:
        ClearSlot(kSlotFocus);
        return 0;
    }
    return {};
}

std::optional<Word> Element::AnswerCursor(const Call& call) {
    switch (call.message) {
    case kElementGetCursor:
        if (int32_t* id = call.a)
            *id = cursorId;
        CopyName(cursorName, kLongestName + 1, call.b);
        return 0;
    case kElementSetCursor: {
        const char* name = call.b;
        cursorId = static_cast<int32_t>(call.a);
        if (cursorId == -1 && name && *name)
            cursorName = name;
        return 0;
    }
    case kElementShowCursor:
        ShowCursor();
        return 0;
    case kElementDropDrag:
        if (Zel0GetGValue(kSlotDrag) == self) {
            CursorRecord none = {0, nullptr};
            Zel0SetGValue(kSlotDrag, nullptr);
            Send(SurfaceOf(self), kSurfaceSetCursor, nullptr, &none);
        }
        return 0;
    }
    return {};
}

std::optional<Word> Element::AnswerTimers(const Call& call) {
    switch (call.message) {
    case kTimerStart:
    case kTimerStartPrompt:
        return StartTimer(call.b ? static_cast<ZelObject>(call.b) : self, static_cast<int32_t>(call.a),
                          call.message == kTimerStartPrompt);
    case kTimerStop:
        return StopTimer(call.b ? static_cast<ZelObject>(call.b) : self);
    case kElementHasTimer:
    case kElementHasNoTimer:
        hasTimer = call.message == kElementHasTimer;
        return 1;
    }
    return {};
}

std::optional<Word> Element::AnswerTooltips(const Call& call) {
    switch (call.message) {
    case kElementGetTooltip:
        return tooltip.Get();
    case kElementSetTooltipA:
        SetTooltip(kTextSetA, call.b);
        return 1;
    case kElementSetTooltip:
        SetTooltip(kTextSet, call.b);
        return 1;
    case kElementDropTooltip:
        tooltipClient.Reset();
        return 0;
    case kTooltipSetEnabled:
        return Send(ObjectRef::New(kClassTimerClient), kTooltipSetEnabled, call.a);
    case kTooltipSetDelay:
        tooltipTiming = (tooltipTiming & 0xFFFF0000) | (static_cast<uint32_t>(call.a) & 0xFFFF);
        return 0;
    case kTooltipSetDuration:
        tooltipTiming = (tooltipTiming & 0xFFFF) | static_cast<uint32_t>(call.a) << 16;
        return 0;
    case kElementOpenPopup:
        return OpenPopup<char16_t>(call.b, kSurfaceOpen);
    case kElementOpenPopupA:
        return OpenPopup<char>(call.b, kSurfaceOpenA);
    }
    return {};
}

Word Element::RemoveChild(const Call& call) {
    ObjectRef surface = ObjectRef::Keep(SurfaceOf(self));
    bool hadFocus = false;
    for (ZelObject at = Send(surface, kSurfaceGetFocus); at && !hadFocus; at = Send(at, kElementGetParent))
        hadFocus = at == static_cast<ZelObject>(call.b);
    Word removed = call.Base();
    if (hadFocus)
        Send(surface, kSurfaceRootChanged);
    return removed;
}

// What a running fade shows in the element's place, or null.
ZelObject Element::FadePicture() {
    if (!HasWithAncestors(kStateVisible))
        return nullptr;
    return Send(FindFromAncestors(self, fadeName.c_str()), kFadeGetPicture);
}
