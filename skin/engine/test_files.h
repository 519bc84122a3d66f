// For tests: layout files put together from chunks, and the stream that reads them.
#pragma once

#include "skin/engine/reading/layout_file.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// Stands in for the one of the surfaces.
struct TestStream : ZelClass<TestStream, kClassFileStream> {
    // When this is set, every path leads to it.
    static inline const std::string* everyFile = nullptr;

    std::string bytes;
    size_t position = 0;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kStreamGetSize:
            return bytes.size();
        case kStreamSeek:
            return position = call.A(kStreamSeek);
        case kStreamRead: {
            const size_t wanted = call.A(kStreamRead);
            const size_t count = std::min(wanted, bytes.size() - std::min(position, bytes.size()));
            std::memcpy(call.B(kStreamRead), bytes.data() + position, count);
            position += count;
            return count;
        }
        case kStreamOpen: {
            if (everyFile)
                bytes = *everyFile;
            if (everyFile)
                return 1;
            ZelFSRef* const* file = call.B(kStreamOpen);
            char16_t path[MAX_PATH];
            Zel0FSRToUTF16(*file, path, MAX_PATH);
            std::ifstream stream(std::filesystem::path(path), std::ios::binary);
            bytes.assign(std::istreambuf_iterator<char>(stream), {});
            return !bytes.empty();
        }
        }
        return 0;
    }
};

// Numbers with their high byte first, and texts as they are.
inline std::string Bytes(std::initializer_list<uint32_t> words, const std::string& text = "") {
    std::string bytes;
    for (uint32_t word : words)
        for (int shift = 24; shift >= 0; shift -= 8)
            bytes += static_cast<char>(word >> shift);
    return bytes + text;
}

struct TestChunk {
    std::string tag;
    std::string bytes;
};

inline TestChunk Tree(const std::string& markup) {
    return {"lyot", "lyot" + Bytes({static_cast<uint32_t>(markup.size())}, markup)};
}

// A chunk of items with a number each; `more` stands between the size and the count.
inline TestChunk Indexed(const std::string& tag, const std::vector<std::pair<uint32_t, std::string>>& items,
                         const std::string& more = "") {
    std::string index, data;
    for (const auto& [id, item] : items) {
        index += Bytes({id, static_cast<uint32_t>(data.size())});
        data += item;
    }
    const uint32_t head = static_cast<uint32_t>(16 + more.size());
    return {tag, Bytes({head}, tag) +
                     Bytes({static_cast<uint32_t>(head + index.size() + data.size())}, more) +
                     Bytes({static_cast<uint32_t>(items.size())}) + index + data};
}

inline std::string TestFile(const std::vector<TestChunk>& chunks, uint32_t version = 0x10001) {
    std::string table, data;
    for (const TestChunk& chunk : chunks) {
        table += chunk.tag + Bytes({static_cast<uint32_t>(data.size())});
        data += chunk.bytes;
    }
    return std::string("VUI\0", 4) + Bytes({version}) + std::string("Velsora UI file\0", 16) + "TABL" +
           Bytes({static_cast<uint32_t>(chunks.size())}) + table + data;
}

// A layout file object that reads these bytes. The path need not be there.
inline ObjectRef OpenBytes(const std::string& bytes, const char16_t* path = u"/layouts/test.vui") {
    ObjectRef file = ObjectRef::New(kClassLayoutFile);
    ZelFSRef* reference = Zel0FSRCreateAbs(path);
    Send(file, kFileSetPath, 0, reference);
    Zel0FSRRelease(reference);
    ObjectRef stream = ObjectRef::New(kClassFileStream);
    TestStream::Of(stream)->bytes = bytes;
    Send(file, kFileOpen, 0, stream.Get());
    return file;
}
