/*
 * Parks words, pictures and masks, then looks at their files on disk, damages them or takes the
 * folder away, and checks what loading makes of it. The fixture points TMPDIR at a folder of the
 * test's own, and `parkedIn` tells where in it the files lie. Writing goes on in the background,
 * so a test that touches a parked file or its folder directly first waits for the writers or loads
 * the file once.
 */
#include "stitch/session/temp_files.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_full_disk.h"
#include "platform/kernel/test_no_threads.h"
#include "stitch/photographed_world.h"
#include "stitch/session/layer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <thread>
#include <utility>

namespace {

class TempFiles : public testing::Test {
protected:
    // `folder` is initialized before this body runs, so its path can be used here. `parkedIn` is
    // worked out once: a test that changes TMPDIR later doesn't move it.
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
        // The wait belongs inside this scope. Without it the background write could run after the
        // disk has room again, and the test would prove nothing.
        const FullDisk full;
        parked = files.ParkWords(std::vector<uint16_t>(10000), 100, 100);
        files.WaitForWriters();
    }
    const std::filesystem::path file = parkedIn / std::to_string(parked);
    ASSERT_TRUE(exists(file));
    EXPECT_EQ(file_size(file), 0u);
    int width = 0, height = 0;
    EXPECT_THROW(files.LoadWords(parked, width, height), CodedError);
    // The letters stand where the sizes are expected and read as huge numbers. That has to end in
    // a CodedError too, not in a failed allocation.
    std::ofstream(file) << "damaged, and as large as no memory";
    EXPECT_THROW(files.LoadWords(parked, width, height), CodedError);
    // Move assignment swaps, so the number passes to the temporary on the right, whose destructor
    // deletes the file at the end of this statement.
    parked = {};
    EXPECT_FALSE(exists(file));
}

