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
        if (SIZE* content = call.B(kMeasure))
            *content = {};
        return requested.cy;
    case kGetSize:
    case kElementGetPartsSize:
        if (SIZE* out = call.B(kGetSize))
            *out = size;
        return call.B(kGetSize) != nullptr;
    case kGetPosition:
        if (POINT* out = call.B(kGetPosition))
            *out = position;
        return call.B(kGetPosition) != nullptr;
    case kSetSize:
        if (const SIZE* wanted = call.B(kSetSize)) {
            SIZE before = requested;
            SetRequested(*wanted);
            if (before.cx != requested.cx || before.cy != requested.cy)
                Send(self, kElementRelayout);
        }
        return call.B(kSetSize) != nullptr;
    case kSetPosition:
        if (const POINT* wanted = call.B(kSetPosition))
            layoutPosition = *wanted;
        return call.B(kSetPosition) != nullptr;
    case kGetPreferredSize:
        GetPreferred(call.A(kGetPreferredSize), call.B(kGetPreferredSize));
        return 0;
    case kElementGetWidthMode:
        return widthMode;
    case kElementGetHeightMode:
        return heightMode;
    case kElementSetWidthMode:
    case kElementSetHeightMode:
        (call.message == kElementSetWidthMode ? widthMode : heightMode) = call.A(kElementSetWidthMode);
        Send(self, kElementRelayout);
        return 0;
    case kElementGetMinimumSize:
    case kElementGetSpec:
    case kElementGetMaximumSize:
        if (SIZE* out = call.B(kElementGetMinimumSize))
            *out = call.message == kElementGetSpec          ? spec
                   : call.message == kElementGetMinimumSize ? minimum
                                                            : maximum;
        return call.B(kElementGetMinimumSize) != nullptr;
    case kElementSetMinimumSize:
    case kElementSetSpec:
    case kElementSetMaximumSize:
        if (const SIZE* wanted = call.B(kElementSetMinimumSize)) {
            (call.message == kElementSetSpec          ? spec
             : call.message == kElementSetMinimumSize ? minimum
                                                      : maximum) = *wanted;
            Send(self, kElementRelayout);
        }
        return call.B(kElementSetMinimumSize) != nullptr;
    case kElementStoreMinimumSize:
    case kElementStoreSpec:
        if (const SIZE* wanted = call.B(kElementStoreMinimumSize))
            (call.message == kElementStoreSpec ? spec : minimum) = *wanted;
        return call.B(kElementStoreMinimumSize) != nullptr;
    case kElementGetAlignment:
        return alignment;
    case kElementSetAlignment:
        if (alignment != call.A(kElementSetAlignment)) {
            alignment = call.A(kElementSetAlignment);
            Send(self, kElementRelayout);
        }
        return 1;
    case kElementGetPriority:
        return priority;
    case kElementSetPriority:
        return std::exchange(priority, call.A(kElementSetPriority));
    }
    return {};
}

std::optional<Word> Element::AnswerLayout(const Call& call) {
    switch (call.message) {
    case kElementGetRequestedSize:
        if (SIZE* out = call.B(kElementGetRequestedSize))
            *out = requested;
        return 0;
    case kElementSetRequestedSize:
        if (const SIZE* wanted = call.B(kElementSetRequestedSize))
            SetRequested(*wanted);
        return 0;
    case kElementGetLayoutPosition:
        if (POINT* out = call.B(kElementGetLayoutPosition))
            *out = layoutPosition;
        return 0;
    case kElementPlace:
        if (const POINT* wanted = call.B(kElementPlace);
            wanted && (wanted->x != position.x || wanted->y != position.y)) {
            position = *wanted;
            Send(Send(self, kElementGetRoot), kRootRequest, kRequestParts);
        }
        return 1;
    case kElementSetActualSize:
        if (const SIZE* wanted = call.B(kElementSetActualSize))
            SetSize(*wanted);
        return call.B(kElementSetActualSize) != nullptr;
    case kElementFinishSize:
        return FinishSize(call.A(kElementFinishSize), call.B(kElementFinishSize));
    case kElementLayOut:
        return LayOut();
    case kElementGetLayoutSpec:
        if (LayoutSpec* out = call.B(kElementGetLayoutSpec))
            *out = {widthMode, heightMode, spec, minimum};
        return call.B(kElementGetLayoutSpec) != nullptr;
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
        Repaint(call.B(kElementRepaint));
        return 1;
    }
    return {};
}

