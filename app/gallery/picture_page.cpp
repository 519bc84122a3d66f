/*
 * Runs the page with the image control: it gives the control a picture, tools and two operations,
 * and turns the page's buttons into messages to them. A click or a choice arrives in Do as the
 * name of the element, so the names in the layout are the commands. SetUp runs for each new
 * window, but the picture is loaded once and handed on, so edits outlast a change of language.
 */
#include "app/gallery/picture_page.h"

#include "app/gallery/landscapes.h"
#include "ops/filters/filters.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"
#include "viewpane/picture_edits.h"

namespace {

constexpr ControlNameOf<kClassRadioGroup> kToolGroup = "picture_tool";
constexpr ControlNameOf<kClassCheckBox> kSoftenBox = "soften";
constexpr ControlName kCommands[] = {kToolGroup, "fit", "actual", kSoftenBox, "apply", "undo", "redo"};

constexpr SIZE kPanorama = {2400, 600};
constexpr int32_t kUndoSteps = 10;

constexpr struct {
    ControlName name;
    uint32_t toolClass;
} kTools[] = {
    {"tool_pan", kClassPanTool},
    {"tool_in", kClassZoomRectTool},
    {"tool_out", kClassZoomOutTool},
    {"tool_move", kClassSelectionDragTool},
};

// The least that an operation consists of.
struct SoftenOper : ZelClass<SoftenOper, Tag("soft"), kClassOper> {
    // Preview and apply both go through this function, so the result looks as the preview did.
    static ZelLayer* Soften(ZelLayer* layer, void*) {
        constexpr int32_t kSide = 15;
        return zopAverage(layer, &kSide, nullptr, nullptr);
    }

    // The parent is the tool list into which SetUp moves the operation. It can find its layer only
    // while it is in such a list.
    ZelLayer* EditLayer() const { return Send(Send(self, kElementGetParent), kToolListGetEditLayer); }

    Word Handle(const Call& call) {
        // Static, because the layer is given its address and the effect is needed after this call
        // has returned.
        static constexpr LayerEffect kPreview = {nullptr, 1, Soften};
        switch (call.message) {
        // Answers no; kOperApply returns the softened layer to the caller instead.
        case kOperAppliesItself:
            return 0;
        case kOperPreview:
            return SetPropertyOf(EditLayer(), kLayerEffect, &kPreview);
        case kOperApply:
            return Word(Soften(EditLayer(), nullptr));
        }
        return call.Base();
    }
};

void DrawPanorama(ZelObject picture) {
    std::vector<uint8_t> pixels = LandscapePixels(kPanorama, 0, 0.3);
    const LayerBitsRecord bits = {
        kBlockTopDown, pixels.data(), {0, 0, kPanorama.cx, kPanorama.cy}, kPixel24, kPanorama.cx * 3};
    ObjectRef layer = ObjectRef::New(kClassLayer);
    Send(layer, kLayerCreate, 0, &bits.rect);
    Send(layer, kLayerWriteBits, 0, &bits);
    Send(picture, kPictureCreate, 0, &kPanorama);
    // Once inserted, the layer belongs to the picture and the reference is let go. If that fails,
    // `layer` still owns it and frees it.
    if (Send(picture, kPictureInsertLayer, 1, layer))
        layer.Release();
}

} // namespace

PicturePage::PicturePage(std::u16string path) : path_(std::move(path)) {
    // The class has to be registered before SetUp creates an operation by its id.
    SoftenOper::Register(0);
}

PicturePage::~PicturePage() {
    // Gallery destroys its window in its own destructor, which runs before this one, so the
    // control with the operation goes first.
    SoftenOper::Unregister();
}

ControlOf<kClassImageControl> PicturePage::Control() const {
    return FindIn<kClassImageControl>(root_, "picture_view");
}

void PicturePage::Load() {
    picture_ = ObjectRef::New(kClassPicture);
    if (path_.empty())
        DrawPanorama(picture_);
    else
        loadResult_ = static_cast<int32_t>(Send(picture_, kPictureLoad, nullptr, path_.c_str()));
    // Undo is turned on after the picture has its content, so that drawing the panorama is not a
    // step that can be undone.
    Send(picture_, kPictureSetUndoCapacity, kUndoSteps);
    Send(picture_, kPictureSetRecordsUndo, 1);
}

