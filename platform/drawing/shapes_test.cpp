/*
 * These tests draw through the exported functions onto small canvases and compare the outcome
 * pixel by pixel, either with a picture written out in letters or with another drawing. In the
 * letters, # is black, a dot is white, and r and b are red and blue. The later tests go beyond
 * plain shapes to the clip, the mapping, drawing from two threads and the life of drawing objects.
 * Each test sets up its own canvas or surface, so their order does not matter.
 */
#include "platform/drawing/device_context_private.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/shapes.h"
#include "platform/drawing/test_canvas.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

TEST(Shapes, CoverExactPixelsInEveryDepthAndRowOrder) {
    const std::string expected = "####........\n"
                                 "#..#...##...\n"
                                 "#..#..#..#..\n"
                                 "####..#..#..\n"
                                 ".......##...\n"
                                 "##..........\n"
                                 "..##....#...\n"
                                 "....#..#.#..\n"
                                 "......#####.\n"; // the line left its last point out
    for (const int bits : {1, 8, 24, 32}) {
        for (const int height : {9, -9}) {
            TestCanvas canvas(12, height, bits);
            // The right and bottom edges are left out, so this covers columns and rows 0 to 3. The
            // line below covers columns 0 and 1 in row 5, 2 and 3 in row 6 and 4 in row 7, but not
            // its end at 5, 7. The triangle does include its corners, with columns 6 to 10 in row
            // 8.
            Rectangle(canvas.context, 0, 0, 4, 4);
            Ellipse(canvas.context, 10, 5, 6, 1); // corners in any order
            MoveToEx(canvas.context, 0, 5, nullptr);
            LineTo(canvas.context, 5, 7);
            const POINT triangle[] = {{6, 8}, {8, 6}, {10, 8}};
            Polygon(canvas.context, triangle, 3);
            EXPECT_EQ(canvas.Picture(), expected) << bits << " bits, height " << height;
        }
    }
}

TEST(Shapes, DrawnTwiceWithXorRestoreThePicture) {
    TestCanvas canvas(60, 40, 24);
    const HPEN dotted = CreatePen(PS_DOT, 1, RGB(0, 0, 0)), wide = CreatePen(PS_SOLID, 5, RGB(255, 255, 255));
    const HBRUSH brush = CreateSolidBrush(RGB(10, 200, 90));
    const auto pen = SelectObject(canvas.context, dotted);
    const auto before = SelectObject(canvas.context, brush);
    const RECT part{5, 5, 30, 30};
    FillRect(canvas.context, &part, GetSysColorBrush(COLOR_HIGHLIGHT));
    // A row takes 60 * 3 = 180 bytes, a multiple of four, so there is no padding and 7200 bytes
    // hold the whole picture.
    const std::string untouched(reinterpret_cast<char*>(canvas.memory), size_t{60} * 3 * 40);
    EXPECT_EQ(SetROP2(canvas.context, R2_XORPEN), R2_COPYPEN);
    const POINT star[] = {{30, 2}, {50, 38}, {5, 12}, {55, 12}, {10, 38}};
    // The rectangle sticks out on both sides of the canvas and the star crosses itself, so cut and
    // overlapping outlines are covered too.
    const std::function<void()> shapes[] = {
        [&] { Rectangle(canvas.context, -5, 3, 70, 30); }, [&] { Ellipse(canvas.context, 3, 3, 50, 35); },
        [&] { RoundRect(canvas.context, 3, 3, 50, 35, 10, 8); }, [&] { Polygon(canvas.context, star, 5); },
        [&] { Polyline(canvas.context, star, 5); }};
    // One pen takes the way of thin lines, the other that of wide ones.
    for (const HPEN each : {dotted, wide}) {
        SelectObject(canvas.context, each);
        for (const auto& draw : shapes) {
            draw();
            // Without a visible change the comparison after the second drawing would prove
            // nothing. Black changes nothing under R2_XORPEN, so the dotted polyline shows only
            // through the background colour in its gaps.
            EXPECT_NE(untouched, std::string(reinterpret_cast<char*>(canvas.memory), untouched.size()));
            draw();
            EXPECT_EQ(untouched, std::string(reinterpret_cast<char*>(canvas.memory), untouched.size()));
        }
    }
    SelectObject(canvas.context, pen);
    SelectObject(canvas.context, before);
    for (const HGDIOBJ object : {dotted, wide, brush}) {
        EXPECT_TRUE(DeleteObject(object));
    }
}

