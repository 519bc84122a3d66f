// The list of pictures through the exported functions, and the order that the engine finds.
#include "stitch/calls/stitch_calls.h"
#include "stitch/photographed_world.h"
#include "stitch/session/session.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace {

// Stops at count, so pictures that were dropped but still wait behind it don't appear.
std::string NamesInList(const StitchSession& stitch) {
    std::string names;
    for (int i = 0; i < stitch.grid.count; ++i)
        names += std::string(stitch.grid.entries[i].path.begin(), stitch.grid.entries[i].path.end());
    return names;
}

// One stitch and the world that serves as its host. The world is declared first because its
// callbacks go into the stitch, and it outlives the stitch, which the destructor's body releases
// before any member goes.
struct Album {
    PhotographedWorld world;
    StitchSession* stitch;

    explicit Album(const std::vector<Photograph>& photographs, int layout = kLayoutRow) : world(photographs) {
        const StitchCallbacks callbacks = world.Callbacks();
        stitch = MosCreateStitch(layout, 0, kModelOptionRotation, &callbacks);
    }
    ~Album() { MosReleaseStitch(stitch); }
    int Load() { return MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()); }
    // The host doesn't ask which pictures are left.
    int StitchAll() {
        // Asks for all the pictures that the list shows now, in one row. The null in place of the
        // paths is what keeps the host from hearing about dropped pictures.
        int32_t columns = stitch->grid.count, rows = 1;
        void* result = nullptr;
        return MosAutoStitch(stitch, 0, &columns, &rows, nullptr, &result, nullptr, nullptr, nullptr, nullptr,
                             nullptr);
    }
};

} // namespace

TEST(PictureList, KeepsWhatIsAskedFor) {
    // Compared again once the album is gone, so a block that is never given back shows up at the
    // end.
    const int blocks = PhotographedWorld::blocks;
    {
        Album album({{"a", 0, 0}, {"b", 30, 0, 600}, {"c", 60, 0}, {"d", 90, 0}});
        StitchSession& stitch = *album.stitch;
        ASSERT_EQ(album.Load(), 0);
        EXPECT_EQ(stitch.grid.columns, 4);

        // Index 2 comes twice, and 9 and -1 lie outside the list: c and a go once each and the
        // rest is ignored.
        const int32_t removed[] = {2, 0, 2, 9, -1};
        EXPECT_EQ(MosDeleteImages(&stitch, 5, removed), 0);
        EXPECT_EQ(NamesInList(stitch), "bd");
        EXPECT_EQ(MosAppendImages(&stitch, 1, album.world.Paths(), album.world.Sizes()), 0);
        EXPECT_EQ(NamesInList(stitch), "bda");
        EXPECT_EQ(stitch.grid.columns, 3);
        // The list holds b, d and a, and the host's paths name a, b, c and d. The pictures take
        // the host's order, and the name without a picture is passed over.
        EXPECT_EQ(MosAdjustOrder(&stitch, album.world.Paths()), 0); // a b c d: no c here
        EXPECT_EQ(NamesInList(stitch), "abd");

        // A picture that fails leaves the list as it was.
        album.world.Paths()[kPathUnits] = u'x';
        // The first of the two paths is still good and only the second now begins with x, so the
        // picture that could be loaded has to go again as well.
        EXPECT_EQ(MosAppendImages(&stitch, 2, album.world.Paths(), album.world.Sizes()), 77);
        EXPECT_EQ(NamesInList(stitch), "abd");
        // So does a host that throws, even when all of them are there.
        for (int32_t ends = 0, code = kStitchFailed; code != 0; ends++) {
            // Sees what the failed round before has left. Each round puts the throw one step
            // later, until the append meets none and returns 0, which ends the loop.
            EXPECT_EQ(NamesInList(stitch), "abd");
            album.world.throwAtEnd = ends;
            code = MosAppendImages(&stitch, 1, album.world.Paths(), album.world.Sizes());
        }
        EXPECT_EQ(NamesInList(stitch), "abda");

        // A level that was given up comes back.
        stitch.FreeLevelOfAll(1);
        {
            // Entry 1 is b, 600 pixels wide. Level 1 was just freed, so it has to be made anew and
            // must equal what halving the full picture gives.
            LevelPicture full(stitch, stitch.grid.entries[1], 0), half(stitch, stitch.grid.entries[1], 1);
            int differing = 0;
            for (int y = 0; y < half->Height(); ++y)
                for (int i = 0; i < 3 * half->Width(); ++i) {
                    // From a byte of the half row to the same channel of the left pixel above it:
                    // byte 4 is channel 1 of pixel 1, which goes to channel 1 of pixel 2, byte 7.
                    const int at = i / 3 * 6 + i % 3;
                    const uint8_t *upper = full->Row(2 * y) + at, *lower = full->Row(2 * y + 1) + at;
                    // Adding 2 rounds to the nearest instead of down: a sum of 10 gives 3, not 2.
                    // The offsets 0 and 3 are two pixels side by side in the same channel.
                    differing += half->Row(y)[i] != (upper[0] + upper[3] + lower[0] + lower[3] + 2) / 4;
                }
            EXPECT_EQ(differing, 0);
        }
        LevelPicture level(stitch, stitch.grid.entries[1], 1);
        EXPECT_EQ(level->Width(), 300);
        // The full picture went with its last reader at the end of the block above, and reading
        // level 1 doesn't keep it.
        EXPECT_EQ(stitch.grid.entries[1].levels[0], nullptr);
    }
    EXPECT_EQ(PhotographedWorld::blocks, blocks);
}

