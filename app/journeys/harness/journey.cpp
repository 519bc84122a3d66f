/*
 * Gives a test a home folder, a desktop and a child process in which the real program runs. Start
 * brings up an X server if one is wanted, then InOwnProcess forks, EnterDesktop points the
 * environment of the copy at that home, and RunWithScript lets program and script take turns. The
 * test learns of the run from the exit code and from the files left in the home, which later
 * starts of the same journey find again.
 */
#include "app/journeys/harness/journey.h"

#include "app/journeys/harness/album_steps.h"
#include "app/journeys/harness/processes.h"
#include "app/journeys/harness/script.h"
#include "app/shell/base/folders.h"
#include "app/shell/frame/main_app.h"
#include "platform/kernel/mounts.h"
#include "platform/windows/window_placement.h"

#include <algorithm>
#include <sys/mount.h>

namespace fs = std::filesystem;

namespace {

constexpr char kDataFolder[] = ".local/share/Tessarine/Seamweave/";

// Only for the harness that hangs; waiting gives up long before.
constexpr unsigned kLongestRunSeconds = 600;

void CloseProgram() {
    if (HasProgramEnded())
        return;
    DismissSplash();
    Press("Ctrl+Q");
    WaitFor("the program's end", [] { return HasProgramEnded() || IsShown("butn_no"); });
    // A question with butn_cancel is answered with no, one without it with yes. The loop copes
    // with one following the other.
    while (!HasProgramEnded() && IsShown("butn_no")) // not to save, or to discard
        Click(IsShown("butn_cancel") ? "butn_no" : "butn_yes");
    WaitForEnd();
}

} // namespace

Journey::Journey() {
    for (const char* folder : {"Pictures", "Documents", "bin", "run", "tmp"})
        fs::create_directory(Home(folder));
    for (const char* folder : {"run", "tmp"}) // whatever the user's mask
        fs::permissions(Home(folder), fs::perms::owner_all);
    // Adds its first argument as a line to the file that OpenedDocuments reads. EnterDesktop puts
    // this bin in front of PATH, so it is found before the desktop's own xdg-open.
    home_.Write("bin/xdg-open", "#!/bin/sh\necho \"$1\" >> \"$HOME/opened\"\n");
    fs::permissions(Home("bin/xdg-open"), fs::perms::owner_all);
    desktop.hasXServer = std::getenv("JOURNEY_DISPLAY");
}

// A program that leaves threads behind ends without taking its mounts along.
Journey::~Journey() {
    // home_ still exists in the destructor's body, so the mounts go before it does. MNT_DETACH
    // takes away even those in use.
    for (const Mount& mount : Mounts())
        if (mount.folder.starts_with(home_.Path().native()))
            umount2(mount.folder.c_str(), MNT_DETACH);
}

// InOwnProcess calls it in the child, so the test runner keeps its own environment and current
// folder. desktop.percent becomes dots per inch: 150 gives 96 * 150 / 100 = 144.
void Journey::EnterDesktop() const {
    // LC_ALL would outrank the LC_MESSAGES set below, and LANGUAGE would choose the translations
    // before either.
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "LC_ALL", "LC_MESSAGES", "LANGUAGE",
                             "DISPLAY", "QT_QPA_PLATFORM", "QT_SCALE_FACTOR", "DBUS_SESSION_BUS_ADDRESS"})
        unsetenv(name);
    const auto set = [](const char* name, const std::string& value) { setenv(name, value.c_str(), 1); };
    set("HOME", home_.Path());
    set("XDG_RUNTIME_DIR", Home("run"));
    set("TMPDIR", Home("tmp"));
    set("PATH", Home("bin") + ":" + std::getenv("PATH"));
    set("LANG", "C.UTF-8");
    set("LC_MESSAGES", desktop.language + ".UTF-8");
    set("QT_LOGGING_RULES", "default.warning=false"); // of all that windows in memory can't do
    set("QT_FONT_DPI", std::to_string(96 * desktop.percent / 100));
    if (server_) {
        set("DISPLAY", server_->Display());
    } else {
        // The main one is the first by its name.
        const auto screen = [&](const std::string& name, LONG x, LONG width) {
            return R"({"name": ")" + name + R"(", "x": )" + std::to_string(x) + R"(, "width": )" +
                   std::to_string(width) + R"(, "height": )" + std::to_string(desktop.screen.cy) + "}";
        };
        // With otherScreen 1280 the other one covers x 0 to 1279 and the main one starts at 1280;
        // with 0 there is just the main one, at x 0.
        const std::string other = desktop.otherScreen ? "," + screen("other", 0, desktop.otherScreen) : "";
        home_.Write("screen.json", R"({"windowFrameMargins": false, "screens": [)" +
                                       screen("main", desktop.otherScreen, desktop.screen.cx) + other + "]}");
        set("QT_QPA_PLATFORM", "offscreen:configfile=" + Home("screen.json"));
    }
    fs::current_path(home_.Path());
}

