/*
 * Keeps one layer for each text of the document, at the item's index plus one, in a picture drawn
 * over the image control. The document's notifications add, remove or replace single layers; a new
 * offset or scale renders them all again, as each is rendered for the part in view. Mouse input
 * picks an item by its layer and moves it through the document, so a drag comes back as a
 * notification and is drawn from there. Positions in items are pixels of the picture, those of
 * layers are pixels of the control.
 */
#include "app/view/overlays/text_overlay.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/base/strings.h"
#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/gdi_renderer.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

// Goes by the text alone: a text typed by the user counts too when it equals the string of the
// skin, whatever the case.
bool IsPlaceholder(const TextItem& item) {
    return SameIgnoringCase(item.text, GetSkinString(kStringPlaceholderText));
}

CTextOverlay::~CTextOverlay() {
    selection_.Detach();
    Send(GetControl(), kTimerStop);
    // The control holds this object as a bare pointer for OnTimer, so the handler has to go before
    // the object does.
    Send(GetControl(), kElementSetHandler);
}

void CTextOverlay::Attach(const ImageControl& control) {
    selection_.Detach();
    // Before the base class attaches, as GetControl still names the former control here; its timer
    // would otherwise go on calling this object.
    Send(GetControl(), kElementSetHandler);
    CImageOverlay::Attach(control);
    Send(control, kElementSetHandler, &OnTimer, Word(this));
}

bool CTextOverlay::SetOffset(int32_t x, int32_t y) {
    if (!CImageOverlay::SetOffset(x, y))
        return false;
    Refresh();
    return true;
}

bool CTextOverlay::SetScale(int32_t numerator, int32_t denominator) {
    if (!CImageOverlay::SetScale(numerator, denominator))
        return false;
    Refresh();
    return true;
}

// ---- Layers

void CTextOverlay::RebuildLayers(bool showPlaceholder) {
    showsPlaceholder_ = showPlaceholder;
    selection_.Detach();
    CImageOverlay::Detach();
    // Ascending, so that each layer is inserted right above the one before it.
    for (int32_t layer = 1; document_ && layer <= document_->ItemCount(); layer++)
        AddItemLayer(layer);
    Redraw();
}

void CTextOverlay::Refresh() {
    for (int32_t layer = 1; layer <= ItemCount(); layer++)
        ReplaceItemLayer(layer);
    SyncCanvasSize();
    Redraw();
}

void CTextOverlay::Redraw() {
    RedrawImageControl(GetControl());
    ShowSelection();
}

void CTextOverlay::AddItemLayer(int32_t layer) {
    // The first size is provisional: SyncCanvasSize sets the real one below, as soon as that is
    // not empty.
    if (!GetPicture()) {
        constexpr SIZE kFirstSize = {1024, 768};
        ObjectRef picture = ObjectRef::New(kClassPicture);
        Send(picture, kPictureCreate, 0, &kFirstSize);
        SetPicture(std::move(picture));
    }
    SyncCanvasSize();
    InsertLayer(GetPicture(), RenderItemLayer(layer), layer);
}

void CTextOverlay::RemoveItemLayer(int32_t layer) {
    ObjectRef::Take(Send(GetPicture(), kPictureRemoveLayer, layer));
}

void CTextOverlay::ReplaceItemLayer(int32_t layer) {
    // The timer may call after the item has gone. With no current item the layer would be 0, which
    // belongs to no text.
    if (layer < 1 || layer > ItemCount())
        return;
    RemoveItemLayer(layer);
    InsertLayer(GetPicture(), RenderItemLayer(layer), layer);
}

// A new text begins where the placeholder stands, and neither could be read with both there.
bool CTextOverlay::IsCovered(int32_t index) const {
    const auto boxOf = [this](int32_t i) {
        const TextItem& item = *document_->GetItem(i);
        // Measured at scale 1, in pixels of the picture, so the answer does not change with the
        // zoom.
        return RectAt({item.x, item.y}, CGdiRenderer::MeasureTextItem(item, 1));
    };
    for (int32_t above = index + 1; above < document_->ItemCount(); above++) {
        if (!IsEmpty(Intersect(boxOf(index), boxOf(above))))
            return true;
    }
    return false;
}

