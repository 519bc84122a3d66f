// The finished picture of the panorama: its crop and edits, and the way to its seams and back.
#include "app/shell/frame/panorama.h"

#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/straightening.h"
#include "platform/rects.h"

#include <numeric>

namespace {

ObjectRef LoadToShow(CachedPicture& from) {
    LongWork work(kStringLoading);
    ObjectRef picture = from.Load();
    work.PrepareToShow(picture);
    return picture;
}

// The part of the frame that lies in the picture, or everything.
RECT FrameIn(ZelObject picture, const RECT& frame) {
    // A frame that misses the picture, an empty one included, stands for the whole: in a picture
    // of 400 by 300, {} gives {0, 0, 400, 300}.
    const RECT whole = RectAt({}, PictureSize(picture)), inside = Intersect(frame, whole);
    return IsEmpty(inside) ? whole : inside;
}

} // namespace

// ---- A new one

bool Panorama::Finish(CachedPicture written, const Crop& crop) {
    // Loaded before anything is exchanged, so that a failed load leaves the old picture, crop and
    // edits in place.
    ObjectRef picture = LoadToShow(written);
    if (!picture)
        return false;
    // The turns, the saved frame and the marks of editing all begin anew with the new picture. The
    // old set lives on in last, so that its file can be deleted aside.
    Finished last = std::exchange(finished_, {std::move(written), std::move(picture), crop});
    LongWork(kStringLoading).RunAside([&] { last.asItCame = {}; }); // a large file takes its time to go
    const SIZE size = PictureSize(Picture());
    // A square picture counts as landscape.
    isPortrait_ = size.cy > size.cx;
    return true;
}

bool Panorama::TakeStitch(CachedPicture stitch, const RECT& crop, int turn) {
    // The crop is worked out from the old finished_ before Finish replaces it. In this way a frame
    // that the user moved lives through corrections.
    if (!Finish(std::move(stitch), CropFollowing(crop)))
        return false;
    fullTurn = turn;
    isOpenedPicture_ = false;
    NotePicture(true);
    return true;
}

bool Panorama::TakeOpened(CachedPicture opened, const std::u16string& path, SIZE resolution) {
    // With an empty crop, FrameIn takes the whole picture. The stitch mode below must wait for
    // Finish, which sets isPortrait_.
    if (!Finish(std::move(opened), {}))
        return false;
    stitchMode_ = isPortrait_ ? StitchMode::kVertical : StitchMode::kHorizontal;
    fullTurn = 0;
    sourcePath_ = path;
    isOpenedPicture_ = true;
    outputResolution_ = resolution;
    NotePicture(false);
    return true;
}

void Panorama::Drop() {
    finished_ = {};
    NotePicture(false);
}

void Panorama::NotePicture(bool isModified) {
    // The frame remembered by MoveCropFrame belonged to the state before. With it gone, moving the
    // frame back can't hide a change of the pixels.
    finished_.savedFrame.reset();
    SetModified(isModified);
    onPictureChanged();
}

// ---- Crop

RECT Panorama::CropFrame() const {
    return FrameIn(Picture(), finished_.crop.frame);
}

RECT Panorama::KeptPartOf(ZelObject picture) const {
    return FrameIn(picture, IsCropped() ? finished_.crop.frame : RECT{});
}

RECT Panorama::KeptPartOf(ZelObject corrected, const RECT& crop) const {
    // The same rule as in TakeStitch, so what is kept here is what would be kept if these
    // corrections were taken.
    return FrameIn(corrected, IsCropped() ? CropFollowing(crop).frame : RECT{});
}

// One that held a black edge before is meant to.
Panorama::Crop Panorama::CropFollowing(const RECT& crop) const {
    const auto& [frame, first, isMoved, isOn] = finished_.crop;
    // Clean means that the frame lay within the first crop. Then it is cut to the new one: {20,
    // 20, 300, 200} with a new crop of {30, 10, 390, 290} becomes {30, 20, 300, 200}. A frame that
    // reached outside stays as it is, and one that was not moved, or of which nothing is left,
    // gives way to the new crop.
    const bool wasClean = AreEqual(Intersect(frame, first), frame);
    const RECT kept = wasClean ? Intersect(frame, crop) : frame;
    return {isMoved && !IsEmpty(kept) ? kept : crop, crop, isMoved, isOn};
}

void Panorama::SetCropped(bool cropped) {
    finished_.crop.isOn = cropped;
    onPictureChanged();
}

void Panorama::MoveCropFrame(const RECT& frame) {
    // Remembered at the first move away from the unmodified state, so that a move back to this
    // frame makes the picture unmodified again. When the pixels are what changed, there is no such
    // frame, and each move leaves it modified.
    if (!isModified_)
        finished_.savedFrame = CropFrame();
    finished_.crop.frame = frame;
    finished_.crop.isMoved = true;
    SetModified(!finished_.savedFrame || !AreEqual(*finished_.savedFrame, CropFrame()));
    onPictureChanged();
}

// ---- Edits

