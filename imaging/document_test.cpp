// A photograph's way through an edit: everything that is done can be undone and done again.
#include "imaging/test_files.h"

#include <gtest/gtest.h>

namespace {

// All that somebody could see of a picture, in one text.
std::string StateOf(ZelPicture* picture) {
    auto found = Find<CPicture>(picture);
    std::string state;
    // A layer without a mask and a picture without a selection are ordinary cases, so null adds
    // nothing.
    const auto add = [&](CLayer* layer) {
        if (!layer)
            return;
        const std::vector<uint8_t> pixels = LayerPixels(*layer);
        state.append(pixels.begin(), pixels.end());
        for (int32_t value : {layer->rect.left, layer->rect.top, layer->rect.right, layer->rect.bottom,
                              int32_t{layer->opacity}, layer->isVisible, layer->position})
            state += std::to_string(value) + " ";
        char16_t name[260] = {};
        layer->GetProperty(kLayerName, name, sizeof(name));
        state += ToHostPath(name).string() + "\n";
    };
    for (int32_t position = 1; position <= found->LayerCount(); ++position) {
        add(found->Layer(position));
        add(found->Layer(position)->Mask());
    }
    add(Find<CLayer>(found->selection));
    // The merged view of the whole picture catches what the single layers do not show, such as a
    // wrong order or a stale cache.
    auto block = CBlock::MakeFor({0, 0, found->width, found->height}, kPixel24);
    zelGetPictureBits(block.get(), picture, 0, 0, found->width, found->height, 0);
    state.append(reinterpret_cast<char*>(block->data), size_t(block->stride) * found->height);
    return state;
}

// A step as hosts record it. What is taken out of the picture lives on in the step.
struct Step {
    std::function<void()> redo, undo;
    // The layers that the step owns at the moment. A layer must be either here or in the picture,
    // never in both, or it would be destroyed twice.
    std::vector<ZelLayer*> outside;
    bool isDone = true;
};

int32_t RunStep(ZelAction* action, intptr_t, int32_t operation, void* user) {
    auto step = static_cast<Step*>(user);
    // The action goes for good: whatever lies outside the picture ends with it, and then the step
    // itself.
    if (operation == kActionDropped) {
        for (ZelLayer* layer : step->outside)
            zelDestroyLayer(layer);
        delete step;
        zelDestroyAction(action);
        return 0;
    }
    (operation == kActionUndo ? step->undo : step->redo)();
    return 0;
}

class Document : public testing::Test {
protected:
    Document() {
        // The scene is saved and loaded again, so that the tests start from a picture that came
        // out of a file.
        EXPECT_EQ(Save(PictureOf(330, 270, SoftScene), folder_ / "photo.jpg", kFormatJpeg), 0);
        picture_.emplace(Load(folder_ / "photo.jpg"));
        // More than the number of steps in any test here, so that none is dropped early.
        const int32_t capacity = 20;
        zelSetPictureProperty(*picture_, kPictureUndoCapacity, &capacity, 4, 0);
    }

    void Do(std::function<void(Step&)> redo, std::function<void(Step&)> undo) {
        // The step lives on the heap because the action holds a bare pointer to it until RunStep
        // hears kActionDropped.
        auto step = new Step;
        step->redo = [=] { redo(*step); };
        step->undo = [=] { undo(*step); };
        const ActionDesc description{0, 0, RunStep, 0};
        // The first time runs the same code as every repetition, and the action is recorded only
        // once it is done.
        step->redo();
        zelInsertAction2Picture(*picture_, zelCreateAction(&description, step, nullptr));
    }

    // Adds a layer of one colour whose mask fades out.
    void AddLayer(const char16_t* name, RECT rect, int32_t color, int32_t opacity) {
        ZelLayer* layer = zelCreateLayer(rect.left, rect.top, rect.right, rect.bottom, nullptr);
        ZelLayer* mask = zelCreateLayer(rect.left, rect.top, rect.right, rect.bottom, nullptr);
        const int32_t eight = 8, width = WidthOf(rect), height = HeightOf(rect);
        zelSetLayerProperty(mask, kLayerBitsPerPixel, &eight, 4, 0);
        zelSetLayerBits(nullptr, layer, 0, 0, width, height, 0, color);
        // One row at a time: in a mask of 110 rows, row 0 gets 0, row 55 gets 127 and row 109 gets
        // 252.
        for (int32_t y = 0; y < height; ++y)
            zelSetLayerBits(nullptr, mask, 0, y, width, y + 1, 0, 255 * y / height);
        zelLayerAttachMask(layer, mask);
        zelSetLayerProperty(layer, kLayerName, name, static_cast<int32_t>(zelStrSize(name)), 0);
        zelSetLayerProperty(layer, kLayerOpacity, &opacity, 4, 0);
        Do(
            [=, this](Step& step) {
                // The layer is about to return to the picture, so the step gives up its claim.
                step.outside.clear();
                zelInsertLayer(*picture_, layer, 0);
            },
            [=, this](Step& step) {
                // The handle stays the same through all steps while the place may not, so the
                // position is asked for at this moment.
                step.outside = {zelRemoveLayer(*picture_, Find<CLayer>(layer)->position, nullptr)};
            });
    }