TEST(PictureList, APictureThatTheHostDoesNotKnowToBeDroppedKeepsItsPlace) {
    // b lies 2 degrees from a, and e only 1 from d, so a stitch of all five leaves these two out.
    Album album({{"a", 0, 0}, {"b", 2, 0}, {"c", 30, 0}, {"d", 62, 0}, {"e", 63, 0}});
    ASSERT_EQ(album.Load(), 0);
    StitchSession& stitch = *album.stitch;
    int32_t columns = 5, rows = 1;
    // Takes columns and rows by reference, so what one stitch writes there is what the next one
    // asks for, unless the test sets it anew.
    const auto stitchAll = [&](char16_t* paths, int32_t code = kStitchDone) {
        void* result = nullptr;
        EXPECT_EQ(MosAutoStitch(&stitch, 0, &columns, &rows, paths, &result, nullptr, nullptr, nullptr,
                                nullptr, nullptr),
                  code);
    };
    // The second round has to begin with all five again, since the host wasn't told of any loss
    // and still asks for five columns.
    for (int i = 0; i < 2; ++i) {
        stitchAll(nullptr);
        EXPECT_EQ(NamesInList(stitch), "acd");
    }
    // The host hears that the work begins before it has to load pictures again.
    album.world.cancelAt = int(album.world.reports.size()) + 1;
    // Without room for blocks a load would fail. The cancel is set for the very next report, so
    // getting kStitchCancelled rather than a failure proves that the report comes first.
    PhotographedWorld::roomFor = 0;
    stitchAll(nullptr, kStitchCancelled);
    // The limit is static and would otherwise reach the tests that follow.
    PhotographedWorld::roomFor = INT_MAX;

    album.world.throwAtEnd = 0; // when the pictures are aligned
    stitchAll(nullptr, kStitchFailed);
    // The failed stitch has put both pictures back where they were.
    EXPECT_EQ(NamesInList(stitch), "abcde");
    // The host counts in its own list of five, where 1 is b. In the shortened list acd it would
    // have been c.
    const int32_t second = 1;
    EXPECT_EQ(MosDeleteImages(&stitch, 1, &second), 0);
    EXPECT_EQ(NamesInList(stitch), "acde");

    columns = 4;
    // This time the paths are passed, so the host learns the outcome: e is gone for good, and
    // columns falls from 4 to 3.
    stitchAll(album.world.Paths());
    EXPECT_EQ(columns, 3);
    EXPECT_EQ(stitch.grid.entries.size(), 3u) << "now the host knows";
    EXPECT_EQ(album.world.Names().substr(0, 5), "a c d");
    // Those that a stitch wasn't asked for go when others are added.
    columns = 2;
    // Only a and c are asked for, so d waits behind the list. The append below then drops d for
    // good instead of bringing it back between the others.
    stitchAll(album.world.Paths());
    EXPECT_EQ(MosAppendImages(&stitch, 1, album.world.Paths(), album.world.Sizes()), 0);
    EXPECT_EQ(NamesInList(stitch), "aca");
    stitchAll(album.world.Paths());
    // Again only the first two of aca were asked for. Index 1 removes c, and the last a, which
    // waited outside the stitch, doesn't return either.
    EXPECT_EQ(MosDeleteImages(&stitch, 1, &second), 0);
    EXPECT_EQ(NamesInList(stitch), "a") << "or removed";
}

