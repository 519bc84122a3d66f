// The panorama engine: overlapping photographs become one picture.
//
// A host makes a stitch with a layout and its callbacks, hands over pictures by path, lets them be ordered,
// stitches them, and refines single pairs and seams. The engine never opens a picture file of the host's:
// every picture comes through `loadImage`.
//
// Pictures are packed bitmaps: a BITMAPINFOHEADER (platform/drawing/bitmaps.h), then rows of blue, green, red
// padded to 4 bytes, the bottom row first. Every coordinate counts rows from that first stored row, so what
// is "below" in a layout has the larger y and lies higher on the screen: columns and tile grids are handed
// over bottom row first.
//
// One thread works with the engine at a time. The callbacks of the stitch made last serve all stitches.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

struct StitchSession;

enum StitchLayoutMode {
    kLayoutRow = 0,    // left to right
    kLayoutColumn = 1, // bottom to top on the screen
    kLayoutRing = 2,   // a row whose last picture overlaps the first
    kLayoutTiles = 3,  // columns x rows
};

enum StitchModelOption {
    kModelOptionRotation = 0, // a camera that turns; its focal length is found from the pictures
    kModelOptionPlanar = 1,   // flat originals; a ring is still taken as a rotation
    kModelOptionGiven = 2,    // a camera that turns, with a known focal length
};

enum StitchError {
    kStitchDone = 0,
    kStitchCancelled = -1,
    kStitchNoMemory = -2,      // also a required pointer that is null, or a temporary file that is lost
    kStitchNoPicture = -3,     // a picture or its neighbour is missing or can't be loaded
    kStitchFailed = -4,        // no temporary folder, points refused, or nothing that could be composed
    kStitchNoArrangement = -5, // the unordered stitch found none
    kStitchNoReference = -6,   // the reference picture lies outside the grid
};

struct StitchCallbacks {
    void* userData;
    // A nonzero *cancel stops the step at work. A percentage that falls back to 0 begins the next step.
    void (*progress)(int32_t percent, int32_t* cancel, void* userData);
    // 0 and a 24-bit picture in *dib, or an error code that the engine passes on.
    int32_t (*loadImage)(const char16_t* path, void** dib, void* userData);
    void (*releaseImage)(void** dib, void* userData);
    // Fills a block of the canvas's size with the result that the host shows now; 0 when done.
    int32_t (*fetchResult)(void* dib, void* userData);
    // Blocks for every picture that crosses the interface; lock, unlock and free also come from other
    // threads. Without all four the engine uses blocks of the platform.
    void* (*allocate)(uint32_t bytes);
    void* (*lock)(void* block);
    int32_t (*unlock)(void* block);
    void (*free)(void* block);
};

struct ImageSize {
    int32_t width, height;
};

// Three points of a pair in full-size pixels, each as x, y in the picture and x, y in its neighbour.
struct MatchPointSet {
    int32_t values[12];
};

// How a seam is dragged, in pixels of its overlap; -1 where an anchor is absent.
struct SeamEdit {
    int32_t x, y;
    int32_t firstAnchorX, firstAnchorY;
    int32_t lastAnchorX, lastAnchorY;
};

// Paths are arrays of 260 units for each picture, each text ended by 0. `toRight` is 1 for the pair of a
// picture and its right neighbour, 0 for the pair with the picture below. Results are values of StitchError
// or codes of the host's. The result picture, the overlaps and the seams belong to the stitch and stay until
// the next call that replaces them.
//
// A seam: [0] the number of words, [1] its last row, then one column a row from the last row up, 0xFFFF where
// a row has none. Rows and columns change roles for a pair that lies one above the other.

EXPORTED_C StitchSession* MosCreateStitch(int32_t layout, int32_t alignmentLevel, int32_t modelOption,
                                          const StitchCallbacks* callbacks);
EXPORTED_C void MosReleaseStitch(StitchSession* stitch);

EXPORTED_C int32_t MosLoadImages(StitchSession* stitch, int32_t count, const char16_t* paths,
                                 const ImageSize* sizes);
EXPORTED_C int32_t MosAppendImages(StitchSession* stitch, int32_t count, const char16_t* paths,
                                   const ImageSize* sizes);