    const TestFolder folder_;
    // Made in the constructor's body, after the photograph exists. Being declared after the
    // folder, it ends before the folder does.
    std::optional<HandleGuard<ZelPicture>> picture_;
};

TEST_F(Document, EverythingIsUndoneAndDoneAgain) {
    // The state before any step comes first, so states[i] is the picture after i steps.
    std::vector<std::string> states{StateOf(*picture_)};
    const auto note = [&] { states.push_back(StateOf(*picture_)); };
    AddLayer(u"Sky", {20, 10, 300, 120}, 0xC08040, 200);
    note();
    // Reaches beyond the top and the right edge of the 330 x 270 picture, so that cut layers are
    // covered too.
    AddLayer(u"Sun", {200, -20, 380, 150}, 0x20E0FF, 130);
    note();

    ZelLayer* selection = zelCreateLayer(30, 30, 90, 80, nullptr);
    const int32_t eight = 8;
    zelSetLayerProperty(selection, kLayerBitsPerPixel, &eight, 4, 0);
    zelSetLayerBits(nullptr, selection, 0, 0, 60, 50, 0, 255);
    Do(
        [=, this](Step& step) {
            step.outside.clear();
            zelSetSelection(*picture_, selection, nullptr);
        },
        [=, this](Step& step) { step.outside = {zelSetSelection(*picture_, nullptr, nullptr)}; });
    note();

    const auto move = [this](int32_t dx, int32_t dy) {
        // Position 2 is the first layer added above the photograph. It is looked up by place each
        // time, as undo and redo restore the stack first.
        ZelLayer* layer = zelGetLayer(*picture_, 2, nullptr);
        const RECT rect = Moved(Find<CLayer>(layer)->rect, dx, dy);
        zelSetLayerProperty(layer, kLayerRect, &rect, sizeof(rect), 0);
    };
    Do([=](Step&) { move(15, 40); }, [=](Step&) { move(-15, -40); });
    note();

    // Merged once and kept outside the stack, so that doing and undoing only exchange layers and
    // no pixels are computed again.
    ZelLayer* merged = zelMergeLayers(*picture_, 1, 1, nullptr, nullptr, 1, nullptr);
    ASSERT_TRUE(merged);
    Do(
        [=, this](Step& step) {
            step.outside.clear();
            // Position 1 is emptied again and again, so the layers are collected from the first to
            // the last.
            while (ZelLayer* layer = zelRemoveLayer(*picture_, 1, nullptr))
                step.outside.push_back(layer);
            zelInsertLayer(*picture_, merged, 1);
        },
        [=, this](Step& step) {
            zelRemoveLayer(*picture_, 1, nullptr);
            // The step takes the merged layer and gives back the old ones in one move. Position 0
            // appends, which restores the order in which they were collected.
            for (ZelLayer* layer : std::exchange(step.outside, {merged}))
                zelInsertLayer(*picture_, layer, 0);
        });
    note();

    const size_t last = states.size() - 1;
    // The second round shows that undoing and redoing leave the steps fit to be used again.
    for (int32_t round = 0; round < 2; ++round) {
        // The index is unsigned, so it is tested before it is lowered: with 5 steps it runs from 4
        // down to 0.
        for (size_t i = last; i-- > 0;) {
            // Undo answers 1 when it has reached the first state, and redo answers 2 when it has
            // reached the last.
            EXPECT_EQ(zelUndoAction(*picture_), i == 0 ? 1 : 0);
            EXPECT_TRUE(StateOf(*picture_) == states[i]) << "undone to " << i;
        }
        EXPECT_EQ(zelUndoAction(*picture_), kImagingFailed);
        for (size_t i = 1; i <= last; ++i) {
            EXPECT_EQ(zelRedoAction(*picture_), i == last ? 2 : 0);
            EXPECT_TRUE(StateOf(*picture_) == states[i]) << "done again to " << i;
        }
    }
    zelUndoAction(*picture_); // some layers end with their step, others with the picture
}

TEST_F(Document, AChangedPixelIsSavedInEveryFormat) {
    ZelLayer* layer = zelGetLayer(*picture_, 1, nullptr);
    HandleGuard view(zelCreateView(nullptr, nullptr));
    const RECT rect{0, 0, 330, 270};
    ZelPicture* picture = *picture_;
    zelSetViewProperty(view, kViewRect, &rect, sizeof(rect), 0);
    zelSetViewProperty(view, kViewPicture, &picture, sizeof(picture), 0);
    // Reading the cache here fills it, so the next comparison shows whether the change reaches a
    // cache that already exists.
    EXPECT_EQ(LayerPixels(*Find<CLayer>(zelGetViewCache(view, 1))), LayerPixels(picture));
    zelSetLayerBits(nullptr, layer, 100, 50, 101, 51, 0, 0x0000FF);
    EXPECT_EQ(LayerPixels(*Find<CLayer>(zelGetViewCache(view, 1))), LayerPixels(picture));
    for (const char* name : {"a.bmp", "a.tif", "a.lmd"}) {
        ASSERT_EQ(Save(picture, folder_ / name, kFormatAny), 0);
        // Compared byte for byte, so these formats have to store the pixels without loss.
        EXPECT_EQ(LayerPixels(Load(folder_ / name)), LayerPixels(picture)) << name;
    }
}

} // namespace
