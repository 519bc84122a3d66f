// The view all around. It turns for as long as the button is held, the faster the further the pointer was
// dragged.
#pragma once

#include "app/result/full_screen/cylinder_projection.h"
#include "app/result/full_screen/screen_view.h"
#include "app/view/image_controls.h"

#include <memory>
#include <optional>

// The rows of a picture as CylinderProjection reads them.
struct CylinderSource {
    SIZE size = {};
    int32_t fullTurn = 0; // see CylinderProjection
    std::unique_ptr<uint8_t[]> rows;
};

// Without rows when there is no memory for them.
CylinderSource CylinderSourceOf(ZelObject picture, int32_t fullTurn);

// It shows for as long as it exists.
class CPanoViewer360 final : public CScreenView {
public:
    CPanoViewer360(ZelObject root, CylinderSource source);
    ~CPanoViewer360() override;

    void Resize() override;
    bool CanZoomIn() const override;
    bool CanZoomOut() const override;
    void ZoomStep(int direction) override;
    void StopTurning();

private:
    static int OnImageControlNotify(ZelObject control, uint32_t code, intptr_t a, intptr_t b, intptr_t user);
    static intptr_t OnTimer(ZelObject control, uint32_t code, intptr_t param, intptr_t user);
    void OnPointer(uint32_t code, POINT point);
    void SetDirectionCursor() const;
    void RenderView();

    ObjectRef container_;
    ImageControl control_;
    CylinderSource source_;
    ObjectRef picture_; // what the control shows
    std::vector<uint8_t> output_;
    std::optional<CylinderProjection> projection_;
    double zoom_ = 1;
    POINT at_;         // see CylinderProjection::Render
    POINT speed_ = {}; // added to that sixty times a second
    POINT press_ = {};
};