std::optional<Word> Element::AnswerPlace(const Call& call) {
    switch (call.message) {
    case kElementGetSurfacePosition:
    case kElementGetPartsOrigin:
        if (POINT* out = call.B(kElementGetSurfacePosition))
            GetSurfacePosition(out);
        return call.B(kElementGetSurfacePosition) != nullptr;
    case kElementGetBounds:
        return GetBounds(call.B(kElementGetBounds));
    case kElementGetVisibleBounds:
        return Send(self, kElementIsVisible) &&
               Send(self, kElementGetBounds, 0, call.B(kElementGetVisibleBounds));
    case kGetEffectiveInsets:
        return GetEffectiveInsets(call.B(kGetEffectiveInsets));
    case kElementHitTest:
        if (Send(self, kElementIsInside, call.A(kElementHitTest), call.B(kElementHitTest)))
            return self;
        return 0;
    case kElementIsInside:
        return IsInside(call.A(kElementIsInside), call.B(kElementIsInside));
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
        return SetShown(kStateVisible, call.A(kElementSetVisible));
    case kElementSetEnabled:
        return SetShown(kStateEnabled, call.A(kElementSetEnabled));
    case kElementStoreVisible:
    case kElementStoreEnabled: {
        uint32_t bit = call.message == kElementStoreVisible ? kStateVisible : kStateEnabled;
        state = call.A(kElementStoreVisible) ? state | bit : state & ~bit;
        return 0;
    }
    case kElementChangeState:
        if (const StateChange* change = call.B(kElementChangeState))
            ChangeState(change->mask, change->on != 0);
        return 0;
    case kElementSetTakesDoubleClicks:
        state =
            call.A(kElementSetTakesDoubleClicks) ? state | kStateDoubleClicks : state & ~kStateDoubleClicks;
        return 0;
    case kElementTakesDoubleClicks:
        return (state & kStateDoubleClicks) != 0;
    }
    return {};
}