TEST_F(TempFiles, APictureComesBackInPartsUnlessItsFileIsDamaged) {
    constexpr int kPictures = 12, kHeldByWriters = 2;
    // Static, so that the lambdas need no capture and convert to plain function pointers. Atomic,
    // since blocks are also freed by the threads that write.
    static std::atomic<int> blocks = 0;
    StitchCallbacks callbacks{};
    callbacks.allocate = [](uint32_t bytes) {
        ++blocks;
        return std::malloc(bytes);
    };
    callbacks.lock = [](void* block) { return block; };
    callbacks.unlock = [](void*) { return 0; };
    callbacks.free = [](void* block) {
        --blocks;
        std::free(block);
    };
    SetHost(callbacks);
    {
        TempFileCache files;
        files.MakeFolder();
        // The inner scope ends the cache and the pictures while these callbacks are still set;
        // SetHost({}) comes after it.
        constexpr int kWidth = 1100; // more than a strip
        Layer layer({0, 0, kWidth, 5}, 0);
        SetRun(layer.mask.Row(2), 17, 30);
        // 251 fits in a byte and doesn't divide 256, so a column read 256 places too far shows:
        // column 0 holds 0, column 256 holds 5.
        for (int x = 0; x < kWidth; ++x)
            *layer.Pixel(x, 2) = uint8_t(x % 251);
        std::vector<ParkedPicture> parked;
        for (int i = 0; i < kPictures; ++i) {
            parked.push_back(files.Park(layer.image, layer.mask));
            // One block is the layer's own image, the others are copies waiting to be written.
            // Parking twelve pictures must not pile up twelve copies.
            EXPECT_LE(blocks, 1 + kHeldByWriters);
        }
        // Whoever has written gives its copy back before anybody asks.
        for (const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
             blocks > 1 && std::chrono::steady_clock::now() < end;)
            std::this_thread::yield();
        EXPECT_EQ(blocks, 1);
        const ParkedPicture& picture = parked.back();
        // The left edge is a multiple of 8, as LoadMask requires. Row 2 of the whole becomes row 1
        // of the part, and column 17 becomes column 1.
        const RECT part{16, 1, kWidth, 4};
        const SIZE whole{kWidth, 5};
        const CImage loaded = files.LoadImage(picture.image, whole, part);
        for (int x = part.left; x < kWidth; ++x)
            ASSERT_EQ(loaded.Row(1)[3 * (x - part.left)], x % 251) << x;
        const CoverageMask covered = files.LoadMask(picture.mask, part);
        EXPECT_EQ(FindPixel(covered.Row(1), 0, 24, true), 1);
        // The run covers columns 17 to 29, so the first free one is 30, which is 30 - 16 = 14 in
        // the part.
        EXPECT_EQ(FindPixel(covered.Row(1), 1, 24, false), 14);

        const TempFile words = files.ParkWords({1, 2, 3, 4}, 2, 2);
        const auto load = [&](int file) {
            int width, height;
            if (file == words)
                files.LoadWords(file, width, height);
            else if (file == picture.image)
                files.LoadImage(file, whole, part);
            else
                files.LoadMask(file, part);
        };
        // Each entry overwrites one byte at offset `at`. Width 1100 is 0x044C, so a low byte of 0
        // makes it 1024. In the picture the offsets are those of a bitmap file: 14 bytes of file
        // header, then width at 4, height at 8 and depth at 14 of the BITMAPINFOHEADER.
        const struct {
            int file, at;
            char value;
        } damages[] = {{picture.mask, 0, 0},   // narrower
                       {picture.mask, 4, 3},   // lower
                       {picture.mask, 4, 6},   // higher
                       {picture.mask, 8, 4},   // rows of another length
                       {picture.image, 18, 0}, // narrower
                       {picture.image, 22, 9}, // lower
                       {picture.image, 28, 1}, // of a depth that no tile has
                       {words, 0, 0},          {words, 4, 0}};
        for (const auto& [number, at, value] : damages) {
            // Shows that the file is whole before it is damaged, so the failure below comes from
            // this one byte. It also waits for the writers before the file is opened here.
            EXPECT_NO_THROW(load(number));
            std::fstream bytes(parkedIn / std::to_string(number),
                               std::ios::in | std::ios::out | std::ios::binary);
            const char was = char(bytes.seekg(at).get());
            // The flush matters: the load opens the file itself and would not see a byte that is
            // still in this stream's buffer.
            bytes.seekp(at).put(value).flush();
            EXPECT_THROW(load(number), CodedError) << at << " " << int(value);
            // Puts the old byte back for the next entry on the same file; the stream writes it out
            // when it closes at the end of the round.
            bytes.seekp(at).put(was);
        }
        const std::filesystem::path mask = parkedIn / std::to_string(picture.mask);
        // One byte less leaves the header intact, so here the length of the file has to give the
        // damage away.
        resize_file(mask, file_size(mask) - 1);
        EXPECT_THROW(load(picture.mask), CodedError);
    }
    SetHost({});
}

TEST_F(TempFiles, AreWrittenWithoutAFurtherThread) {
    // Stands before the cache, so that no thread can be started for the write. The words must
    // still reach their file.
    const NoMoreThreads none;
    TempFileCache files;
    files.MakeFolder();
    const std::vector<uint16_t> kept{1, 2, 3, 4};
    const TempFile words = files.ParkWords(kept, 2, 2);
    int width = 0, height = 0;
    EXPECT_EQ(files.LoadWords(words, width, height), kept);
}