// Run after a change to any item, since that may cover a placeholder or leave it free.
void CTextOverlay::RefreshPlaceholders() {
    for (int32_t index = 0; index < document_->ItemCount(); index++) {
        if (IsPlaceholder(*document_->GetItem(index)))
            ReplaceItemLayer(index + 1);
    }
}

// An item that does not show keeps its place among the layers with one that is see-through.
ObjectRef CTextOverlay::RenderItemLayer(int32_t layer) const {
    const TextItem* item = document_ ? document_->GetItem(layer - 1) : nullptr;
    ObjectRef rendered;
    if (item && (!IsPlaceholder(*item) || (showsPlaceholder_ && !IsCovered(layer - 1)))) {
        const POINT corner = ImageToView(POINT{item->x, item->y});
        // The part of the text that is in view, counted from the text's own corner. With the
        // corner at (-40, 10) and a control of 300 by 200 it runs from (40, -10) to (340, 190).
        // What lies left of the view is cut off, so the layer moves by (0, 10) and not by -40.
        const RECT clip = RectAt({-corner.x, -corner.y}, SizeOf(GetControl()));
        rendered =
            CGdiRenderer::RenderTextItem(*item, double{1} * ScaleNumerator() / ScaleDenominator(), &clip);
        MoveLayerBy(rendered, std::max(corner.x, 0), std::max(corner.y, 0));
    }
    return rendered ? rendered : CreateCropMaskImage({0, 0, 1, 1}, {}, 0);
}

RECT CTextOverlay::LayerRect(int32_t layer) const {
    RECT rect = {};
    Send(Send(GetPicture(), kPictureGetLayer, layer), kLayerGetRect, 0, &rect);
    return rect;
}

// Texts end where the picture does.
void CTextOverlay::SyncCanvasSize() {
    const SIZE picture = PictureSize(ShownPictureOf(GetTag()));
    const POINT end = ImageToView(POINT{picture.cx, picture.cy});
    const SIZE room = SizeOf(GetControl());
    // If the picture ends at (1000, 500) in a control of 800 by 600, the canvas is 800 by 500. An
    // empty result leaves the old size.
    const SIZE size = {std::min(end.x, room.cx), std::min(end.y, room.cy)};
    if (size.cx > 0 && size.cy > 0)
        Send(GetPicture(), kPictureSetSize, 0, &size);
}

// Where its lines are thicker than a pixel they grow outwards, or they would cover the letters' edges.
void CTextOverlay::ShowSelection() {
    const RECT canvas = RectAt({}, PictureSize(GetPicture()));
    const RECT text = editable_ && document_ ? LayerRect(document_->CurrentItem() + 1) : RECT{};
    // An item that does not show has a layer of one pixel, and gets no frame.
    if (const RECT shown = Intersect(text, canvas); WidthOf(shown) <= 1 || HeightOf(shown) <= 1)
        return selection_.Detach();
    // Where Scaled(1) is 1 the frame stays on the layer's edge; where it is 2 it moves out by one
    // pixel.
    const int32_t reach = Scaled(1) - 1;
    selection_.Attach(GetControl(), Intersect(Inflated(text, reach, reach), canvas));
    selection_.SetFixed();
    selection_.SetPassive();
}

// ---- The document

void CTextOverlay::OnItemAdded() {
    AddItemLayer(document_->CurrentItem() + 1);
    RefreshPlaceholders();
    Redraw();
}

void CTextOverlay::OnItemRemoved() {
    // The item has already left the document, but the index is still its old one, and so the
    // layer's.
    RemoveItemLayer(document_->CurrentItem() + 1);
    RefreshPlaceholders();
    Redraw();
}

void CTextOverlay::OnItemReplaced() {
    ReplaceItemLayer(document_->CurrentItem() + 1);
    RefreshPlaceholders();
    Redraw();
}

// Moves that follow each other quickly are drawn once.
void CTextOverlay::OnItemMoved() {
    Send(GetControl(), kTimerStart, 1);
}

