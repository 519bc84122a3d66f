#include "stitch/session/temp_files.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_full_disk.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

namespace {

class TempFiles : public testing::Test {
protected:
    TempFiles() {
        setenv("TMPDIR", folder.Path().c_str(), 1);
        char16_t temporary[MAX_PATH];
        GetTempPathW(MAX_PATH, temporary);
        parkedIn = ToHostPath(temporary) / "QNT_Tmp";
    }
    ~TempFiles() override { unsetenv("TMPDIR"); }

    const TestFolder folder;
    std::filesystem::path parkedIn;
};

TEST_F(TempFiles, AFileThatDoesNotFitKeepsItsNumberFromOtherPrograms) {
    TempFileCache files;
    files.MakeFolder();
    TempFile parked;
    {
        const FullDisk full;
        parked = files.ParkWords(std::vector<uint16_t>(10000), 100, 100);
        files.WaitForWriters();
    }
    const std::filesystem::path file = parkedIn / std::to_string(parked);
    ASSERT_TRUE(exists(file));
    EXPECT_EQ(file_size(file), 0u);
    int width = 0, height = 0;
    EXPECT_THROW(files.LoadWords(parked, width, height), CodedError);
    std::ofstream(file) << "damaged, and as large as no memory";
    EXPECT_THROW(files.LoadWords(parked, width, height), CodedError);
    parked = {};
    EXPECT_FALSE(exists(file));
}

TEST_F(TempFiles, StitchesShareTheirFolder) {
    const std::vector<uint16_t> kept{1, 2, 3, 4};
    int width = 0, height = 0;
    create_directory(parkedIn);
    const std::filesystem::path killed = parkedIn / "1234567", foreign = parkedIn / "1 note";
    std::ofstream(killed) << "of a program that was killed";
    std::ofstream(foreign) << "of somebody else";
    {
        TempFileCache one, another, late;
        {
            TempFileCache first;
            first.MakeFolder();
            EXPECT_FALSE(exists(killed));
            EXPECT_TRUE(exists(foreign));
            one.MakeFolder();
        }
        TempFile words = one.ParkWords(kept, 2, 2);
        one.WaitForWriters();
        another.MakeFolder();
        EXPECT_EQ(one.LoadWords(words, width, height), kept);
        std::ofstream(parkedIn / std::to_string(words + 1)) << "of another program";
        const TempFile next = another.ParkWords(kept, 2, 2);
        EXPECT_EQ(next, words + 2);
        another.WaitForWriters();
        remove_all(parkedIn); // by somebody who tidies up
        words = one.ParkWords(kept, 2, 2);
        one.WaitForWriters();
        late.MakeFolder();
        EXPECT_EQ(one.LoadWords(words, width, height), kept);
    }
    EXPECT_FALSE(exists(parkedIn));
}

TEST_F(TempFiles, OthersThatBeginAndEndTakeNoFilesAway) {
    std::vector<std::jthread> others;
    for (int i = 0; i < 2; ++i)
        others.emplace_back([](const std::stop_token& stop) {
            while (!stop.stop_requested())
                TempFileCache().MakeFolder();
        });
    const std::vector<uint16_t> kept{1, 2, 3, 4};
    for (int i = 0; i < 100; ++i) {
        TempFileCache files;
        files.MakeFolder();
        const TempFile words = files.ParkWords(kept, 2, 2);
        int width = 0, height = 0;
        EXPECT_EQ(files.LoadWords(words, width, height), kept);
    }
}

TEST_F(TempFiles, AFolderThatCannotBeMadeIsAFailure) {
    const std::string deep = folder.File(std::string(200, 'a') + "/" + std::string(100, 'b'));
    std::filesystem::create_directories(deep);
    setenv("TMPDIR", deep.c_str(), 1);
    EXPECT_THROW(TempFileCache().MakeFolder(), CodedError) << "its path is too long";
    setenv("TMPDIR", folder.Path().c_str(), 1);
    TempFileCache files;
    files.MakeFolder();
    remove_all(folder.Path());
    EXPECT_THROW(files.MakeFolder(), CodedError);
}

} // namespace
