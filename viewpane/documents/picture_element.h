// Private: a picture of the engine as an object: the one road to files, layers, selection and history.
#pragma once

#include "viewpane/documents/action_element.h"

namespace viewpane {

class PictureElement : public ZelClass<PictureElement, kClassPicture, kClassElement> {
public:
    PictureElement() = default;
    PictureElement(const PictureElement& other);

    void OnDestroy();
    Word Handle(const Call& call);

private:
    // Each passes on to the next what it does not know. Only the first is asked without a picture.
    Word HandleLayers(const Call& call);
    Word HandlePixels(const Call& call);
    Word HandleProperties(const Call& call);

    // Ends the picture that it holds, with the elements of all its layers.
    void Hold(ZelPicture* picture);
    bool Create(const SIZE* size);
    template <class Import, class File>
    int32_t Load(Import import, const PictureLoadRecord* record, File* file);
    template <class Export, class File>
    int32_t Save(Export write, PictureSaveRecord* record, File* file);

    bool InsertLayer(int32_t position, ZelObject element);
    ZelObject SetSelection(ZelObject element);
    ZelObject Convert(intptr_t mode, const FilterProgress* progress) const;

    ZelPicture* picture_ = nullptr;
    ActionFinder actions_;
};

} // namespace viewpane
