/*
 * Checks the search order of the resource set and the limits of file streams, on real files in a
 * temporary folder. The fixture writes two folders that share one file name; Content looks a name
 * up through the set and reads what the stream gives, so that a failed search shows as a text of
 * its own. The second test leaves the set out and drives a file stream directly.
 */
#include "platform/kernel/test_folder.h"
#include "platform/system/text.h"
#include "port/port.h"
#include "skin/surface/file_stream.h"
#include "skin/surface/test_window.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace {

class ResourceSetTest : public testing::Test {
protected:
    ResourceSetTest() {
        Write("a/both", "from a");
        Write("b/both", "from b");
        Write("a/only", "only a");
    }

    std::string Write(const std::string& name, const std::string& text) {
        std::filesystem::create_directories((folder_ / name).parent_path());
        std::ofstream(folder_ / name, std::ios::binary) << text;
        return folder_ / name;
    }

    TestDesktop desktop_;
    TestFolder temporary_;
    // Has to stand after temporary_, since members are initialized in the order of their
    // declaration.
    std::filesystem::path folder_ = temporary_.Path();
};

std::string Content(ZelObject set, const std::string& name) {
    ObjectRef stream = ObjectRef::Take(Send(set, kResourcesOpenStreamA, 0, name.c_str()));
    // The files hold six characters, enough to cover the preset word. At most 19 are read, so a
    // zero ends the text.
    char text[20] = "none";
    Send(stream, kStreamRead, sizeof(text) - 1, text);
    return text;
}

TEST_F(ResourceSetTest, TheLastFolderComesFirst) {
    ObjectRef set = ObjectRef::New(kClassResourceSet);
    Send(set, kResourcesAddFolderA, 0, (folder_ / "a").c_str());
    Send(set, kResourcesAddFolder, 0, (folder_ / "b").u16string().c_str());
    EXPECT_EQ(Content(set, "both"), "from b");
    EXPECT_EQ(Content(set, "only"), "only a");
    EXPECT_EQ(Content(set, folder_ / "a/both"), "from a");
    EXPECT_EQ(Content(set, "nowhere"), "none");
    // Found only once the backslashes are turned: ../a/only leads out of b and into a.
    EXPECT_EQ(Content(set, "..\\a\\only"), "only a");
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(set));
    // The copy has a list of its own, so it still finds the file in b.
    Send(set, kResourcesDropFolder);
    EXPECT_EQ(Content(set, "both"), "from a");
    EXPECT_EQ(Content(copy, "both"), "from b");
}

TEST_F(ResourceSetTest, StreamsReadNoFurtherThanTheirFile) {
    const std::string path = Write("large", std::string(3000, 'x') + "end");
    ZelFSRef* reference = Zel0FSRCreateAbs(ToUtf16(path).c_str());
    ObjectRef stream = ObjectRef::New(kClassFileStream);
    Send(stream, kStreamTrackAll, 1);
    EXPECT_EQ(Send(stream, kStreamOpen, 0, &reference), 1);
    Zel0FSRRelease(reference);
    EXPECT_EQ(Send(stream, kStreamAttach, 0, FileStream::Of(stream)->file), 0);
    char buffer[4000] = {};
    for (int count : {1024, 1025})
        EXPECT_EQ(Send(stream, kStreamRead, count, buffer), count);
    EXPECT_EQ(Send(stream, kStreamGetPosition), 2049);
    // Of 3003 bytes 2049 are read, which leaves 954, with the last word at 951 to 953.
    EXPECT_EQ(Send(stream, kStreamRead, sizeof(buffer), buffer), 954);
    EXPECT_EQ(std::string(buffer + 951, 3), "end");
    EXPECT_EQ(Send(stream, kStreamRead, sizeof(buffer), buffer), 0);
    Send(stream, kStreamTrackAll, 0);
    Send(stream, kStreamSeek, 0);
    EXPECT_EQ(Send(stream, kStreamRead, 4, buffer), 0);
}

} // namespace
