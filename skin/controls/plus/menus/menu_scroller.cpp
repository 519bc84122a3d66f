/*
 * Scrolls a menu list one entry at a time between two buttons. A button's press or timer reaches
 * FollowButton through HearButton, which takes one step and starts the timer again until no step
 * is left. scrolledOut_ works as a stack: StepDown hides the first shown entry and pushes it,
 * StepUp pops it and shows it again. The constructor moves the list into the frame and the
 * destructor moves it out, so the list has to outlive the scroller.
 */
#include "skin/controls/plus/menus/menu_scroller.h"

#include "platform/windows/input.h"

#include <algorithm>

namespace {

constexpr int kLowestButton = 12, kHighestButton = 17;
constexpr int kNormalFace = 0, kDisabledFace = 4;  // of a button
constexpr int kFirstRepeat = 24, kNextRepeats = 3; // in 1/60 s

void SetLayout(ZelObject element, uint8_t heightMode, SIZE spec) {
    Send(element, kElementSetWidthMode, kSizeWeighted);
    Send(element, kElementSetHeightMode, heightMode);
    Send(element, kElementSetSpec, 0, &spec);
}

} // namespace

bool MenuScroller::IsPossible(ZelObject list) {
    return Send(list, kMenuGetTemplate, kMenuUp) && Send(list, kMenuGetTemplate, kMenuDown);
}

MenuScroller::MenuScroller(ZelObject list, SIZE room)
    : list_(list), insets_(InsetsOf(list)), frame_(ObjectRef::New(kClassContainer)) {
    const RECT none = {};
    Send(frame_, kContainerSetHorizontal, 0);
    Send(frame_, kElementSetPart, 0, Send(list, kElementGetPart, 1, kMenuBackground));
    Send(frame_, kSetInsets, 0, &insets_);
    // The frame has the background by now and insets_ was read before the body ran; clearing
    // either one sooner would lose what the destructor gives back.
    Send(list, kElementSetPart, kMenuBackground, nullptr);
    Send(list, kSetInsets, 0, &none);
    SetLayout(list, kSizeWeighted, room);

    const std::vector<ObjectRef> entries = ShownEntries();
    SIZE button = entries.empty() ? room : SpecOf(entries.front());
    button.cy = std::clamp(button.cy, ScaledLength(kLowestButton), ScaledLength(kHighestButton));
    up_ = AddButton(kMenuUp, kMenuUpDisabled, button);
    // The order of these calls is the order of the children: up button, list, down button.
    Send(list, kElementMove, frame_, kLastChild);
    down_ = AddButton(kMenuDown, kMenuDownDisabled, button);

    const int32_t around = insets_.top + insets_.bottom + 2 * button.cy;
    // Counting from the end makes the last entries fill the list exactly when it is scrolled down.
    // With a room of 200, 42 for insets and buttons and entries of 28, five fit (42 + 140 = 182)
    // and a sixth would make 210. The first one counted is taken whatever its height.
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const int32_t more = SpecOf(*entry).cy + SpacingOf(list);
        if (listHeight_ && around + listHeight_ + more > room.cy)
            break;
        listHeight_ += more;
    }
    const SIZE size = {room.cx, around + listHeight_};
    Send(frame_, kElementSetSpec, 0, &size);
    EnableButtons();
}

MenuScroller::~MenuScroller() {
    Release();
    while (StepUp()) {
    }
    // The handlers carry a plain pointer to this scroller, and a button may live on through
    // another reference.
    for (const ZelObject button : {up_.Get(), down_.Get()})
        Send(button, kElementSetHandler, nullptr, nullptr);
    Send(list_, kElementMove, nullptr);
    Send(list_, kElementSetPart, kMenuBackground, Send(frame_, kElementGetPart, 1, 0));
    Send(list_, kSetInsets, 0, &insets_);
}

// ---- Buttons