TEST(Shapes, ADottedPenFillsItsGapsWithTheBackground) {
    TestCanvas canvas(12, 1, 24);
    canvas.Clear(RGB(0, 0, 255));
    const HPEN dotted = CreatePen(PS_DOT, 1, RGB(0, 0, 0));
    const auto pen = SelectObject(canvas.context, dotted);
    SetBkColor(canvas.context, RGB(255, 0, 0));
    MoveToEx(canvas.context, 0, 0, nullptr);
    LineTo(canvas.context, 9, 0);
    // The line covers columns 0 to 8: three dots, three of the background colour, three dots.
    // Column 9 is its last point and stays blue like the rest.
    EXPECT_EQ(canvas.Picture(), "###rrr###bbb\n");
    SelectObject(canvas.context, pen);
    DeleteObject(dotted);
}

// Tools draw large masks tile by tile, the shape shifted by whole pixels.
TEST(Shapes, DrawnInTilesHaveNoSeams) {
    // The corners lie outside the 64 pixels on every side, so even the whole picture shows a shape
    // that is cut off.
    const POINT points[] = {{3, -5}, {70, 31}, {44, 75}, {-9, 40}};
    const auto draw = [&](HDC context, int x, int y) {
        POINT moved[4];
        for (int i = 0; i < 4; ++i) {
            moved[i] = {points[i].x - x, points[i].y - y};
        }
        SelectObject(context, GetStockObject(BLACK_BRUSH));
        Polygon(context, moved, 4);
        SelectObject(context, GetStockObject(WHITE_BRUSH));
        Ellipse(context, 5 - x, 7 - y, 61 - x, 50 - y);
        RoundRect(context, 20 - x, 20 - y, 50 - x, 60 - y, 17, 9);
    };
    TestCanvas whole(64, 64, 1);
    draw(whole.context, 0, 0);
    for (int y = 0; y < 64; y += 16) {
        for (int x = 0; x < 64; x += 16) {
            TestCanvas tile(16, 16, 1), expected(16, 16, 1);
            draw(tile.context, x, y);
            // The reference is the same square cut out of the whole picture. An outline that was
            // closed at a tile's edge, or a curve that was rounded differently there, would show
            // up as a difference.
            BitBlt(expected.context, 0, 0, 16, 16, whole.context, x, y, SRCCOPY);
            EXPECT_EQ(tile.Picture(), expected.Picture()) << x << ", " << y;
        }
    }
}

