/*
 * Acts as the user of the program: finds controls by name in the visible windows, works mouse and
 * keyboard, and waits for what follows. Script and program share one thread, so the program moves
 * on only when a wait or a step yields to it; WaitFor is the loop behind the waits for a
 * condition, and Settle gives a fixed number of turns. The mouse steps share a list of earlier
 * clicks, which keeps two single clicks from becoming a double click. A wait that fails reports
 * what it waited for and ends the process.
 */
#include "app/journeys/harness/user.h"

#include "app/journeys/harness/script.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "platform/rects.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/surface.h"

#include <QApplication>
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

using Clock = std::chrono::steady_clock;

namespace {

// Long enough for a stitch under the sanitizers on a busy machine. JOURNEY_PATIENCE sets other seconds.
std::chrono::seconds Patience() {
    const char* seconds = std::getenv("JOURNEY_PATIENCE");
    // A value that is no number counts as 0 seconds; a condition is then still checked at least
    // once before the wait fails.
    return std::chrono::seconds(seconds ? std::atoi(seconds) : 240);
}

// Goes depth first, an element before its children, which gives the order of the layout. An
// invisible element is left out with everything below it, whatever its children say of themselves.
void Collect(ZelObject element, const char* name, std::vector<ZelObject>* found) {
    if (!Send(element, kElementIsVisible))
        return;
    // The comparison gives 0 for equal names, as strcmp does.
    if (Send(element, kNodeCompareName, 0, name) == 0)
        found->push_back(element);
    for (intptr_t i = 0, count = Send(element, kNodeChildCount); i < count; i++)
        Collect(Send(element, kNodeGetChild, i), name, found);
}

bool CanBeClicked(ZelObject element) {
    const HWND window = GetControlWindow(element);
    return IsUsable(element) && IsWindowEnabled(window) && IsOnScreen(window) &&
           !IsEmpty(GetElementRect(element));
}

// Once its window manager has placed a new window for good, too.
void WaitUntilClickable(const std::string& what, const std::function<ZelObject()>& find) {
    do {
        // A window may be usable and still be moved by its window manager. After settling, the
        // check is made again, and if the element is no longer clickable the wait starts over.
        WaitFor(what, [&] { return CanBeClicked(find()); });
        if (HasXServer())
            Settle();
    } while (!CanBeClicked(find()));
}

// A second click on the same spot would be a double click; for an album also with other clicks between.
std::vector<std::pair<POINT, Clock::time_point>> clicks;

void LetEarlierClickPass(POINT point) {
    constexpr int kSameSpot = 8;
    for (const auto& [spot, time] : clicks) {
        // Half as much again as the double click time, for instance 750 ms for 500 ms. Old entries
        // stay in the list but cost no wait, as their time has passed.
        const auto passed = time + std::chrono::milliseconds(GetDoubleClickTime() * 3 / 2);
        if (std::abs(point.x - spot.x) <= kSameSpot && std::abs(point.y - spot.y) <= kSameSpot)
            WaitFor("the time of a double click", [&] { return Clock::now() > passed; });
    }
}

// Once it has arrived, which takes a while on a busy machine.
void NoteClick(POINT point) {
    Settle();
    clicks.emplace_back(point, Clock::now());
}

void WaitForKeyboard() {
    // Keys go to the window with the focus, not to a control named by the script, so one must have
    // it before they are sent.
    WaitFor("a window with the keyboard",
            [] { return IsWindowEnabled(GetActiveWindow()) && HasKeyboard(GetActiveWindow()); });
}

} // namespace

// ---- Waiting

void WaitFor(const std::string& what, const std::function<bool()>& condition) {
    const auto end = Clock::now() + Patience();
    while (!condition()) {
        // The condition is checked first, so waiting for the program's end succeeds. For another
        // condition the end stops the wait at once, since no further turn could change anything.
        if (HasProgramEnded() || Clock::now() > end) {
            Screenshot("failed");
            // Uses FindShown, which does not wait; Control would call WaitFor again from within
            // its own failure.
            ADD_FAILURE() << "Waited in vain for " << what << ". Status: \"" << StatusText()
                          << "\", dialog: \"" << TextOf(FindShown("view_text")) << '"';
            KillProgram();
        }
        YieldToProgram();
    }
}

