// What the chunks of a layout file hold: texts, paths, scripts, data and property blocks, by number.
#include "skin/engine/reading/open_layout.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

const OpenLayout::Index& OpenLayout::IndexOf(uint32_t tag) {
    const auto [known, isNew] = indexes_.emplace(tag, Index());
    if (isNew && isValid_)
        known->second = tag == Tag("font")                         ? ReadFontIndex()
                        : tag == Tag("lset") || tag == Tag("lyr ") ? ReadPictureIndex(tag)
                                                                   : ReadIndex(tag);
    return known->second;
}

// Texts, paths and scripts. An item ends where the next one of the index begins.
OpenLayout::Index OpenLayout::ReadIndex(uint32_t tag) const {
    const std::optional<uint64_t> start = FindChunk(tag);
    const bool hasEncoding = tag != Tag("ptch");
    const Record head = start ? bytes_.Read(*start, hasEncoding ? 20 : 16) : Record();
    const uint32_t count = head.U32(hasEncoding ? 16 : 12);
    if (head.TagAt(4) != tag || (!hasEncoding && static_cast<int32_t>(count) < 1))
        return {};
    const uint64_t indexStart = *start + head.U32(0);
    const uint64_t indexSize = uint64_t{count} * 8;
    const uint64_t end = *start + head.U32(8);
    const uint64_t present = std::min(indexSize, bytes_.Room(indexStart) / 8 * 8);
    const Record entries = bytes_.Read(indexStart, present);
    Index index;
    index.encoding = hasEncoding ? head.U32(12) : 0;
    for (size_t at = 0; at < entries.Size(); at += 8) {
        const uint64_t position = indexStart + indexSize + entries.U32(at + 4);
        const uint64_t next = at + 8 < indexSize ? indexStart + indexSize + entries.U32(at + 12) : end;
        index.items[entries.I32(at)] = {position, static_cast<int64_t>(next - position)};
    }
    return index;
}

// Image sets and images, whose records know their own sizes.
OpenLayout::Index OpenLayout::ReadPictureIndex(uint32_t tag) const {
    const std::optional<uint64_t> start = FindChunk(tag);
    const Record head = start ? bytes_.Read(*start, 16) : Record();
    if (head.TagAt(4) != tag)
        return {};
    const uint64_t indexStart = *start + head.U32(0);
    const uint64_t indexSize = uint64_t{head.U32(12)} * 8;
    const Record entries = bytes_.Read(indexStart, std::min(indexSize, bytes_.Room(indexStart) / 8 * 8));
    Index index;
    for (size_t at = 0; at < entries.Size(); at += 8)
        index.items[entries.I32(at)] = {indexStart + indexSize + entries.U32(at + 4), 0};
    return index;
}

OpenLayout::Index OpenLayout::ReadFontIndex() const {
    const std::optional<uint64_t> start = FindChunk(Tag("font"));
    const Record head = start ? bytes_.Read(*start, 20) : Record();
    if (head.TagAt(4) != Tag("font"))
        return {};
    Index index;
    index.count = head.U32(16);
    const uint64_t recordSize = head.U32(12);
    uint64_t at = *start + head.U32(0);
    for (uint32_t i = 0; i < head.U32(16); i++, at += 4 + recordSize) {
        const Record id = bytes_.Read(at, 4);
        if (!id)
            break;
        index.items[id.I32(0)] = {at + 4, static_cast<int64_t>(recordSize)};
    }
    return index;
}

Record OpenLayout::ReadItem(uint32_t tag, int32_t id) {
    const Index& index = IndexOf(tag);
    const auto item = index.items.find(id);
    if (item == index.items.end() || item->second.length <= 0)
        return {};
    return bytes_.Read(item->second.position, static_cast<uint64_t>(item->second.length));
}

// ---- What is in them

ObjectRef OpenLayout::MakeText(int32_t id, bool* isMissing) {
    const Index& index = IndexOf(Tag("text"));
    const auto item = index.items.find(id);
    *isMissing = item == index.items.end() || item->second.length <= 0;
    const Record bytes = ReadItem(Tag("text"), id);
    if (!bytes)
        return {};
    // A text without an end of its own ends with its item.
    std::vector<uint8_t> text(bytes.Data(), bytes.Data() + bytes.Size());
    text.resize(text.size() + 2);
    EncodedText encoded = {text.data(), static_cast<int32_t>(text.size()),
                           index.encoding == 1   ? kTextUtf16LittleEndian
                           : index.encoding == 2 ? kTextUtf16BigEndian
                                                 : kTextAnsi};
    ObjectRef string = ObjectRef::New(kClassString);
    Send(string, kTextSetEncoded, 0, &encoded);
    return string;
}