bool Panorama::TakeTurnsBack() {
    ObjectRef first = finished_.asItCame.Load();
    if (!first)
        return false;
    // Read while the turned picture is still in place, since CropFrame cuts the frame to the
    // current one.
    const RECT frame = CropFrame();
    // A frame untouched since a single turn gets its old value back exactly, instead of one
    // calculated backwards with its rounding. The caller has to report the change.
    finished_.crop.frame = AreEqual(frame, finished_.frameAfter)
                               ? finished_.frameBefore
                               : CropAfterTurns(frame, PictureSize(first),
                                                FrameIn(first, finished_.crop.first), finished_.turns, {});
    finished_.picture = std::move(first);
    finished_.turns.clear();
    finished_.isEdited = false;
    return true;
}

void Panorama::Straighten(int angle) {
    LongWork work(kStringStraightening);
    // Each turn cuts corners off, so a further one begins anew where it can.
    const int sum = std::accumulate(finished_.turns.begin(), finished_.turns.end(), angle);
    // After turns of 30 and 50, the original is turned once by 80, if that is within the limit. A
    // retouched picture is turned as it is, since going back to the original would lose the
    // retouching.
    if (!finished_.turns.empty() && !finished_.isRetouched && std::abs(sum) <= kLargestStraightenAngle) {
        if (!TakeTurnsBack())
            return onPictureChanged();
        angle = sum;
    }
    // Turns that cancel out, such as 30 and -30, end here: TakeTurnsBack has already put the
    // original in place.
    if (angle == 0) {
        work.PrepareToShow(Picture());
        return NotePicture(true);
    }
    // Moved out of its field, so that the field holds no second reference while the turned picture
    // takes over.
    ObjectRef picture = std::exchange(finished_.picture, {});
    bool isTurned = false;
    work.RunAside([&] {
        ObjectRef turned = StraightenPicture(picture, 1, angle);
        isTurned = turned.Get();
        if (!isTurned)
            return;
        // The first picture goes before the third is made.
        picture = std::move(turned);
        if (ObjectRef flat = FlattenOnBlack(picture))
            picture = std::move(flat);
    });
    work.PrepareToShow(picture);
    finished_.picture = std::move(picture);
    // The picture that went in is back in its field, and no turn is recorded.
    if (!isTurned)
        return onPictureChanged();
    const std::vector<int> before = finished_.turns;
    finished_.turns.push_back(angle);
    finished_.frameBefore = CropFrame();
    finished_.crop.frame = CropAfterTurns(finished_.frameBefore, PictureSize(Picture()),
                                          FrameIn(Picture(), finished_.crop.first), before, finished_.turns);
    // Set after a first turn only. After a second, frameBefore is the frame between the two, so
    // frameAfter stays empty, which no frame from CropFrame equals.
    finished_.frameAfter = before.empty() ? CropFrame() : RECT{};
    finished_.isEdited = true;
    NotePicture(true);
}

void Panorama::NoteEdit() {
    // The second mark keeps Straighten from starting again at the original.
    finished_.isEdited = finished_.isRetouched = true;
    NotePicture(true);
}

bool Panorama::CanRestore() const {
    return IsEdited() || !AreEqual(CropFrame(), FrameIn(Picture(), finished_.crop.first));
}

void Panorama::Restore() {
    const RECT first = finished_.crop.first;
    if (!IsEdited()) {
        MoveCropFrame(first);
        // MoveCropFrame has just marked the frame as moved by the user. Without this, the next
        // stitch would keep it instead of taking its own crop.
        finished_.crop.isMoved = false;
        return SetCropped(true);
    }
    const LongWork work(kStringUpdating);
    if (ObjectRef picture = LoadToShow(finished_.asItCame)) {
        // Only reached once the original is loaded, so a failure keeps the edits. An opened
        // picture is unmodified again, a stitch is not.
        finished_ = {std::move(finished_.asItCame), std::move(picture), {first, first}};
        NotePicture(!isOpenedPicture_);
    }
}

// ---- Correcting its seams

ObjectRef Panorama::BeginCorrections() {
    ObjectRef stitched = finished_.picture;
    // Corrections start from the stitch, so an edited picture is first written to a file of its
    // own. An empty putAside means that the stitch didn't load or the file wasn't written; the
    // edited picture is still in place then.
    if (IsEdited()) {
        stitched = LoadToShow(finished_.asItCame);
        if (stitched)
            finished_.putAside = CachedPicture(finished_.picture, u"Temp.BMP");
        if (!finished_.putAside)
            return {};
        finished_.putAside.KeepOnlyFile();
    }
    // Let go only after it is safely in a file or known to be the stitch itself. The crop and the
    // list of turns stay for DropCorrections.
    finished_.picture.Reset();
    BeginTrial();
    onPictureChanged();
    return stitched;
}

ObjectRef Panorama::LoadUncorrected() {
    return LoadToShow(IsEdited() ? finished_.putAside : finished_.asItCame);
}

bool Panorama::DropCorrections() {
    // A failed load leaves putAside alone, so this can be called again. Its file goes once the
    // picture is back.
    if (!finished_.picture) {
        finished_.picture = LoadUncorrected();
        if (!finished_.picture)
            return false;
        finished_.putAside = {};
    }
    NotePicture(wasModified_);
    return true;
}
