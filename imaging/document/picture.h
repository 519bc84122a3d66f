// Private: a picture: a stack of layers with a selection, a history of actions and the views that show it.
#pragma once

#include "imaging/document/layer.h"

// Values of kPictureBitmapLayout: views keep their rows top down; the only layer is a single block.
constexpr int32_t kLayoutTopDown = 1, kLayoutBitmap = 4;

// What a view says of a layer. Any other value counts as the last.
enum LayerVisibility : int32_t { kLayerHidden = 0, kLayerShown = 1, kAsTheLayer = 2 };

// What a picture needs of its views.
class CPictureView : public CObjectOf<ZelView> {
public:
    CPictureView() : CObjectOf(kObjectView) {}

    // Code and data as in NoticeCode.
    virtual void Notify(int32_t code, const void* data) = 0;

    // The list of layers that are shown here grows by kAsTheLayer, or loses an entry. Positions count from 1.
    virtual void InsertVisibility(int32_t position) = 0;
    virtual void RemoveVisibility(int32_t position) = 0;

    // The picture is about to end.
    virtual void LeavePicture() = 0;
};

class CPicture : public CObjectOf<ZelPicture> {
public:
    CPicture() : CObjectOf(kObjectPicture) {}
    ~CPicture() override;

    // ---- The stack; positions count from 1 (picture_layers.cpp)

    int32_t LayerCount() const { return static_cast<int32_t>(layers_.size()); }
    ZelLayer* LayerHandle(int32_t position) const; // null outside the stack
    CLayer* Layer(int32_t position) const { return Find<CLayer>(LayerHandle(position)); }
    int32_t InsertLayer(CLayer& layer, int32_t position); // the position it got
    ZelLayer* RemoveLayer(int32_t position);
    int32_t SwapLayers(int32_t position1, int32_t position2); // 0 or kImagingArgument

    // ---- Views

    void AttachView(ZelView* view);
    void DetachView(ZelView* view);
    void NotifyViews(int32_t code, const void* data);

    // ---- Properties

    void CopyProperties(CPicture& source);
    int32_t IsModified() const;

    // The picture keeps a copy of the block.
    void SetPalette(HANDLE block);
    PaletteCopy Palette() const { return ReadPalette(palette); }

    // Owned from then on; the previous one is released.
    void SetColorTransform(ZelColorTransform transform);

    int32_t width = 0, height = 0;
    ZelAction* history = nullptr; // CAction, owned; made with the first action
    int32_t currentLayer = 1;
    int32_t modifiedFlag = 0;
    int32_t bitsPerPixel = kPixel24;
    HANDLE palette = nullptr; // owned
    int32_t callerValue = 0;
    ZelLayer* auxiliaryLayer = nullptr; // owned
    ZelLayer* selection = nullptr;      // owned; an 8-bit layer
    int32_t sourceFormat = 0;
    int32_t undoCapacity = 0;
    int32_t showsLevels = 1;                    // whether reduced copies of layers are used
    ZelColorTransform colorTransform = nullptr; // owned

protected:
    int32_t SetField(int32_t id, const void* buffer, int32_t size) override;
    int32_t GetField(int32_t id, void* buffer, int32_t size) override;

private:
    void Renumber(int32_t firstPosition);
    void KeepCurrentLayerInside();
    void DropTemporaryFile();
    void DropThumbnail();

    std::vector<ZelLayer*> layers_;
    std::vector<ZelView*> views_;
};
