/*
 * Runs an operation that makes negatives through the control, as a host would, and compares
 * pictures before and after. The operation can be set to work on the selection or not and to
 * answer in several ways, and the picture starts plain, with a selection, or with a floating
 * layer. The tests then look at preview, apply, undo and redo, at who ends the layers, at saved
 * text, and at what breaks off a preview.
 */
#include "viewpane/test_view.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF;

// Makes the negative of the edit layer.
struct Negative : ZelClass<Negative, Tag("nega"), kClassOper> {
    enum class Result { kLayer, kElement, kNothing, kNumber };

    bool worksOnSelection = true;
    Result result = Result::kLayer;
    // The layer gets the address of this, so it has to outlast the preview.
    LayerEffect effect = {nullptr, 0, Invert};

    // Serves as the effect of the preview and as the operation itself, so both must look the same.
    // It works on a copy, which the caller owns; the edit layer stays as it is.
    static ZelLayer* Invert(ZelLayer* layer, void* = nullptr) {
        LooseLayer copy = CloneWholeLayer(layer);
        const EnumBlockCallback invert = [](BlockRecord* block, void*) {
            // Runs over whole rows with their padding, which does no harm in a copy.
            for (uint8_t& byte : std::span(block->data, size_t(block->stride) * HeightOf(block->rect)))
                byte = ~byte;
            return 1;
        };
        zelEnumBlocks(copy, invert, nullptr);
        return copy.release();
    }

    Word Handle(const Call& call) {
        // The edit layer is asked for anew in each call, from the list that is the parent.
        const auto editLayer = [&]() -> ZelLayer* {
            return Send(Send(self, kElementGetParent), kToolListGetEditLayer);
        };
        switch (call.message) {
        case kOperAppliesItself:
            return 0;
        case kOperWorksOnSelection:
            return worksOnSelection;
        case kOperPreview:
            return SetPropertyOf(editLayer(), kLayerEffect, &effect);
        case kOperApply:
            // Gives 0 for nothing and 1 for a number. Neither may be taken for the address of a
            // layer.
            if (result == Result::kNothing || result == Result::kNumber)
                return result == Result::kNumber;
            return result == Result::kLayer ? Word(Invert(editLayer()))
                                            : Word(ElementOfLayer(Invert(editLayer())));
        }
        return call.Base();
    }
};

class OperationTest : public ViewTest {
protected:
    static constexpr RECT kSelected = {20, 10, 60, 40};

    // The class must be registered before the view's list can create a child of it.
    OperationTest() {
        Negative::Register(0);
        OpenView(100, 80);
        operation = ObjectRef::Keep(AddTool(Negative::kId));
        negative = Negative::Of(operation);
    }
    // The reverse order: the operation leaves its parent and loses its last reference here before
    // its class goes.
    ~OperationTest() override {
        Send(operation, kElementMove, nullptr);
        operation.Reset();
        Negative::Unregister();
    }

    // What the picture has besides its layer.
    enum class Start { kPlain, kSelection, kFloating, kFloatingElsewhere };

    void Begin(Start start) {
        Show(NewTestPicture(100, 80));
        if (start != Start::kPlain)
            SelectRect(picture, kSelected);
        // The added layer lies on top and becomes the current one below, while the floating layer
        // hangs on the lowest.
        if (start == Start::kFloatingElsewhere)
            AddTestLayer(picture, NewTestLayer({0, 0, 100, 80}));
        if (start == Start::kFloating || start == Start::kFloatingElsewhere) {
            const ZelObject lowest = Send(picture, kPictureGetLayer, 1);
            Send(lowest, kLayerSetFloat,
                 Send(lowest, kLayerCreateFloat, Send(picture, kPictureGetSelection)));
        }
        // The index of the topmost layer is the same as their count.
        Send(picture, kPictureSetCurrentIndex, Send(picture, kPictureGetLayerCount));
    }

    // The very layers, and how they look.
    auto State() {
        std::vector<HANDLE> layers;
        for (int i = 1; ZelLayer* layer = zelGetLayer(Send(picture, kPictureGetHandle), i, nullptr); i++)
            layers.insert(layers.end(), {layer, zelLayerGetFloat(layer, nullptr), MaskOf(layer),
                                         Send(picture, kPictureGetLayer, i)});
        return std::pair(layers, ComposedPixels(picture));
    }

    std::vector<uint32_t> Shown() {
        Send(control, kImageControlRedraw);
        std::vector<uint32_t> pixels = Screen().pixels;
        // The top byte is no colour and would spoil the comparison.
        for (uint32_t& pixel : pixels)
            pixel &= kWhite;
        return pixels;
    }