// Pages put steps off to the next tick of their timers, a sixtieth of a second; a turn takes a hundredth.
void Settle() {
    // Four turns take about 40 ms, which covers two timer ticks of some 17 ms: one step may put
    // off another.
    constexpr int kTurns = 4;
    CatchUp();
    for (int turn = 0; turn < kTurns; turn++)
        YieldToProgram();
}

void WaitForPage(PageSlot slot) {
    WaitFor("the page " + ToUtf8(kPageLayouts[slot]),
            [&] { return IsWindowEnabled(MainFrameWindow()) && MainView().CurrentPage() == slot; });
    Settle();
}

void WaitForText(const char* name, const std::string& text) {
    WaitFor('"' + text + "\" in " + name, [&] { return TextOf(FindShown(name)) == text; });
}

void WaitForEnd() {
    WaitFor("the program's end", HasProgramEnded);
}

void KillProgram() {
    // quick_exit need not flush the streams, and the report of the failure would be lost. The exit
    // code is 1 if the test has failed so far, otherwise 0.
    std::fflush(nullptr);
    // Not _exit, in which the thread sanitizer still looks for threads that nobody has joined.
    std::quick_exit(testing::Test::HasFailure());
}

// ---- Looking

std::vector<ZelObject> FindAllShown(const char* name, ZelObject below) {
    std::vector<ZelObject> found;
    if (below) {
        Collect(below, name, &found);
        return found;
    }
    // Index 0 is the newest window, so FindShown, which takes the first hit, prefers a dialog to
    // the page under it. Once the program has ended, no surface is asked for and the result is
    // empty.
    for (int i = 0; !HasProgramEnded() && i < Zel0SMGetSurCount(); i++) {
        const ZelObject surface = Zel0SMGetSurByTimeBack(Zel0SMGetSurfaceManage(), i);
        if (IsWindowVisible(Send(surface, kSurfaceGetWindow)))
            Collect(Send(Send(surface, kSurfaceGetRoot), kRootGetElement), name, &found);
    }
    return found;
}

ZelObject FindShown(const char* name) {
    const std::vector<ZelObject> found = FindAllShown(name);
    return found.empty() ? nullptr : found.front();
}

ZelObject Control(const char* name) {
    // A control that does not appear ends the journey here. To ask whether one is there, use
    // IsShown, which does not wait.
    WaitFor(name, [&] { return IsShown(name); });
    return FindShown(name);
}

bool IsShown(const char* name) {
    return FindShown(name);
}

bool IsEnabled(const char* name) {
    // Waits for the control first, so a missing one is a failure and not the answer false.
    return Send(Control(name), kElementIsEnabled);
}

bool IsChecked(const char* name) {
    // The reference is null if the control is not a radio button; then it is asked as a check box.
    const ControlOf<kClassRadioButton> radio(Control(name));
    return radio ? Send(radio, kRadioGet) : Send(Control<kClassCheckBox>(name), kCheckBoxGet);
}

std::string TextOf(const char* name) {
    return TextOf(Control(name));
}

std::string TextOf(ZelObject element) {
    return ToUtf8(GetElementText(element));
}

std::string StatusText() {
    return TextOf(FindShown("status_bar"));
}

RECT PlaceOf(ZelObject element) {
    // The element's rectangle is relative to its window, so the window's origin on the screen is
    // added.
    POINT origin = {};
    ClientToScreen(GetControlWindow(element), &origin);
    return Moved(GetElementRect(element), origin.x, origin.y);
}

