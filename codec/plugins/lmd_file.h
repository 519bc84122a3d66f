// Private: the parts of a layered file (LMD, version 3) around the pictures that it holds: the head, the
// table of layers, and the blocks of names and texts. All numbers are little-endian, all offsets count from
// the start of the file.
#pragma once

#include "codec/bytes.h"
#include "codec/text_layer_record.h"
#include "outside/zelsys/zelsys.h"

#include <string>

constexpr size_t kLmdHeaderSize = 48;
constexpr size_t kLmdLayerSize = 48;
constexpr size_t kLmdBlockHeadSize = 16;

enum LmdBlockType : uint32_t { kLmdBmpBlock = 1, kLmdJpegBlock = 2, kLmdTextBlock = 3 };

struct LmdHeader {
    int32_t width = 0, height = 0;
    int32_t depth = 0;                    // 8 or 16 grey, 24 or 48 colour
    int32_t perMetreX = 0, perMetreY = 0; // resolution
    uint32_t layerCount = 0, compositeOffset = 0;

    static bool IsHeader(std::span<const uint8_t> bytes);
    static LmdHeader Read(const ByteView& bytes);
    void Append(ByteRecord& out) const;
};

struct LmdLayer {
    static constexpr uint32_t kFlag0 = 1, kVisible = 2, kFlag2 = 4;

    uint32_t nameOffset = 0, flags = 0;
    int32_t left = 0;
    int32_t bottom = 0;  // from the canvas's lower edge to the layer's
    int32_t opacity = 0; // percent
    uint32_t imageOffset = 0, maskOffset = 0, textOffset = 0;

    static LmdLayer Read(const ByteView& bytes);
    // Layers not yet written are all zero.
    void Append(ByteRecord& out) const;
};

// The head of a picture or text block.
void AppendLmdBlockHead(ByteRecord& out, LmdBlockType type);

// At most 259 units; damaged names are empty.
std::u16string ReadLmdName(ZelIOStream* stream, uint32_t offset);
void AppendLmdName(ByteRecord& out, const std::u16string& name);

// The record's text is a new heap block of the caller's. False when there is no text block at the offset.
bool ReadLmdText(ZelIOStream* stream, uint32_t offset, TextLayerRecord& text);
// The block will lie at the given offset.
void AppendLmdText(ByteRecord& out, const TextLayerRecord& text, uint32_t offset);