    // Row by row, as the pixels of the screen come. The exclusive or turns all 24 bits of colour:
    // 0x102030 becomes 0xEFDFCF.
    static std::vector<uint32_t> NegativeWithin(RECT area) {
        std::vector<uint32_t> pixels;
        for (int y = 0; y < 80; y++)
            for (int x = 0; x < 100; x++)
                pixels.push_back(PlaceColor(x, y) ^ (Contains(area, {x, y}) ? kWhite : 0));
        return pixels;
    }

    static constexpr Start kStarts[] = {Start::kPlain, Start::kSelection, Start::kFloating,
                                        Start::kFloatingElsewhere};
    ObjectRef operation;
    Negative* negative;
};

TEST_F(OperationTest, IsPreviewedAppliedUndoneAndRedoneExactly) {
    // Four starts, each with and without the selection, make eight rounds.
    for (Start start : kStarts)
        for (bool onSelection : {true, false}) {
            SCOPED_TRACE(testing::Message() << "start " << int(start) << ", on selection " << onSelection);
            negative->worksOnSelection = onSelection;
            // The two kinds of answer take turns, so that both ways through TakeResult are used.
            negative->result = onSelection ? Negative::Result::kLayer : Negative::Result::kElement;
            Begin(start);
            const auto before = State();
            const auto wanted =
                NegativeWithin(onSelection && start != Start::kPlain ? kSelected : RECT{0, 0, 100, 80});

            Send(control, kImageControlStartPreview, Negative::kId);
            EXPECT_TRUE(Shown() == wanted);
            Send(control, kImageControlEndPreview);
            // The preview may have merged or lifted layers, and all of that must be gone.
            EXPECT_TRUE(State() == before);
            EXPECT_TRUE(Shown() == before.second);
            EXPECT_FALSE(Send(picture, kPictureIsModified));

            // Applied while the preview runs. An effect left on the result would invert it again
            // on the screen, which the check of Shown would find.
            Send(control, kImageControlStartPreview, Negative::kId);
            ASSERT_EQ(Send(control, kImageControlApply, Negative::kId), 1);
            const auto after = State();
            EXPECT_TRUE(after.second == wanted);
            EXPECT_TRUE(Shown() == wanted);
            EXPECT_TRUE(Send(picture, kPictureIsModified));
            // The second round makes sure that an undo and a redo leave the step fit to be used
            // again.
            for (int round = 0; round < 2; round++) {
                EXPECT_EQ(Send(picture, kPictureUndo), 1); // and none is left
                EXPECT_TRUE(State() == before);
                EXPECT_TRUE(Shown() == before.second);
                EXPECT_FALSE(Send(picture, kPictureIsModified));
                EXPECT_EQ(Send(picture, kPictureRedo), 2);
                EXPECT_TRUE(State() == after);
            }
        }
}

TEST_F(OperationTest, WithoutAResultNothingChanges) {
    // Whether the picture records undo must make no difference when there is nothing to record.
    // Each kind of empty answer is tried with one of the two settings.
    for (Start start : kStarts)
        for (bool records : {true, false}) {
            negative->result = records ? Negative::Result::kNothing : Negative::Result::kNumber;
            Begin(start);
            Send(picture, kPictureSetRecordsUndo, records);
            const auto before = State();
            Send(control, kImageControlStartPreview, Negative::kId);
            EXPECT_EQ(Send(control, kImageControlApply, Negative::kId), 0);
            // Compares the layers too, for the preview has already replaced some by the time the
            // operation answers.
            EXPECT_TRUE(State() == before) << int(start);
            EXPECT_FALSE(Send(picture, kPictureIsModified));
        }
    // No child has this class. Nothing is done, and the answer is still 1.
    EXPECT_EQ(Send(control, kImageControlApply, 4711), 1);
    Send(control, kImageControlSetPicture, nullptr);
    // Without a picture nothing can be prepared, which does count as a failure.
    EXPECT_EQ(Send(control, kImageControlApply, Negative::kId), 0);
}

TEST_F(OperationTest, WhatIsNotRecordedMarksThePicture) {
    // Two ways to have no history: recording is turned off, or there is room for 0 steps.
    for (Message setting : std::initializer_list<Message>{kPictureSetRecordsUndo, kPictureSetUndoCapacity}) {
        Begin(Start::kSelection);
        Send(picture, setting, 0);
        ZelLayer* replaced = Send(Send(picture, kPictureGetLayer, 1), kLayerGetHandle);
        ASSERT_EQ(Send(control, kImageControlApply, Negative::kId), 1);
        // With no step to hold it, the replaced layer must have ended at once.
        EXPECT_FALSE(zelCheckBaseObjectType(replaced, kTypeLayer));
        EXPECT_TRUE(ComposedPixels(picture) == NegativeWithin(kSelected));
        EXPECT_TRUE(Send(picture, kPictureIsModified));
        EXPECT_EQ(Send(picture, kPictureUndo), kImagingFailed);
    }
}

