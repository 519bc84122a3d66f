// Private: a stitch at work: its pictures with their pyramids, what is known of each pair of neighbours, and
// its results.
//
// Level k of a picture has 1/2^k of its width and height; level 0 is the full picture.
#pragma once

#include "stitch/blend/seam_course.h"
#include "stitch/session/geometry.h"
#include "stitch/session/host_callbacks.h"
#include "stitch/session/picture.h"
#include "stitch/session/temp_files.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <string>
#include <vector>

constexpr int kMaximumLinkPoints = 40;
// Of a picture's size. A neighbour that is shifted by less, to either side, shows the same again.
constexpr double kRedundantShift = 0.1;
inline bool IsSamePlace(double dx, double dy, int width, int height) {
    return std::abs(dx) < kRedundantShift * width && std::abs(dy) < kRedundantShift * height;
}
constexpr int kPathUnits = 260; // of each path that the host hands over

struct LinkPoint {
    int32_t x, y;                   // in this picture
    int32_t neighbourX, neighbourY; // in the neighbour

    bool operator==(const LinkPoint&) const = default;
};

// What is known of a picture and its right neighbour, or the one below (with the larger y).
struct NeighbourLink {
    std::vector<LinkPoint> points;      // that show the same spot, in pixels of the level at work
    Matrix3d transform;                 // from the neighbour's rays (planar: pixels) to this picture's
    bool syntheticPoints = false;       // nothing matched; the points are made from a guess
    bool pointsAgree = false;           // with one transform: false matches were left out
    double coarseAngle = 0;             // radians
    double coarseScore = 0;             // -3 .. 3, larger is better
    RECT overlapHere{}, overlapThere{}; // full-size pixels of this picture and of the neighbour
    bool fits = true;                   // both pictures show the same there

    // So many points that agree are right, whatever the pictures show between them.
    bool Joins() const { return fits || std::ssize(points) >= 15; }
};

// Where a seam runs, as the host reads it, and what was measured along it.
struct SeamTrace {
    std::vector<uint16_t> words; // with room for every row; empty when there is none
    std::shared_ptr<const SeamMeasures> measures;
};

struct KeptSeam {
    TempFile map;         // of the differences
    SeamTrace now, found; // as it is led now, and as the composition found it
};

// What the last composition left behind for a picture. Moving it out and back again undoes a composition.
struct ComposedPicture {
    RECT placed{};      // in placement coordinates
    ParkedPicture tile; // as warped, before blending
    KeptSeam seam;      // with the right neighbour, in a column with the one below

    // In a ring: the part of this picture that reaches past the canvas, moved to its beginning.
    RECT wrapped{};
    ParkedPicture wrappedTile;

    // In a tile grid, kept by the first picture of a row: where this row lies, and what is between it and the
    // next.
    RECT row{};
    KeptSeam stripSeam;
};

class SiftContext;

// What moves with a picture when the order changes.
struct LoadedPicture {
    std::u16string path;
    int width = 0, height = 0;
    std::vector<BlockOwner> levels;                        // null where a level is not held
    std::map<int, std::shared_ptr<SiftContext>> keypoints; // of levels, until the pictures are aligned
    int fullPictureReaders = 0;
};

// What is found out about a picture at its place in the grid.
struct PictureFit {
    bool isReference = false; // its brightness is the measure
    NeighbourLink right, lower;
    Matrix3d placement;            // carries this picture's rays (planar: pixels) into the panorama
    uint8_t exposure[3][256] = {}; // output levels for blue, green and red

    NeighbourLink& Link(bool toRight) { return toRight ? right : lower; }
};

struct ImageEntry : LoadedPicture, PictureFit {
    ComposedPicture composed;
};

// Exchanges two pictures but not what belongs to their places.
inline void SwapEntries(ImageEntry& a, ImageEntry& b) {
    std::swap<LoadedPicture>(a, b);
}

struct GridCell {
    int column, row;
};

// Two pictures that lie side by side or one above the other.
struct GridPair {
    int column, row;
    bool toRight;
    ImageEntry *picture, *neighbour;

    NeighbourLink& Link() const { return picture->Link(toRight); }
    // Of what is said of x and y: what runs along the line in which the two lie, and what across it.
    auto Along(auto x, decltype(x) y) const { return toRight ? x : y; }
    auto Across(auto x, decltype(x) y) const { return toRight ? y : x; }
};