POINT MiddleOf(const RECT& place) {
    return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

void Screenshot(const std::string& name) {
    const char* folder = std::getenv("JOURNEY_SHOTS");
    if (!folder)
        return;
    Settle();
    std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
    // Names of parameterized tests contain slashes, which would be taken for folders: test
    // "Saves/2" with name "text" becomes Saves-2-text.png.
    std::ranges::replace(test, '/', '-');
    SaveScreen(folder + ("/" + test) + "-" + name + ".png");
}

// ---- The mouse

void PointAt(POINT screen) {
    MovePointer(screen);
    YieldToProgram();
}

void Click(POINT screen, Button button) {
    LetEarlierClickPass(screen);
    // The pointer arrives and the program gets a turn before the button goes down, so it has seen
    // the move first.
    PointAt(screen);
    SetButton(button, true);
    SetButton(button, false);
    NoteClick(screen);
}

void Click(ZelObject element) {
    // The waits let the program run, and it may drop the element meanwhile; the reference keeps it
    // alive until the click.
    const ObjectRef kept = ObjectRef::Keep(element);
    WaitUntilClickable("an element to click", [&] { return element; });
    Click(MiddleOf(PlaceOf(element)));
}

void Click(const char* name) {
    // Looks the name up at each check, so a control that is replaced during the wait is found
    // again.
    WaitUntilClickable(std::string(name) + " to click", [&] { return FindShown(name); });
    Click(MiddleOf(PlaceOf(FindShown(name))));
}

void DoubleClick(POINT screen) {
    constexpr int kSlower = 5; // so far apart a busy machine may make the two
    const int interval = QApplication::doubleClickInterval();
    // The wider interval must last until NoteClick has settled, or the two clicks might be judged
    // by the old one. With 400 ms they may be 2 seconds apart.
    if (HasXServer())
        QApplication::setDoubleClickInterval(kSlower * interval);
    LetEarlierClickPass(screen);
    PointAt(screen);
    ClickTwice();
    NoteClick(screen);
    QApplication::setDoubleClickInterval(interval);
}

void Drag(POINT from, POINT to, const std::string& keys) {
    constexpr int kSteps = 6;
    LetEarlierClickPass(from);
    PointAt(from);
    SetButton(Button::kLeft, true);
    Settle();
    // Moves in steps, as a hand does, with a turn for the program after each. Multiplying before
    // dividing makes the last step land exactly on the target: from 0 to 100 the stops are 16, 33,
    // 50, 66, 83 and 100.
    for (int step = 1; step <= kSteps; step++)
        PointAt({from.x + (to.x - from.x) * step / kSteps, from.y + (to.y - from.y) * step / kSteps});
    Settle();
    if (!keys.empty())
        Press(keys);
    SetButton(Button::kLeft, false);
    // The button went down at the start, so that is the spot where a following click could count
    // as the second of a pair.
    NoteClick(from);
}

void Wheel(POINT screen, int notches) {
    PointAt(screen);
    TurnWheel(notches);
    Settle();
}

void ChooseMenu(const char* title, const char* entry) {
    Click(title);
    // Waits until the opened menu shows the entry.
    Click(entry);
}

// ---- The keyboard

void Press(const std::string& keys) {
    WaitForKeyboard();
    PressKey(keys);
    Settle();
}

void Type(const std::string& text) {
    WaitForKeyboard();
    TypeText(text);
    Settle();
}

// ---- Windows of the shell

// It may go by itself just before the click, which then must not reach the page.
void DismissSplash() {
    if (const ZelObject splash = FindShown("cata_about"))
        PostMessageW(GetControlWindow(splash), WM_CLOSE, 0, 0);
    // Also passes when there was no splash or it has gone by itself.
    WaitFor("the end of the splash", [] { return !IsShown("cata_about"); });
    Settle();
}

void WaitForMessage(StringId text) {
    const std::string wanted = ToUtf8(GetSkinString(text));
    // Cuts the string at its first placeholder: "Delete %s now?" must begin with "Delete " and
    // contain " now?". Without one, the message must begin with the whole string and the rest is
    // empty. A string may hold one placeholder only, as a second would be compared letter by
    // letter.
    const size_t mark = std::min({wanted.find("%s"), wanted.find("%d"), wanted.size()});
    const std::string before = wanted.substr(0, mark),
                      after = wanted.substr(std::min(mark + 2, wanted.size()));
    WaitFor("the message \"" + wanted + '"', [&] {
        const std::string shown = TextOf(FindShown("view_text"));
        return IsShown("cata_drag") && shown.starts_with(before) && shown.find(after) != shown.npos;
    });
}

void AnswerMessage(StringId text, const char* button) {
    WaitForMessage(text);
    Click(button);
}

void WillChooseFiles(const std::vector<std::string>& paths) {
    // Only prepares the answer and returns, so it must come before the step that opens the dialog.
    // The paths are copied because the dialog asks for them later.
    UseNextDialogForTests([paths](ShownDialog& dialog) {
        std::vector<std::u16string> chosen;
        for (const std::string& path : paths)
            chosen.push_back(FromHostPath(path));
        dialog.ChoosePaths(chosen);
        EXPECT_TRUE(dialog.Press(IDOK));
    });
}
