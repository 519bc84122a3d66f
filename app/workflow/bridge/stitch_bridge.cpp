/*
 * Runs the stitching engine for one album and keeps paths, sizes and results in step with it.
 * Calls that may read pictures or take long are wrapped in a Work, which the engine's callbacks
 * find through a static pointer; it lends them pictures, moves the bar and passes on a cancel. The
 * engine answers with a block of paths in its own order, by which the bridge rearranges its two
 * parallel lists. Create comes first, and pictures must be loaded before the stitching and
 * correcting calls. Load errors are remembered until they are reported or the next Work begins.
 */
#include "app/workflow/bridge/stitch_bridge.h"

#include "app/decoding/picture_supply.h"
#include "app/shell/base/heap.h"
#include "app/shell/base/paths.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/workflow/bridge/stitch_progress.h"
#include "imaging/imaging.h"
#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/numbers.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"

#include <algorithm>
#include <utility>

namespace {

constexpr COLORREF kBackground = 0;
constexpr int64_t kLeastPixels = 200 * 200;
constexpr int32_t kMostColumns = 4, kMostRows = 4;
constexpr int32_t kLoadedBeforeOrdering = 90; // per cent of the bar

// A slot of the block holds MAX_PATH units with the closing null, so 259 is the longest path that
// fits. BlockOf would cut a longer one short without a word, which is why callers ask here first.
bool HasLongPath(const PathList& paths) {
    return std::ranges::any_of(paths, [](const std::u16string& path) { return path.size() >= MAX_PATH; });
}

// As the engine takes paths: MAX_PATH units for each.
std::vector<char16_t> BlockOf(const PathList& paths, size_t leastCount = 0) {
    // The vector starts zeroed and the copy leaves the last unit of a slot alone, so each path
    // ends in a null. Slots beyond the paths stay empty.
    std::vector<char16_t> block(std::max(paths.size(), leastCount) * MAX_PATH);
    for (size_t i = 0; i < paths.size(); ++i)
        paths[i].copy(&block[i * MAX_PATH], MAX_PATH - 1);
    return block;
}

// Gives the supply its measure for one picture. The width is widened to 64 bits before the stride
// is worked out, and an empty list gives 0.
uint64_t BytesOfLargest(std::span<const ImageSize> sizes) {
    uint64_t bytes = 0;
    for (const ImageSize& size : sizes)
        bytes = std::max(bytes, RowStride(uint64_t(size.width)) * size.height);
    return bytes;
}

// The difference is measured against the smaller side: 1000 and 1100 give 1000 > 1000 and still
// pass, 1000 and 1101 give 1010 > 1000 and don't. The 64 bits keep the product from overflowing.
bool DiffersByMoreThanATenth(std::ranges::minmax_result<int32_t> sides) {
    return 10 * (int64_t{sides.max} - sides.min) > sides.min;
}

} // namespace

// An empty list fails without a message, even when messages are wanted. If the pictures are both
// too small and too different, the message is about the small size.
bool CheckPictureSizes(std::span<const ImageSize> sizes, bool showMessage) {
    if (sizes.empty())
        return false;
    const auto [narrowest, widest] = std::ranges::minmax(sizes, {}, &ImageSize::width);
    const auto [lowest, highest] = std::ranges::minmax(sizes, {}, &ImageSize::height);
    // The narrowest width and the lowest height may come from two different pictures. 200 x 200
    // just passes, 199 x 200 doesn't.
    const bool isSmall = int64_t{narrowest.width} * lowest.height < kLeastPixels;
    if (!isSmall && !DiffersByMoreThanATenth({narrowest.width, widest.width}) &&
        !DiffersByMoreThanATenth({lowest.height, highest.height}))
        return true;
    if (showMessage)
        ShowMessageById(isSmall ? kStringPictureTooSmall : kStringSizesDiffer, kIconWarning);
    return false;
}

