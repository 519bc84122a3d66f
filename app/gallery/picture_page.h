// The page with the picture view: its tools, and an operation to preview, apply and undo.
#pragma once

#include "app/shell/windows/elements.h"
#include "viewpane/viewpane.h"

#include <string>

class PicturePage {
public:
    // Without a path it shows a drawn panorama.
    explicit PicturePage(std::u16string path);
    PicturePage(const PicturePage&) = delete;
    ~PicturePage();

    // For each window of the gallery, before the gallery listens to what is left.
    void SetUp(ZelObject root);

private:
    static intptr_t Handle(ZelObject element, uint32_t code, intptr_t param, intptr_t page);
    void Load();
    ControlOf<kClassImageControl> Control() const;
    void Do(const std::string& command);
    void Zoom(bool fits);

    const std::u16string path_;
    ObjectRef picture_;
    int32_t loadResult_ = 0;
    ElementLink root_;
};
