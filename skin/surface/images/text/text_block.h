// Private: a canvas that shows a text. The window's surface measures it and renders it; the measurements are
// kept until something changes.
#pragma once

#include "skin/surface/images/composing/canvas.h"

// Where a text or a font came from, counted.
class ResourceSource {
public:
    ResourceSource() = default;
    ResourceSource(LinkedLayout* layout, int32_t id) : layout_(layout), id_(id) {
        if (layout_)
            layout_->AddRef();
    }
    ResourceSource(const ResourceSource& other) : ResourceSource(other.layout_, other.id_) {}
    ResourceSource& operator=(ResourceSource other) {
        std::swap(layout_, other.layout_);
        std::swap(id_, other.id_);
        return *this;
    }
    ~ResourceSource() {
        if (layout_)
            layout_->Release();
    }

    // What the layout file answers for the id now; null without a source.
    ZelObject Fetch(MessageOf<ZelObject(int32_t id)> get) const;

private:
    LinkedLayout* layout_ = nullptr;
    int32_t id_ = 0;
};

struct TextBlock : ZelClass<TextBlock, kClassTextBlock, kClassCanvas> {
    OwnObject text; // string
    OwnObject font;
    uint32_t color = 0;
    // Between these widths the lines change. With the insets of the canvas.
    SIZE widths = {0, 0x0FFFFFFF};
    int32_t askedWidth = 0;
    int32_t measuredWidth = 0; // the room for the text itself
    bool isChanged = false;    // since it was measured
    bool needsRendering = false;
    int32_t lineMode = -1;
    int32_t ellipsis = -1;
    bool isCut = false; // the text does not fit
    ResourceSource textSource, fontSource;

    Word Handle(const Call& call);

private:
    ZelObject Element() const { return ElementOf(Canvas::Of(self)->owner); }
    ZelObject Surface() const { return Send(Send(Element(), kElementGetRoot), kRootGetSurface); }
    bool Changed();
    bool SetText(const Call& call);
    // The font itself, or a record for it.
    template <class Record>
    bool SetFont(ZelObject newFont, MessageOf<bool(Unused, const Record*)> set, const Record* record);
    int32_t Measure(int32_t width, SIZE* out);
    void MeasureAnew(int32_t width, SIZE* measured);
    void Render();
    void FetchAgain();
};