void Journey::InOwnProcess(const std::function<void()>& work) {
    // fork copies the calling thread alone, so a lock held by another one would stay locked in the
    // child for good.
    ASSERT_EQ(std::distance(fs::directory_iterator("/proc/self/task"), {}), 1)
        << "A library has started threads outside Start and InOwnProcess";
    ChildProcess child([&] {
        // SIGALRM then ends the child, which Wait answers as 128 + 14 = 142.
        alarm(kLongestRunSeconds);
        EnterDesktop();
        work();
        // The runner can't see expectations that failed in the copy, so they become exit code 1.
        std::exit(HasFailure());
    });
    EXPECT_EQ(child.Wait(), 0) << "1: failures stand above; 128 + n: the signal n";
}

void Journey::Start(const std::vector<std::string>& arguments, const std::function<void()>& script) {
    // Made at the first start and kept, so later starts share the server and its screen size.
    if (desktop.hasXServer && !server_) {
        server_ = std::make_unique<XServer>(desktop.screen, home_.Path());
        ASSERT_FALSE(server_->Display().empty()) << "Xvfb or openbox did not start";
    }
    InOwnProcess([&] {
        AppConfig config;
        for (const std::string& argument : arguments)
            config.arguments.push_back(FromHostPath(argument));
        RunWithScript([&] { EXPECT_EQ(CMainApp(config).Run(), 0); },
                      [&] {
                          // On a busy machine it first waits for its disks, in a dialog.
                          WaitFor("the main window", [] { return IsWindowVisible(MainFrameWindow()); });
                          script();
                          CloseProgram();
                      });
    });
}

int Journey::StartAgain(const std::vector<std::string>& arguments) {
    std::vector<std::string> command = {ToHostPath(GetProgramFolder() + u"seamweave")};
    command.insert(command.end(), arguments.begin(), arguments.end());
    ChildProcess second(command);
    // The script shares the thread of the first program, which would stand still in a blocking
    // Wait. HasEnded keeps the result, so Wait then just reads it.
    WaitFor("the end of the second start", [&] { return second.HasEnded(); });
    return second.Wait();
}

// Needs at least four paths, with row-1 and row-2 as the first two, since that order is waited for
// once Esc has closed the dialog.
void Journey::OpenTwoSets(const std::vector<std::string>& row) {
    ChooseMenu("menu_help", "mece_about1");
    Control("cata_about");
    EXPECT_EQ(StartAgain({row[0], row[1]}), 0);
    EXPECT_EQ(StartAgain({row[2], row[3]}), 0);
    Press("Esc");
    WaitForOrder({"row-1", "row-2"});
}

std::vector<std::string> Journey::AddPictures(const Series& series, int enlargement) {
    fs::create_directories(Pictures(series.name));
    return DrawSeries(series, Pictures(series.name), enlargement);
}

std::string Journey::Pictures(const std::string& name) const {
    return Home(name.empty() ? "Pictures" : "Pictures/" + name);
}

std::string Journey::SettingsFile() const {
    return Home(kDataFolder) + "Seamweave.ini";
}

std::string Journey::CacheFolder() const {
    return Home(kDataFolder) + "Cache";
}

std::vector<std::string> Journey::CacheFiles() const {
    std::vector<std::string> names;
    for (const std::u16string& name : NamesInFolder(FromHostPath(CacheFolder())))
        names.push_back(ToUtf8(name));
    return names;
}

std::vector<std::string> Journey::OpenedDocuments() const {
    std::vector<std::string> paths;
    std::ifstream file(Home("opened"));
    // One line for each call of the xdg-open from the constructor. Before the first call there is
    // no file, and the answer is empty.
    for (std::string line; std::getline(file, line);)
        paths.push_back(line);
    return paths;
}