ObjectRef MenuScroller::AddButton(MenuImageState normal, MenuImageState disabled, SIZE size) {
    ObjectRef button = ObjectRef::New(kClassMenuButton);
    Send(button, kElementSetPart, kNormalFace, Send(list_, kMenuGetTemplate, normal));
    Send(button, kElementSetPart, kDisabledFace, Send(list_, kMenuGetTemplate, disabled));
    SetLayout(button, kSizeFixed, size);
    Send(button, kElementSetHandler, HearButton, Word(this));
    Send(button, kElementMove, frame_, kLastChild);
    return button;
}

intptr_t MenuScroller::HearButton(ZelObject button, uint32_t code, intptr_t, intptr_t scroller) {
    reinterpret_cast<MenuScroller*>(scroller)->FollowButton(button, code);
    return 0;
}

void MenuScroller::FollowButton(ZelObject button, uint32_t code) {
    switch (code) {
    case kNotifyPress:
    case kNotifyTimer:
        pressed_ = button;
        // Each step hides or shows one entry. The first repeat comes after 24/60 = 0.4 s, later
        // ones every 3/60 = 0.05 s. At the end of the list Release stops it all.
        if (button == up_ ? StepUp() : StepDown())
            Send(button, kTimerStart, code == kNotifyPress ? kFirstRepeat : kNextRepeats);
        else
            Release();
        break;
    case static_cast<uint32_t>(Input::kLeftUp):
        Release();
        break;
    // pressed_ stays set, so that coming back with the mouse button down resumes the scrolling.
    case static_cast<uint32_t>(Input::kLeave):
        Send(button, kTimerStop);
        break;
    case static_cast<uint32_t>(Input::kEnter):
        // The button does not hear of a release elsewhere.
        if (pressed_ == button && GetKeyState(VK_LBUTTON) < 0)
            Send(button, kTimerStart, kNextRepeats);
        break;
    }
}

void MenuScroller::Release() {
    Send(up_, kTimerStop);
    Send(down_, kTimerStop);
    pressed_ = nullptr;
}

void MenuScroller::EnableButtons() {
    Send(up_, kElementSetEnabled, !scrolledOut_.empty());
    Send(down_, kElementSetEnabled, HeightDownTo(nullptr) > listHeight_);
}

// ---- Scrolling

std::vector<ObjectRef> MenuScroller::ShownEntries() const {
    std::vector<ObjectRef> entries = ChildrenOf(list_);
    // Entries that were hidden before scrolling drop out here too, so they never get into
    // scrolledOut_ and StepUp does not show them.
    std::erase_if(entries, [](ZelObject entry) { return !IsShown(entry); });
    return entries;
}

// With null, or an entry that does not show, nothing matches and the sum covers all shown entries.
int32_t MenuScroller::HeightDownTo(ZelObject last) const {
    int32_t height = 0;
    for (const ObjectRef& entry : ShownEntries()) {
        height += SpecOf(entry).cy + SpacingOf(list_);
        if (entry == last)
            break;
    }
    return height;
}

bool MenuScroller::IsScrolledOut(ZelObject entry) const {
    return std::ranges::find(scrolledOut_, entry, &ObjectRef::Get) != scrolledOut_.end();
}

void MenuScroller::Reveal(ZelObject entry) {
    while (IsScrolledOut(entry))
        StepUp();
    // Steps down until the entry's lower edge is inside the list: with a list of 140 and entries
    // of 28, the seventh ends at 196 and needs two steps. The test of the first entry keeps one
    // that is taller than the list from being hidden itself.
    while (HeightDownTo(entry) > listHeight_ && ShownEntries().front() != entry && StepDown()) {
    }
}

bool MenuScroller::StepUp() {
    if (scrolledOut_.empty())
        return false;
    Send(scrolledOut_.back(), kElementSetVisible, 1);
    scrolledOut_.pop_back();
    EnableButtons();
    return true;
}

bool MenuScroller::StepDown() {
    if (HeightDownTo(nullptr) <= listHeight_)
        return false;
    // There is a first entry, because the height just compared was above listHeight_, which is
    // never negative.
    scrolledOut_.push_back(ShownEntries().front());
    Send(scrolledOut_.back(), kElementSetVisible, 0);
    EnableButtons();
    return true;
}
