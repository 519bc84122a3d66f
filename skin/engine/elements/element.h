// Private: the visual element, from which every control, container and animation derives. Its behaviour lies
// in files of its own: messages, geometry and repainting, properties and parts, notifications and input,
// tooltips and popups.
#pragma once

#include "skin/engine/base/layout_source.h"
#include "skin/engine/element_calls.h"
#include "skin/engine/engine.h"
#include "skin/engine/region.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct Element : ZelClass<Element, kClassElement, kClassNode> {
    struct Listener {
        ElementListener function;
        intptr_t user;
        bool removed = false;
    };

    SourceRef source;
    uint32_t state = kStateVisible | kStateEnabled | kStateOwnLayout;

    // What the layout file asks for.
    uint8_t widthMode = kSizeFixed, heightMode = kSizeFixed;
    SIZE spec = {};
    SIZE minimum = {};
    SIZE maximum = {}; // 0: no limit
    int32_t alignment = kPlacedAtStart;
    int32_t priority = 0;

    // What the layout has made of it.
    SIZE preferred = {-1, -1};
    POINT position = {};
    POINT layoutPosition = {};
    SIZE size = {};
    SIZE requested = {};
    RECT painted = {}; // in surface coordinates

    ControlHandler handler = nullptr;
    intptr_t handlerUser = 0;
    std::vector<std::shared_ptr<Listener>> listeners;

    OwnObject tooltip;       // a string
    ObjectRef tooltipClient; // while the tip is handled
    uint32_t tooltipTiming = 0;
    int32_t tooltipIsLinked = 0; // its text comes from the linked layout

    int32_t cutsText = 1;
    int32_t lineBreak = kLinesWrapped;

    int32_t key = 0, keyModifiers = 0;
    std::string focusGroup;
    bool focusToParent = false;
    int32_t takesFocus = 1;
    bool keyArmed = false;

    int32_t cursorId = -1;
    std::string cursorName;
    Region region;
    bool hasTimer = false;

    std::string fadeName;
    std::vector<std::string> startedAnimations, stoppedAnimations;

    Element() = default;
    Element(const Element& other);
    void OnCreate();
    void OnCopy(ZelObject source);
    void OnDestroy();

    // ---- Messages (element_messages.cpp). Each table answers nothing to a message that is not its own.

    Word Handle(const Call& call);
    template <auto... tables>
    Word AnswerWithFirst(const Call& call) {
        std::optional<Word> answer;
        return (... || (answer = (this->*tables)(call)).has_value()) ? *answer : call.Base();
    }
    std::optional<Word> AnswerMeasures(const Call& call);
    std::optional<Word> AnswerLayout(const Call& call);
    std::optional<Word> AnswerPlace(const Call& call);
    std::optional<Word> AnswerState(const Call& call);
    std::optional<Word> AnswerTree(const Call& call);
    std::optional<Word> AnswerParts(const Call& call);
    std::optional<Word> AnswerNotifications(const Call& call);
    std::optional<Word> AnswerAnimations(const Call& call);
    std::optional<Word> AnswerFocus(const Call& call);
    std::optional<Word> AnswerCursor(const Call& call);
    std::optional<Word> AnswerTimers(const Call& call);
    std::optional<Word> AnswerTooltips(const Call& call);
    Word RemoveChild(const Call& call);
    ZelObject FadePicture();

    // ---- Geometry (element_geometry.cpp)

    SIZE Limited(SIZE wanted) const;
    void SetRequested(SIZE wanted);
    void SetSize(SIZE wanted);
    void GetPreferred(bool again, SIZE* out);
    Word FinishSize(bool leaveParts, const SIZE* content);
    Word LayOut();
    void GetSurfacePosition(POINT* out);
    Word GetBounds(RECT* out);
    bool IsInside(int kind, const POINT* point) const;

    // For the walks to the top that every repaint makes for every element: messages are too slow there.
    Element* Parent() const;
    bool HasWithAncestors(uint32_t bit);
    Word SetShown(uint32_t bit, bool on);
    void ChangeState(uint32_t mask, bool on);

    bool NeedsLayout();
    void LayoutChanged();
    void Relayout();
    void Redraw();
    void Repaint(const RECT* clip);
    Word GetEffectiveInsets(RECT* out);

    // ---- Properties and parts (element_properties.cpp)

    Word LoadProperty(uint32_t tag, ZelObject file);
    Word GetAnimatedProperty(uint32_t tag, const PropertyRequest* request);
    Word HandleText(const Call& call);
    int PartCount() { return Send(self, kElementPartCount); }
    ZelObject Part(int index) { return Send(self, kElementGetPart, 0, index); }

    // ---- Notifications, input and focus (element_input.cpp)

    Word Notify(uint32_t code, intptr_t param);
    Word TakeInput(Input input, Word record);
    Word TakeKey(int pass, KeyRecord* record);
    Word CanTakeFocus(ZelObject asking);
    ZelObject FocusGroup();
    void ShowCursor();
    void TriggerState(int oldState, int newState);
    void AddAnimation(std::vector<std::string>& names, const char* name);

    // ---- Tooltips and popups (tooltips.cpp)

    template <class Character>
    void SetTooltip(MessageOf<bool(Unused, const Character* text)> setter, const Character* text);
    template <class Character>
    ZelObject OpenPopup(PopupRecord<Character>* popup,
                        MessageOf<ZelObject(Unused, SurfaceRecord<Character>* record)> open);
};