// One call of the engine, with the callbacks that it makes. The engine has one set of callbacks for all its
// stitches, so they go to the work in hand and not to the bridge that gave them.
class CStitchBridge::Work {
public:
    // `coming` are the pictures that the engine is going to read.
    Work(CStitchBridge& bridge, std::vector<int32_t> passes, const PathList& coming = {},
         std::span<const ImageSize> sizes = {})
        : bridge_(bridge), progress_(std::move(passes)),
          supply_(coming, PictureSupply::RoomFor(BytesOfLargest(sizes))),
          outer_(std::exchange(current_, this)) {
        // Both tell of the latest call alone. Left standing, they would make ReportError name a
        // picture of an earlier one.
        bridge.lastLoadError_ = 0;
        bridge.lastPath_.clear();
    }
    // Works nest like scopes: messages are handled during engine calls, so another one can begin
    // and end inside this one, and the callbacks must then find the outer one again.
    ~Work() { current_ = outer_; }

    // A picture that did not come because of a cancel is no failure.
    int32_t Result(int32_t code) const { return code != 0 && isCancelled_ ? kStitchCancelled : code; }

    // For work that has no progress dialog yet: it hears the bar's value, may open one, and answers false for
    // a cancel.
    std::function<bool(int percent)> onReport;

    // None of the callbacks looks at its last argument; those that need a bridge get it from
    // current_. That is why one table does for all bridges.
    static constexpr StitchCallbacks Callbacks() {
        return {nullptr,     OnProgress, OnLoadImage,  OnReleaseImage, OnFetchResult,
                HeapAllocCb, HeapLockCb, HeapUnlockCb, HeapFreeCb};
    }

private:
    bool GoOn() {
        // A cancel sticks: once it is set, nobody is asked again. Escape counts only while a
        // window of this thread has the focus, so that the key pressed in another program doesn't
        // stop the stitch.
        isCancelled_ = isCancelled_ || (onReport && !onReport(progress_.Value())) ||
                       (ProgressIsCancellable() && GetFocus() && GetAsyncKeyState(VK_ESCAPE) < 0) ||
                       ProgressSetPercent(nullptr, progress_.Value());
        return !isCancelled_;
    }

    // The last of several passes composes, and reads each picture once. An only pass may read them more
    // often.
    void PlanSupply() {
        if (progress_.IsInLastPass()) {
            // With the marks 0 and 100 the only pass is first and last at once, so few pictures
            // are held but no last round begins. With 0, 40, 100 both happen from the second pass
            // on.
            supply_.HoldOnlyFew();
            if (!progress_.IsInFirstPass())
                supply_.BeginLastRound();
        }
        supply_.ReadAhead();
    }

    int32_t Load(const char16_t* path, void** dib) {
        const bool keepsWindowsAlive = ProgressIsCancellable() || onReport;
        // Where the user can see progress or cancel, a slow disk is waited for longer. GoOn is
        // handed along so that a cancel is noticed during the wait too.
        const Patience patience{keepsWindowsAlive ? kLongPatience : kShortPatience,
                                [this] { return GoOn(); }};
        // Noted before the loading, so that a failure can be reported with the file's name.
        bridge_.lastPath_ = path;
        const int32_t error =
            AnswerOr<int32_t>(kImagingMemory, [&] { return supply_.Lend(path, dib, patience); });
        // A picture that did arrive is handed over even if a cancel came meanwhile. A cancelled
        // wait leaves no load error behind, so it isn't taken for a damaged file later.
        if (error == 0 || isCancelled_)
            return error == 0 ? kStitchDone : kStitchCancelled;
        bridge_.lastLoadError_ = error;
        // The engine hears only of lack of memory or of failure; the exact error stays in
        // lastLoadError_ for the message.
        const bool lacksMemory = error == kImagingMemory || error == kImagingLock || error == kImagingFloat ||
                                 error == kImagingNotMade;
        return lacksMemory ? kStitchNoMemory : kStitchFailed;
    }

