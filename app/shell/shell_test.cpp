// The shell's plain functions, its settings, and the bindings of its windows. What needs the whole program is
// in app/journeys.
#include "app/shell/base/display_scale.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/open_picture_dialog.h"
#include "app/shell/frame/instances.h"
#include "app/shell/frame/main_frame.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/callback_panel.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/skin_window.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/threads.h"
#include "platform/rects.h"
#include "platform/shell/common_dialogs.h"
#include "platform/windows/shared_windows.h"
#include "skin/engine/element_calls.h"

#include <atomic>
#include <fcntl.h>
#include <future>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <thread>
#include <unistd.h>

// Whoever waits here does so without losing time.
static std::atomic<int> pauses = 0;
// Counts each wait from whichever thread it comes, so a test can see how far a waiting start has
// got. The yield gives the other threads their turn.
void Sleep(DWORD) {
    pauses++;
    std::this_thread::yield();
}

namespace {

using Texts = std::vector<std::u16string>;

TEST(ShellTexts, AreSplitAndFilledIn) {
    // The separator is the two characters backslash and 0, so what follows the first one is 90.
    // The one at the end adds no empty entry.
    EXPECT_EQ(SplitList(u"100 (best)\\090\\0"), (Texts{u"100 (best)", u"90"}));
    EXPECT_EQ(ReplaceAllNoCase(u"aXbxx", u"x", u"--"), u"a--b----");
    // A filled-in text is not scanned again: the %d that came through %s stays. So do a
    // placeholder with no argument left and an unknown one, while %% becomes a single percent
    // sign.
    EXPECT_EQ(WFormat(u"%s: %d%% %d %n", {u"%d", -3}), u"%d: -3% %d %n");
    // A dot in a folder's name starts no extension.
    EXPECT_EQ(FindExtension(u"/a.b/c"), u"");
    EXPECT_EQ(WithoutExtension(u"/a/c.tar.gz"), u"/a/c.tar");
    EXPECT_EQ(JoinPath(u"/", u"a"), u"/a");
}

TEST(ShellScale, IsLoweredUntilTheWindowFits) {
    constexpr SIZE kWindow = {1024, 600};
    EXPECT_EQ(FittingScale(2, kWindow, {3840, 2100}), 2);
    // At 2 the window would need 2048 x 1200. At 1.75 it needs 1792 x 1050, which just fits the
    // height.
    EXPECT_EQ(FittingScale(2, kWindow, {1920, 1050}), 1.75);
    // Even at 1 the window is larger than this area, but the scale goes no lower. The next case
    // shows a scale below 1 being raised to it.
    EXPECT_EQ(FittingScale(2, kWindow, {800, 570}), 1);
    EXPECT_EQ(FittingScale(0.75, kWindow, {1920, 1050}), 1);
}

class Shell : public testing::Test {
protected:
    // The environment comes first, so that the settings and the cache land in the test's own
    // folder. The texts come last, because they are read through the resource set that
    // InitInstance makes.
    Shell() {
        setenv("HOME", home.Path().c_str(), 1);
        setenv("XDG_RUNTIME_DIR", home.Path().c_str(), 1); // where starts wait for each other
        unsetenv("XDG_DATA_HOME");
        unsetenv("XDG_CONFIG_HOME");
        app.InitInstance();
        LoadStringTable(ObjectRef::Take(Send(app.ResourceSet(), kResourcesOpenLayout, 0, u"stringRes.vui")));
    }
    ~Shell() override {
        ReleaseStringTable();
        app.ExitInstance();
        unsetenv("XDG_RUNTIME_DIR");
    }