class ImageGrid {
public:
    int mode = kLayoutRow;
    int columns = 0, rows = 0;
    int count = 0;                   // of the pictures in the list
    std::vector<ImageEntry> entries; // may hold more: pictures that the alignment dropped

    // Null outside the grid and beyond the pictures held.
    ImageEntry* GetItem(int column, int row);
    // The neighbour to the right (a ring is closed) or below, or null.
    ImageEntry* Neighbour(int column, int row, bool toRight);
    // Throws kStitchNoPicture when there is none, or when the grid lacks pictures, since some were deleted.
    GridPair PairAt(int column, int row, bool toRight);
    // All pairs: those to the right row by row, then those below column by column.
    std::vector<GridPair> Pairs();
    // The pictures that have a place; they stand in the list row by row.
    int Placed() const { return std::min(count, columns * rows); }
    // The picture that one is placed beside: the left neighbour, or for the first of a row the one above.
    // That of the first picture is negative.
    int Before(int picture) const { return picture - (picture % columns ? 1 : columns); }
    // A line takes its direction from its mode, and only their product from these.
    void Reshape(int newColumns, int newRows);
    // For a list that got longer or shorter. A tile grid keeps its columns and rows.
    void SetCount(int newCount);
    // Takes a picture out of a line. It waits behind the list, with its levels, until the host knows of it.
    // If it was the reference, one that shows the same is it now.
    void Drop(int place, int standIn = 0);
    // All, or those dropped after so many.
    void TakeDroppedBack(size_t before = 0);
    size_t Dropped() const { return droppedFrom_.size(); }
    void ReleaseDropped();

private:
    std::vector<int> droppedFrom_; // the places; the picture dropped last stands first behind the list
};

enum StitchModel {
    kModelRotationEstimated = 0,
    kModelPlanar = 1,
    kModelRotationGiven = 2,
};

struct CameraModel {
    int model = kModelRotationEstimated;
    double focalLength = 0; // in full-size pixels
};

struct StitchSession {
    int projection = kProjectionCylinder;
    int alignmentLevel = 0; // as the host asked for
    CameraModel camera;
    TempFileCache files; // before the pictures, whose files end first
    ImageGrid grid;
    COLORREF background = 0xFFFFFF;
    int largestWidth = 0, largestHeight = 0;  // of the pictures loaded
    int coarsestLevel = -1, finestLevel = -1; // the alignment goes from the first to the second

    BlockOwner result;
    RECT canvas{};         // placement coordinates; its corner is the result's first pixel
    int circumference = 0; // of the cylinder or sphere that the result unrolls, in its pixels
    RECT crop{};           // result coordinates
    std::vector<RECT> overlaps;
    std::vector<uint16_t*> seams; // into the entries

    bool IsPlanar() const { return camera.model == kModelPlanar; }

    // The block of a level, made or fetched from the host again when it is not held. Calls the host: only on
    // the caller's thread.
    void* GetLevel(ImageEntry& entry, int level);
    void FreeLevelOfAll(int level);

    // Replaces the list by `count` pictures and loads them.
    void LoadList(int count, const char16_t* paths, const ImageSize* sizes);
    // Loads pictures, with levels for the alignment and a run of progress of its own.
    void LoadEntries(std::vector<ImageEntry>& entries, const char16_t* paths);

private:
    void LoadEntry(ImageEntry& entry, ProgressBand band);
};

// A level of a picture: fetched, locked and readable for as long as this lives. The last reader of a full
// picture gives it back to the host; the other levels are small, and stay. One that can't be had is
// kStitchNoPicture.
class LevelPicture {
public:
    LevelPicture(StitchSession& session, ImageEntry& entry, int level);
    ~LevelPicture();
    LevelPicture(const LevelPicture&) = delete;

    CImage& operator*() { return picture_; }
    CImage* operator->() { return &picture_; }

private:
    ImageEntry& entry_;
    int level_;
    CImage picture_;
};

// The host's arrays of paths hold kPathUnits for each picture.
std::u16string PathAt(const char16_t* paths, int index);
// Puts the paths of the pictures into the host's array, in grid order.
void WritePaths(const StitchSession& session, char16_t* paths);
