// The flat view of the full screen: zoomed in fixed steps and moved by hand or with the navigator.
#pragma once

#include "app/result/full_screen/screen_view.h"
#include "app/view/preview_control.h"

constexpr int kLastZoomStep = 16;
constexpr int kActualZoomStep = 8;
constexpr int kSmallActualZoomStep = -1; // the same for a picture that is smaller than the screen
constexpr int32_t kZoomStepDenominator = 10000;

// From the fit at step 0 to twice the actual size, or to twice the fit of a small picture.
int32_t ZoomOfStep(int step, double fit);

// It shows for as long as it exists.
class CFullScreenView final : public CScreenView {
public:
    CFullScreenView(ZelObject root, ZelObject picture);
    ~CFullScreenView() override;

    void Resize() override { SetStep(step_); }
    bool CanZoomIn() const override { return step_ < kLastZoomStep; }
    bool CanZoomOut() const override { return step_ > 0; }
    void ZoomStep(int direction) override;

    bool IsFitted() const { return step_ == 0; }
    bool IsActualSize() const { return step_ == ActualStep(); }
    void ShowActualSize(bool actual) { SetStep(actual ? ActualStep() : 0); }
    // The pointer gets the shape that it has over the picture.
    void PointerMoved();
    void SyncNavigator();

private:
    static int OnImageControlNotify(ZelObject control, uint32_t code, intptr_t a, intptr_t b, intptr_t user);
    void SetStep(int step);
    double Fit() const;
    int ActualStep() const { return Fit() < 1 ? kActualZoomStep : kSmallActualZoomStep; }

    ImageControl control_;
    ObjectRef picture_;
    CPreviewControl navigator_;
    int step_ = 0;
};
