// The panorama in the making: its pictures, the stitch that the engine holds, and what the user has decided
// about it. It outlives the pages; the main frame keeps it, and each page is given it.
#pragma once

#include "platform/types.h"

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
    // Before it goes: asks about such changes. `save` answers false when the user changed their mind or it
    // failed; then, and after a cancel, the panorama stays.
    bool MayBeDropped(const std::function<bool()>& save);

    // The paths of the source pictures, in the order of the album.
    const std::vector<std::u16string>& GetPictureList() const { return pictures_; }
    void SetPictureList(std::vector<std::u16string> paths) { pictures_ = std::move(paths); }
    // Nothing when their disk doesn't answer.
    std::optional<bool> AllPicturesExist() const;

    // The picture whose tags go into an export. Unless it was opened as the result itself, the other source
    // pictures may stand in for it.
    void SetSourcePath(std::u16string path, bool isOpenedPicture) {
        sourcePath_ = std::move(path);
        isOpenedPicture_ = isOpenedPicture;
    }
    const std::u16string& SourcePath() const { return sourcePath_; }
    bool IsOpenedPicture() const { return isOpenedPicture_; }

    // Dots per inch.
    void SetOutputResolution(int horizontal, int vertical) { outputResolution_ = {horizontal, vertical}; }
    SIZE OutputResolution() const { return outputResolution_; }

    bool isGivenUp = false;         // the user has agreed that it goes, and no page asks again
    bool isAutomaticLayout = false; // the last stitch found its arrangement itself
    bool isPortraitResult = false;  // taller than wide
    int fullTurn = 0;               // how many columns of the result make one; 0 when nobody knows
    int alignmentLevel = 0;
    int tileColumns = 0; // of a grid

private:
    // Shared pointers, because the shell deletes these two without knowing their classes.
    std::shared_ptr<CStitchBridge> stitchSession_;
    std::shared_ptr<CResultDoc> resultDoc_;
    StitchMode stitchMode_ = StitchMode::kAutomatic;
    bool isModified_ = false;
    std::vector<std::u16string> pictures_;
    std::u16string sourcePath_;
    bool isOpenedPicture_ = false;
    SIZE outputResolution_ = {300, 300};
};
