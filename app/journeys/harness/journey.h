// For tests: a walk through the real program, with its modules and layouts, in a home folder of its own.
//
//     TEST_F(Journey, AsksBeforeItCloses) {
//         AddPictures(kRow);
//         Start({}, [&] {
//             DismissSplash();
//             ...
//             Press("Ctrl+Q");
//             AnswerMessage(kStringSaveChanges, "butn_no");
//             WaitForEnd();
//         });
//         EXPECT_TRUE(CacheFiles().empty());
//     }
//
// Every start is a process of its own. Its script runs on the program's own thread, between two messages, in
// whatever loop handles them: so it goes on while a dialog or a stitch is under way, and it may look at
// MainView() and ThePanorama() and send to elements. It must call nothing that handles messages itself;
// user.h and steps.h have what a person does. What the script writes into variables is not seen outside
// Start.
//
// With JOURNEY_DISPLAY=x all journeys run on an X server with a window manager. JOURNEY_SHOTS names a folder
// for the screenshots; one is taken whenever waiting fails.
#pragma once

#include "app/journeys/harness/sample_pictures.h"
#include "app/journeys/harness/steps.h"
#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>

class XServer;

class Journey : public testing::Test {
protected:
    Journey();
    ~Journey() override;

    // To be set before the first start.
    struct {
        SIZE screen = {1366, 768};
        LONG otherScreen = 0; // the width of a second one at its left, if the windows are only kept in memory
        int percent = 100;
        std::string language = "en_US";
        bool hasXServer = false; // else the windows are only kept in memory
    } desktop;

    // Runs the program with the script, and returns when it has ended with code 0. When the script is through
    // first, the program is closed with Ctrl+Q, and saves nothing.
    void Start(const std::vector<std::string>& arguments, const std::function<void()>& script);
    // For a script: starts the program's file once more, and answers its exit code.
    int StartAgain(const std::vector<std::string>& arguments);
    // For a script, with "Row" chosen: two more starts, while a dialog is open. The first pair of the row is
    // then put in order, and the second waits behind it.
    void OpenTwoSets(const std::vector<std::string>& row);
    // Outside Start, the program's libraries may only be used in here.
    void InOwnProcess(const std::function<void()>& work);

    // Draws the series into a folder of its name in Pictures, and answers the paths.
    std::vector<std::string> AddPictures(const Series& series, int enlargement = 1);

    std::string Home(const std::string& name = "") const { return home_.File(name); }
    std::string Pictures(const std::string& name = "") const;
    std::string SettingsFile() const;
    std::string CacheFolder() const;
    std::vector<std::string> CacheFiles() const;
    // What the program has asked the desktop to open so far.
    std::vector<std::string> OpenedDocuments() const;

private:
    void EnterDesktop() const;

    TestFolder home_;
    std::unique_ptr<XServer> server_;
};
