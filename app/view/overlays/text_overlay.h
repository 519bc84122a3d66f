// Shows the texts of the document over a picture: layer i of the overlay is item i - 1. Where it is editable,
// the current one has a frame and can be dragged.
#pragma once

#include "app/view/overlays/crop_marquee.h"
#include "app/view/overlays/image_overlay.h"
#include "app/view/overlays/result_document.h"

class CTextOverlay : public CDocObserver, public CImageOverlay {
public:
    ~CTextOverlay() override;

    // To the document, and to its own image control. SetTag names the control of the picture underneath.
    using CDocObserver::Attach;
    using CDocObserver::Detach;
    using CImageOverlay::Detach;
    void Attach(const ImageControl& control) override;
    void SetEditable(bool editable) { editable_ = editable; }

    bool SetOffset(int32_t x, int32_t y) override;
    bool SetScale(int32_t numerator, int32_t denominator) override;
    // Begins anew from the document. From here on the placeholder text is shown, or not.
    void RebuildLayers(bool showPlaceholder);
    // Draws the layers that there are anew.
    void Refresh();

    // The page hands these on, before its image control gets them. During a drag that control holds the
    // pointer.
    bool OnButtonDown(uint32_t keys, POINT point) override;
    bool OnMouseMove(uint32_t keys, POINT point) override;
    bool OnButtonUp(uint32_t keys, POINT point) override;
    int32_t HitTestItem(POINT point) const override;
    bool IsDragging() const;
    bool HasMovedText() const; // in the drag
    // The control underneath has lost the mouse.
    void GiveUpDrag();

private:
    static intptr_t OnTimer(ZelObject control, uint32_t code, intptr_t param, intptr_t user);
    void OnItemAdded() override;
    void OnItemRemoved() override;
    void OnItemReplaced() override;
    void OnItemMoved() override;
    void OnCurrentItemChanged() override;

    void AddItemLayer(int32_t layer);
    void RemoveItemLayer(int32_t layer);
    void ReplaceItemLayer(int32_t layer);
    bool IsCovered(int32_t index) const;
    void RefreshPlaceholders();
    ObjectRef RenderItemLayer(int32_t layer) const;
    RECT LayerRect(int32_t layer) const;
    void SyncCanvasSize();
    void ShowSelection();
    void Redraw();

    CCropMarquee selection_;
    bool editable_ = false;
    bool showsPlaceholder_ = true;
    bool isPressed_ = false;
    TextItem pressedItem_;
    POINT press_ = {}; // in pixels of the picture
};

// Whether the item only says where a text could stand. It is neither saved nor printed.
bool IsPlaceholder(const TextItem& item);
