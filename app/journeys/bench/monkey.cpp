// Random clicks and keys on one page after the other, for the sanitizers to watch. A hang ends in an abort,
// and a dead end in a failure when the program is to be closed. Every action is printed before it is done.
//
// It renames, overwrites and deletes whatever it can reach, so it only runs as a user called "monkey":
//
//     runuser -u monkey -- journeys_bench --gtest_filter=Monkey.Plays/frame
//
// MONKEY_SECONDS is the time on each page, and MONKEY_SEED chooses the actions.
#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/processes.h"
#include "app/journeys/harness/script.h"
#include "app/shell/base/folders.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "platform/printing/printer_table.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_placement.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/surface.h"

#include <QApplication>
#include <QWidget>

#include <csignal>
#include <pwd.h>
#include <random>

namespace {

using std::string;
using Words = std::vector<string>;

// Each playground is played in rounds until its time is used up. PlayRound draws pictures and
// starts the program, Play alternates between finding the way to the page and bursts of random
// actions there, and Leave closes the program at the end. Actions are pieces of text that Do joins
// into one xdotool command, so each begins with a space. All choices come from one generator that
// is seeded with the number of the round. The score file brings the seconds played back to the
// loop over the rounds.
constexpr int kSecondsOfRound = 300, kSecondsOfHang = 120;
// The first counts passes of the loop in Play that begin off the playground, one after the other;
// the second counts single actions.
constexpr int kActionsUntilLost = 20, kActionsBetweenShots = 100;

// ---- Where it plays

struct Playground {
    string name;
    std::vector<Series> series;  // one in each round
    // The name of the control for the arrangement, which StepTowards clicks on the first page.
    const char* arrangement;     // null for the automatic one
    std::vector<PageSlot> pages; // none: it goes where it likes, and starts the program again
    // Clicked from the result or the fine-tune page only. Names that aren't shown are passed over,
    // so a list can hold the controls for two stages of the way, as for "marks".
    Words ways;                  // controls that lead there
    // Needed where the page alone doesn't tell: "modes" and "export" both lie over the result
    // pages. Without signs, the page is enough.
    Words signs = {};            // for what lies over a page: one of these shows
};

// Whether the result lies on the one or the other depends on the series, so playgrounds that play
// several series name both.
const std::vector<PageSlot> kResultPages = {kPageResult, kPageResultVertical};
const std::vector<Series> kAllSeries = {kRow, kColumn, kTile};

const Playground kPlaygrounds[] = {
    {"step1", kAllSeries, nullptr, {kPageStep1}, {}},
    {"album_row", {kRow}, "rado_hori", {kPageAlbum}, {}},
    {"album_column", {kColumn}, "rado_vert", {kPageAlbumVertical}, {}},
    {"album_grid", {kTile}, "rado_tile", {kPageTileAlbum}, {}},
    {"result_row", {kRow, kTile}, nullptr, {kPageResult}, {}},
    {"result_column", {kColumn}, nullptr, {kPageResultVertical}, {}},
    {"modes", kAllSeries, nullptr, kResultPages, {"chck", "chck1"}, {"Srcl_straight", "Srcl_Thumb11"}},
    {"seams", kAllSeries, nullptr, {kPageFineTune, kPageFineTuneVertical}, {"butn_finetune"}},
    {"marks", kAllSeries, nullptr, {kPageAdjust, kPageAdjustVertical}, {"imgc_imagcontrol", "butn_finetune"}},
    {"frame", kAllSeries, nullptr, {kPageFrame, kPageFrameVertical}, {"butn_frame"}},
    {"print", kAllSeries, nullptr, {kPagePrint}, {"butn_print"}},
    {"export", {kRow, kColumn, kRing}, nullptr, kResultPages, {"butn_save"}, {"butn_Mopen"}},
    {"full_screen", {kRing, kColumn, kRing}, nullptr, kResultPages, {"butn_fullscreen"}, {}},
    {"everywhere", kAllSeries, nullptr, {}, {}}};

bool IsFullScreen() {
    return IsShown("imgc_imagcontrol360") || FindAllShown("imgc_imagcontrol").size() > 1;
}

// False once the program has ended. A playground without pages is everywhere, so there the running
// program is enough.
bool IsOn(const Playground& ground) {
    if (HasProgramEnded() || ground.pages.empty())
        return !HasProgramEnded();
    return std::ranges::count(ground.pages, MainView().CurrentPage()) &&
           IsFullScreen() == (ground.name == "full_screen") &&
           (ground.signs.empty() ||
            std::ranges::any_of(ground.signs, [](const string& sign) { return IsShown(sign.c_str()); }));
}

// ---- Chance

std::mt19937 chance;

int Between(int least, int most) {
    // A distribution whose upper end lies below the lower one is undefined. An empty rectangle
    // from 10 to 10 asks for Between(10, 9) and gets 10.
    return std::uniform_int_distribution(least, std::max(least, most))(chance);
}

bool OneIn(int cases) {
    return Between(1, cases) == 1;
}

// Takes arrays and vectors alike and returns a copy. The list must not be empty, as index 0 would
// be read all the same.
template <class List>
auto AnyOf(const List& list) {
    return list[Between(0, static_cast<int>(std::size(list)) - 1)];
}

// ---- Actions, as commands of xdotool

// Most of the time the ways out of a page are left alone: coming back takes long.
bool mayLeave = false;

// Asks about the point and not about the control that was drawn, because a point drawn from the
// whole window can hit an exit too.
bool LeadsAway(POINT point) {
    static const Words exits = {"butn_back",  "butn_stitch",   "butn_done",  "butn_startover", "butn_next",
                                "butn_frame", "butn_finetune", "butn_print", "butn_remove",    "ocat_win"};
    return std::ranges::any_of(exits, [&](const string& name) {
        const ZelObject control = FindShown(name.c_str());
        return control && Contains(PlaceOf(control), point);
    });
}

// Goes down to the elements without children and collects their places. An element that isn't
// usable takes everything below it out as well.
void CollectPlaces(ZelObject element, std::vector<RECT>* places) {
    if (!IsUsable(element))
        return;
    const intptr_t count = Send(element, kNodeChildCount);
    for (intptr_t i = 0; i < count; i++)
        CollectPlaces(Send(element, kNodeGetChild, i), places);
    if (count == 0 && !IsEmpty(PlaceOf(element)))
        places->push_back(PlaceOf(element));
}

// The right and bottom edges of a rectangle lie outside it, hence the - 1. A window that was
// dragged over the left or upper edge has negative places, which become 0, since xdotool would
// read a leading minus as an option.
string MoveInto(const RECT& place) {
    return " mousemove " + std::to_string(std::max(0, Between(place.left, place.right - 1))) + " " +
           std::to_string(std::max(0, Between(place.top, place.bottom - 1)));
}

// A popup, such as an open menu, goes before the dialog under it. Null means that the program's
// own windows are to be played with.
QWidget* ToolkitDialog() {
    QWidget* popup = QApplication::activePopupWidget();
    QWidget* active = QApplication::activeWindow();
    return popup ? popup : active && active->inherits("QDialog") ? active : nullptr;
}

// Onto any control, or anywhere in the window; seldom into the title row, where the program is closed.
string MoveAnywhere() {
    constexpr int kTitleRow = 36;
    RECT window = {};
    GetWindowRect(GetActiveWindow() ? GetActiveWindow() : MainFrameWindow(), &window);
    // The toolkit's windows aren't among the surfaces searched below, so any point within the
    // dialog will do.
    if (const QWidget* dialog = ToolkitDialog())
        return MoveInto(RectAt({dialog->x(), dialog->y()}, {dialog->width(), dialog->height()}));
    std::vector<RECT> places;
    for (int i = 0; i < Zel0SMGetSurCount(); i++) {
        const ZelObject surface = Zel0SMGetSurByTimeBack(Zel0SMGetSurfaceManage(), i);
        const HWND shown = Send(surface, kSurfaceGetWindow);
        // The first surface that yields places is always taken; each later one joins with a chance
        // of one in three. Windows that are hidden or disabled give none.
        if (IsWindowVisible(shown) && IsWindowEnabled(shown) && (places.empty() || OneIn(3)))
            CollectPlaces(Send(Send(surface, kSurfaceGetRoot), kRootGetElement), &places);
    }
    // Five times in six, controls in the top row are dropped: in a window whose top is at 100, one
    // that ends at 130 goes and one that ends at 140 stays.
    if (!OneIn(6))
        std::erase_if(places, [&](const RECT& place) { return place.bottom <= window.top + kTitleRow; });
    const RECT place = places.empty() || OneIn(3) ? window : AnyOf(places);
    const POINT point = {Between(place.left, place.right - 1), Between(place.top, place.bottom - 1)};
    // Draws afresh until the point is on no exit, unless this burst may leave. A rectangle of one
    // pixel makes MoveInto return just this point.
    return !mayLeave && LeadsAway(point) ? MoveAnywhere() : MoveInto(RectAt(point, {1, 1}));
}

string AnyKey() {
    static const Words common = {"Tab", "Tab",  "shift+Tab", "space", "space", "Left", "Right",
                                 "Up",  "Down", "End",       "Home",  "Prior", "Next", "BackSpace"};
    static const Words rare = {"Escape",     "Delete",    "ctrl+a",    "ctrl+c",    "ctrl+v",    "ctrl+x",
                               "ctrl+z",     "ctrl+s",    "ctrl+o",    "ctrl+p",    "ctrl+plus", "ctrl+minus",
                               "shift+Left", "shift+End", "F1",        "F2",        "F5",        "F10",
                               "F11",        "alt",       "alt+f",     "Menu",      "plus",      "minus",
                               "p",          "a",         "ctrl+Down", "ctrl+space"};
    static const Words leaving = {"Return", "Return", "Return", "Return", "ctrl+n", "ctrl+q"};
    // While the main window is disabled, as under a modal dialog, Return is allowed now and then
    // even if the burst may not leave.
    if (!IsWindowEnabled(MainFrameWindow()) && OneIn(15))
        return "Return";
    // A burst that may leave takes a key from leaving one time in four, and that is Return in four
    // cases of six. Otherwise common and rare keys are equally likely. A name that stands twice in
    // a list comes twice as often.
    return AnyOf(mayLeave && OneIn(4) ? leaving : OneIn(2) ? common : rare);
}

string AnyDrag() {
    string drag = MoveAnywhere() + " mousedown 1 sleep 0.03";
    for (int steps = Between(1, 3); steps > 0; steps--)
        drag += (OneIn(2) ? MoveAnywhere()
                          : " mousemove_relative -- " + std::to_string(Between(-60, 60)) + " " +
                                std::to_string(Between(-60, 60))) +
                " sleep 0.03";
    // A key or another mouse button in the middle of the drag. The first button is released last,
    // so it isn't still down in the next action.
    if (OneIn(4))
        drag += OneIn(2) ? " key " + AnyKey() : " click " + std::to_string(Between(2, 5));
    return drag + " mouseup 1";
}

string AnyAction() {
    static const Words texts = {"0",   "7",  "99999999999", "-1",  "1.5",
                                "a/b", "..", "%s%n",        "W W", "row-1.jpg"};
    // The limits below add up to shares of a hundred: 36 clicks, 8 double or triple clicks, 4 with
    // another button, 3 with Ctrl or Shift, 17 drags, 7 turns of the wheel, 19 keys, 4 texts and 2
    // new window sizes. A 50, for example, is a click with Ctrl or Shift held.
    const int kind = Between(1, 100);
    if (ToolkitDialog() && OneIn(4))
        return " key Escape";
    if (kind <= 36)
        return MoveAnywhere() + " click --delay 1 1";
    if (kind <= 44)
        return MoveAnywhere() + " click --repeat " + std::to_string(Between(2, 3)) + " --delay 20 1";
    if (kind <= 48)
        return MoveAnywhere() + (OneIn(4) ? " click 2" : " click 3");
    if (kind <= 51)
        return MoveAnywhere() + (OneIn(2) ? " keydown ctrl" : " keydown shift") +
               " click --delay 1 1 keyup ctrl shift";
    if (kind <= 68)
        return AnyDrag();
    if (kind <= 75)
        return MoveAnywhere() + " click --repeat " + std::to_string(Between(1, 9)) + " --delay 5 " +
               (OneIn(2) ? "4" : "5");
    if (kind <= 94)
        return " key --repeat " + std::to_string(OneIn(5) ? 4 : 1) + " " + AnyKey();
    if (kind <= 98)
        return " type --args 1 -- " + ("'" + AnyOf(texts) + "'");
    // What followed in the same command would be sent to that window directly.
    return " getactivewindow windowsize " + std::to_string(Between(300, 1500)) + " " +
           std::to_string(Between(200, 900)) + "; xdotool sleep 0";
}

// Ends the xdotool command and has the shell start the program a second time, for three seconds at
// most. The patterns stay without quotes so that the shell expands them. The last xdotool gives
// whatever is appended a command to belong to.
string AnySecondStart() {
    static const Words pictures = {"", "Pictures/*/*-1.jpg", "Pictures/*/*-[12].jpg", "Pictures/*/*.jpg"};
    return " sleep 0; timeout 3 " + ToHostPath(GetProgramFolder() + u"seamweave").string() + " " +
           AnyOf(pictures) + "; xdotool sleep 0";
}

// The program runs meanwhile, so the events meet it at any moment.
void Do(const Words& actions) {
    string script = "xdotool";
    for (const string& action : actions)
        script += action;
    std::printf("%s\n", script.c_str());
    // Each call sets the alarm anew, so the limit holds for one burst and what follows it, not for
    // the round. PlayRound installs the handler that aborts.
    alarm(kSecondsOfHang);
    ChildProcess child(Words{"sh", "-c", "exec 2>/dev/null; " + script});
    while (!child.HasEnded())
        YieldToProgram();
    Settle();
    if (HasProgramEnded())
        return;
    // A minimized window would leave the next actions nothing to hit.
    if (IsIconic(MainFrameWindow()))
        LetProgramCall([] { ShowWindow(MainFrameWindow(), SW_RESTORE); });
    else if (OneIn(20) && IsWindowEnabled(MainFrameWindow())) // it may have been dragged off the screen
        LetProgramCall([] { ShowWindow(MainFrameWindow(), SW_MAXIMIZE); });
}

// Clicks one of these, if there is any to click.
bool ClickOneOf(Words names) {
    // The list is a copy, so shuffling it changes nothing for the caller. The first name that can
    // be clicked wins.
    std::ranges::shuffle(names, chance);
    for (const string& name : names) {
        const ZelObject control = FindShown(name.c_str());
        // A control can be usable while a dialog disables its window; a click on it would be lost.
        if (control && IsUsable(control) && IsWindowEnabled(GetControlWindow(control))) {
            Do({MoveInto(PlaceOf(control)) + " click --delay 1 1"});
            return true;
        }
    }
    return false;
}

// So that things go on, without saving.
bool AnswerAnyMessage() {
    // OK counts as a message only together with its text, whereas Yes is enough by itself.
    if (!IsShown("butn_yes") && !(IsShown("butn_ok") && IsShown("view_text")))
        return false;
    // Compared with the program's own string, because the rounds change between English and
    // German.
    const bool asksToSave = TextOf(FindShown("view_text")) == ToUtf8(GetSkinString(kStringSaveChanges));
    return asksToSave ? ClickOneOf({"butn_no"}) : ClickOneOf({"butn_yes", "butn_ok"});
}

// Takes one step only; Play looks again where the program is before the next one. So no step needs
// to know whether the one before it worked.
void StepTowards(const Playground& ground) {
    if (ToolkitDialog() || IsFullScreen() || OneIn(8))
        return Do({" key Escape"});
    if (AnswerAnyMessage())
        return;
    const PageSlot page = MainView().CurrentPage();
    // The first page and the albums come before the result, so these playgrounds must not stitch
    // and go back instead.
    const bool wantsEarlierPage = ground.arrangement || ground.name == "step1";
    if (page == kPageStep1 && ground.arrangement) {
        // Next is disabled until something is chosen. The change of thumbnail in one case of three
        // lets other pictures have their turn. Next itself is clicked further below.
        if (!IsEnabled("butn_next") || OneIn(3))
            ClickOneOf({"PanelThumb"});
        ClickOneOf({ground.arrangement});
    }
    if (HasProgramEnded())
        return;
    if ((page == MainView().ResultPage() || page == MainView().FineTunePage()) && ClickOneOf(ground.ways))
        return;
    // The chain ends at the first click that succeeds: onwards or out of a dialog, then Stitch
    // where it is allowed, then Back. The key is pressed only if none of them could be clicked.
    if (!HasProgramEnded() && !ClickOneOf({"butn_next", "butn_done", "butn_cancel"}) &&
        !(!wantsEarlierPage && ClickOneOf({"butn_stitch"})) && !ClickOneOf({"butn_back"}))
        Do({wantsEarlierPage ? " key ctrl+n" : " key Escape"});
}

// Only with what a person sees; where that doesn't work, there is a dead end.
void Leave() {
    const time_t end = time(nullptr) + kSecondsOfHang;
    while (!HasProgramEnded() && time(nullptr) < end) {
        // Messages come first, as the question about saving would otherwise hold up the closing.
        if (!AnswerAnyMessage())
            Do({OneIn(2) ? " key Escape" : " key ctrl+q"});
        if (!HasProgramEnded() && OneIn(10))
            ClickOneOf({"butn_close"});
    }
    if (HasProgramEnded())
        return;
    // Taken while the program still runs, so that it shows where things got stuck.
    Screenshot("dead-end");
    ADD_FAILURE() << "A dead end";
    KillProgram();
}

// Keeps the seconds and the actions on the playground in a file, where they outlast a crash.
void Play(const Playground& ground, int seconds, const string& score, const string& round) {
    std::chrono::duration<double> played = {};
    for (int actions = 0, away = 0, nextShot = 0;
         !HasProgramEnded() && played.count() < seconds && away < kActionsUntilLost;) {
        const bool isOn = IsOn(ground);
        away = isOn ? 0 : away + 1;
        // One pass in eight away from the playground acts at random there instead of going back.
        if (away && !OneIn(8)) {
            StepTowards(ground);
            continue;
        }
        const auto start = std::chrono::steady_clock::now();
        Words burst(Between(1, 5));
        // Must be set before the burst is made, because MoveAnywhere and AnyKey read it.
        mayLeave = ground.pages.empty() || OneIn(12);
        std::ranges::generate(burst, AnyAction);
        if (ground.pages.empty() && OneIn(12))
            burst.push_back(AnySecondStart());
        Do(burst);
        // Time and actions count only for bursts that began on the playground, so a long way there
        // doesn't use up its seconds.
        if (!isOn)
            continue;
        played += std::chrono::steady_clock::now() - start;
        actions += std::ssize(burst);
        // Opened, written and closed each time, so the file is complete before the next burst can
        // crash the program.
        std::ofstream(score) << static_cast<int>(played.count()) << ' ' << actions;
        // Bursts hold one to five actions or a few more, so the count jumps over the exact
        // hundreds: the first shot follows the first burst, the next one comes at, say, 102.
        if (actions >= nextShot) {
            Screenshot(round + "-" + std::to_string(actions));
            nextShot += kActionsBetweenShots;
        }
    }
}

int Setting(const char* name, int otherwise) {
    return std::getenv(name) ? std::atoi(std::getenv(name)) : otherwise;
}

class Monkey : public Journey, public testing::WithParamInterface<Playground> {
protected:
    // With fresh pictures and settings. What one round has saved is in the next one's way.
    void PlayRound(int round, int seconds) {
        const Playground& ground = GetParam();
        desktop.language = round % 2 ? "de_DE" : "en_US";
        std::filesystem::remove(SettingsFile());
        // The rounds take turns: round 4 of three series plays 4 % 3 = 1, the second.
        const Series& series = ground.series[round % ground.series.size()];
        std::filesystem::remove_all(Pictures(series.name));
        const Words pictures = AddPictures(series);
        // Given the pictures at its start, the program goes straight to the panorama. The first
        // page and the albums need a start without them.
        const bool startsWithResult = !ground.arrangement && ground.name != "step1";
        for (const char* folder : {"", "Documents", "Pictures", "tmp"})
            if (ground.name == "step1")
                DrawSeries(series, Home(folder));
        Start(startsWithResult ? pictures : Words(), [&] {
            // Seeded inside the started program, so that MONKEY_SEED brings back the choices of a
            // round. Timing can still make it go differently.
            chance.seed(round);
            std::signal(SIGALRM, [](int) { std::abort(); });
            SetPrinterTable(
                {{PdfPrinter(u"Office", Home("a.pdf"), 72), PdfPrinter(u"Photo", Home("b.pdf"))}});
            if (startsWithResult)
                WaitForPanorama();
            else if (ground.arrangement)
                OpenAlbum(pictures[0], ground.arrangement);
            else
                ChooseSeries(pictures[0]);
            Play(ground, seconds, Home("score"), std::to_string(round));
            Leave();
        });
    }
};

TEST_P(Monkey, Plays) {
    const passwd* user = getpwuid(getuid());
    // The conversion to string makes this compare the letters and not two pointers.
    if (!user || user->pw_name != string("monkey"))
        GTEST_SKIP() << "Not as a user who has files to lose";
    desktop.hasXServer = true;
    // A window manager without menus and without other desktops to get lost in.
    std::filesystem::create_directories(Home(".config/openbox"));
    std::ofstream(Home(".config/openbox/rc.xml"))
        << "<openbox_config><desktops><number>1</number></desktops></openbox_config>";
    const int wanted = Setting("MONKEY_SECONDS", 600);
    int seconds = 0, actions = 0;
    for (int round = Setting("MONKEY_SEED", 0); seconds < wanted && !HasFatalFailure(); round++) {
        // Stands if the program crashes before its first burst is counted. The one second makes
        // sure that the loop still comes to an end.
        std::ofstream(Home("score")) << "1 0";
        // The last round gets what is left: 700 seconds are played as 300, 300 and 100.
        PlayRound(round, std::min(kSecondsOfRound, wanted - seconds));
        int newSeconds = 0, newActions = 0;
        std::ifstream(Home("score")) >> newSeconds >> newActions;
        std::printf("After round %d: %d seconds, %d actions\n", round, seconds += newSeconds,
                    actions += newActions);
    }
}

// The empty prefix makes the names read Monkey.Plays/frame. googletest wants them unique and made
// of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, Monkey, testing::ValuesIn(kPlaygrounds),
                         [](const auto& each) { return each.param.name; });

} // namespace