    static void OnProgress(int32_t percent, int32_t* cancel, void*) {
        if (!current_)
            return;
        // The report comes first, because it may begin the next pass, and PlanSupply goes by the
        // pass that is current.
        current_->progress_.Report(percent);
        current_->PlanSupply();
        *cancel = !current_->GoOn();
    }

    static int32_t OnLoadImage(const char16_t* path, void** dib, void*) {
        return current_ && dib ? current_->Load(path, dib) : kStitchFailed;
    }

    static void OnReleaseImage(void** dib, void*) {
        // The engine's handle is cleared before the block goes back. A block that the supply
        // doesn't know as lent is freed here instead.
        const HeapDib block = dib ? std::exchange(*dib, nullptr) : nullptr;
        if (!current_ || !current_->supply_.TakeBack(block))
            HeapFreeCb(block);
    }

    static int32_t OnFetchResult(void* canvas, void*) {
        return current_ && CopyPictureIntoDib(current_->bridge_.fetchPicture_, canvas) ? kStitchDone
                                                                                       : kStitchNoPicture;
    }

    // The innermost Work, or null when none is under way; the callbacks then refuse to load or
    // fetch.
    static inline Work* current_ = nullptr;

    CStitchBridge& bridge_;
    StitchProgress progress_;
    PictureSupply supply_;
    Work* const outer_;
    bool isCancelled_ = false;
};

void ShowLackOfRoom(StringId text) {
    char16_t folder[MAX_PATH] = {};
    GetTempPathW(MAX_PATH, folder);
    ShowMessageActivated(GetSkinString(text) + u"\n" + folder, kIconError);
}

CStitchBridge::CStitchBridge() = default;

CStitchBridge::~CStitchBridge() {
    Release();
}

// The stitch held before is gone even when the new one can't be made. After a false there is no
// stitch at all.
bool CStitchBridge::Create(int32_t option, int32_t layout, int32_t level) {
    Release();
    const StitchCallbacks callbacks = Work::Callbacks();
    stitch_ = MosCreateStitch(layout, level, option, &callbacks);
    if (!stitch_)
        ShowLackOfRoom(kStringCacheNotWritten);
    return stitch_ != nullptr;
}

void CStitchBridge::Release() {
    FreeBuffers();
    MosReleaseStitch(std::exchange(stitch_, nullptr));
    crop_ = {};
    fetchPicture_.Reset();
}

// Forgets the results without freeing them, as they are not the bridge's to free. The counts may
// keep old values, since Overlaps and Seams look at the pointers first.
void CStitchBridge::FreeBuffers() {
    paths_.clear();
    sizes_.clear();
    savedLines_.clear();
    result_ = nullptr;
    overlaps_ = nullptr;
    seams_ = nullptr;
}

void CStitchBridge::ReportError(int32_t code) {
    // Reading the error also clears it, so HasMetSilentDisk has to be asked before this call. Load
    // errors without a text of their own, such as kImagingMemory, fall through to the general
    // messages, which go by the code.
    const int32_t loadError = std::exchange(lastLoadError_, 0);
    // With its name: the thumbnail of a damaged file can be whole.
    const StringId text = loadError == kImagingOpen                   ? kStringPictureMissing
                          : loadError == kImagingFile                 ? kStringUnreadablePicture
                          : loadError == PictureSupply::kDiskIsSilent ? kStringDiskIsSilent
                          : loadError == 0 && code == kStitchNoPicture && !lastPath_.empty()
                              ? kStringPictureChanged // since the engine read it first
                              : StringId{};
    if (text)
        ShowMessageActivated(GetSkinString(text) + u"\n" + FileNameOfPath(lastPath_), kIconError);
    else if (code != kStitchCancelled)
        ShowMessageById(code == kStitchNoArrangement ? kStringNoArrangement
                        : code == kStitchNoMemory    ? kStringNoMemory
                                                     : kStringStitchFailed,
                        kIconError);
}

// ---- The pictures

