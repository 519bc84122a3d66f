/*
 * Lays out sets of photographs taken at known angles and checks which layout is chosen and which
 * pictures stay in the grid, in which order. Each case builds its own world and session, loads the
 * pictures through the session's callbacks and then calls the chooser directly. Where no order is
 * given, the chooser has to throw instead. Several cases list their pictures out of order, so a
 * chooser that merely left them as loaded would fail.
 */
#include "stitch/order/layout_chooser.h"

#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

// The first letter of a name identifies a picture in the result, so it must differ within a case.
// A second shot of view b is therefore called B, which shows which of the two was dropped.
TEST(LayoutChooser, BelievesTheKeypoints) {
    const struct {
        const char* name;
        // After the name come yaw and pitch. In the last case eight pictures at steps of 45 reach
        // 315, one step short of the full 360.
        std::vector<Photograph> photographs;
        // It may be shorter than the list of photographs: the view taken twice leaves abcd of five
        // pictures, and the views that lie about leave ba of four.
        std::string order; // of the line; empty: refused
        StitchLayoutMode mode = kLayoutRow;
        int model = kModelOptionRotation;
    } cases[] = {
        {"a row whose pictures share nearly everything costs as much as a grid",
         {{"a", 0, 1}, {"b", 3, 0}, {"c", 6, -1}, {"d", 9, 1}},
         "abcd"},
        {"so does a column", {{"a", 0, 1}, {"b", 1, 8}, {"c", -1, 16}, {"d", 0, 24}}, "abcd", kLayoutColumn},
        {"a grid costs less, but not all of it is confirmed",
         {{"a", 0, 1}, {"b", 8, -4}, {"c", 16, -2}, {"d", 24, 1}},
         "abcd"},
        {"a picture that shows a wall where the next one is, which the one before joins",
         {{"d", 60, 0},
          {"a", 0, 0},
          {"f", 100, 0},
          {"b", 20, 0},
          {"e", 80, 0},
          {.name = "c", .yaw = 40, .pitch = 0, .bareRight = 220}},
         "abcdef"},
        {"a row that is long enough for a full circle",
         {{"c", 62, 0}, {"a", 0, 0}, {"f", 155, 0}, {"b", 31, 0}, {"e", 124, 0}, {"d", 93, 0}},
         "abcdef"},
        {"a grid that lacks a picture",
         {{"b", 14, 0},
          {"c", 28, 0},
          {"d", 0, 13},
          {"e", 14, 13},
          {"f", 28, 13},
          {"g", 0, 26},
          {"h", 14, 26},
          {"i", 28, 26}},
         ""},
        {"two lines of a grid, of which the second lacks its last picture",
         {{"a", 0, 23}, {"b", 31, 23}, {"c", 62, 23}, {"d", 0, 0}, {"e", 31, 0}},
         ""},
        {"a row and a column from its end",
         {{"a", 0, 0}, {"b", 31, 0}, {"c", 62, 0}, {"d", 62, 23}, {"e", 62, 46}},
         ""},
        {"a row and a picture below its end", {{"a", 0, 0}, {"b", 31, 0}, {"c", 62, 0}, {"d", 62, 23}}, ""},
        {"a grid that is as wide as a full circle",
         {{"a", 0, 0},
          {"b", 45, 0},
          {"c", 90, 0},
          {"d", 135, 0},
          {"e", -2, 22},
          {"f", 45, 22},
          {"g", 90, 22},
          {"h", 135, 22}},
         "abcdefgh",
         kLayoutTiles},
        {"a row taken by hand, which goes up in one step and hardly on",
         {{"e", 58, 13}, {"b", 20, 0}, {"d", 38, 13}, {"a", 0, 0}, {"c", 18, 13}},
         "abcde"},
        {"a part of a grid, which is no row", {{"c", 31, 23}, {"b", 2, 14}, {"a", 0, 0}}, ""},
        {"a grid whose rows lie close, and are staggered",
         {{"d", 53, 12}, {"b", 30, 0}, {"a", 0, 0}, {"c", 23, 12}},
         "abcd",
         kLayoutTiles},
        {"a grid of which one view was taken twice",
         {{"a", 0, 0}, {"d", 31, 23}, {"b", 31, 0}, {"B", 33, 1}, {"c", 0, 23}},
         "abcd",
         kLayoutTiles},
        {"the same by hand",
         {{"a", 0, 0}, {"d", 31, 23}, {"b", 31, 0}, {"B", 37, 1}, {"c", 0, 23}},
         "abcd",
         kLayoutTiles},
        {"a view, and four that were taken a little towards its corners",
         {{"a", 0, 0}, {"b", -9, -7}, {"c", 9, -7}, {"d", -9, 7}, {"e", 9, 7}},
         "bcde",
         kLayoutTiles},
        {"views that lie about, of which the outer ones alone fit nowhere",
         {{"a", 1, 7}, {"b", -6, -6}, {"c", -6, 3}, {"d", 9, 3}},
         "ba",
         kLayoutColumn},
        {"a column taken in small steps that leans to a side",
         {{"a", 0, 0}, {"b", 3, 6}, {"c", 6, 12}, {"d", 9, 18}},
         "abcd",
         kLayoutColumn},
        {"a full circle, but of flat originals",
         {{"a", 0, 0},
          {"b", 45, 0},
          {"c", 90, 0},
          {"d", 135, 0},
          {"e", 180, 0},
          {"f", 225, 0},
          {"g", 270, 0},
          {"h", 315, 0}},
         "abcdefgh",
         kLayoutRow,
         kModelOptionPlanar},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        PhotographedWorld world(c.photographs);
        const StitchCallbacks callbacks = world.Callbacks();
        // Every session starts as a row, which the chooser requires on entry. The expected mode is
        // not passed in, so a column or tiles must come from the pictures themselves.
        StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, c.model, &callbacks);
        ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
        const auto choose = [&] { ChooseAutoStyleLayout(*stitch); };
        if (c.order.empty()) {
            // Only the type of the exception is checked, not its code.
            EXPECT_THROW(choose(), CodedError);
        } else {
            choose();
            EXPECT_EQ(stitch->grid.mode, c.mode);
            std::string order;
            // The count is read after the choice, because the chooser may have left pictures out;
            // the number of photographs would be too high then.
            for (int i = 0; i < stitch->grid.count; ++i)
                order += char(stitch->grid.entries[i].path[0]);
            EXPECT_EQ(order, c.order);
        }
        MosReleaseStitch(stitch);
    }
}
