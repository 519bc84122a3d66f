// A tag dataset in a file of its own. A record is a tag, a type, the length of what follows (32 bits each,
// little-endian), and the value's bytes or the records of a nested dataset. The file is one such record.
#include "codec/bytes.h"
#include "codec/io/streams.h"
#include "codec/metadata/tag_dataset.h"

namespace {

constexpr uint32_t kHeadSize = 12;
// Far deeper than any dataset of ours; a file can't make the reader run out of stack.
constexpr int kDeepest = 32;

bool IsOwned(uint32_t type) {
    return type == kTagBlock || type == kTagHandle || type == kTagTempFile;
}

void Append(ByteRecord& file, uint32_t tag, const TagDataset& dataset) {
    file.U32(tag).U32(kTagDataset);
    const size_t lengthAt = file.Size();
    file.U32(0);
    for (const auto& [number, value] : dataset.values) {
        if (value.type == kTagDataset) {
            const auto* nested = value.count > 0 ? LoadAs<TagDataset*>(value.bytes.data()) : nullptr;
            if (nested)
                Append(file, number, *nested);
        } else if (!IsOwned(value.type)) {
            file.U32(number).U32(value.type).U32(static_cast<uint32_t>(value.bytes.size()));
            file.Bytes(value.bytes);
        }
    }
    file.SetU32(lengthAt, static_cast<uint32_t>(file.Size() - lengthAt - 4));
}

struct Head {
    uint32_t tag, type, length;
};

Head ReadHead(StreamReader& reader) {
    uint8_t bytes[kHeadSize];
    reader.ReadAll(bytes, sizeof bytes);
    return {LoadAs<uint32_t>(bytes), LoadAs<uint32_t>(bytes + 4), LoadAs<uint32_t>(bytes + 8)};
}

// Raises when the file ends early; what was read until then stays in the dataset.
void ReadRecords(StreamReader& reader, TagDataset* dataset, uint32_t length, int depth) {
    for (uint64_t done = 0; done < length;) {
        const Head head = ReadHead(reader);
        done += uint64_t{kHeadSize} + head.length;
        const uint32_t width = exDataTypeWidth(head.type);
        if (head.type == kTagDataset && depth < kDeepest) {
            TagDataset* nested = exDatsetCreate(static_cast<int32_t>(head.tag));
            if (!exTagSetDatset(dataset, head.tag, nested)) {
                exDatsetClear(nested);
                throw std::bad_alloc();
            }
            ReadRecords(reader, nested, head.length, depth + 1);
        } else if (width == 0 || head.type == kTagDataset || IsOwned(head.type)) {
            reader.Skip(head.length);
        } else {
            const std::vector<uint8_t> bytes = reader.ReadBytes(head.length);
            exTagSetValue(dataset, head.tag, head.type, bytes.data(), head.length / width);
        }
    }
}

} // namespace

int32_t exDatsetExport(TagDataset* dataset, const char16_t* path) {
    try {
        NewFile file(path);
        if (!file.Stream())
            return 0;
        if (dataset) {
            ByteRecord bytes;
            Append(bytes, static_cast<uint32_t>(dataset->sign), *dataset);
            WriteToStream(file.Stream(), bytes.Get());
        }
        return file.PutInPlace();
    } catch (...) {
        return 0;
    }
}

TagDataset* ReadDataset(ZelIOStream* stream) {
    TagDataset* dataset = nullptr;
    try {
        StreamReader reader(stream);
        const Head head = ReadHead(reader);
        if (head.type == kTagDataset)
            dataset = exDatsetCreate(static_cast<int32_t>(head.tag));
        if (dataset)
            ReadRecords(reader, dataset, head.length, 0);
    } catch (...) {
    }
    return dataset;
}

TagDataset* exDatsetImport(const char16_t* path) {
    const FileStream stream(zelIOCreateStdStream(path, kStreamReadOnly));
    return stream ? ReadDataset(stream.get()) : nullptr;
}