TEST(PictureList, WhateverIsDoneNextIsDoneToAllPictures) {
    // Each case is one call made right after a stitch that left b out without telling the host.
    // The names show that b was back before the call did its work.
    const struct {
        int32_t (*call)(Album& album);
        const char* names;
    } cases[] = {
        {[](Album& album) { return album.Load(); }, "abc"},
        {[](Album& album) {
             return MosAppendImages(album.stitch, 1, album.world.Paths(), album.world.Sizes());
         },
         "abca"},
        {[](Album& album) {
             const int32_t first = 0;
             // Were b still missing here, removing the first picture would leave only c.
             return MosDeleteImages(album.stitch, 1, &first);
         },
         "bc"},
        {[](Album& album) { return MosAdjustOrder(album.stitch, album.world.Paths()); }, "abc"},
        {[](Album& album) {
             // Both sizes start at 0 and the limits of 9 are ample for three pictures, so nothing
             // but the pictures decides the order.
             int32_t columns = 0, rows = 0;
             return MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 9, 9);
         },
         "abc"},
    };
    for (const auto& [call, names] : cases) {
        // A new album for each case, so that no call sees what an earlier one did.
        Album album({{"a", 0, 0}, {"b", 2, 0}, {"c", 30, 0}});
        ASSERT_EQ(MosAppendImages(album.stitch, 3, album.world.Paths(), album.world.Sizes()), 0);
        EXPECT_EQ(album.StitchAll(), 0);
        EXPECT_EQ(NamesInList(*album.stitch), "ac") << "the second shows almost what the first does";
        EXPECT_EQ(call(album), 0);
        EXPECT_EQ(NamesInList(*album.stitch), names);
        // The list must still be fit for a stitch, not just show the right names.
        EXPECT_EQ(album.StitchAll(), 0);
    }
}

TEST(PictureList, ACopyKeepsItsPlaceWhenTheStitchFails) {
    Album withCopy({{"a", 0, 0}, {"b", 0, 0}, {"c", 30, 0}, {"d", 60, 0}});
    ASSERT_EQ(withCopy.Load(), 0);
    // The throw comes during alignment, after b has been left out as a copy of a. The failure has
    // to put b back between a and c, not at the end.
    withCopy.world.throwAtEnd = 0;
    EXPECT_EQ(withCopy.StitchAll(), kStitchFailed);
    EXPECT_EQ(NamesInList(*withCopy.stitch), "abcd");
}

TEST(PictureList, LosesCopiesAndNothingElse) {
    // left spells the names that should remain. Of three equal pictures two stay, while c, d and e
    // all repeat the view of a in the last case and go, because b remains beside a.
    const struct {
        const char* name;
        std::vector<Photograph> photographs;
        const char* left;
    } cases[] = {
        {"the lower part of a picture",
         {{"a", 0, -40, 320, 160, true}, {"b", 0, 0, 320, 240, true}, {"c", 200, 0}},
         "abc"},
        {"walls of different widths",
         {{.name = "a", .yaw = 0, .pitch = 0, .width = 160, .bareLeft = 160},
          {.name = "b", .yaw = 0, .pitch = 0, .bareLeft = 320},
          {"c", 30, 0}},
         "abc"},
        {"only copies", {{"a", 0, 0}, {"a", 0, 0}, {"a", 0, 0}}, "aa"},
        {"several of one", {{"a", 0, 0}, {"b", 30, 0}, {"c", 0, 0}, {"d", 0, 0}, {"e", 0, 0}}, "ab"},
    };
    for (const auto& [name, photographs, left] : cases) {
        SCOPED_TRACE(name);
        Album album(photographs);
        ASSERT_EQ(album.Load(), 0);
        const std::string all = NamesInList(*album.stitch);
        // Called directly, so that nothing but the search for copies can drop a picture.
        LeaveOutCopies(*album.stitch);
        EXPECT_EQ(NamesInList(*album.stitch), left);
        // The last case takes three pictures back at once, and each has to land on the place it
        // was dropped from.
        album.stitch->grid.TakeDroppedBack();
        EXPECT_EQ(NamesInList(*album.stitch), all);
    }
    // What differs in fine detail is no copy, even if it looks the same from afar.
    Album alike({{"a", 0, 0}, {"b", 0, 0}, {"c", 30, 0}});
    ASSERT_EQ(alike.Load(), 0);
    // Flips the lowest bit of the first pixel byte in level 2 of b; with 24 bits no palette lies
    // between header and pixels. A single bit is enough to make it no copy.
    static_cast<uint8_t*>(alike.stitch->grid.entries[1].levels[2].get())[sizeof(BITMAPINFOHEADER)] ^= 1;
    LeaveOutCopies(*alike.stitch);
    EXPECT_EQ(NamesInList(*alike.stitch), "abc");
}

