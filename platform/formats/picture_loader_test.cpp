/*
 * Encodes a two-coloured picture as JPEG, BMP and PNG, and checks that the first two load, scale
 * and keep their top row on top, while PNG is refused.
 */
#include "platform/formats/picture_loader.h"

#include "platform/kernel/files.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>

TEST(PictureLoader, DecodesScalesAndStandsUpright) {
    QImage image(40, 20, QImage::Format_RGB32);
    image.fill(QColor(200, 40, 10)); // red above
    for (int y = 10; y < 20; y++)
        for (int x = 0; x < 40; x++)
            image.setPixel(x, y, qRgb(10, 40, 200));
    for (const char* format : {"jpg", "bmp", "png"}) {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        image.save(&buffer, format, 95);
        const HANDLE picture = LoadPictureFromMemory(bytes.constData(), size_t(bytes.size()));
        if (QByteArray(format) == "png") {
            EXPECT_EQ(picture, nullptr);
            continue;
        }
        SIZE size;
        ASSERT_TRUE(GetPictureSize(picture, &size));
        EXPECT_EQ(size.cx, 40);
        EXPECT_EQ(size.cy, 20);
        // Five pixels take 15 bytes, padded to 16, in four rows.
        unsigned char rows[4 * 16];
        ASSERT_TRUE(DrawPictureInto(picture, rows, 5, 4));
        const unsigned char top[] = {10, 40, 200}, bottom[] = {200, 40, 10};
        for (int i = 0; i < 3; i++) {
            // Byte 12 begins the fifth pixel of the top row, byte 48 the first of the bottom row.
            // JPEG does not keep colours exactly, hence the tolerance.
            EXPECT_NEAR(rows[12 + i], top[i], 8) << format;
            EXPECT_NEAR(rows[3 * 16 + i], bottom[i], 8) << format;
        }
        EXPECT_TRUE(CloseHandle(picture));
        // Twenty bytes keep the signature but not the picture, so the decoding itself must fail.
        EXPECT_EQ(LoadPictureFromMemory(bytes.constData(), 20), nullptr);
    }
}
