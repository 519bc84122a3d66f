// The panorama in the making: its pictures, the stitch that the engine holds, what the user has decided about
// it, and the finished picture. It outlives the pages; the main frame keeps it, and each page is given it.
//
// panorama_picture.cpp has the finished picture.
#pragma once

#include "app/shell/pictures/cached_picture.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CStitchBridge;
class CResultDoc;

enum class StitchMode { kAutomatic = 0, kHorizontal = 1, k360 = 2, kVertical = 3, kTile = 4 };

class Panorama {
public:
    Panorama();
    Panorama(const Panorama&) = delete;
    Panorama& operator=(const Panorama&) = delete;

    CStitchBridge& StitchSession() const { return *stitchSession_; }
    void SetStitchSession(std::shared_ptr<CStitchBridge> session) { stitchSession_ = std::move(session); }
    // The frame and the texts that lie over it.
    CResultDoc& ResultDoc() const { return *resultDoc_; }

    StitchMode GetStitchMode() const { return stitchMode_; }
    void SetStitchMode(StitchMode mode) { stitchMode_ = mode; }
    // Whether the upright ones of the pages that have two forms serve it.
    bool IsVertical() const;

    // Whether it has changes that no picture file holds.
    bool IsModified() const { return isModified_; }
    void SetModified(bool modified);
    // For the main view, whose status line may still say that it was saved.
    std::function<void()> onModified = [] {};
    // For what the user may still give up: a preview, a frame, corrections. The answer of before then holds
    // again.
    void BeginTrial() { wasModified_ = isModified_; }
    void NoteTrial(bool hasChanges) { SetModified(hasChanges || wasModified_); }
    // Before it goes: asks about such changes. `save` answers false when the user changed their mind or it
    // failed; then, and after a cancel, the panorama stays.
    bool MayBeDropped(const std::function<bool()>& save);

    // The paths of the source pictures, in the order of the album.
    const std::vector<std::u16string>& GetPictureList() const { return pictures_; }
    void SetPictureList(std::vector<std::u16string> paths) { pictures_ = std::move(paths); }

    // The picture whose tags go into an export. Unless it was opened as the result itself, the other source
    // pictures may stand in for it.
    void SetSourcePath(std::u16string path) { sourcePath_ = std::move(path); }
    const std::u16string& SourcePath() const { return sourcePath_; }
    bool IsOpenedPicture() const { return isOpenedPicture_; }

    // Dots per inch.
    void SetOutputResolution(int horizontal, int vertical) { outputResolution_ = {horizontal, vertical}; }
    SIZE OutputResolution() const { return outputResolution_; }

    // ---- The finished picture: a stitch, or a picture that was opened. What answers false or null has told
    // the user why, and changed nothing.

    // Also after corrections: a crop frame that the user has moved then stays, as far as it fits. `turn` is
    // the fullTurn.
    bool TakeStitch(CachedPicture stitch, const RECT& crop, int turn);
    bool TakeOpened(CachedPicture opened, const std::u16string& path, SIZE resolution);
    void Drop();

    // Ready to be shown. Null while there is none, or its seams are corrected.
    ZelObject Picture() const { return finished_.picture; }
    // For the page that shows it: it is another one, or was edited or cropped.
    std::function<void()> onPictureChanged = [] {};

    RECT CropFrame() const;
    void MoveCropFrame(const RECT& frame);
    bool IsCropped() const { return finished_.crop.isOn; }
    void SetCropped(bool cropped);
    // What lies in the frame, or all of it.
    RECT KeptPart() const { return KeptPartOf(Picture()); }
    RECT KeptPartOf(ZelObject picture) const;
    // The same for the picture and the crop with which TakeStitch would be called.
    RECT KeptPartOf(ZelObject corrected, const RECT& crop) const;

    // As StraightenPicture does it. The frame keeps clear of the black corners.
    void Straighten(int angle);
    // After its pixels were changed in place.
    void NoteEdit();
    bool IsEdited() const { return finished_.isEdited; }
    // Picture and frame as they came.
    bool CanRestore() const;
    void Restore();

    // The picture as it was stitched, whose seams the caller corrects. The edited one is put aside until
    // TakeStitch takes its place, or DropCorrections brings it back. After that they may still go on.
    ObjectRef BeginCorrections();
    // What DropCorrections would bring back.
    ObjectRef LoadUncorrected();
    bool DropCorrections();

    bool isGivenUp = false;         // the user has agreed that it goes, and no page asks again
    bool isAutomaticLayout = false; // the last stitch found its arrangement itself
    int fullTurn = 0;               // how many columns of the result make one; 0 when nobody knows
    int alignmentLevel = 0;
    int tileColumns = 0; // of a grid

private:
    struct Crop {
        RECT frame = {};
        RECT first = {};      // as it came: no black edge lies in it
        bool isMoved = false; // by the user
        bool isOn = true;
    };
    struct Finished {
        CachedPicture asItCame;
        ObjectRef picture;
        Crop crop;
        CachedPicture putAside = {};
        bool isEdited = false;       // its pixels are no longer those that came
        bool isRetouched = false;    // by more than turns
        std::vector<int> turns = {}; // the angles by which it was straightened since
        // The crop frame before the turn, and what that made of it. After several turns the second is empty.
        RECT frameBefore = {}, frameAfter = {};
        // While nothing but the frame has changed since the panorama had no change to lose: where it was
        // then.
        std::optional<RECT> savedFrame = {};
    };
    bool Finish(CachedPicture written, const Crop& crop);
    bool TakeTurnsBack();
    Crop CropFollowing(const RECT& crop) const;
    void NotePicture(bool isModified);

    Finished finished_;
    bool isPortrait_ = false;

    // Shared pointers, because the shell deletes these two without knowing their classes.
    std::shared_ptr<CStitchBridge> stitchSession_;
    std::shared_ptr<CResultDoc> resultDoc_;
    StitchMode stitchMode_ = StitchMode::kAutomatic;
    bool isModified_ = false, wasModified_ = false;
    std::vector<std::u16string> pictures_;
    std::u16string sourcePath_;
    bool isOpenedPicture_ = false;
    SIZE outputResolution_ = {300, 300};
};