TEST(PictureList, AGridKeepsACopyInItsPlace) {
    // The third picture repeats the first, but stands in column 0 of row 1. Without it d would
    // move to that place and the 2 by 2 grid would have a hole.
    Album album({{"a", 0, 0}, {"b", 32, 0}, {"a", 0, 0}, {"d", 33, 22}}, kLayoutTiles);
    ASSERT_EQ(album.Load(), 0);
    int32_t columns = 2, rows = 2;
    void* result = nullptr;
    EXPECT_EQ(MosAutoStitch(album.stitch, 0, &columns, &rows, nullptr, &result, nullptr, nullptr, nullptr,
                            nullptr, nullptr),
              0);
    EXPECT_EQ(NamesInList(*album.stitch), "abad");
}

TEST(PictureList, EachPictureKeepsItsPlaceWhenTheNextStitchFails) {
    // The second one shows almost what the first does, and is left out.
    Album album({{"a", 0, 0}, {"b", 4.5, 0}, {"c", 30, 0}, {"d", 62, 0}});
    ASSERT_EQ(album.Load(), 0);
    ASSERT_EQ(album.StitchAll(), 0);
    // Searches by name, because the index of c changes: it is 1 while b is left out and 2 when b
    // is back. The search covers all entries, also those behind count.
    const auto placeOfThird = [&] {
        return std::ranges::find(album.stitch->grid.entries, u"c", &ImageEntry::path)->composed.placed.left;
    };
    const int placed = placeOfThird();
    album.world.throwAtEnd = 0;
    // The places belong to the stitch that succeeded, and one that fails afterwards must not touch
    // them.
    EXPECT_EQ(album.StitchAll(), kStitchFailed);
    EXPECT_EQ(placeOfThird(), placed);
}

TEST(PictureList, TheReferenceIsThePictureThatTheHostNames) {
    // The third is a copy of the first, and the fourth shows almost what the second does: both are left out.
    Album album({{"a", 0, 0},
                 {.name = "b", .yaw = 30, .pitch = 0, .gain = 0.5},
                 {"a", 0, 0},
                 {.name = "c", .yaw = 32, .pitch = 0, .gain = 0.5},
                 {.name = "d", .yaw = 60, .pitch = 0, .gain = 0.8}});
    ASSERT_EQ(album.Load(), 0);
    // For each picture named, the index in the remaining list abd of the one that takes its part:
    // the copy of a leads to 0, and c, which resembles b, to 1.
    const int standIns[] = {0, 1, 0, 1, 2};
    for (int named = 0; named < 5; ++named) {
        int32_t columns = 5, rows = 1;
        void* result = nullptr;
        // Column and row of the reference, counted in the host's own five pictures, including
        // those that will be left out.
        const int32_t reference[] = {named, 0};
        ASSERT_EQ(MosAutoStitchBySpecifiedBrightness(album.stitch, 0, reference, &columns, &rows, nullptr,
                                                     &result, nullptr, nullptr, nullptr, nullptr, nullptr),
                  0);
        EXPECT_EQ(NamesInList(*album.stitch), "abd");
        // The reference keeps its brightness, so its table leaves the middle value 128 alone. When
        // a dropped picture is named, Drop has passed the role on to the one that stays.
        EXPECT_EQ(album.stitch->grid.entries[standIns[named]].exposure[1][128], 128) << named;
    }
}

