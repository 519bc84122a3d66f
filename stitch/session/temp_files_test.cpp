#include "stitch/session/temp_files.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_full_disk.h"

#include <gtest/gtest.h>

namespace {

TEST(TempFiles, AFileThatDoesNotFitKeepsItsNumberFromOtherPrograms) {
    const TestFolder folder;
    setenv("TMPDIR", folder.Path().c_str(), 1);
    char16_t temporary[MAX_PATH];
    GetTempPathW(MAX_PATH, temporary);
    TempFileCache files;
    files.MakeFolder();
    unsetenv("TMPDIR");

    int number = -1;
    {
        const FullDisk full;
        files.ParkWords(number, std::vector<uint16_t>(10000), 100, 100);
        files.WaitForWriters();
    }
    const std::filesystem::path file = ToHostPath(temporary) / "QNT_Tmp" / std::to_string(number);
    ASSERT_TRUE(exists(file));
    EXPECT_EQ(file_size(file), 0u);
    int width = 0, height = 0;
    EXPECT_THROW(files.LoadWords(number, width, height), CodedError);
    files.DeleteNumber(number);
    EXPECT_FALSE(exists(file));
}

} // namespace