std::optional<Word> Element::AnswerTree(const Call& call) {
    switch (call.message) {
    case kElementMove:
        return Send(self, kNodeMove, call.A(kElementMove), call.B(kElementMove));
    case kElementGetParent:
        return Send(self, kNodeGetParent);
    case kElementGetName:
        return Send(self, kNodeGetName, call.A(kElementGetName), call.B(kElementGetName));
    case kElementSetName:
        return Send(self, Message(kNodeSetName), call.a, call.b);
    case kElementPassParent:
        Send(self, Message(kNodeSetParent), call.a, call.b);
        return 0;
    case kElementGetRoot:
        return Send(TopOf(self), kContainerGetRoot);
    case kElementGetWindow:
        return call.Answer(kElementGetWindow, SurfaceWindowOf(self));
    case kElementFindWindow:
        return call.Answer(kElementFindWindow, Send(Send(self, kElementGetParent), kElementFindWindow));
    case kElementSurfaceChanged: {
        for (int i = 0; ZelObject child = Send(self, kContainerGetChild, i); i++)
            Send(child, kElementSurfaceChanged);
        return 0;
    }
    case kNodeSetParent:
        // Only what has no parent is listed.
        if (call.B(kNodeSetParent) ? (state & kStateRegistered) != 0 : (state & kStateRegistered) == 0) {
            (call.B(kNodeSetParent) ? LeaveRegistry : EnterRegistry)(self);
            state ^= kStateRegistered;
        }
        return call.Base();
    case kNodeRemoveChild:
        return RemoveChild(call);
    case kNodeScriptApplied:
        Send(self, Message(kElementStateChanged), call.a);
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
        return FadePicture() ? Word(1) : Send(self, Message(kElementPartCount), call.a, call.b);
    case kElementGetDrawnPart:
        if (ZelObject picture = FadePicture())
            return picture;
        return Send(self, Message(kElementGetPart), call.a, call.b);
    case kElementSetFadeName: {
        const char* name = call.A(kElementSetFadeName);
        if (!SameName(fadeName, name ? name : ""))
            fadeName = name ? name : "";
        return 0;
    }
    case kElementGetFadeName:
        return CopyName(fadeName, call.A(kElementGetFadeName), call.B(kElementGetFadeName));
    case kElementHidesChildren:
        return FindFromAncestors(self, fadeName.c_str()) != nullptr;
    case kResourcesChanged:
    case kResourcesSettled:
        for (int i = 0, count = PartCount(); i < count; i++)
            Send(Part(i), call.message, call.a, call.b);
        return 0;
    case kLoadProperty:
        return LoadProperty(call.A(kLoadProperty), call.B(kLoadProperty));
    case kElementGetAnimatedProperty:
        return GetAnimatedProperty(call.A(kElementGetAnimatedProperty), call.B(kElementGetAnimatedProperty));
    case kElementGetLayoutFile: {
        LayoutSource* given = call.B(kElementGetLayoutFile);
        ObjectRef file = ObjectRef::New(kClassLayoutFile);
        Send(file, kFileUseSource, 0, given ? given : source.Get());
        return file.Release();
    }
    }
    return {};
}

std::optional<Word> Element::AnswerNotifications(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakeInput(call.A(kElementInput), call.B(kElementInput));
    case kElementNotify:
        return Notify(call.A(kElementNotify), call.B(kElementNotify));
    case kElementSetHandler:
        handler = call.A(kElementSetHandler);
        handlerUser = call.B(kElementSetHandler);
        return 1;
    case kElementGetHandler:
        if (intptr_t* user = call.B(kElementGetHandler))
            *user = handlerUser;
        return call.Answer(kElementGetHandler, handler);
    case kElementAddListener:
        if (ElementListener function = call.A(kElementAddListener)) {
            listeners.push_back(std::make_shared<Listener>(Listener{function, call.B(kElementAddListener)}));
            return Word(listeners.back().get());
        }
        return 0;
    case kElementRemoveListener:
        std::erase_if(listeners, [&](const std::shared_ptr<Listener>& listener) {
            return Word(listener.get()) == call.B(kElementRemoveListener) && (listener->removed = true);
        });
        return 1;
    }
    return {};
}

std::optional<Word> Element::AnswerAnimations(const Call& call) {
    switch (call.message) {
    case kElementAddStartedAnimation:
        AddAnimation(startedAnimations, call.A(kElementAddStartedAnimation));
        return 0;
    case kElementAddStoppedAnimation:
        AddAnimation(stoppedAnimations, call.A(kElementAddStoppedAnimation));
        return 0;
    case kElementStartedAnimationCount:
        return startedAnimations.size();
    case kElementStoppedAnimationCount:
        return stoppedAnimations.size();
    case kElementRemoveStartedAnimation:
    case kElementRemoveStoppedAnimation: {
        auto& names = call.message == kElementRemoveStartedAnimation ? startedAnimations : stoppedAnimations;
        const intptr_t index = call.A(kElementRemoveStartedAnimation);
        if (index >= 0 && index < std::ssize(names))
            names.erase(names.begin() + index);
        return 0;
    }
    case kElementGetStartedAnimation:
    case kElementGetStoppedAnimation: {
        auto& names = call.message == kElementGetStartedAnimation ? startedAnimations : stoppedAnimations;
        const intptr_t index = call.A(kElementGetStartedAnimation);
        const NameRequest* request = call.B(kElementGetStartedAnimation);
        if (!request || index < 0 || index >= std::ssize(names))
            return 0;
        return CopyName(names[static_cast<size_t>(index)], request->size, request->buffer);
    }
    case kElementTriggerState:
        TriggerState(call.A(kElementTriggerState), call.B(kElementTriggerState));
        return 0;
    }
    return {};
}