TEST(Shapes, StayInsideTheClipWhichSaveAndRestoreKeep) {
    TestCanvas canvas(6, 3, 24);
    const HRGN clip = CreateRectRgn(1, 1, 5, 2), hole = CreateRectRgn(2, 0, 3, 3),
               answer = CreateRectRgn(0, 0, 0, 0);
    EXPECT_EQ(GetClipRgn(canvas.context, answer), 0);
    CombineRgn(clip, clip, hole, RGN_DIFF);
    // Saved before the clip is selected, so restoring takes the clip away again.
    const int saved = SaveDC(canvas.context);
    EXPECT_EQ(SelectClipRgn(canvas.context, clip), COMPLEXREGION);
    DeleteObject(clip); // the context has a copy
    EXPECT_EQ(GetClipRgn(canvas.context, answer), 1);
    EXPECT_TRUE(PtInRegion(answer, 1, 1));
    const RECT all{0, 0, 6, 3};
    InvertRect(canvas.context, &all);
    // The clip is row 1 with columns 1 to 4, less the hole in column 2.
    EXPECT_EQ(canvas.Picture(), "......\n.#.##.\n......\n");
    EXPECT_TRUE(RestoreDC(canvas.context, saved));
    // The only saved state has been used up, so there is none to go back to.
    EXPECT_FALSE(RestoreDC(canvas.context, -1));
    EXPECT_EQ(GetClipRgn(canvas.context, answer), 0);
    FrameRect(canvas.context, &all, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    // With the clip gone the frame reaches every edge; the pixels inverted before remain, and so
    // does the white one in column 2.
    EXPECT_EQ(canvas.Picture(), "######\n##.###\n######\n");
    DeleteObject(hole);
    DeleteObject(answer);
}

TEST(Shapes, FollowMapModesAndTurns) {
    TestCanvas canvas(8, 6, 24);
    SetMapMode(canvas.context, MM_ANISOTROPIC);
    SetWindowExtEx(canvas.context, 10, 10, nullptr);
    SetViewportExtEx(canvas.context, 20, -20, nullptr); // twice the size, y upwards
    SetViewportOrgEx(canvas.context, 0, 6, nullptr);
    // Under this mapping x becomes 2x and y becomes 6 - 2y, so the rectangle covers columns 0 and
    // 1 in rows 2 to 5.
    const RECT lowerLeft{0, 0, 1, 2};
    FillRect(canvas.context, &lowerLeft, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    SetGraphicsMode(canvas.context, GM_ADVANCED);
    // World coordinates turn first: x becomes 4 - y and y becomes x + 1. The rectangle then spans
    // 2 to 4 by 1 to 2, which the map mode puts at columns 4 to 7 in rows 2 and 3. The origin goes
    // to 4, 1 and from there to pixel 8, 4.
    const XFORM quarter{0, 1, -1, 0, 4, 1};
    EXPECT_TRUE(SetWorldTransform(canvas.context, &quarter));
    FillRect(canvas.context, &lowerLeft, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    EXPECT_EQ(canvas.Picture(), "........\n........\n##..####\n##..####\n##......\n##......\n");
    POINT point{0, 0};
    EXPECT_TRUE(LPtoDP(canvas.context, &point, 1));
    EXPECT_EQ(point.x, 8);
    EXPECT_EQ(point.y, 4);
    EXPECT_TRUE(DPtoLP(canvas.context, &point, 1));
    EXPECT_EQ(point.x, 0);
    EXPECT_EQ(point.y, 0);
    const XFORM flat{1, 0, 0, 0, 0, 0};
    EXPECT_FALSE(SetWorldTransform(canvas.context, &flat)) << "it has no way back";
}

// A window's picture: drawing tells which pixels to show, and several threads draw at once.
TEST(Shapes, TellTheSurfaceWhatChangedFromEveryThread) {
    const auto surface = std::make_shared<DrawingSurface>();
    surface->Unshared() = QImage(100, 100, QImage::Format_RGB32);
    surface->Unshared().fill(Qt::white);
    Mutex lock;
    QRegion changed;
    // Called by both drawing threads, so the region needs the lock. After the joins it can be read
    // without it.
    surface->drawn = [&](const QRect& area) {
        const Guard guard(lock);
        changed |= area;
    };
    const auto draw = [&](int place) {
        PlatformDeviceContext context(surface);
        context.origin = QPoint(place, 10);
        context.visible = QRegion(0, 0, 10, 10);
        for (int i = 0; i < 200; ++i) {
            const HBRUSH brush = CreateSolidBrush(RGB(0, 0, i));
            // Wider than the visible 10 by 10 pixels on both sides. The changes reported must be
            // only what is left after clipping, 10 by 5 pixels at each origin.
            const RECT area{-5, 0, 50, 5};
            FillRect(&context, &area, brush);
            DeleteObject(brush);
        }
    };
    std::thread first(draw, 20), second(draw, 50);
    first.join();
    second.join();
    EXPECT_EQ(changed, QRegion(20, 10, 10, 5) | QRegion(50, 10, 10, 5));
    // The last brush has blue 199. Column 59 is the last one of the second thread's area, and 60
    // lies just outside.
    EXPECT_EQ(surface->Unshared().pixel(59, 14), qRgb(0, 0, 199));
    EXPECT_EQ(surface->Unshared().pixel(60, 14), qRgb(255, 255, 255));
}

TEST(DrawingObjects, AreRefusedWhenFreedAndServeOnWhileSelected) {
    TestCanvas canvas(2, 1, 24);
    const HBRUSH brush = CreateSolidBrush(RGB(255, 0, 0));
    SelectObject(canvas.context, GetStockObject(NULL_PEN));
    const HGDIOBJ white = SelectObject(canvas.context, brush);
    EXPECT_EQ(white, GetStockObject(WHITE_BRUSH));
    // Deleting a selected brush succeeds and ends the use of its handle, yet the context goes on
    // drawing with it and still returns the handle when another brush replaces it. After that it
    // can be neither selected nor used for a fill.
    EXPECT_TRUE(DeleteObject(brush));
    EXPECT_FALSE(DeleteObject(brush));
    Rectangle(canvas.context, 0, 0, 2, 1);
    EXPECT_EQ(canvas.Picture(), "rr\n");
    EXPECT_EQ(SelectObject(canvas.context, white), brush);
    EXPECT_EQ(SelectObject(canvas.context, brush), nullptr);
    const RECT all{0, 0, 2, 1};
    EXPECT_FALSE(FillRect(canvas.context, &all, brush));
    EXPECT_FALSE(FillRect(nullptr, &all, brush));
    // Deleting a stock object reports success but leaves it usable, as the next line shows.
    EXPECT_TRUE(DeleteObject(GetStockObject(BLACK_PEN)));
    EXPECT_NE(SelectObject(canvas.context, GetStockObject(BLACK_PEN)), nullptr);
}
