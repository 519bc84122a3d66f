// The finished panorama, or a picture that was opened: to look at, to crop, straighten and brighten, and to
// take on to saving, printing, the frame or the seams. The picture as it came lies in the cache, so that
// every edit can be taken back.
//
// result_page.cpp has the controls, keys and menu, result_pictures.cpp the picture and its files,
// result_ways.cpp the ways to other pages, and result_modes.cpp straightening and brightness.
#pragma once

#include "app/result/page/page_popup.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/view/picture_view.h"

#include <optional>
#include <string>
#include <vector>

class LongWork;

class CResultPage final : public CSubLayout, public CSkinEventTarget, public ResultPageInterface {
public:
    CResultPage(Panorama& panorama, ZelObject parent, const char16_t* layout);
    ~CResultPage() override;

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override;
    void LimitMenu(MenuState& menu) const override;
    std::optional<bool> SaveResult() override { return ExportResult(); }
    void StepTowardsStart() override { OnStartOver(); }

    bool SetResultDib(HeapDib dib) override;
    bool SaveResultFile(ZelObject picture) override;
    void SetCropRect(const RECT& rect) override;
    void FollowCropRect(const RECT& rect) override;
    bool LoadResult(bool asItCame) override;
    void PublishModified(bool modified) override;
    void EnableBackAndFineTune(bool enabled) override;
    void ReleaseAll() override;
    void OnFineTune() override;
    bool ExportCorrected(ZelObject picture, const RECT& crop) override;

    // What lies in the crop frame. Its layer shares the pixels of the page's picture: it may be moved, and
    // the picture may get another size and more layers, but it is not drawn into.
    ObjectRef GetOutputPicture();
    // Asks where, and saves. True when the file is written.
    bool ExportResult();

private:
    enum class Mode { kNone, kStraighten, kBrightness };

    void BindDefaults() override;
    void UpdateControls();
    bool OnKey(WPARAM key);
    void CropModeOn();
    void CropModeOff();
    void OnCropMoved(const RECT& before);
    RECT CurrentCrop() const;
    RECT KeptCrop(const RECT& rect) const;
    RECT OrWhole(const RECT& rect) const;

    void ShowPicture(ObjectRef picture);
    bool PutPictureAside();
    ObjectRef LoadCacheFile(const std::u16string& path);

    bool MayDropResult();
    void OnStartOver();
    void OnBack();
    void OnRestore();
    void OnOpenPicture();
    void OnFrame();
    void OnPrint();
    void OnFullScreen();

    void OnModeBox(Mode mode, ZelObject box);
    void LeaveMode(bool apply);
    void NotePreview(bool changesPicture);
    void MarkEdited();
    void EnterStraightenMode();
    void LeaveStraightenMode(bool apply);
    void KeepCropClean();
    void SetStraightenAngle(int angle);
    void BuildStraightenPreview();
    void EnterBrightnessMode();
    void LeaveBrightnessMode(bool apply);
    void ApplyQuickSharpen();
    void ApplyOperation(uint32_t operation, const void* parameters);

    ObjectRef picture_;
    ObjectRef written_; // what the Result file holds, from writing it to LoadResult
    // Empty while there is no such file.
    std::u16string resultPath_;
    std::u16string tempPath_;

    CPictureView view_;
    CCropMarquee marquee_; // attached while the crop is on
    RECT cropRect_ = {};
    RECT resetCropRect_ = {};
    bool isCropMoved_ = false;
    // While nothing but the frame has changed since the panorama had no change to lose: where it was then.
    std::optional<RECT> savedCrop_;
    bool backAllowed_ = false; // it is a stitch, not an opened picture
    bool isEdited_ = false;    // its pixels are no longer those of the Result file
    std::vector<int> turns_;   // the angles by which it was straightened since

    Mode mode_ = Mode::kNone;
    CPagePopup popup_;
    bool cropWasOn_ = false;
    bool wasModified_ = false; // the panorama, before the mode
    ObjectRef reducedPicture_;
    ObjectRef referenceLines_;
    int straightenAngle_ = 0; // tenths of a degree, clockwise
    int brightness_ = 0;
    int contrast_ = 0;
    LongWork* operationWork_ = nullptr; // while an operation is applied
};
