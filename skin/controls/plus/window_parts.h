// What moves, sizes, shapes and divides a window: the drag areas, the shape builder and the splitter. Behind
// each message stands what a and b are and, after "->", the answer.
#pragma once

#include "skin/engine/engine.h"

constexpr uint32_t kClassMoveArea = Tag("drmv");   // a container that moves its window
constexpr uint32_t kClassResizeGrip = Tag("drrz"); // a button that sizes it
constexpr uint32_t kClassFitContainer =
    Tag("irct"); // its children keep the sizes and places of the layout file
constexpr uint32_t kClassRegionVector = Tag("rvec");
constexpr uint32_t kClassShapeBuilder = Tag("rgnm");
constexpr uint32_t kClassSplitter = Tag("splt");

// ---- 30: splitter. It changes the sizes of two elements: the named ones, else its neighbours.
//
// It reports kNotifyPress, then kNotifyClick when it is let go under the pointer, else kNotifyPressEnded, and
// kNotifyInput with both Input::kLeftDown and Input::kLeftUp. At the release the sizes are changed already.

constexpr int kSplitterNameSize = 32;

constexpr Message kSplitterGetNames{30, 0}; // a, b buffers of kSplitterNameSize -> 0, or -1
constexpr Message kSplitterSetNames{30, 1}; // a name of the one before, b of the one after -> 0, or -1
constexpr Message kSplitterIsLive{30, 0x80000000};
constexpr Message kSplitterSetLive{30, 0x80000001};            // a 0: an outline moves until the release
constexpr Message kSplitterSetDirectionCursor{30, 0x80000002}; // a 0: leaves the cursor alone

// ---- 37: shape builder. It also takes kSetSize, kElementSetSpec and kElementPlace for its window.

constexpr Message kShapeGetRegion{37, 2}; // -> region, the builder's; it stays as it was first made
constexpr Message kShapeBuild{37, 3};     // b alpha image: what is not 0 belongs to the window

// ---- 38: region vector

// The right end lies outside.
struct RegionRow {
    int32_t left, right, height;
};

struct RegionRowRecord {
    uint32_t size;
    uint32_t version; // 1
    int32_t rowCount;
    int32_t rowBytes;
    uint32_t reserved[4];
    const RegionRow* rows; // one below the other, from 0 down
};

constexpr Message kRegionAddRows{38, 0}; // b RegionRowRecord
constexpr Message kRegionGet{38, 1};     // -> region, the vector's; null while it is empty

// ---- 60, 61: drag areas

constexpr Message kMoveAreaSetDisabled{60, 0x80000000};   // a: the window stays
constexpr Message kResizeGripSetDisabled{61, 0x80000000}; // a: it keeps its size
