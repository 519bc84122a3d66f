/*
 * Builds a small compound file byte by byte, reads its streams back through the public calls, and
 * then damages it in chosen and in random places. MakeFile lays out the head, the tables, the
 * entries and two streams, one below the size limit for small streams and one above it. ReadStream
 * opens, reads and closes in one go and turns a failure into a text that names the step, so each
 * check is a single comparison.
 */
#include "platform/formats/compound_files.h"

#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/system/memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// Low byte first. It overwrites and never lengthens the string, so the place must already exist.
void Put(std::string& bytes, size_t at, uint64_t value, int size) {
    for (int i = 0; i < size; i++)
        bytes[at + i] = static_cast<char>(value >> (8 * i));
}

// The length at 64 is in bytes and counts the closing null: "321" gives 2 * 3 + 2 = 8.
void PutEntry(std::string& bytes, size_t at, std::u16string_view name, int kind, uint32_t start,
              uint32_t size) {
    for (size_t i = 0; i < name.size(); i++)
        Put(bytes, at + 2 * i, name[i], 2);
    Put(bytes, at + 64, 2 * name.size() + 2, 2);
    bytes[at + 66] = static_cast<char>(kind);
    Put(bytes, at + 116, start, 4);
    Put(bytes, at + 120, size, 4);
}

constexpr uint32_t kEnd = 0xFFFFFFFE, kFree = 0xFFFFFFFF;

// The pattern rises by 1 every 256 bytes, so neighbouring sectors of 512 bytes differ by 2 in
// every byte and a sector out of order shows up.
std::string Large() {
    std::string text;
    for (int i = 0; i < 5000; i++)
        text += static_cast<char>(i * 7 + i / 256);
    return text;
}

// Sectors: 0 the table, 1 the entries, 2 the table of small sectors, 3 small streams, 4 to 13 one large
// stream.
std::string MakeFile() {
    std::string bytes(15 * 512, 0);
    const auto sector = [](size_t number) { return (number + 1) * 512; };
    bytes.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
    Put(bytes, 30, 9, 2);
    Put(bytes, 32, 6, 2);
    Put(bytes, 48, 1, 4);
    Put(bytes, 56, 4096, 4);
    Put(bytes, 60, 2, 4);
    Put(bytes, 68, kEnd, 4);
    for (size_t i = 0; i < 109; i++)
        Put(bytes, 76 + 4 * i, i ? kFree : 0, 4);

    // Sectors 0 to 3 are chains of one. Sectors 4 to 12 each name the next and 13 ends the chain:
    // ten sectors, 5120 bytes, for a stream of 5000.
    for (uint32_t i = 0; i < 128; i++)
        Put(bytes, sector(0) + 4 * i, i < 4 || i == 13 ? kEnd : i < 13 ? i + 1 : kFree, 4);
    PutEntry(bytes, sector(1), u"Root Entry", 5, 3, 512);
    PutEntry(bytes, sector(1) + 128, u"Catalog", 2, 2, 100);
    PutEntry(bytes, sector(1) + 256, u"321", 2, 4, 5000);
    // The small stream of two sectors runs backwards.
    for (uint32_t i = 0; i < 128; i++)
        Put(bytes, sector(2) + 4 * i, i == 2 ? 1 : i == 1 ? kEnd : kFree, 4);
    // The first 64 letters go to small sector 2, at 128, and the other 36 to small sector 1, at 64
    // to 99, matching the chain 2, 1.
    for (int i = 0; i < 100; i++)
        bytes[sector(3) + (i < 64 ? 128 + i : i)] = static_cast<char>('a' + i % 26);
    bytes.replace(sector(4), 5000, Large());
    return bytes;
}

std::string ReadStream(const std::u16string& path, const char16_t* name) {
    const HANDLE file = OpenCompoundFile(path.c_str());
    if (!file)
        return "no file";
    const HANDLE block = ReadCompoundStream(file, name);
    std::string bytes = "no stream";
    if (block)
        bytes.assign(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
    GlobalFree(block);
    EXPECT_TRUE(CloseHandle(file));
    return bytes;
}

} // namespace

TEST(CompoundFiles, SmallAndLargeStreams) {
    TestFolder folder;
    folder.Write("thumbs.db", MakeFile());
    const std::u16string path = folder / "thumbs.db";
    std::string small;
    for (int i = 0; i < 100; i++)
        small += static_cast<char>('a' + i % 26);
    EXPECT_EQ(ReadStream(path, u"CATALOG"), small);
    EXPECT_EQ(ReadStream(path, u"321"), Large());
    // The root has a kind of its own, so it isn't found as a stream. The empty name further down
    // gives the folder itself, which is no regular file.
    EXPECT_EQ(ReadStream(path, u"Root Entry"), "no stream");
    EXPECT_EQ(ReadStream(folder / "none", u"321"), "no file");
    EXPECT_EQ(ReadStream(folder / "", u"321"), "no file");
}

TEST(CompoundFiles, DamageIsRefused) {
    TestFolder folder;
    const std::u16string path = folder / "f";
    const std::string good = MakeFile();
    // Damage to what opening reads gives "no file". Damage to the chain or the size of "321" alone
    // shows only when that stream is read.
    const struct {
        size_t at;
        uint32_t value;
        const char* result;
    } cases[] = {
        {512 + 4, 1, "no file"},                // the chain turns in a circle
        {512 + 4 * 6, 99999, "no stream"},      // and leaves the file
        {512 + 4 * 6, kEnd, "no stream"},       // and ends early
        {1024 + 256 + 120, 99999, "no stream"}, // longer than the file
        {48, 500, "no file"},                   // no entries
        {68, 9999, "no file"},                  // further tables that are none
        {30, 31, "no file"},                    // sectors of 2 GB
    };
    for (const auto& c : cases) {
        std::string bytes = good;
        // The field at 30 has two bytes; writing four would also clear the small sector size at
        // 32, and the file would be refused for that as well.
        Put(bytes, c.at, c.value, c.at == 30 ? 2 : 4);
        folder.Write("f", bytes);
        EXPECT_EQ(ReadStream(path, u"321").substr(0, 9), c.result) << c.at << " " << c.value;
    }
    std::mt19937 random(1);
    // The first 2560 bytes are the head, tables, entries and small streams, so nearly all changes
    // hit structure. About one round in four also cuts the file short. Any answer will do, as long
    // as the calls return.
    for (int round = 0; round < 500; round++) {
        std::string bytes = good;
        for (int i = 0; i < 4; i++)
            bytes[random() % 2600] = static_cast<char>(random());
        bytes.resize(random() % 4 ? bytes.size() : random() % bytes.size());
        folder.Write("f", bytes);
        ReadStream(path, u"321");
        ReadStream(path, u"Catalog");
    }
}