EXPORTED_C int32_t MosDeleteImages(StitchSession* stitch, int32_t count, const int32_t* indexes);
EXPORTED_C int32_t MosAdjustOrder(StitchSession* stitch, const char16_t* paths);
EXPORTED_C int32_t MosAutoOrder(StitchSession* stitch, char16_t* paths, int32_t* columns, int32_t* rows,
                                int32_t chooseGrid, int32_t maximumColumns, int32_t maximumRows);

// `columns` and `rows` say how the pictures lie: a row of five has 5 and 1. Where pictures had to be left
// out, both come back smaller, and `paths`, unless it is null, with those that are left.
EXPORTED_C int32_t MosAutoStitch(StitchSession* stitch, COLORREF background, int32_t* columns, int32_t* rows,
                                 char16_t* paths, void** result, RECT** overlaps, int32_t* overlapCount,
                                 uint16_t*** seams, int32_t* seamCount, RECT* crop);
// `reference` is the column and row of the picture whose brightness the others follow, or null.
EXPORTED_C int32_t MosAutoStitchBySpecifiedBrightness(StitchSession* stitch, COLORREF background,
                                                      const int32_t* reference, int32_t* columns,
                                                      int32_t* rows, char16_t* paths, void** result,
                                                      RECT** overlaps, int32_t* overlapCount,
                                                      uint16_t*** seams, int32_t* seamCount, RECT* crop);
// Takes columns x rows pictures in any order and finds their layout.
EXPORTED_C int32_t MosAutoStyleStitch(StitchSession* stitch, COLORREF background, const ImageSize* sizes,
                                      int32_t* columns, int32_t* rows, char16_t* paths, int32_t* layout,
                                      void** result, RECT* crop, RECT** overlaps, int32_t* overlapCount,
                                      uint16_t*** seams, int32_t* seamCount);

// 1 when the last stitch has neighbours that don't seem to show the same: the first two as one reads the
// panorama, by their places in the order of the paths. Else 0.
EXPORTED_C int32_t MosGetDoubtfulPair(StitchSession* stitch, int32_t* first, int32_t* second);

// The caller's points are changed: they come back in pixels of the alignment level.
EXPORTED_C int32_t MosFineTune(StitchSession* stitch, MatchPointSet* points, int32_t column, int32_t row,
                               int32_t toRight, void** result, RECT** overlaps, int32_t* overlapCount,
                               uint16_t*** seams, int32_t* seamCount, RECT* crop);
// `pairs` holds 2 x count points: one in the picture, one in its neighbour, and so on.
EXPORTED_C int32_t MosFineTuneEx(StitchSession* stitch, POINT* pairs, int32_t count, int32_t column,
                                 int32_t row, int32_t toRight, void** result, RECT** overlaps,
                                 int32_t* overlapCount, uint16_t*** seams, int32_t* seamCount, RECT* crop);
EXPORTED_C int32_t MosGetBestPoints(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                                    MatchPointSet* points);
// `points` takes five points of four values.
EXPORTED_C int32_t MosGetBestPointsEx(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                                      int32_t* points, int32_t* count);
EXPORTED_C int32_t MosAutoMatch(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                                double viewScale, const POINT* inNeighbour, POINT* inPicture);
// Blends the result again where the two overlap. In a tile grid other overlaps that these pixels lie in may
// change with it.
EXPORTED_C int32_t MosAdjustPath(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                                 const SeamEdit* edit, int32_t preview, int32_t* changed, uint16_t** path,
                                 void** result);
EXPORTED_C void MosReleaseResultDIB(StitchSession* stitch);
// The size that the panorama has before it is cropped. A host may ask while it hears of the progress: as soon
// as the composition begins it is that of the panorama at work.
EXPORTED_C void MosGetCanvasSize(const StitchSession* stitch, int32_t* width, int32_t* height);
// How many columns of the last result make a full turn; 0 when they don't stand for angles.
EXPORTED_C int32_t MosGetFullTurn(const StitchSession* stitch);

// Warps rows and columns on the graphics card from now on, where it can; 1 when it can.
EXPORTED_C int32_t MosInitializeDxFrame(HWND window);
EXPORTED_C void MosDeInitializeDxFrame();