TEST_F(TempFiles, StitchesShareTheirFolder) {
    const std::vector<uint16_t> kept{1, 2, 3, 4};
    int width = 0, height = 0;
    create_directory(parkedIn);
    // Both names begin with a digit, but one is a bare number like those of parked files. The
    // other must survive the clearing.
    const std::filesystem::path killed = parkedIn / "1234567", foreign = parkedIn / "1 note";
    std::ofstream(killed) << "of a program that was killed";
    std::ofstream(foreign) << "of somebody else";
    {
        // These outlive `first` and, declared before `words` and `next`, also the files made from
        // them, as a TempFile requires.
        TempFileCache one, another, late;
        {
            TempFileCache first;
            first.MakeFolder();
            EXPECT_FALSE(exists(killed));
            EXPECT_TRUE(exists(foreign));
            one.MakeFolder();
            // With the note still in it, the folder might outlast `first` merely because it isn't
            // empty, and the next check would say nothing about sharing.
            remove(foreign);
        }
        EXPECT_TRUE(exists(parkedIn)) << "which another stitch uses";
        TempFile words = one.ParkWords(kept, 2, 2);
        one.WaitForWriters();
        another.MakeFolder();
        EXPECT_EQ(one.LoadWords(words, width, height), kept);
        // Takes the next number, so that `another` has to pass over it: with `words` at 7, 8 is
        // taken and 9 comes back.
        std::ofstream(parkedIn / std::to_string(words + 1)) << "of another program";
        const TempFile next = another.ParkWords(kept, 2, 2);
        EXPECT_EQ(next, words + 2);
        // Nobody may still be writing when the folder is removed; `one` has waited already.
        another.WaitForWriters();
        remove_all(parkedIn); // by somebody who tidies up
        words = one.ParkWords(kept, 2, 2);
        one.WaitForWriters();
        EXPECT_EQ(status(parkedIn).permissions(), std::filesystem::perms::owner_all);
        // `one` has made the folder anew while parking. A stitch that comes now must not take
        // itself for the first one and delete the words in it.
        late.MakeFolder();
        EXPECT_EQ(one.LoadWords(words, width, height), kept);
    }
    EXPECT_FALSE(exists(parkedIn));
}

TEST_F(TempFiles, OthersThatBeginAndEndTakeNoFilesAway) {
    std::vector<std::jthread> others;
    for (int i = 0; i < 2; ++i)
        others.emplace_back([](const std::stop_token& stop) {
            // The temporary cache ends with the statement, so the folder may vanish and return at
            // any moment while the loop below makes its own. The jthreads are stopped and joined
            // by their destructors.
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
    // Two names, since many file systems allow at most 255 bytes in one; together they exceed 300.
    const std::string deep = folder.File(std::string(200, 'a') + "/" + std::string(100, 'b'));
    std::filesystem::create_directories(deep);
    setenv("TMPDIR", deep.c_str(), 1);
    EXPECT_THROW(TempFileCache().MakeFolder(), CodedError) << "its path is too long";
    const StitchCallbacks callbacks{};
    EXPECT_EQ(MosCreateStitch(kLayoutRow, 0, 0, &callbacks), nullptr) << "it would write elsewhere";
    setenv("TMPDIR", folder.Path().c_str(), 1);
    create_directory_symlink(std::filesystem::path(deep), parkedIn);
    EXPECT_THROW(TempFileCache().MakeFolder(), CodedError) << "it leads elsewhere";
    // Removes the link itself, not the folder it leads to.
    remove(parkedIn);
    TempFileCache files;
    files.MakeFolder();
    remove_all(folder.Path());
    // The second call on the same cache must look again and not rely on the folder it made before.
    EXPECT_THROW(files.MakeFolder(), CodedError);
}

TEST_F(TempFiles, NoStitchBeginsWithoutTheirFolder) {
    PhotographedWorld world({{"a", 0, 0}, {"b", 31, 0}});
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, 0, &callbacks);
    EXPECT_EQ(MosLoadImages(stitch, 2, world.Paths(), world.Sizes()), 0);
    remove_all(folder.Path());
    // Keeps the progress reports of the loading for comparison and empties the list for the next
    // call.
    const std::vector<int> loading = std::exchange(world.reports, {});
    int32_t columns = 2, rows = 1;
    void* result = nullptr;
    EXPECT_EQ(MosAutoStitch(stitch, 0, &columns, &rows, world.Paths(), &result, nullptr, nullptr, nullptr,
                            nullptr, nullptr),
              kStitchFailed);
    // No progress at all: the missing folder is noticed before any work begins.
    EXPECT_TRUE(world.reports.empty());
    EXPECT_EQ(MosAutoStyleStitch(stitch, 0, world.Sizes(), &columns, &rows, world.Paths(), nullptr, &result,
                                 nullptr, nullptr, nullptr, nullptr, nullptr),
              kStitchFailed);
    // This call loads the pictures itself, so it reports the same progress as MosLoadImages did
    // and stops after that.
    EXPECT_EQ(world.reports, loading);
    MosReleaseStitch(stitch);
}

} // namespace