TEST_F(OperationTest, LayersAndElementsEndWithTheirPictureAlsoInItsHistory) {
    Begin(Start::kFloating);
    const ZelObject layer = Send(picture, kPictureGetLayer, 1);
    // Links become null when their elements end, so they can be read after the picture is gone.
    ElementLink elements[5];
    elements[0] = layer;
    elements[1] = Send(layer, kLayerGetMask);
    elements[2] = Send(layer, kLayerGetFloat);
    elements[3] = Send(picture, kPictureGetSelection);
    std::vector<HANDLE> layers = State().first;
    // The first round replaces the floating layer. The second merges it and replaces the whole
    // layer, so the history holds layers of both kinds.
    for (bool onSelection : {true, false}) {
        negative->worksOnSelection = onSelection;
        ASSERT_EQ(Send(control, kImageControlApply, Negative::kId), 1);
        std::ranges::copy(State().first, std::back_inserter(layers));
    }
    ActionQuery step = {};
    Send(picture, kPictureGetAction, 0, &step);
    elements[4] = step.element;
    // One step is left to undo and one to redo, and the layers on both sides must end with the
    // picture.
    Send(picture, kPictureUndo);

    picture.Reset();
    for (ZelObject element : elements)
        EXPECT_EQ(element, nullptr);
    // Some entries may be null, where a layer had no floating one or no mask; they pass as well.
    for (HANDLE each : layers)
        EXPECT_FALSE(zelCheckBaseObjectType(static_cast<ZelLayer*>(each), kTypeLayer));
}

TEST_F(OperationTest, UndoGivesTheTextBack) {
    // The two starts keep the text in different ways. The plain one turns the layer itself into
    // pixels and saves its text; with a selection a copy is changed, and the text layer is set
    // aside untouched.
    for (Start start : {Start::kPlain, Start::kSelection}) {
        Begin(start);
        const ZelObject layer = Send(picture, kPictureGetLayer, 1);
        // Four characters and the end mark at two bytes each: 10 bytes, though textLength counts
        // 4.
        const HeapBlock text(sizeof u"Alps");
        TextLayerRecord record = {};
        record.text = text.Handle();
        record.textLength = 4;
        Send(layer, kLayerSetContentKind, kContentText);
        Send(layer, kLayerSetText, 0, &record);

        Send(control, kImageControlApply, Negative::kId);
        EXPECT_EQ(Send(layer, kLayerGetContentKind), kContentRaster);
        EXPECT_EQ(Send(layer, kLayerGetText), 0);
        Send(picture, kPictureUndo);
        EXPECT_EQ(Send(layer, kLayerGetContentKind), kContentText);
        // Cleared, so that what is checked can only come from the layer.
        record = {};
        Send(layer, kLayerGetText, 0, &record);
        EXPECT_EQ(record.textLength, 4);
        EXPECT_EQ(zelHeapSize(nullptr, record.text), sizeof u"Alps");
        // The text was handed out as a block of its own, which is the caller's to free.
        zelHeapFree(nullptr, record.text);
    }
}

TEST_F(OperationTest, APreviewOutlastsZoomingButNotItsLayerOrItsControl) {
    Begin(Start::kPlain);
    const auto original = ComposedPixels(picture);
    Send(control, kImageControlStartPreview, Negative::kId);
    // A new size makes the control apply its zoom, which must leave the preview alone. The old
    // size comes back so that pixels can be compared one to one.
    MoveWindow(window, 0, 0, 120, 90, TRUE);
    Settle();
    MoveWindow(window, 0, 0, 100, 80, TRUE);
    Settle();
    EXPECT_TRUE(Shown() == NegativeWithin({0, 0, 100, 80}));
    Send(control, kImageControlEndPreview);
    EXPECT_TRUE(Shown() == original);

    Send(control, kImageControlStartPreview, Negative::kId);
    AddTestLayer(picture, NewTestLayer({0, 0, 10, 10}));
    // The preview was made for layer 1. Starting it again must take that back and prepare layer 2,
    // so that only its 10 by 10 pixels are negative.
    Send(picture, kPictureSetCurrentIndex, 2);
    Send(control, kImageControlStartPreview, Negative::kId);
    EXPECT_TRUE(Shown() == NegativeWithin({0, 0, 10, 10}));

    // The member is emptied as the control goes, so nothing uses it afterwards. The list ends the
    // preview when it is destroyed.
    Send(std::exchange(control, nullptr), kElementMove, nullptr);
    // The added layer is still there, but it has the same colours as the picture beneath it.
    EXPECT_TRUE(ComposedPixels(picture) == original);
}

} // namespace
