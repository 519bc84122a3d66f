#include "stitch/session/temp_files.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_full_disk.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

TEST(TempFiles, AFileThatDoesNotFitKeepsItsNumberFromOtherPrograms) {
    const TestFolder folder;
    setenv("TMPDIR", folder.Path().c_str(), 1);
    char16_t temporary[MAX_PATH];
    GetTempPathW(MAX_PATH, temporary);
    const std::filesystem::path parkedIn = ToHostPath(temporary) / "QNT_Tmp";
    create_directory(parkedIn);
    std::ofstream(parkedIn / "1234567") << "of a program that was killed";
    TempFileCache files;
    files.MakeFolder();
    unsetenv("TMPDIR");
    EXPECT_TRUE(is_empty(parkedIn));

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

} // namespace
