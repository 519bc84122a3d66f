// For tests: an image control in a window (see viewpane/test_view.h) with the module's classes, and
// everything that undo must bring back as one value.
//
//     OpenView(400, 300);
//     Show(NewTestPicture(300, 200));
//     const PictureState before = State();
//     Apply(kClassFlipOper, FlipOperParams{1, 1});     // or: UseTool(class, params), Press, Drag, Release
//     ExpectOneStepSince(before);
#pragma once

#include "tools/base/layers.h"
#include "tools/tools.h"
#include "viewpane/test_view.h"

#include <ostream>
#include <string>
#include <string_view>

// In words, so that a failure shows what differs: a line for the picture, and one for each layer, mask,
// floating layer and the selection. Pixels and texts appear as their hashes.
class PictureState {
public:
    explicit PictureState(ZelObject element) {
        ZelPicture* picture = Send(element, kPictureGetHandle);
        Note("picture", picture, {kPictureWidth, kPictureHeight, kPictureBitsPerPixel, kPictureCurrentLayer});
        for (int32_t index = 1; ZelLayer* layer = zelGetLayer(picture, index, nullptr); index++)
            NoteLayer("layer", layer, 0);
        NoteLayer("selection", zelGetSelection(picture, nullptr), 0);
    }

    bool operator==(const PictureState&) const = default;
    friend void PrintTo(const PictureState& state, std::ostream* out) { *out << state.text_; }

private:
    template <class Object>
    void Note(const char* what, Object* object, std::initializer_list<PropertyId<Object, int32_t>> ids) {
        text_ += std::string("\n") + what;
        for (const auto id : ids)
            NoteNumber(PropertyOf(object, id));
    }
    void NoteNumber(int64_t number) { (text_ += ' ') += std::to_string(number); }
    void NoteBytes(const void* bytes, size_t size) {
        NoteNumber(
            static_cast<uint32_t>(std::hash<std::string_view>()({static_cast<const char*>(bytes), size})));
    }

    // `missing` is what a pixel without a block counts as.
    void NoteLayer(const char* what, ZelLayer* layer, uint8_t missing) {
        if (!layer)
            return;
        Note(what, layer,
             {kLayerBitsPerPixel, kLayerOpacity, kLayerVisible, kLayerContentKind, kLayerCoverageLock,
              kLayerMergeMark});
        const RECT rect = RectOf(layer);
        for (int32_t edge : {rect.left, rect.top, rect.right, rect.bottom})
            NoteNumber(edge);
        const int32_t stride = WidthOf(rect) * (DepthOf(layer) / 8);
        std::vector<uint8_t> pixels(static_cast<size_t>(stride) * HeightOf(rect), missing);
        ReadPixels(layer, {0, 0, WidthOf(rect), HeightOf(rect)}, pixels.data(), stride);
        NoteBytes(pixels.data(), pixels.size());
        const auto name = PropertyOf(layer, kLayerName);
        NoteBytes(name.data(), sizeof name);
        if (HANDLE text = PropertyOf(layer, kLayerTextRecord).text) {
            NoteBytes(zelHeapLock(nullptr, text, 0), zelHeapSize(nullptr, text));
            zelHeapFree(nullptr, text);
        }
        NoteLayer("  mask", MaskOf(layer), tools::kOpaque);
        NoteLayer("  floating", zelLayerGetFloat(layer, nullptr), 0);
    }

    std::string text_;
};

// A base of the fixture, so that the classes outlast their objects.
struct StartedTools {
    StartedTools() { BrushworkInit(); }
    ~StartedTools() { BrushworkUninit(); }
};

class ToolsTest : StartedTools, public ViewTest {
protected:
    using ViewTest::UseTool;

    template <class Params>
    ZelObject UseTool(uint32_t toolClass, const Params& params) {
        const ZelObject tool = UseTool(toolClass);
        Send(tool, kToolSetParams, control, &params);
        return tool;
    }

    // The class is added to the tool list when it is missing.
    using OperationCall = MessageOf<bool(uint32_t operation, const void* parameters)>;
    bool Run(OperationCall message, uint32_t operation, const void* params) {
        if (!Send(tools, kToolListFind, 0, operation))
            AddTool(operation);
        const bool isDone = Send(control, message, operation, params);
        Send(control, kImageControlRedraw);
        return isDone;
    }
    bool Apply(uint32_t operation) { return Run(kImageControlApply, operation, nullptr); }
    template <class Params>
    bool Apply(uint32_t operation, const Params& params) {
        return Run(kImageControlApply, operation, &params);
    }

    // False when there is no step.
    bool Undo() { return Send(picture, kPictureUndo) >= 0; }
    bool Redo() { return Send(picture, kPictureRedo) >= 0; }
    // How many steps can be undone.
    int StepsDone() const {
        ActionQuery query = {};
        return Send(picture, kPictureGetAction, 0, &query);
    }

    PictureState State() const { return PictureState(picture); }
    ZelLayer* LayerAt(int32_t index) const {
        return zelGetLayer(Send(picture, kPictureGetHandle), index, nullptr);
    }

    // The picture has changed, the last step takes all of that back, and redo makes it again.
    void ExpectOneStepSince(const PictureState& before) {
        const PictureState after = State();
        EXPECT_NE(after, before);
        for (int round = 0; round < 2; round++) {
            EXPECT_TRUE(Undo());
            EXPECT_EQ(State(), before) << "after undo";
            EXPECT_TRUE(Redo());
            EXPECT_EQ(State(), after) << "after redo";
        }
    }

    // From now on the host answers every poll with "cancel".
    void CancelWhenAsked() {
        answer = [](uint32_t code, intptr_t, intptr_t) { return code == kNotifyProgressPoll; };
    }
};