void PicturePage::SetUp(ZelObject root) {
    if (!picture_)
        Load();
    root_ = root;
    const auto control = Control();
    const ObjectRef list = ObjectRef::New(kClassToolList);
    Send(control, kImageControlSetDrawnBySkin, 1);
    Send(control, kImageControlSetToolList, list);
    for (const auto& tool : kTools)
        Send(ObjectRef::New(tool.toolClass), kElementMove, list, kLastChild);
    for (uint32_t operation : {kClassZoomOper, SoftenOper::kId})
        Send(ObjectRef::New(operation), kElementMove, list, kLastChild);
    Send(control, kImageControlSetPicture, picture_);
    Send(control, kImageControlSetFitMode, FitMode::kFit);

    for (ControlName name : kCommands)
        Send(FindIn(root_, name), kElementSetHandler, Handle, Word(this));
    // The group shows the choice and the control carries it out. They are set separately and have
    // to name the same tool.
    Send(FindIn(root_, kToolGroup), kRadioGroupSet, 0, kTools[0].name.Text());
    Send(control, kImageControlSelectTool, 0, kTools[0].toolClass);
    // The result is kept from the one load, so a failure is shown again in each new window.
    if (loadResult_ != 0)
        Send(FindIn(root_, "load_result"), kTextSetA, 0,
             ("kPictureLoad: " + std::to_string(loadResult_)).c_str());
}

intptr_t PicturePage::Handle(ZelObject element, uint32_t code, intptr_t, intptr_t page) {
    char name[32] = {};
    if (code == kNotifyRadioChosen)
        Send(ControlOf<kClassRadioGroup>(element), kRadioGroupGet, 0, name);
    else if (code == kNotifyClick)
        Send(element, kElementGetName, sizeof name, name);
    // Other notifications leave the name empty and do nothing. A radio group gives the name of the
    // chosen button, not its own.
    if (*name)
        reinterpret_cast<PicturePage*>(page)->Do(name);
    return 0;
}

void PicturePage::Do(const std::string& command) {
    const auto control = Control();
    for (const auto& tool : kTools)
        if (command == tool.name)
            Send(control, kImageControlSelectTool, 0, tool.toolClass);

    // Zooming leaves a preview as it is. Other commands, a change of tool and clearing the box all
    // end it and clear the box. "apply" takes this way too, so the preview is gone before the
    // operation changes the picture.
    if (command == "fit" || command == "actual") {
        Zoom(command == "fit");
    } else if (command == "soften" && Send(FindIn(root_, kSoftenBox), kCheckBoxGet)) {
        Send(control, kImageControlStartPreview, SoftenOper::kId);
    } else {
        Send(FindIn(root_, kSoftenBox), kCheckBoxSet, 0);
        Send(control, kImageControlEndPreview);
    }
    if (command == "apply")
        Send(control, kImageControlApply, SoftenOper::kId);
    if (command == "undo" || command == "redo")
        Send(picture_, command == "undo" ? kPictureUndo : kPictureRedo);
    Send(control, kImageControlRedraw);
}

void PicturePage::Zoom(bool fits) {
    const auto control = Control();
    // 1/1 is the actual size and stays in place unless the picture is to fit.
    ZoomParams params = {nullptr, {1, 1}};
    for (int axis : {kBarHorizontal, kBarVertical}) // a picture that fits has their room too
        if (fits)
            Send(control, kImageControlShowScrollBar, axis, 0);
    // The mode is set before the zoom is read, so the fraction applied below is the one that the
    // control has found for fitting.
    Send(control, kImageControlSetFitMode, fits ? FitMode::kFit : FitMode::kNone);
    if (fits)
        Send(control, kImageControlGetZoom, &params.zoom.numerator, &params.zoom.denominator);
    Send(control, kImageControlApply, kClassZoomOper, &params);
}
