// Private: a picture in a rectangle of a window, at a zoom and a scroll position.
//
// Zoomed picture coordinates are the picture's times the zoom. The scroll position is the one that lies at
// the view's corner.
#pragma once

#include "imaging/document/picture.h"

class CViewCache;

class CView final : public CPictureView {
public:
    explicit CView(HWND window) : window(window) {}
    ~CView() override;

    // ---- What the picture says

    void Notify(int32_t code, const void* data) override;
    void InsertVisibility(int32_t position) override;
    void RemoveVisibility(int32_t position) override;
    void LeavePicture() override { Show(nullptr); }

    // ---- Coordinates

    POINT ToPicture(POINT point) const; // from view coordinates
    POINT ToView(POINT point) const;
    RECT ToPicture(const RECT& area) const;
    RECT ToView(const RECT& pictureRect) const;
    RECT Bounds() const { return {0, 0, WidthOf(rect), HeightOf(rect)}; }

    CPicture* Picture() const { return Find<CPicture>(picture); }
    CViewCache* Cache() const;
    CViewCache& EnsureCache();

    RECT rect{}; // in the window
    ZoomFactor zoom{1, 1};
    POINT scroll{};
    HWND window;
    BlockRecord* background = nullptr; // owned; null for the checker tile
    int32_t isTransparent = 0;
    int32_t isColorManaged = 1;
    int32_t quality = 1;             // 0 to 2
    std::vector<int32_t> visibility; // LayerVisibility of each layer
    int32_t outlinePhase = 0;        // 0 to 7

protected:
    int32_t SetField(int32_t id, const void* buffer, int32_t size) override;
    int32_t GetField(int32_t id, void* buffer, int32_t size) override;

private:
    void Show(ZelPicture* newPicture);

    ZelPicture* picture = nullptr;
    ZelPicture* cache = nullptr; // owned
};