intptr_t CTextOverlay::OnTimer(ZelObject control, uint32_t code, intptr_t, intptr_t user) {
    if (code == kNotifyTimer) {
        // Stopped first, so that one start gives one drawing. The move has made its item the
        // current one, which OnItemReplaced then draws.
        Send(control, kTimerStop);
        reinterpret_cast<CTextOverlay*>(user)->OnItemReplaced();
    }
    return 0;
}

void CTextOverlay::OnCurrentItemChanged() {
    ShowSelection();
}

// ---- Input

int32_t CTextOverlay::HitTestItem(POINT point) const {
    if (!Contains(RectAt({}, PictureSize(GetPicture())), point))
        return 0;
    // From the top layer down, so that of overlapping texts the upper one is hit. Taking a pixel
    // off each side leaves nothing to hit of the one-pixel layer of a hidden item. The answer is a
    // layer number, and 0 means none.
    int32_t layer = ItemCount();
    while (layer > 0 && !Contains(Inflated(LayerRect(layer), -1, -1), point))
        layer--;
    return layer;
}

bool CTextOverlay::IsDragging() const {
    return isPressed_ && Zel0GetGValue(kSlotCapture) == GetTag();
}

bool CTextOverlay::OnButtonDown(uint32_t, POINT point) {
    if (!document_)
        return false;
    // A miss gives 0 - 1, which is kNoItem, and so clears the selection. The setter does not
    // notify, hence the direct call of ShowSelection.
    document_->SetCurrentItem(HitTestItem(point) - 1);
    ShowSelection();
    const TextItem* item = document_->GetItem(document_->CurrentItem());
    if (!item)
        return false;
    isPressed_ = true;
    Zel0SetGValue(kSlotCapture, GetTag());
    press_ = ViewToImage(point);
    // A copy, as the stored item changes during the drag. Moves are reckoned from it, and
    // GiveUpDrag returns to it.
    pressedItem_ = *item;
    return true;
}

bool CTextOverlay::OnMouseMove(uint32_t, POINT point) {
    if (!IsDragging()) {
        if (HitTestItem(point) == 0)
            return false;
        SetAppCursor(IDC_SIZEALL, GetControlWindow(GetControl()));
        return true;
    }
    constexpr int32_t kStaysInside = 30; // pixels of the picture
    const int32_t index = document_->CurrentItem();
    const TextItem* item = document_->GetItem(index);
    if (!item)
        return true;
    const SIZE size = CGdiRenderer::MeasureTextItem(*item, 1);
    const SIZE picture = PictureSize(ShownPictureOf(GetTag()));
    const POINT at = ViewToImage(point);
    const auto inside = [&](int32_t wanted, int32_t length, int32_t room) {
        // Keeps a strip of the text inside at the far edge and its corner at 0 or more. In a
        // picture 1000 wide a text of 200 stops at 970, one of 20 at 980, and a wish for -15
        // becomes 0.
        return std::max(std::min(wanted, room - std::min(length, kStaysInside)), 0);
    };
    // Reckoned from the press and not from the last step, so rounding does not add up, and a text
    // held at an edge follows again once the pointer is back.
    document_->MoveItem(index, inside(pressedItem_.x + at.x - press_.x, size.cx, picture.cx),
                        inside(pressedItem_.y + at.y - press_.y, size.cy, picture.cy));
    return true;
}

bool CTextOverlay::HasMovedText() const {
    const TextItem* item = IsDragging() ? document_->GetItem(document_->CurrentItem()) : nullptr;
    return item && (item->x != pressedItem_.x || item->y != pressedItem_.y);
}

void CTextOverlay::GiveUpDrag() {
    // The exchange makes a second call do nothing. For a text that has not moved, MoveItem refuses
    // and nobody is notified.
    if (std::exchange(isPressed_, false))
        document_->MoveItem(document_->CurrentItem(), pressedItem_.x, pressedItem_.y, pressedItem_.overhang);
}

bool CTextOverlay::OnButtonUp(uint32_t, POINT point) {
    // Asked before isPressed_ is cleared, since the answer depends on it.
    const bool wasDragging = IsDragging();
    isPressed_ = false;
    if (wasDragging)
        Zel0SetGValue(kSlotCapture, nullptr);
    return HitTestItem(point) != 0;
}
