// The program's side of the stitching engine: it owns one stitch, supplies its pictures, shows its progress
// in the progress dialog and its failures as messages, and keeps what it returns.
//
// Window messages are handled inside every call that lets the engine work. Lists of paths are in the engine's
// order, in which columns and grids begin with their bottom row.
#pragma once

#include "app/shell/base/strings.h"
#include "app/shell/pictures/heap_dib.h"
#include "stitch/stitch.h"

#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

using PathList = std::vector<std::u16string>;

// The points that the user has set on one seam.
struct FineTuneLine {
    std::vector<POINT> points;
    int32_t selected = -1;
};

// Whether the pictures are large enough, and near enough to each other in size.
bool CheckPictureSizes(std::span<const ImageSize> sizes, bool showMessage);

// An error that may be for want of room where the engine keeps its files: that folder's name stands below.
void ShowLackOfRoom(StringId text);

class CStitchBridge {
public:
    CStitchBridge();
    CStitchBridge(const CStitchBridge&) = delete;
    CStitchBridge& operator=(const CStitchBridge&) = delete;
    ~CStitchBridge();

    // Begins a new stitch in place of the one held.
    bool Create(int32_t option, int32_t layout, int32_t level);
    void Release();

    // ---- The pictures. Ordering rewrites `paths`, and `rows` and `columns` where they are given.

    bool LoadImages(PathList& paths, std::span<const ImageSize> sizes, bool autoOrder,
                    int32_t* rows = nullptr, int32_t* columns = nullptr);
    bool AutoOrder(PathList& paths, int32_t* rows = nullptr, int32_t* columns = nullptr);
    // 0 or a StitchError; kStitchNoPicture, without a message, when the sizes don't fit.
    int32_t AppendImages(const PathList& paths, std::span<const ImageSize> sizes);
    // Whether that is why the last call failed.
    bool HasMetSilentDisk() const;
    bool DeleteImage(std::u16string_view path);
    bool AdjustOrder(const PathList& paths);

    int32_t PictureCount() const { return static_cast<int32_t>(paths_.size()); }
    // Empty when there is no such picture.
    std::u16string GetPath(int32_t index) const;

    // ---- Stitching. A result belongs to the engine and is null on failure. The grid comes back smaller when
    // the engine dropped pictures.

    HeapDib AutoStitch(int32_t* columns, int32_t* rows);
    // Takes the pictures in any order. `layout` gets a StitchLayoutMode.
    HeapDib AutoStyleStitch(PathList& paths, std::span<const ImageSize> sizes, int32_t* layout,
                            int32_t* columns, int32_t* rows);
    // The names of the first two neighbours that don't seem to fit, or nothing.
    std::optional<std::pair<std::u16string, std::u16string>> DoubtfulPair() const;
    void ReleaseResultDib();

    // Of the last result. The crop counts rows from the top, overlaps and seams from the bottom.
    RECT GetCropRect() const { return crop_; }
    int32_t GetFullTurn() const { return MosGetFullTurn(stitch_); }
    std::span<const RECT> Overlaps() const { return {overlaps_, overlaps_ ? size_t(overlapCount_) : 0}; }
    // A seam may be null. There are none after RejectFineTune.
    std::span<uint16_t*> Seams() const { return {seams_, seams_ ? size_t(seamCount_) : 0}; }

    // ---- Corrections of a picture and its right or lower neighbour. FineTune says why it failed; the others
    // show no messages, but for a picture that AutoMatch can't load.

    HeapDib FineTune(MatchPointSet points, int32_t column, int32_t row, bool horizontal);
    // For a result of FineTune that can't be shown: it is released, and crop and overlaps are again those of
    // the panorama before. The engine can't go back to that, so no seam can be moved until the next result.
    void RejectFineTune();
    bool GetBestPoints(int32_t column, int32_t row, bool horizontal, MatchPointSet* points);
    // `pair`: the paths of the two, which are then decoded at the same time. Nothing when one can't be
    // loaded.
    std::optional<bool> AutoMatch(int32_t column, int32_t row, bool horizontal, double scale,
                                  POINT inNeighbour, POINT* inPicture, const PathList& pair = {});
    // `seam` is the address of an entry of Seams().
    std::optional<HeapDib> AdjustPath(int32_t column, int32_t row, bool horizontal, const SeamEdit& edit,
                                      bool preview, int32_t* changed, uint16_t** seam);

    // Where AdjustPath gets the panorama from after ReleaseResultDib; null for nowhere.
    void SetFetchPicture(ZelObject picture) { fetchPicture_ = ObjectRef::Keep(picture); }

    // Kept for the fine-tune page between its visits, until other pictures are loaded.
    const std::vector<FineTuneLine>& GetSavedLines() const { return savedLines_; }
    void SetSavedLines(std::vector<FineTuneLine> lines) { savedLines_ = std::move(lines); }

    // The message for a StitchError, or for the picture that could not be loaded.
    void ReportError(int32_t code);

private:
    class Work;

    void FreeBuffers();
    bool TakePictures(const PathList& paths, std::span<const ImageSize> sizes);
    void FollowOrder(const std::vector<char16_t>& pathBlock, size_t count);
    bool Order(PathList& paths, int32_t* rows, int32_t* columns, int32_t firstPercent);
    void TurnCropOver(HeapDib result);

    StitchSession* stitch_ = nullptr;
    PathList paths_;
    std::vector<ImageSize> sizes_;

    HeapDib result_ = nullptr;
    RECT crop_{};
    RECT* overlaps_ = nullptr;
    int32_t overlapCount_ = 0;
    uint16_t** seams_ = nullptr;
    int32_t seamCount_ = 0;
    RECT cropBefore_{}; // the last FineTune
    std::vector<RECT> overlapsBefore_;

    std::vector<FineTuneLine> savedLines_;
    ObjectRef fetchPicture_;
    int32_t lastLoadError_ = 0;
    std::u16string lastPath_; // that the engine asked for
};
