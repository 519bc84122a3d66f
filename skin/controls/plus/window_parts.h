// What moves, sizes, shapes and divides a window: the drag areas, the shape builder and the splitter.
#pragma once

#include "skin/engine/engine.h"

constexpr uint32_t kClassMoveArea = Tag("drmv");   // a container that moves its window
constexpr uint32_t kClassResizeGrip = Tag("drrz"); // a button that sizes it
// Its children keep the sizes and places of the layout file.
constexpr uint32_t kClassFitContainer = Tag("irct");
constexpr uint32_t kClassRegionVector = Tag("rvec");
constexpr uint32_t kClassShapeBuilder = Tag("rgnm");
constexpr uint32_t kClassSplitter = Tag("splt");

// ---- 30: splitter. It changes the sizes of two elements: the named ones, else its neighbours.
//
// It reports kNotifyPress, then kNotifyClick when it is let go under the pointer, else kNotifyPressEnded, and
// kNotifyInput with both Input::kLeftDown and Input::kLeftUp. At the release the sizes are changed already.

template <class Signature>
using ToSplitter = MessageTo<kClassSplitter, Signature>;

constexpr int kSplitterNameSize = 32;

// Buffers of kSplitterNameSize. Both answer 0, or -1.
constexpr ToSplitter<int32_t(char* before, char* after)> kSplitterGetNames{30, 0};
constexpr ToSplitter<int32_t(const char* before, const char* after)> kSplitterSetNames{30, 1};
constexpr ToSplitter<bool()> kSplitterIsLive{30, 0x80000000};
// Else an outline moves until the release.
constexpr ToSplitter<void(bool isLive)> kSplitterSetLive{30, 0x80000001};
// Else the cursor is left alone.
constexpr ToSplitter<void(bool isOn)> kSplitterSetDirectionCursor{30, 0x80000002};

// ---- 37: shape builder. It also takes kSetSize, kElementSetSpec and kElementPlace for its window.

constexpr MessageOf<HRGN()> kShapeGetRegion{37, 2}; // the builder's; it stays as it was first made
// What is not 0 belongs to the window.
constexpr MessageOf<void(Unused, ZelObject alphaImage)> kShapeBuild{37, 3};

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

constexpr MessageOf<void(Unused, const RegionRowRecord* rows)> kRegionAddRows{38, 0};
constexpr MessageOf<HRGN()> kRegionGet{38, 1}; // the vector's; null while it is empty

// ---- 60, 61: drag areas

// The window stays, or keeps its size.
constexpr MessageTo<kClassMoveArea, void(bool isDisabled)> kMoveAreaSetDisabled{60, 0x80000000};
constexpr MessageTo<kClassResizeGrip, void(bool isDisabled)> kResizeGripSetDisabled{61, 0x80000000};