bool CStitchBridge::TakePictures(const PathList& paths, std::span<const ImageSize> sizes) {
    if (paths.empty() || sizes.size() != paths.size())
        return false;
    // From here on the former pictures are gone, even if the new ones are refused below. Lists
    // that are empty or don't match in length were turned away before and changed nothing.
    FreeBuffers();
    if (!CheckPictureSizes(sizes, true))
        return false;
    if (HasLongPath(paths)) {
        ShowMessageById(kStringPathTooLong, kIconError);
        return false;
    }
    paths_ = paths;
    sizes_.assign(sizes.begin(), sizes.end());
    return true;
}

// The first `count` paths of the block are the pictures from now on.
void CStitchBridge::FollowOrder(const std::vector<char16_t>& pathBlock, size_t count) {
    // Paths are matched by their text and take their sizes with them, so both lists stay parallel.
    // With a, b, c held, a block of c, a and a count of 2 leaves c, a; the engine has dropped b.
    // Unknown paths are passed over.
    PathList paths;
    std::vector<ImageSize> sizes;
    for (size_t i = 0; i < std::min(count, paths_.size()); ++i) {
        const auto known = std::ranges::find(paths_, &pathBlock[i * MAX_PATH]);
        if (known == paths_.end())
            continue;
        paths.push_back(*known);
        sizes.push_back(sizes_[known - paths_.begin()]);
    }
    paths_ = std::move(paths);
    sizes_ = std::move(sizes);
}

bool CStitchBridge::LoadImages(PathList& paths, std::span<const ImageSize> sizes, bool autoOrder,
                               int32_t* rows, int32_t* columns) {
    if (!TakePictures(paths, sizes))
        return false;
    int32_t code;
    {
        // Ordering, if wanted, gets the last tenth of the bar. The scope ends the Work, and with
        // it the supply, before a message is shown or Order begins its own.
        const Work work(*this, {0, autoOrder ? kLoadedBeforeOrdering : 100}, paths_, sizes_);
        code = work.Result(MosLoadImages(stitch_, PictureCount(), BlockOf(paths_).data(), sizes_.data()));
    }
    if (code != 0) {
        ReportError(code);
        FreeBuffers();
        return false;
    }
    return !autoOrder || Order(paths, rows, columns, kLoadedBeforeOrdering);
}

bool CStitchBridge::AutoOrder(PathList& paths, int32_t* rows, int32_t* columns) {
    return !paths_.empty() && Order(paths, rows, columns, 0);
}

// Only a cancel is a failure: where no order is found, the present one stays.
bool CStitchBridge::Order(PathList& paths, int32_t* rows, int32_t* columns, int32_t firstPercent) {
    // The engine rewrites this copy in place, so paths_ is untouched until an order has been
    // found.
    std::vector<char16_t> block = BlockOf(paths_);
    int32_t foundColumns = 0, foundRows = 0;
    const Work work(*this, {firstPercent, 100});
    const int32_t code = work.Result(
        MosAutoOrder(stitch_, block.data(), &foundColumns, &foundRows, 1, kMostColumns, kMostRows));
    // On any code but success `paths`, `rows` and `columns` keep what the caller put there,
    // although the answer may be true.
    if (code != 0)
        return code != kStitchCancelled;
    FollowOrder(block, paths_.size());
    paths = paths_;
    if (rows)
        *rows = foundRows;
    if (columns)
        *columns = foundColumns;
    return true;
}

int32_t CStitchBridge::AppendImages(const PathList& paths, std::span<const ImageSize> sizes) {
    if (paths.empty() || sizes.size() != paths.size())
        return kStitchFailed;
    // Old and new pictures are judged together, since each must fit the whole album. The lists of
    // the bridge grow only after the engine has agreed, so a failure leaves them as they were.
    std::vector<ImageSize> allSizes = sizes_;
    allSizes.insert(allSizes.end(), sizes.begin(), sizes.end());
    if (!CheckPictureSizes(allSizes, false))
        return kStitchNoPicture;
    if (HasLongPath(paths)) {
        ShowMessageById(kStringPathTooLong, kIconError);
        return kStitchFailed;
    }
    const Work work(*this, {0, 100}, paths, sizes);
    const auto count = static_cast<int32_t>(paths.size());
    if (const int32_t code =
            work.Result(MosAppendImages(stitch_, count, BlockOf(paths).data(), sizes.data())))
        return code;
    paths_.insert(paths_.end(), paths.begin(), paths.end());
    sizes_ = std::move(allSizes);
    return kStitchDone;
}