const ZelFSExp* OpenLayout::GetLinkedPath(int32_t id) {
    if (const auto known = paths_.find(id); known != paths_.end())
        return known->second;
    const Index& index = IndexOf(Tag("path"));
    const Record bytes = index.encoding ? ReadItem(Tag("path"), id) : Record();
    std::u16string text;
    for (size_t at = 0; at + 1 < bytes.Size(); at += 2) {
        const uint32_t unit = bytes.U16(at);
        const auto inOrder = static_cast<char16_t>(index.encoding == 2 ? unit : unit << 8 | unit >> 8);
        if (!inOrder)
            break;
        text += inOrder == u'\\' ? u'/' : inOrder;
    }
    return text.empty() ? nullptr : paths_[id] = Zel0FSExpCreateExp(text.c_str());
}

std::vector<int32_t> OpenLayout::FontIds() {
    std::vector<int32_t> ids;
    for (const auto& [id, item] : IndexOf(Tag("font")).items)
        ids.push_back(id);
    return ids;
}

int32_t OpenLayout::FontCount() {
    return static_cast<int32_t>(IndexOf(Tag("font")).count);
}

const std::vector<uint8_t>* OpenLayout::GetData(int32_t id) {
    if (!data_) {
        data_.emplace();
        const std::optional<uint64_t> start = FindChunk(Tag("data"));
        const Record head = start ? bytes_.Read(*start, 16) : Record();
        const uint64_t count = head.U32(12);
        if (head.TagAt(4) == Tag("data") && head.I32(12) >= 1) {
            const uint64_t indexStart = *start + head.U32(0);
            const Record index =
                bytes_.Read(indexStart, std::min(count * 12, bytes_.Room(indexStart) / 12 * 12));
            // All blobs together are no larger than the file, or they overlap and are too much.
            uint64_t room = bytes_.Size();
            for (size_t at = 0; at < index.Size(); at += 12) {
                const uint64_t size = index.U32(at + 8);
                const Record blob =
                    size <= room ? bytes_.Read(indexStart + count * 12 + index.U32(at + 4), size) : Record();
                room -= blob.Size();
                if (blob)
                    (*data_)[index.I32(at)].assign(blob.Data(), blob.Data() + blob.Size());
            }
        }
    }
    const auto blob = data_->find(id);
    return blob == data_->end() ? nullptr : &blob->second;
}

// Lines of a key and a value. "stpr name number" begins a block, "endp" ends it.
std::vector<PropertyBlock> OpenLayout::GetBlocks() {
    std::vector<PropertyBlock> blocks;
    const std::optional<uint64_t> start = FindChunk(Tag("macr"));
    const Record head = start ? bytes_.Read(*start, 20) : Record();
    if (head.TagAt(4) != Tag("macr"))
        return blocks;
    const uint64_t indexStart = *start + head.U32(0);
    const uint64_t count = head.U32(16);
    const Record index = bytes_.Read(indexStart, std::min(count * 8, bytes_.Room(indexStart) / 8 * 8));
    uint64_t position = indexStart + count * 8;
    std::optional<PropertyBlock> open;
    for (size_t at = 0; at < index.Size(); at += 8) {
        const uint64_t size = index.U32(at + 4);
        const Record bytes = bytes_.Read(position, size);
        position += size;
        std::string line(reinterpret_cast<const char*>(bytes.Data()), bytes.Size());
        line.resize(std::strlen(line.c_str()));
        const size_t blank = std::min(line.find(' '), line.size());
        const std::string key = line.substr(0, blank);
        const std::string value = blank < line.size() ? line.substr(blank + 1) : "";
        if (line.empty())
            continue;
        if (key == "stpr") {
            if (open)
                continue;
            const size_t gap = std::min(value.find(' '), value.size());
            open.emplace();
            open->name = value.substr(0, std::min<size_t>(gap, 31));
            open->number = std::atoi(value.c_str() + gap);
        } else if (key == "endp") {
            if (open)
                blocks.push_back(std::move(*open));
            open.reset();
        } else if (open) {
            open->pairs.emplace_back(ToUtf16(key), ToUtf16(value));
        }
    }
    return blocks;
}

// ---- Markup

std::unique_ptr<MarkupReader> OpenLayout::ReadTree() {
    const std::optional<uint64_t> start = FindChunk(Tag("lyot"));
    const Record head = start ? bytes_.Read(*start, 8) : Record();
    if (head.TagAt(0) != Tag("lyot"))
        return nullptr;
    return std::make_unique<MarkupReader>(bytes_, *start + 8, head.U32(4));
}

std::unique_ptr<MarkupReader> OpenLayout::ReadScript(int32_t id) {
    const Index& index = IndexOf(Tag("ptch"));
    const auto item = index.items.find(id);
    if (item == index.items.end() || item->second.length <= 0)
        return nullptr;
    return std::make_unique<MarkupReader>(bytes_, item->second.position,
                                          static_cast<uint64_t>(item->second.length));
}

std::vector<int32_t> OpenLayout::ScriptIds() {
    std::vector<int32_t> ids;
    for (const auto& [id, item] : IndexOf(Tag("ptch")).items)
        ids.push_back(id);
    return ids;
}