std::optional<Word> Element::AnswerFocus(const Call& call) {
    switch (call.message) {
    case kElementKey:
        return TakeKey(call.A(kElementKey), call.B(kElementKey));
    case kElementCanTakeFocus:
        return CanTakeFocus(call.B(kElementCanTakeFocus));
    case kElementSetAccelerator:
        key = call.A(kElementSetAccelerator);
        keyModifiers = call.B(kElementSetAccelerator);
        return 1;
    case kElementGetFocusTarget:
        return self;
    case kElementGetFocusGroupName:
        CopyName(focusGroup, kLongestName + 1, call.B(kElementGetFocusGroupName));
        return 0;
    case kElementSetFocusGroupName: {
        const char* name = call.B(kElementSetFocusGroupName);
        std::string_view text = name ? name : "";
        if (text.size() > kLongestName)
            return 0;
        focusGroup = text;
        return 1;
    }
    case kElementGetFocusGroup:
        return FocusGroup();
    case kElementSetTakesFocus:
        takesFocus = call.A(kElementSetTakesFocus);
        return 1;
    case kElementGetFocusParent:
        return focusToParent ? Send(self, kElementGetParent) : nullptr;
    case kElementSetFocusToParent:
        focusToParent = call.A(kElementSetFocusToParent);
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
        if (int32_t* id = call.A(kElementGetCursor))
            *id = cursorId;
        CopyName(cursorName, kLongestName + 1, call.B(kElementGetCursor));
        return 0;
    case kElementSetCursor: {
        const char* name = call.B(kElementSetCursor);
        cursorId = call.A(kElementSetCursor);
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
        return StartTimer(call.B(kTimerStart) ? call.B(kTimerStart) : self, call.A(kTimerStart),
                          call.message == kTimerStartPrompt);
    case kTimerStop:
        return StopTimer(call.B(kTimerStop) ? call.B(kTimerStop) : self);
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
        SetTooltip(kTextSetA, call.B(kElementSetTooltipA));
        return 1;
    case kElementSetTooltip:
        SetTooltip(kTextSet, call.B(kElementSetTooltip));
        return 1;
    case kElementDropTooltip:
        tooltipClient.Reset();
        return 0;
    case kTooltipSetEnabled:
        Send(ObjectRef::New(kClassTimerClient), kTooltipSetEnabled, call.A(kTooltipSetEnabled));
        return 0;
    case kTooltipSetDelay:
        tooltipTiming =
            (tooltipTiming & 0xFFFF0000) | (static_cast<uint32_t>(call.A(kTooltipSetDelay)) & 0xFFFF);
        return 0;
    case kTooltipSetDuration:
        tooltipTiming = (tooltipTiming & 0xFFFF) | static_cast<uint32_t>(call.A(kTooltipSetDuration)) << 16;
        return 0;
    case kElementOpenPopup:
        return OpenPopup(call.B(kElementOpenPopup), kSurfaceOpen);
    case kElementOpenPopupA:
        return OpenPopup(call.B(kElementOpenPopupA), kSurfaceOpenA);
    }
    return {};
}

Word Element::RemoveChild(const Call& call) {
    ObjectRef surface = ObjectRef::Keep(SurfaceOf(self));
    bool hadFocus = false;
    for (ZelObject at = Send(surface, kSurfaceGetFocus); at && !hadFocus; at = Send(at, kElementGetParent))
        hadFocus = at == call.B(kNodeRemoveChild);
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