bool CStitchBridge::HasMetSilentDisk() const {
    return lastLoadError_ == PictureSupply::kDiskIsSilent;
}

bool CStitchBridge::DeleteImage(std::u16string_view path) {
    // For an unknown path the search ends one past the last picture, which makes the index equal
    // to the count.
    const auto index = static_cast<int32_t>(std::ranges::find(paths_, path) - paths_.begin());
    if (index == PictureCount())
        return false;
    if (const int32_t code = MosDeleteImages(stitch_, 1, &index)) {
        ReportError(code);
        return false;
    }
    paths_.erase(paths_.begin() + index);
    sizes_.erase(sizes_.begin() + index);
    // With the last picture the results and the saved lines go too.
    if (paths_.empty())
        FreeBuffers();
    return true;
}

bool CStitchBridge::AdjustOrder(const PathList& paths) {
    const std::vector<char16_t> block = BlockOf(paths);
    // The engine is asked only when the list holds exactly the present paths, in whatever order;
    // one missing, added or doubled is refused.
    if (!std::ranges::is_permutation(paths, paths_) || MosAdjustOrder(stitch_, block.data()) != 0)
        return false;
    FollowOrder(block, paths.size());
    return true;
}

std::u16string CStitchBridge::GetPath(int32_t index) const {
    return index >= 0 && index < PictureCount() ? paths_[index] : std::u16string();
}

// ---- Stitching

void CStitchBridge::TurnCropOver(HeapDib result) {
    // Changes the engine's rows, counted from the bottom, into rows from the top. In a result 500
    // high, top 20 and bottom 470 become 30 and 480. It must run once for each new crop, as a
    // second run would undo it.
    const int32_t height = DibSize(result).cy;
    crop_ = {crop_.left, height - crop_.bottom, crop_.right, height - crop_.top};
}

HeapDib CStitchBridge::AutoStitch(int32_t* columns, int32_t* rows) {
    // The grid can have more cells than there are pictures: 2 x 2 with three pictures needs four
    // slots, the last one empty.
    std::vector<char16_t> block = BlockOf(paths_, std::max(*columns * *rows, 0));
    result_ = nullptr;
    overlaps_ = nullptr;
    seams_ = nullptr;
    savedLines_.clear();
    int32_t code;
    {
        const Work work(*this, {0, 40, 100}, paths_, sizes_);
        code = work.Result(MosAutoStitch(stitch_, kBackground, columns, rows, block.data(), &result_,
                                         &overlaps_, &overlapCount_, &seams_, &seamCount_, &crop_));
    }
    if (code != 0) {
        ReportError(code);
        return nullptr;
    }
    // Columns and rows may have shrunk by now, so pictures that the engine left out drop from the
    // lists as well.
    FollowOrder(block, size_t(*columns) * *rows);
    TurnCropOver(result_);
    return result_;
}

HeapDib CStitchBridge::AutoStyleStitch(PathList& paths, std::span<const ImageSize> sizes, int32_t* layout,
                                       int32_t* columns, int32_t* rows) {
    if (!TakePictures(paths, sizes))
        return nullptr;
    // The pictures go in as a single row, whatever the caller's grid was; layout, columns and rows
    // come back as the engine chose them.
    std::vector<char16_t> block = BlockOf(paths_);
    *columns = PictureCount();
    *rows = 1;
    int32_t code;
    {
        const Work work(*this, {0, 10, 20, 70, 100}, paths_, sizes_);
        code = work.Result(MosAutoStyleStitch(stitch_, kBackground, sizes_.data(), columns, rows,
                                              block.data(), layout, &result_, &crop_, &overlaps_,
                                              &overlapCount_, &seams_, &seamCount_));
    }
    if (code != 0) {
        ReportError(code);
        return nullptr;
    }
    FollowOrder(block, size_t(*columns) * *rows);
    paths = paths_;
    TurnCropOver(result_);
    return result_;
}