TEST(PictureList, AFullPictureStaysUntilItsLastReaderGoes) {
    Album album({{"a", 0, 0}, {"b", 30, 0}});
    ASSERT_EQ(album.Load(), 0);
    ImageEntry& entry = album.stitch->grid.entries[0];
    {
        // Two readers share the full picture. The inner one ends first and must not free what the
        // outer one still reads.
        const LevelPicture one(*album.stitch, entry, 0);
        { const LevelPicture another(*album.stitch, entry, 0); }
        EXPECT_NE(entry.levels[0], nullptr);
    }
    EXPECT_EQ(entry.levels[0], nullptr);
    // Level 0 is gone, so the next reader has to load it again, and the picture then no longer has
    // the recorded width.
    ++entry.width;
    EXPECT_THROW(LevelPicture(*album.stitch, entry, 0), CodedError)
        << "its file isn't the one that was loaded";
}

TEST(PictureList, RefusesWhatItCannotUse) {
    const int blocks = PhotographedWorld::blocks;
    {
        Album album({{"a", 0, 0}, {"b", 30, 0}, {"dot", 0, 0, 1, 1}, {"line", 0, 0, 4000, 1}});
        const char16_t* paths = album.world.Paths();
        const ImageSize sizes[] = {{320, 240}, {0, 240}};
        // The second size has a width of 0, and one bad size refuses the whole list.
        EXPECT_EQ(MosLoadImages(album.stitch, 2, paths, sizes), kStitchNoPicture);
        EXPECT_EQ(MosLoadImages(nullptr, 2, paths, sizes), kStitchNoPicture);
        EXPECT_EQ(MosLoadImages(album.stitch, 2, nullptr, sizes), kStitchNoPicture);
        // The sizes are positive here, but an area of 4000 calls for one coarser level and a
        // single row can't be halved.
        EXPECT_EQ(MosLoadImages(album.stitch, 1, paths + 3 * kPathUnits, album.world.Sizes() + 3),
                  kStitchNoPicture);
        // An area of 1 needs no coarser level, so even one pixel will do.
        EXPECT_EQ(MosLoadImages(album.stitch, 1, paths + 2 * kPathUnits, album.world.Sizes() + 2), 0);
        EXPECT_EQ(album.Load(), kStitchNoPicture) << "far too large beside the dot";
        EXPECT_EQ(MosLoadImages(album.stitch, 2, paths, album.world.Sizes()), 0) << "the handle still works";
        int32_t three = 3, one = 1;
        void* result = nullptr;
        // Two pictures are loaded and three columns asked for, which is refused instead of reading
        // past the list.
        EXPECT_EQ(MosAutoStitch(album.stitch, 0, &three, &one, nullptr, &result, nullptr, nullptr, nullptr,
                                nullptr, nullptr),
                  kStitchNoPicture);
        // Loading nothing is allowed and empties the list. The bad size in the array doesn't
        // matter, since with a count of 0 none is read. Ordering the empty list succeeds too.
        EXPECT_EQ(MosLoadImages(album.stitch, 0, paths, sizes), 0);
        int32_t columns = 0, rows = 0;
        EXPECT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 4, 4), 0);
        EXPECT_EQ(MosCreateStitch(kLayoutRow, 0, 0, nullptr), nullptr);
    }
    EXPECT_EQ(PhotographedWorld::blocks, blocks);
}

TEST(PictureList, ACancelledFirstLoadGivesTheEarlierHostBack) {
    // The host data is shared between stitches: making the second one puts its world in place of
    // the first, and only its cancelled load brings the first back.
    Album first({{"a", 0, 0}, {"b", 30, 0}});
    ASSERT_EQ(first.Load(), 0);
    const size_t heard = first.world.reports.size();
    {
        Album second({{"a", 0, 0}, {"b", 30, 0}});
        second.world.cancelAt = 4;
        EXPECT_EQ(second.Load(), kStitchCancelled);
        EXPECT_EQ(MosLoadImages(first.stitch, 2, first.world.Paths(), first.world.Sizes()), 0);
        // The memory callbacks of the second world end with it.
        EXPECT_EQ(MosLoadImages(first.stitch, 0, first.world.Paths(), first.world.Sizes()), 0);
    }
    // New reports, with 100 as the last, show that the load went to the first world again and ran
    // to its end.
    EXPECT_GT(first.world.reports.size(), heard);
    EXPECT_EQ(first.world.reports.back(), 100);
}

