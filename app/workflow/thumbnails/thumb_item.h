// One picture in an album. It outlives the cell ("Thumbnail_view.vui") that shows it while it is in view.
#pragma once

#include "app/shell/windows/control_name.h"
#include "app/workflow/thumbnails/thumb_loader.h"

#include <functional>

enum LabelSide : int32_t { kLabelLeft = 0, kLabelRight = 1, kLabelTop = 2, kLabelBottom = 3, kLabelNone = 4 };

// What frame and label add to the size of a thumbnail, in pixels of the screen.
SIZE CellMargin(LabelSide side);

class CThumbItem {
public:
    CThumbItem() = default;
    CThumbItem(const CThumbItem&) = delete;
    CThumbItem& operator=(const CThumbItem&) = delete;
    ~CThumbItem() { SetElement(nullptr); }

    // The entry stays its owner's.
    void SetEntry(PictureEntry* entry) { entry_ = entry; }
    PictureEntry* GetEntry() const { return entry_; }
    // Called when the cell's check box has changed the selection.
    void SetOwnerView(std::function<void()> onSelectionChanged) {
        onChecked_ = std::move(onSelectionChanged);
    }

    // Null when the cell goes.
    void SetElement(ZelObject cell);
    ZelObject GetElement() const { return cell_; }

    void SetPicture(ZelObject picture);
    ZelObject GetPicture() const { return picture_; }

    // A picture that can't be read is neither selected nor current.
    void SetSelected(bool selected);
    void SetCurrent(bool current);
    bool IsSelected() const { return selected_ && state_ != kThumbError; }
    bool IsCurrent() const { return current_ && state_ != kThumbError; }

    bool IsUnreadable() const { return state_ == kThumbError; }
    void SetState(ThumbState state);
    // With a picture: whether it is large enough for the cell, or for a wanted size.
    ThumbState GetState();
    ThumbState GetState(SIZE wanted) const;

    // In pixels of the screen.
    void SetCellSize(SIZE size);
    SIZE GetCellSize() const { return cellSize_; }
    // Whether the frame takes the picture's shape, or fills the cell.
    void SetFit(bool fit) { fit_ = fit; }
    // Whether a point of the cell lies on the picture.
    bool HitTest(POINT point) const;

    void SetLabelSide(LabelSide side);
    void SetLabel(std::u16string_view text);

private:
    static intptr_t OnCheckBox(ZelObject box, uint32_t code, intptr_t param, intptr_t item);

    void ShowPart(ControlName name, bool shown) const;
    bool ShowsPicture() const { return state_ == kThumbReady || state_ == kThumbReduced; }
    bool IsSmallerThanFile(SIZE size) const;
    void ShowPicture();
    void UpdateMarks();
    void UpdateTooltip();

    PictureEntry* entry_ = nullptr;
    std::function<void()> onChecked_;
    ObjectRef picture_;
    ObjectRef cell_;
    SIZE cellSize_{};
    ThumbState state_ = kThumbWaiting;
    LabelSide labelSide_ = kLabelNone;
    bool selected_ = false, current_ = false, fit_ = true;
};
