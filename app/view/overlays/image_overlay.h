// Marks, lines and texts over a picture. They are the layers of a second, transparent image control that lies
// over the picture's own and follows its zoom and scrolling.
#pragma once

#include "app/view/image_controls.h"

#include <span>

class CImageOverlay {
public:
    CImageOverlay() = default;
    CImageOverlay(const CImageOverlay&) = delete;
    CImageOverlay& operator=(const CImageOverlay&) = delete;
    virtual ~CImageOverlay();

    // `point` is in view pixels. True when the overlay took the input.
    virtual bool OnButtonDown(uint32_t /*keys*/, POINT /*point*/) { return false; }
    virtual bool OnButtonUp(uint32_t /*keys*/, POINT /*point*/) { return false; }
    virtual bool OnMouseMove(uint32_t /*keys*/, POINT /*point*/) { return false; }

    // The topmost layer at a view point, counted from 1; 0 when there is none.
    virtual int32_t HitTestItem(POINT point) const;
    int32_t ItemCount() const;

    // Makes an image control the overlay's own: at 1:1, without scroll bars, and letting the pointer through.
    virtual void Attach(const ImageControl& control);
    // Drops the picture with all items. The control stays.
    void Detach();
    const ImageControl& GetControl() const { return control_; }

    // The picture of the items. The overlay keeps it and the control shows it; null when there is none.
    ZelObject GetPicture() const { return picture_; }
    void SetPicture(ObjectRef picture);
    // Makes it as large as the control. True when it was not.
    bool FitPicture();
    // After its layers have changed.
    void Redraw();

    // The image control of the picture underneath.
    void SetTag(const ImageControl& control) { tag_ = control; }
    const ImageControl& GetTag() const { return tag_; }

    // The scroll origin and the zoom of the picture underneath. True when they changed.
    virtual bool SetOffset(int32_t x, int32_t y);
    virtual bool SetScale(int32_t numerator, int32_t denominator);
    // Takes both from the control underneath.
    bool FollowTag();
    POINT Offset() const { return offset_; }
    int32_t ScaleNumerator() const { return numerator_; }
    int32_t ScaleDenominator() const { return denominator_; }

    POINT ImageToView(POINT point) const;
    POINT ViewToImage(POINT point) const;
    void ImageToView(std::span<POINT> points) const;
    void ViewToImage(std::span<POINT> points) const;

private:
    ImageControl control_;
    ObjectRef picture_;
    ImageControl tag_;
    POINT offset_{};
    int32_t numerator_ = 1, denominator_ = 1;
};