TEST(PictureList, OnlyACancelledFirstLoadGivesTheEarlierHostBack) {
    Album first({{"a", 0, 0}}), second({{"b", 0, 0}});
    // An unknown path fails with a code other than kStitchCancelled, so the second world stays the
    // host and the next load can find b.
    second.world.Paths()[0] = u'x';
    EXPECT_EQ(second.Load(), 77);
    second.world.Paths()[0] = u'b';
    EXPECT_EQ(second.Load(), 0);
    // Cancels the second report of the next load. A load has succeeded by now, which makes the
    // earlier data forgotten, so the second world remains in charge and can load once more.
    second.world.cancelAt = int(second.world.reports.size()) + 2;
    EXPECT_EQ(second.Load(), kStitchCancelled);
    EXPECT_EQ(second.Load(), 0);
}

TEST(PictureList, LevelsAndLensFollowTheSizes) {
    const struct {
        int alignmentLevel, side, coarsest, finest;
    } cases[] = {{0, 59, 0, 0}, {1, 59, 0, 0}, {0, 60, 1, 0}, {1, 480, 4, 1}, {2, 480, 4, 2}, {5, 240, 3, 2}};
    // Sides of 59 and 60 straddle the limit: 3481 pixels give no coarser level, 3600 give one. A
    // side of 240 gives 57600, 14400 and 3600, so 3 levels.
    for (const auto& c : cases) {
        PhotographedWorld world({{"large", 0, 0, 900, 700}, {"a", 0, 0, c.side, c.side}});
        const StitchCallbacks callbacks = world.Callbacks();
        StitchSession* stitch = MosCreateStitch(kLayoutRow, c.alignmentLevel, kModelOptionGiven, &callbacks);
        // The large picture is loaded alone first, to have a focal length to compare with. The
        // second load replaces it and must carry nothing over from its size.
        EXPECT_EQ(MosLoadImages(stitch, 1, world.Paths(), world.Sizes()), 0);
        const double focal = stitch->camera.focalLength;
        world.reports.clear();
        EXPECT_EQ(MosLoadImages(stitch, 1, world.Paths() + kPathUnits, world.Sizes() + 1), 0);
        EXPECT_EQ(stitch->coarsestLevel, c.coarsest);
        // The set drops repeated values. What remains is 0 and one step for each level from 0 to
        // the coarsest: with 4 that makes 6.
        EXPECT_EQ(std::set(world.reports.begin(), world.reports.end()).size(), c.coarsest + 2u)
            << "each level moves the bar";
        EXPECT_EQ(stitch->finestLevel, c.finest);
        if (c.coarsest > 1) {
            // A setting of 5 works down to level 2 just as 2 does, yet level 1 is given up only
            // for a setting of exactly 2.
            EXPECT_EQ(stitch->grid.entries[0].levels[1] == nullptr, c.alignmentLevel == 2);
        }
        // The factor 28 / 36 cancels out, which leaves the ratio of the longer sides: 480 to 900,
        // for instance.
        EXPECT_NEAR(stitch->camera.focalLength / focal, c.side / 900.0, 1e-9);
        MosReleaseStitch(stitch);
    }
}

TEST(PictureList, TheHostHandsOverColourPictures) {
    // Static, because a lambda that serves as a plain function pointer can't capture anything.
    static int bits;
    StitchCallbacks callbacks{};
    callbacks.loadImage = [](const char16_t*, void** dib, void*) {
        CImage picture;
        if (bits > 0) {
            // Detach passes the block on to the stitch, so the local picture doesn't free it; it
            // comes back through releaseImage.
            picture.Create(80, 60, bits);
            *dib = picture.Detach();
        }
        return 0;
    };
    callbacks.releaseImage = [](void** dib, void*) { FreeBlock(*dib); };
    const ImageSize size{80, 60};
    char16_t path[kPathUnits] = u"a";
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, 0, &callbacks);
    // Only 24 bits are accepted. Depth 0 means that the host reports success but hands over
    // nothing, which the load lets pass and a later reader refuses.
    for (const auto& [depth, code] :
         {std::pair{24, kStitchDone}, {8, kStitchNoPicture}, {32, kStitchNoPicture}, {0, kStitchDone}}) {
        bits = depth;
        EXPECT_EQ(MosLoadImages(stitch, 1, path, &size), code) << depth;
    }
    EXPECT_THROW(LevelPicture(*stitch, stitch->grid.entries[0], 0), CodedError) << "there was none";
    stitch->FreeLevelOfAll(0);
    bits = 24;
    // The host would deliver a good picture again, so the refusal is due to the empty path alone.
    path[0] = 0;
    EXPECT_EQ(MosLoadImages(stitch, 1, path, &size), kStitchNoPicture);
    MosReleaseStitch(stitch);
    // The callbacks stay set after the stitch is released, so they are cleared for the tests that
    // follow.
    SetHost({});
}