    // Stands before the application, so it is made first and destroyed last.
    TestFolder home;
    CSkinAppBase app;
};

TEST_F(Shell, SettingsFallBackToTheirDefaults) {
    constexpr char kFile[] = ".local/share/Tessarine/Seamweave/Seamweave.ini";
    GetUserDataFolder();
    home.Write(kFile, "[USER]\nLastExportQuality=70\n");
    // A file without the mark is replaced by one that holds nothing else. The 70 is lost with it,
    // and loading answers the default of 100.
    EnsureIniUnicodeMark();
    EXPECT_EQ(home.Read(kFile), "\xFF\xFE");
    EXPECT_EQ(LoadLastExportQuality(), 100);

    // The name has characters outside ASCII and a space at its end, and both must survive saving
    // and loading.
    const std::u16string folder = home / "東京 ";
    SaveLastOpenFolder(folder);
    // The folder is saved but does not exist yet, so the pictures folder is answered instead. Once
    // it exists, the same saved value counts, and a second call for the mark leaves the file's
    // contents alone.
    EXPECT_EQ(LoadLastOpenFolder(), home / "Pictures");
    ASSERT_TRUE(CreateFolderPath(folder));
    EnsureIniUnicodeMark();
    EXPECT_EQ(LoadLastOpenFolder(), folder);
}

TEST_F(Shell, TheCommandLineIsHandedOverOnceWithoutTheRawFilesOfItsPictures) {
    EXPECT_FALSE(IsSupportedPictureExtension(u".jp"));
    EXPECT_FALSE(IsSupportedPictureExtension(u".gif"));
    EXPECT_TRUE(IsOpenablePictureExtension(u".lmd"));
    const std::u16string here = FromHostPath(std::filesystem::current_path());
    const std::u16string tooLong = u"/" + std::u16string(2 * MAX_PATH, u'x') + u".jpg";
    // The session option goes together with its value, and so does the empty argument. A .dng is
    // dropped when a picture of the same name lies in the same folder, which shows only after
    // "/./" is taken out: 1.dng goes with 1.jpg, but alone.dng stays. Relative names get the
    // current folder, and /folder/ loses its last separator.
    SaveHandOver(FilesOfCommandLine({u"-session", u"10a1_2", u"/a \"b\"/./1.jpg", u"/a \"b\"/1.dng", u"",
                                     u"2.JPG", u"2.dng", u"alone.dng", u"/nowhere/x/../3.tga",
                                     u"/line\n\rbreak.jpg", u"/tmp/", u"/folder/", tooLong}));
    EXPECT_EQ(TakeHandOver().files, (Texts{u"/a \"b\"/1.jpg", here + u"/2.JPG", here + u"/alone.dng",
                                           u"/nowhere/3.tga", u"/line\n\rbreak.jpg", u"/folder", tooLong}));
    // Taking the list also empties it.
    EXPECT_TRUE(TakeHandOver().files.empty());
}

TEST_F(Shell, StartsAtTheSameMomentDontMixTheirPictures) {
    // The lists differ in length and in names, so a mixture would equal neither.
    const Texts row(5, u"/row.jpg"), column(4, u"/column.jpg");
    for (int i = 0; i < 20; i++) {
        // The inner block ends by joining both threads, so the two flags are final when they are
        // read below.
        bool isRowThere = false, isColumnThere = false;
        {
            const std::jthread first([&] { isRowThere = SaveHandOver(row); });
            const std::jthread second([&] { isColumnThere = SaveHandOver(column); });
        }
        EXPECT_NE(isRowThere, isColumnThere); // the other one comes again
        // The list is whole and belongs to the start that succeeded. Taking it also makes room for
        // the next round.
        EXPECT_EQ(TakeHandOver().files, isRowThere ? row : column);
    }
}

TEST_F(Shell, AStartWaitsForAProgramThatHangsAndShowsItsPicturesItselfWhenThatHasEnded) {
    // This window has the class and caption of a main frame, and it plays the program that hangs.
    WNDCLASSW frame = {};
    frame.lpfnWndProc = DefWindowProcW;
    frame.lpszClassName = kMainFrameClass;
    RegisterClassW(&frame);
    const HWND window = CreateWindowExW(0, kMainFrameClass, GetSkinString(kStringProductName).c_str(),
                                        WS_POPUP, 0, 0, 10, 10, nullptr, nullptr, nullptr, nullptr);
    ASSERT_TRUE(ShareWindow(window)); // and nobody reads its messages
    // False tells a start to go on by itself. This first one now holds the place for which the
    // second has to wait.
    ASSERT_FALSE(CheckSingleInstance({}));
    // The launch policy matters: a deferred call would never run while the loop below only polls
    // it, and the loop would not end.
    auto second = std::async(std::launch::async, CheckSingleInstance, Texts{u"/row.jpg"});
    // Lets the second start wait up to 250 times, or stops early if it gives up before that.
    while (pauses < 250 && second.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        ;
    // Plays the end of the hanging program. The second start then gets its turn and keeps its
    // pictures for itself.
    LetNextInstanceStart();
    EXPECT_FALSE(second.get());
    EXPECT_EQ(TakeHandOver().files, Texts{u"/row.jpg"});
    LetNextInstanceStart();
    DestroyWindow(window);
}

TEST_F(Shell, FindsFreeNamesAndClearsOnlyItsOwnFiles) {
    const std::u16string cache = GetCacheFolder();
    // Two of these are a known word with a number. The other two only look alike: one has no
    // number, the other a longer word.
    for (const char* name : {"Result1.BMP", "Temp12.BMP", "Result.BMP", "Results1.BMP"})
        std::ofstream(ToHostPath(cache) / name);
    // Result1.BMP is taken, so the number goes on to 2. The name without a number is not offered,
    // taken or not.
    EXPECT_EQ(MakeUniqueCacheFileName(u"Result.BMP"), cache + u"Result2.BMP");
    // A shared lock on the folder stands for another running program. While it is held nothing is
    // deleted, and all four files remain; closing the descriptor gives it up.
    const int otherProgram = open(ToHostPath(cache).c_str(), O_RDONLY);
    flock(otherProgram, LOCK_SH);
    DeleteStaleCacheFiles();
    EXPECT_EQ(NamesInFolder(cache).size(), 4);
    close(otherProgram);
    DeleteStaleCacheFiles();
    EXPECT_EQ(NamesInFolder(cache), (Texts{u"Result.BMP", u"Results1.BMP"}));

    home.Write("panorama 1.tif", "");
    home.Write("Panorama 20.JPG", "");
    // Case and extension don't matter: "panorama 1.tif" takes the number 1. The first gap is used,
    // so 20 does not lead to 21.
    EXPECT_EQ(MakeUniqueOutputName(home / "", u"Panorama"), home / "Panorama 2");
    EXPECT_EQ(MakeUniqueOutputName(home / "gone/", u"Panorama"), u"");
    // No such file lies there. With the second argument it is enough that its folder exists.
    EXPECT_FALSE(PathExistsDeep(home / "Result.BMP"));
    EXPECT_TRUE(PathExistsDeep(home / "Result.BMP", true));
}

TEST_F(Shell, ManyPicturesWithLongNamesAreAddedTogether) {
    Texts paths;
    // Each name has 205 characters, so the 26 together have 5330 even without their folders, far
    // more than one path may have.
    for (char first = 'a'; first <= 'z'; first++) {
        const std::string name = first + std::string(200, 'x') + ".jpg";
        home.Write(name, "");
        paths.push_back(home / name);
    }
    // Must be set up before the dialog is shown, since that call returns only when the dialog is
    // closed.
    UseNextDialogForTests([&](ShownDialog& dialog) {
        dialog.ChoosePaths(paths);
        dialog.Press(IDOK);
    });
    EXPECT_EQ(ShowAddPicturesDialog(), paths);
}

// True when the call compiles. A deleted overload makes it false instead of stopping the build, so
// refusals can be tested as well.
template <class Target, class Typed>
concept Takes = requires(Target target, Typed message) {
    Send(target, message);
};

TEST_F(Shell, OnlyControlsThatKnowAMessageTakeIt) {
    using Get = decltype(kCheckBoxGet);
    static_assert(Takes<ControlOf<kClassCheckBox>, Get> && Takes<ZelObject, decltype(kElementRedraw)>);
    static_assert(!Takes<ControlOf<kClassButton>, Get> && !Takes<ZelObject, Get> && !Takes<ObjectRef, Get>);
    // An element that came with a message shows its class only now.
    const ObjectRef box = ObjectRef::New(kClassCheckBox);
    // The class is compared at run time here: the right one keeps the element, the wrong one gives
    // null.
    EXPECT_EQ(ControlOf<kClassCheckBox>(box), box);
    EXPECT_FALSE(ControlOf<kClassButton>(box));
}

TEST_F(Shell, ABindingReplacesItsLikeAndGoesWithTheRoot) {
    CSkinWindow window;
    ASSERT_TRUE(window.CreateFromLayout(u"Progress.vui", nullptr, nullptr));
    EXPECT_EQ(SizeOf(window.GetRootElement()).cx, 420);
    // Holds the button beyond the closing of its window, so that it can still be notified at the
    // end.
    const ObjectRef button = ObjectRef::Keep(window.FindControl("butn_Cancel"));
    EXPECT_FALSE(window.BindClick("butn_next", [] {}));
    window.BindControlEventHandler("butn_Cancel", kNotifyClick, [](ZelObject, Word) { return 1; });
    // Same control and same code, so this takes the place of the handler that answers 1.
    window.BindControlEventHandler("butn_Cancel", kNotifyClick, [](ZelObject, Word) { return 2; });
    EXPECT_EQ(Notify(button, kNotifyPress), 0);
    // This one gets the codes that have no handler of their own. A click still goes to the handler
    // that answers 2, while the timer arrives here and comes back as its own code.
    window.BindControlHandler("butn_Cancel", [](ZelObject, uint32_t code, Word) { return code; });
    EXPECT_EQ(Notify(button, kNotifyClick), 2);
    EXPECT_EQ(Notify(button, kNotifyTimer), kNotifyTimer);
    window.SendClose();
    // The button is still alive, but its bindings went with the root, so nobody answers.
    EXPECT_EQ(Notify(button, kNotifyClick), 0);
    EXPECT_TRUE(app.Windows().empty());
    EXPECT_FALSE(window.CreateFromLayout(u"nothing.vui", nullptr, nullptr));
}

TEST_F(Shell, AWindowIsTakenByItsCaptionAndBorders) {
    CSkinWindow window;
    const RECT place = {0, 0, 700, 500};
    ASSERT_TRUE(window.CreateFromLayout(u"MainFrame.vui", &place, nullptr));
    window.BindByRole("cata_titlebar", ControlRole::kCaption);
    window.BindByRole("hcata_resize", ControlRole::kResizeGrip);
    Send(window.GetRootElement(), kElementRedraw);
    // Each point is tried on a fixed and on a resizable window. The point 3,20 lies three pixels
    // from the left edge: caption in the first, left border in the second. The point 685,485 is 15
    // pixels from both far edges and still counts as the corner, whereas 680,20 stays client area
    // in both.
    const struct {
        POINT point;
        int fixed, resizable;
    } cases[] = {{{3, 20}, HTCAPTION, HTLEFT},      {{6, 6}, HTCAPTION, HTTOPLEFT},
                 {{400, 20}, HTCAPTION, HTCAPTION}, {{680, 20}, HTCLIENT, HTCLIENT},
                 {{60, 20}, HTCLIENT, HTCLIENT},    {{685, 485}, HTCLIENT, HTBOTTOMRIGHT},
                 {{300, 497}, HTCLIENT, HTBOTTOM}};
    for (const auto& [point, fixed, resizable] : cases) {
        window.SetResizable(false);
        EXPECT_EQ(window.HitTest(point), fixed) << point.x << ',' << point.y;
        window.SetResizable(true);
        EXPECT_EQ(window.HitTest(point), resizable) << point.x << ',' << point.y;
    }
}

TEST_F(Shell, APanelHandsItsMessagesToItsCallback) {
    // The class has to outlast its elements: the inner block releases the panel before the class
    // is unregistered.
    RegisterCallbackPanelClass();
    {
        const ObjectRef panel = ObjectRef::New(kClassCallbackPanel);
        int count = 7;
        const PanelCallback callback = [](const Call& call, void* user) {
            return call.message == kContainerChildCount ? Word(*static_cast<int*>(user)) : call.Base();
        };
        // The callback already receives this very message, and passes it on to the container.
        Send(panel, kPanelSetCallback, callback, &count);
        EXPECT_EQ(Send(panel, kContainerChildCount), 7);
        // Without arguments the callback becomes null, and the container answers for itself: no
        // children. The panel also lets go of the count, which ends before the panel does.
        Send(panel, kPanelSetCallback);
        EXPECT_EQ(Send(panel, kContainerChildCount), 0);
    }
    UnregisterCallbackPanelClass();
}

} // namespace
