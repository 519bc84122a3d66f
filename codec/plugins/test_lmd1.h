// For tests: a layered file of the first version.
#pragma once

#include "platform/byte_record.h"

// 10 x 8 pixels with two layers, 8 or 24 bits deep. The first has a mask.
inline std::vector<uint8_t> MakeLmd1(int depth) {
    constexpr char kSignature[] = "Lumicrafter Layer Version 1.0";
    std::vector<uint8_t> file(10008 + sizeof kSignature);
    const auto put = [&](size_t at, uint32_t value, int bytes) { std::memcpy(&file[at], &value, bytes); };
    put(520, 10, 2);
    put(522, 8, 2);
    put(524, depth, 2);
    put(528, 2, 4);
    put(536 + 8, 2, 4);
    put(536 + 12, 1, 4);
    std::memcpy(&file[536 + 16], "Old", 3);
    put(536 + 276, 1, 4);
    put(536 + 288, 50, 4);
    std::memcpy(&file[10008], kSignature, sizeof kSignature);

    // Layer 0: 3 x 2 pixels with a mask whose runs cross the row end; layer 1: the same without.
    for (int layer = 0; layer < 2; layer++) {
        put(8 + 16 * layer, static_cast<uint32_t>(file.size()), 4);
        ByteRecord bitmap;
        bitmap.U32(40).U32(3).U32(2).U16(1).U16(depth).Zeros(24);
        if (depth == 8)
            bitmap.Zeros(1024);
        const int rowBytes = depth == 8 ? 4 : 12;
        for (int i = 0; i < 2 * rowBytes; i++)
            bitmap.U8(i + 1);
        file.insert(file.end(), bitmap.Get().begin(), bitmap.Get().end());
    }
    put(16, static_cast<uint32_t>(file.size()), 4);
    ByteRecord mask;
    mask.Zeros(6).Zeros(4).U32(3).U32(2).Zeros(6);
    mask.U8(1).U8(99).U8(1).Zeros(3);
    for (int i = 0; i < 4; i++)
        mask.U8(7).U8(2).U16(0);
    mask.U8(2).U8(9).U8(0).U8(4).U8(1).U8(2).U8(3).U8(4).U8(5).U8(8);
    file.insert(file.end(), mask.Get().begin(), mask.Get().end());
    return file;
}