TEST(Ordering, PutsPicturesWhereTheyOverlap) {
    struct {
        const char* name;
        int layout, columns, rows;
        double yawStep, pitchStep;
        const char* order;
    } cases[] = {
        {"row", kLayoutRow, 5, 1, 34, 0, "abcde"},
        {"column", kLayoutColumn, 1, 4, 0, 26, "abcd"},
        {"ring", kLayoutRing, 9, 1, 40, 0, "abcdefghi"},
        {"tiles", kLayoutTiles, 3, 2, 34, 28, "abcdef"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<Photograph> photographs;
        // Pictures are named in reading order, and pitch is centred on the horizon: four rows in
        // steps of 26 lie at -39, -13, 13 and 39. Every other one is darker, so equal brightness
        // can't be what joins neighbours.
        for (int i = 0; i < c.columns * c.rows; ++i)
            photographs.push_back({.name = std::string(1, char('a' + i)),
                                   .yaw = i % c.columns * c.yawStep,
                                   .pitch = (i / c.columns - (c.rows - 1) / 2.0) * c.pitchStep,
                                   .gain = i % 2 ? 0.6 : 1});
        // The fixed seed gives the same shuffle in each run, so a failure can be repeated.
        std::shuffle(photographs.begin(), photographs.end(), std::mt19937(5));
        Album album(photographs, c.layout);
        ASSERT_EQ(album.Load(), 0);
        int columns = 0, rows = 0;
        // Only the first case also tries a host that throws: the order must then be as before, and
        // the next call must still succeed.
        if (&c == cases) {
            const std::string before = NamesInList(*album.stitch);
            album.world.throwAtEnd = 0;
            EXPECT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 6, 6),
                      kStitchFailed);
            EXPECT_EQ(NamesInList(*album.stitch), before);
        }
        ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 6, 6), 0);
        EXPECT_EQ(columns, c.columns);
        EXPECT_EQ(rows, c.rows);
        std::string order = NamesInList(*album.stitch);
        // A ring has no first picture, so a result such as defghiabc is turned to begin with a
        // before it is compared.
        if (c.layout == kLayoutRing) // begins anywhere
            std::rotate(order.begin(), order.begin() + order.find('a'), order.end());
        EXPECT_EQ(order, c.order);
        EXPECT_EQ(album.world.reports.back(), 100);
    }
}

TEST(Ordering, AGridTakenToAndFroGetsItsOrder) {
    // Taken along the upper row and back along the lower one, so d comes before c although c
    // stands on the left.
    Album album({{"a", 0, 0}, {"b", 24, 0}, {"d", 24, 20}, {"c", 0, 20}}, kLayoutTiles);
    ASSERT_EQ(album.Load(), 0);
    int columns = 0, rows = 0;
    ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 4, 4), 0);
    EXPECT_EQ(NamesInList(*album.stitch), "abcd");
    EXPECT_EQ(album.world.Names(), "a b c d") << "the host hears of it";
}