std::optional<std::pair<std::u16string, std::u16string>> CStitchBridge::DoubtfulPair() const {
    int32_t first = 0, second = 0;
    if (!MosGetDoubtfulPair(stitch_, &first, &second))
        return std::nullopt;
    return std::pair(FileNameOfPath(GetPath(first)), FileNameOfPath(GetPath(second)));
}

void CStitchBridge::ReleaseResultDib() {
    // Crop, overlaps and seams stay readable after this.
    MosReleaseResultDIB(stitch_);
    result_ = nullptr;
}

// ---- Corrections

HeapDib CStitchBridge::FineTune(MatchPointSet points, int32_t column, int32_t row, bool horizontal) {
    const Work work(*this, {0, 100}, paths_, sizes_);
    // The engine overwrites the crop and the overlaps, so both are copied beforehand. The copies
    // become the ones for RejectFineTune only when the call succeeds.
    const RECT crop = crop_;
    std::vector<RECT> overlaps(Overlaps().begin(), Overlaps().end());
    HeapDib result = nullptr;
    if (const int32_t code = MosFineTune(stitch_, &points, column, row, horizontal, &result, &overlaps_,
                                         &overlapCount_, &seams_, &seamCount_, &crop_)) {
        ReportError(work.Result(code));
        return nullptr;
    }
    cropBefore_ = crop;
    overlapsBefore_ = std::move(overlaps);
    TurnCropOver(result);
    return result_ = result;
}

void CStitchBridge::RejectFineTune() {
    ReleaseResultDib();
    crop_ = cropBefore_;
    // The overlaps now lie in the bridge's own vector, which holds until the next FineTune that
    // succeeds. That one copies them before it replaces the vector.
    overlaps_ = overlapsBefore_.data();
    overlapCount_ = static_cast<int32_t>(overlapsBefore_.size());
    seams_ = nullptr;
}

bool CStitchBridge::GetBestPoints(int32_t column, int32_t row, bool horizontal, MatchPointSet* points) {
    const Work work(*this, {0, 100});
    return MosGetBestPoints(stitch_, column, row, horizontal, points) == 0;
}

std::optional<bool> CStitchBridge::AutoMatch(int32_t column, int32_t row, bool horizontal, double scale,
                                             POINT inNeighbour, POINT* inPicture, const PathList& pair) {
    int32_t code;
    {
        // Declared before the Work, whose onReport refers to it, so that it is destroyed after it.
        LongWork waiting(kStringLoading);
        Work work(*this, {0, 100}, pair, sizes_);
        work.onReport = [&](int percent) { return waiting.MayGoOn(percent); };
        code = MosAutoMatch(stitch_, column, row, horizontal, scale, &inNeighbour, inPicture);
    }
    // Without a load error a failure means that no match was found, and the answer is false
    // without a message. A cancel ends here too; the caller has to ask LongWork about it.
    if (code == 0 || lastLoadError_ == 0)
        return code == 0;
    ReportError(code);
    return std::nullopt;
}

std::optional<HeapDib> CStitchBridge::AdjustPath(int32_t column, int32_t row, bool horizontal,
                                                 const SeamEdit& edit, bool preview, int32_t* changed,
                                                 uint16_t** seam) {
    const Work work(*this, {0, 100});
    const int32_t code =
        MosAdjustPath(stitch_, column, row, horizontal, &edit, preview, changed, seam, &result_);
    // Success is told by the optional itself and not by the handle inside.
    return code == 0 ? std::optional(result_) : std::nullopt;
}