TEST(Ordering, AGridKeepsToWhatTheHostAllows) {
    Album album({{"a", 0, 0}, {"b", 34, 0}, {"c", 68, 0}, {"d", 0, 24}, {"e", 34, 24}, {"f", 68, 24}},
                kLayoutTiles);
    ASSERT_EQ(album.Load(), 0);
    // With choose set, the engine finds the grid within the limits and writes it to columns and
    // rows. Without it these stay untouched, and a grid from the host counts only if it fits: 3 by
    // 2 holds six pictures, 4 by 2 doesn't match.
    const struct {
        int columns, rows, choose, mostColumns, mostRows, foundColumns;
    } cases[] = {
        {0, 0, 1, 4, 4, 3}, {0, 0, 1, 4, 2, 3}, {0, 0, 1, 2, 4, 2}, {3, 2, 0, 2, 4, 3},
        {0, 0, 1, 4, 1, 2}, {2, 3, 1, 4, 4, 3}, {4, 2, 0, 4, 4, 3}, // which aren't asked for, or don't fit
    };
    // All cases use the same album, so each starts from the order that the one before has left.
    for (const auto& c : cases) {
        int columns = c.columns, rows = c.rows;
        ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, c.choose, c.mostColumns,
                               c.mostRows),
                  0);
        EXPECT_EQ(album.stitch->grid.columns, c.foundColumns);
        EXPECT_EQ(columns, c.choose ? c.foundColumns : c.columns);
        // Six pictures fill the grid, so 3 columns mean 2 rows and 2 columns mean 3.
        EXPECT_EQ(rows, c.choose ? 6 / c.foundColumns : c.rows);
    }
}

TEST(Ordering, ARowTakenInSmallStepsFromRightToLeftIsTurnedRound) {
    // Overlaps alone would suit this row in either direction. Yaw falls from 18 to 0 along the
    // list, so the result has to be reversed to run from left to right.
    Album album({{"d", 18, 0}, {"c", 12, 0}, {"b", 6, 0}, {"a", 0, 0}}, kLayoutRow);
    ASSERT_EQ(album.Load(), 0);
    int columns = 0, rows = 0;
    ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 4, 4), 0);
    EXPECT_EQ(NamesInList(*album.stitch), "abcd");
}

TEST(Ordering, ACircleThatGoesTooFarStaysInItsOrder) {
    for (const std::string_view order : {"abcdefgh", "abcdefghijk"}) { // the second one nearly twice round
        std::vector<Photograph> circle;
        // In steps of 62 degrees the seventh picture lies at 372, only 12 past the first. It
        // overlaps the first one too, which must not pull it out of its place.
        for (int i = 0; i < int(order.size()); ++i)
            circle.push_back({std::string(1, char('a' + i)), i * 62.0, i % 2 * 1.0, 480, 120});
        Album album(circle, kLayoutRing);
        ASSERT_EQ(album.Load(), 0);
        int columns = 0, rows = 0;
        ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 4, 4), 0);
        EXPECT_EQ(NamesInList(*album.stitch), order);
        EXPECT_EQ(columns, int(order.size()));
    }
}

TEST(Ordering, KeepsTheOrderOfPicturesThatDoNotOverlap) {
    Album album(
        {{"a", 0, 0}, {"b", 90, 0}, {"c", 180, 0}, {"d", 270, 0}, {"e", 0, 80}, {"f", 0, -80}, {"g", 45, 45}},
        kLayoutTiles);
    ASSERT_EQ(album.Load(), 0);
    // Drops the reports of the load, so that the comparison below sees only those of the ordering.
    album.world.reports.clear();
    int columns = 0, rows = 0;
    ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 4, 4), 0);
    EXPECT_EQ(album.world.reports, (std::vector<int>{0, 100})) << "the host waits for the end";
    EXPECT_EQ(NamesInList(*album.stitch), "abcdefg");
    EXPECT_EQ(columns, 2);
    EXPECT_EQ(rows, 3);
}

TEST(Ordering, BelievesOnlyWhatPicturesShowTogether) {
    // The first list is already in order, and joining its bare ends would give deab. The second
    // begins with b, so leaving it alone for want of proof would give ba.
    const struct {
        const char* name;
        std::vector<Photograph> photographs;
        const char* order;
    } cases[] = {
        {"a picture is missing, and the bare walls at both ends fit each other",
         {{.name = "a", .yaw = 0, .pitch = 0, .bareLeft = 120},
          {"b", 34, 0},
          {"d", 102, 0},
          {.name = "e", .yaw = 136, .pitch = 0, .bareRight = 120}},
         "abde"},
        {"two share so little that only the larger pictures tell",
         {{"b", 47, 0, 640, 200},
          {.name = "a", .yaw = 0, .pitch = 0, .width = 640, .height = 200, .bareRight = 248}},
         "ab"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Album album(c.photographs, kLayoutRow);
        ASSERT_EQ(album.Load(), 0);
        int columns = 0, rows = 0;
        ASSERT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 4, 4), 0);
        EXPECT_EQ(NamesInList(*album.stitch), c.order);
    }
}
