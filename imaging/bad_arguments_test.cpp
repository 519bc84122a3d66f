// Every call bears handles of nothing, of what is gone and of something else, and answers with its code.
#include "imaging/test_objects.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// Callers outside are not held to the kinds of objects.
struct Anything {
    // Turns into a pointer of whatever kind a function asks for, so that one address can be given
    // to calls for blocks, layers, pictures and views alike.
    const void* address;
    template <class Kind>
    operator Kind*() const {
        return static_cast<Kind*>(const_cast<void*>(address));
    }
    // Explicit, so it serves in conditions such as `h ? ... : ...` but never turns a handle into a
    // number by accident.
    explicit operator bool() const { return address; }
};

// Lets calls that return a pointer share the table with calls that return a code: a null pointer
// becomes 0.
intptr_t ToNumber(const void* handle) {
    return reinterpret_cast<intptr_t>(handle);
}

// One row of the table: the name for a failure message, the answer expected for each bad handle,
// and the call itself. Calls with two handles have a row for each, and the word after the name
// tells which one is bad.
struct BadCall {
    const char* name;
    intptr_t answer;
    std::function<intptr_t(Anything)> call;
};

// Runs a table of calls against five bad handles, then does the same for the property functions
// with four of them. What the calls must leave alone, the error variable and a foreign heap block,
// is checked in between.
TEST(BadArguments, HandlesOfNoSuchObject) {
    // The good objects stand in the other place of calls that take two handles, so that only the
    // bad one can decide the answer.
    auto goodPicture = NewPicture();
    auto goodLayer = NewLayer(10, 10);
    HandleGuard goodAction(zelCreateAction(nullptr, nullptr, nullptr));
    HandleGuard goodView(zelCreateView(nullptr, nullptr));
    const ImportOptions import{};
    ExportOptions saving{};
    // Starts at 5 so that any write to it shows; the check after the loop expects 5 still.
    int32_t error = 5;
    uint8_t bytes[64] = {};
    RECT rect{0, 0, 2, 2};
    POINT point{};
    ZoomFactor scale{1, 1};
    TransformMatrix matrix{{2, 0, 0, 0, 2, 0, 0, 0, 1}};
    const MaskLine* line = nullptr;

    // The lambdas capture by reference, so the objects above must outlive the table. The expected
    // codes differ from function to function, and a new row needs the code of its own function.
    const BadCall calls[] = {
        {"zelCheckBaseObjectType", 0, [&](Anything h) { return zelCheckBaseObjectType(h, kTypeBlock); }},
        {"zelDestroyAction", 0, [&](Anything h) { return zelDestroyAction(h); }},
        {"zelInsertAction2Action", 0, [&](Anything h) { return zelInsertAction2Action(h, goodAction); }},
        {"zelInsertAction2Action child", 0,
         [&](Anything h) { return zelInsertAction2Action(goodAction, h); }},
        {"zelInsertAction2Picture", 0, [&](Anything h) { return zelInsertAction2Picture(h, goodAction); }},
        {"zelInsertAction2Picture action", 0,
         [&](Anything h) { return zelInsertAction2Picture(goodPicture, h); }},
        {"zelGetAction", 0, [&](Anything h) { return zelGetAction(h, 0, nullptr, nullptr); }},
        {"zelGetPictureAction", 0, [&](Anything h) { return zelGetPictureAction(h, 0, nullptr, nullptr); }},
        {"zelUndoAction", 0, [&](Anything h) { return zelUndoAction(h); }},
        {"zelRedoAction", 0, [&](Anything h) { return zelRedoAction(h); }},
        {"zelSeekAction", 0, [&](Anything h) { return zelSeekAction(h, 0); }},
        {"zelRemoveAction", 0, [&](Anything h) { return zelRemoveAction(h); }},
        {"zelCloneBlock", 0, [&](Anything h) { return ToNumber(zelCloneBlock(h, &error)); }},
        {"zelDestroyBlock", 0, [&](Anything h) { return zelDestroyBlock(h); }},
        {"zelUnlockBlock", 0, [&](Anything h) { return zelUnlockBlock(h, 1); }},
        {"zelInsertBlock", 0, [&](Anything h) { return ToNumber(zelInsertBlock(h, goodLayer, &error)); }},
        {"zelLockBlock", 0, [&](Anything h) { return ToNumber(zelLockBlock(h, 0, 0, &error)); }},
        {"zelEnumBlocks", 0,
         [&](Anything h) {
             // A lambda without captures turns into the plain function pointer that the call
             // expects, and int32_t{0} gives it the right return type.
             return zelEnumBlocks(
                 h, [](BlockRecord*, void*) { return int32_t{0}; }, nullptr);
         }},
        {"zelCloneLayer", 0, [&](Anything h) { return ToNumber(zelCloneLayer(h, 1, &error)); }},
        {"zelDestroyLayer", 0, [&](Anything h) { return zelDestroyLayer(h); }},
        {"zelGetLayerBits", 0, [&](Anything h) { return zelGetLayerBits(bytes, h, 0, 0, 2, 2, 8); }},
        {"zelSetLayerBits", 0, [&](Anything h) { return zelSetLayerBits(bytes, h, 0, 0, 2, 2, 8, 0); }},
        {"zelGetDataLayer", 0, [&](Anything h) { return ToNumber(zelGetDataLayer(h)); }},
        {"zelAttachDataLayer", 0, [&](Anything h) { return zelAttachDataLayer(h, h, nullptr); }},
        {"zelAttachDataLayer data", 0, [&](Anything h) { return zelAttachDataLayer(goodLayer, h, nullptr); }},
        {"zelCopyLayer", -22, [&](Anything h) { return zelCopyLayer(goodLayer, h, &point, &rect); }},
        {"zelCopyLayer to", -22, [&](Anything h) { return zelCopyLayer(h, goodLayer, &point, &rect); }},
        {"zelMergeLayersEx", -22, [&](Anything h) { return zelMergeLayersEx(goodLayer, h, &rect); }},
        {"zelMergeLayersEx to", -22, [&](Anything h) { return zelMergeLayersEx(h, goodLayer, &rect); }},
        {"zelLockDibLayer", 0, [&](Anything h) { return ToNumber(zelLockDibLayer(h)); }},
        {"zelUnlockDibLayer", 0, [&](Anything h) { return zelUnlockDibLayer(h), 0; }},
        {"zelClonePicture", 0, [&](Anything h) { return ToNumber(zelClonePicture(h, 1, &error)); }},
        {"zelClonePictureProp", -1, [&](Anything h) { return zelClonePictureProp(goodPicture, h, &error); }},
        {"zelClonePictureProp to", -1,
         [&](Anything h) { return zelClonePictureProp(h, goodPicture, &error); }},
        {"zelDestroyPicture", 0, [&](Anything h) { return zelDestroyPicture(h); }},
        {"zelGetLayer", 0, [&](Anything h) { return ToNumber(zelGetLayer(h, 1, &error)); }},
        {"zelInsertLayer", 0, [&](Anything h) { return zelInsertLayer(h, goodLayer, 1); }},
        {"zelInsertLayer layer", 0, [&](Anything h) { return zelInsertLayer(goodPicture, h, 1); }},
        {"zelRemoveLayer", 0, [&](Anything h) { return ToNumber(zelRemoveLayer(h, 1, &error)); }},
        {"zelSwapLayer", 0, [&](Anything h) { return zelSwapLayer(h, 1, 1); }},
        {"zelPictureGetSize", 0, [&](Anything h) { return zelPictureGetSize(h, &scale, nullptr, nullptr); }},
        {"zelGetSelection", 0, [&](Anything h) { return ToNumber(zelGetSelection(h, &error)); }},
        {"zelSetSelection", 0, [&](Anything h) { return ToNumber(zelSetSelection(h, nullptr, &error)); }},
        {"zelLayerAttachMask", 0, [&](Anything h) { return zelLayerAttachMask(h, goodLayer); }},
        {"zelLayerGetMask", 0, [&](Anything h) { return ToNumber(zelLayerGetMask(h, &error)); }},
        {"zelIsExternLayer", 0, [&](Anything h) { return zelIsExternLayer(h); }},
        {"zelInsertMaskEx", 0, [&](Anything h) { return ToNumber(zelInsertMaskEx(h, goodLayer)); }},
        {"zelRemoveMaskEx", 0, [&](Anything h) { return ToNumber(zelRemoveMaskEx(h)); }},
        {"zelMergeMasks", 0, [&](Anything h) { return zelMergeMasks(h, h); }},
        {"zelLayerRaster", -22, [&](Anything h) { return zelLayerRaster(h); }},
        {"zelIsPtInSelection", 0, [&](Anything h) { return zelIsPtInSelection(h, &point); }},
        {"zelDestroyRectMask", 0, [&](Anything h) { return zelDestroyRectMask(h); }},
        {"zelRasterRectMask", 0, [&](Anything h) { return zelRasterRectMask(h, matrix.m); }},
        {"zelQueryMaskLineInfo", 0, [&](Anything h) { return zelQueryMaskLineInfo(h, 0, &line); }},
        {"zelGetMaskBoundRect", 0, [&](Anything h) { return zelGetMaskBoundRect(h, &rect); }},
        {"zelCutLayer", -22, [&](Anything h) { return zelCutLayer(h, goodLayer); }},
        {"zelCreateFloatLayer", 0,
         [&](Anything h) { return ToNumber(zelCreateFloatLayer(h, goodLayer, 0, nullptr)); }},
        {"zelFindLayerWithFloat", 0, [&](Anything h) { return zelFindLayerWithFloat(h); }},
        {"zelDiscardFloatLayer", 0, [&](Anything h) { return ToNumber(zelDiscardFloatLayer(h, nullptr)); }},
        {"zelLayerAttachFloat", 0, [&](Anything h) { return zelLayerAttachFloat(h, goodLayer); }},
        {"zelLayerGetFloat", 0, [&](Anything h) { return ToNumber(zelLayerGetFloat(h, &error)); }},
        {"zelTransform", 0, [&](Anything h) { return ToNumber(zelTransform(h, &matrix, 1, 0)); }},
        {"zelDibLayerLinearResize", 0,
         [&](Anything h) { return ToNumber(zelDibLayerLinearResize(h, 24, 1, 1)); }},
        {"zelMergeLayers", 0,
         [&](Anything h) { return ToNumber(zelMergeLayers(h, 1, 1, nullptr, &rect, 0, &error)); }},
        {"zelGetPictureBits", kImagingArgument,
         [&](Anything h) { return zelGetPictureBits(h, goodPicture, 0, 0, 2, 2, 0); }},
        {"zelGetPictureBits picture", 0,
         [&](Anything h) { return zelGetPictureBits(CheckerTile(), h, 0, 0, 2, 2, 0); }},
        {"zelGetlayerZCache", 0, [&](Anything h) { return ToNumber(zelGetlayerZCache(h, 1)); }},
        {"zelCloneView", 0, [&](Anything h) { return ToNumber(zelCloneView(h, &error)); }},
        {"zelDestroyView", 0, [&](Anything h) { return zelDestroyView(h); }},
        {"zelGetLayerVisibility", 0, [&](Anything h) { return zelGetLayerVisibility(h, 1); }},
        {"zelSetLayerVisibility", 0, [&](Anything h) { return zelSetLayerVisibility(h, 1, 0); }},
        {"zelVPtoPP and the others", 0,
         [&](Anything h) {
             // The conversions must leave the point alone. Untouched, it gives 3 - 3 + 4 - 4 = 0;
             // an x of 5 would give 2 and fail the row.
             POINT unchanged{3, 4};
             // Functions can share such a list only if their types are the same, which is why the
             // two pairs have a loop each.
             for (auto convert : {zelVPtoPP, zelPPtoVP})
                 convert(h, &unchanged, 1);
             for (auto convert : {zelLPtoPP, zelPPtoLP})
                 convert(h, &unchanged, 1);
             // These take two handles, so each place gets the bad one in turn while the other
             // holds a good view or layer.
             zelVPtoLP(h, goodLayer, &unchanged, 1);
             zelVPtoLP(goodView, h, &unchanged, 1);
             zelLPtoVP(h, goodView, &unchanged, 1);
             zelLPtoVP(goodLayer, h, &unchanged, 1);
             return unchanged.x - 3 + unchanged.y - 4;
         }},
        {"zelDrawView", 0, [&](Anything h) { return zelDrawView(h, nullptr, nullptr, 1); }},
        {"zelGetViewCache", 0, [&](Anything h) { return ToNumber(zelGetViewCache(h, 1)); }},
        {"zelShowSelection", -14, [&](Anything h) { return zelShowSelection(h, nullptr, nullptr, 0); }},
        {"zelViewGetDirty", -11, [&](Anything h) { return h ? zelViewGetDirty(h, &rect) : -11; }},
        {"zelViewSetShowQualityGrade", -11,
         [&](Anything h) { return h ? zelViewSetShowQualityGrade(h, 1) : -11; }},
        {"zelGetBitsInTargetCS", -22,
         [&](Anything h) { return zelGetBitsInTargetCS(h, nullptr, 0, &rect, bytes, 2, 8, nullptr); }},
        {"zelGetBitsInPrintPreview", -22,
         [&](Anything h) { return zelGetBitsInPrintPreview(h, nullptr, 0, &rect, bytes, 2, 8, nullptr); }},
        {"zelImportToPicture", -22,
         [&](Anything h) { return zelImportToPicture(nullptr, h, u"/nowhere/a.jpg", &import); }},
        {"zelExportImage", -22,
         [&](Anything h) { return zelExportImage(nullptr, u"/nowhere/a.jpg", h, &saving); }},
        {"zelExportLayer", -22,
         [&](Anything h) { return zelExportLayer(nullptr, u"/nowhere/a.jpg", h, &saving); }},
        {"zelCheckCanSave", 0, [&](Anything h) { return zelCheckCanSave(nullptr, h, kFormatJpeg); }},
        {"zelCropResize", 0,
         [&](Anything h) { return zelCropResize(h, &rect, goodLayer, &scale, &scale, 1); }},
        {"zelCropResize layer", 0,
         [&](Anything h) { return zelCropResize(CheckerTile(), &rect, h, &scale, &scale, 1); }},
        {"zelGetExifInfo", 0, [&](Anything h) { return zelGetExifInfo(h, kItemXmp, bytes, 4); }},
        {"zelSetExifInfo", -1, [&](Anything h) { return zelSetExifInfo(h, kItemXmp, bytes, 4); }},
        {"DbgTimer", 0,
         [&](Anything h) {
             // The first three calls only have to return; the answer of the row comes from the
             // last one.
             DbgTimerPause(h);
             DbgTimerResume(h);
             DbgTimerClear(h);
             return DbgTimerWriteLog(h, "/nowhere/log", "");
         }},
    };

    CheckerTile(); // made at its first use and kept: not in the place of what is gone
    // Destroyed further down, once the other objects exist, so that none of them can have been
    // given its address.
    ZelPicture* gone = zelCreatePicture(nullptr);
    // A living block of the same heap that holds no object, so its address is valid but its
    // content is nothing the calls know.
    HANDLE foreign = zelHeapAlloc(nullptr, 500, 0);
    // An address in the middle of that block, which is not the start of any allocation.
    HANDLE inside = static_cast<char*>(foreign) + 100;
    // A living object, but not one that the calls in the table work on.
    auto view = MakeObject<NoticeLog>();
    zelDestroyPicture(gone);
    // Each row runs with null, the destroyed picture, the foreign block, the address inside it and
    // the other object's handle. EXPECT lets the loop go on, so one run lists all rows that fail.
    for (const BadCall& bad : calls)
        for (const void* handle : {HANDLE{}, HANDLE{gone}, foreign, inside, HANDLE{view->Handle()}})
            EXPECT_EQ(bad.call({handle}), bad.answer) << bad.name << " of " << handle;
    // None of the calls that were given &error wrote to it: a bad handle is told by the answer
    // alone.
    EXPECT_EQ(error, 5);
    // The destroying and unlocking calls were given this block too. That it can still be locked
    // shows that none of them freed it.
    EXPECT_NE(zelHeapLock(nullptr, foreign, 0), nullptr);

    // Takes any number of getters and is true when each one answers 0. The fold stops at the first
    // that does not, so a failure does not say which getter it was.
    const auto findNothing = [&](Anything handle, auto... get) {
        return ((get(handle, -104, bytes, sizeof(bytes), &error) == 0) && ...);
    };
    // The same for setters, whose last argument is a number where the getters take the error
    // pointer.
    const auto setNothing = [&](Anything handle, auto... set) {
        return ((set(handle, -104, bytes, sizeof(bytes), 0) == 0) && ...);
    };
    for (const void* handle : {HANDLE{}, HANDLE{gone}, foreign, inside}) {
        EXPECT_TRUE(findNothing({handle}, zelGetPictureProperty, zelGetLayerProperty, zelGetTextProperty,
                                zelGetViewProperty, zelGetActionProperty));
        // zelSetViewProperty is missing from this list because it answers 1 for a null view, as
        // checked below.
        EXPECT_TRUE(setNothing({handle}, zelSetPictureProperty, zelSetLayerProperty, zelSetTextProperty,
                               zelSetActionProperty));
    }
    EXPECT_EQ(zelEnumPictureProperties(gone, nullptr, nullptr), 0);
    // `gone` was a picture, so it needs Anything to pass as a layer.
    EXPECT_EQ(zelEnumLayerProperties(Anything{gone}, nullptr, nullptr), 0);
    EXPECT_EQ(zelSetViewProperty(nullptr, -301, bytes, sizeof(bytes), 0), 1);
    // Only now, since the loops above still pass this address and the one inside it.
    zelHeapFree(nullptr, foreign);
}

// Here the handles are good, and the sizes, rectangles and buffers are what is wrong.
TEST(BadArguments, SizesAndPointersOfNothing) {
    auto layer = NewLayer(10, 10);
    auto picture = NewPicture();
    uint8_t bytes[64] = {};
    int32_t error = 5;
    // These two sizes give null without a code, so `error` keeps its 5.
    EXPECT_EQ(zelCreateBlock(10, 8, &error), nullptr);
    EXPECT_EQ(zelCreateBlock(10, 0, &error), nullptr);
    EXPECT_EQ(error, 5);
    // A negative size is reported through `error`, unlike the two before.
    EXPECT_EQ(zelCreateBlock(-1, 1, &error), nullptr);
    EXPECT_EQ(error, kImagingArgument);
    // The largest size is accepted as an argument and fails for want of memory, hence the other
    // code.
    EXPECT_EQ(zelCreateBlock(INT64_MAX, 1, &error), nullptr);
    EXPECT_EQ(error, kImagingMemory);
    EXPECT_EQ(zelDib2Layer(nullptr, nullptr), nullptr);

    // Parts without a pixel in the 10 x 10 layer: one without width, one with its edges reversed,
    // one wholly before the layer and one wholly past it. All must answer 0 and not an error.
    const RECT nothing[] = {{5, 5, 5, 5}, {5, 5, 2, 2}, {-9, -9, -3, -3}, {20, 20, 30, 30}};
    for (const RECT& part : nothing) {
        EXPECT_EQ(zelSetLayerBits(bytes, layer, part.left, part.top, part.right, part.bottom, -8, 0), 0);
        // With an empty part, null for the bits makes no difference to the answer.
        EXPECT_EQ(zelSetLayerBits(nullptr, layer, part.left, part.top, part.right, part.bottom, 0, 0), 0);
        EXPECT_EQ(zelGetLayerBits(bytes, layer, part.left, part.top, part.right, part.bottom, 0), 0);
        // The layer is both source and target here, and the position is null.
        EXPECT_EQ(zelCopyLayer(layer, layer, nullptr, &part), 0);
    }
    // A good layer to which nothing was attached answers like a bad handle.
    EXPECT_EQ(zelGetDataLayer(layer), nullptr);
    // The part is a real one this time, but there is nowhere to put the bits.
    EXPECT_EQ(zelGetLayerBits(nullptr, layer, 0, 0, 5, 5, 15), 0);
    EXPECT_EQ(zelPictureGetSize(picture, nullptr, nullptr, nullptr), kImagingArgument);
    for (int32_t size : {0, -4}) {
        // The getter answers the 16 bytes that a RECT takes, four numbers of 4 bytes, however
        // small the buffer is said to be. A caller can learn the needed size this way.
        EXPECT_EQ(zelGetLayerProperty(layer, kLayerRect, bytes, size, nullptr), 16);
        // A setter has to read the value, so the sizes that the getter bears are refused here.
        EXPECT_EQ(zelSetLayerProperty(layer, kLayerRect, bytes, size, 0), kImagingArgument);
        EXPECT_EQ(zelSetPictureProperty(picture, kPictureWidth, bytes, size, 0), kImagingArgument);
        // For this number the answer is 0 with the same sizes that kPictureWidth refuses.
        EXPECT_EQ(zelSetPictureProperty(picture, 77, bytes, size, 0), 0);
    }
    // Null for the buffer gives the same 16, even with a size that would be enough.
    EXPECT_EQ(zelGetLayerProperty(layer, kLayerRect, nullptr, 16, nullptr), 16);

    // Freed twice.
    ZelLayer* gone = zelCreateLayer(0, 0, 1, 1, nullptr);
    EXPECT_EQ(zelDestroyLayer(gone), 0);
    // Ending a living layer answers 0 as well, so the point here is that the second call returns
    // at all.
    EXPECT_EQ(zelDestroyLayer(gone), 0);
}

TEST(BadArguments, LayersThatAreNoMasks) {
    // Both are 300 x 300, so the size cannot be the reason for any answer below.
    const HandleGuard layer = NewLayer(300, 300), selection = NewLayer(300, 300, kPixel8);
    for (ZelLayer* filled : {layer.Get(), selection.Get()})
        zelSetLayerBits(nullptr, filled, 0, 0, 300, 300, 0, 255);
    // The layer serves as its own selection, which answers 0.
    EXPECT_EQ(zelCutLayer(layer, layer), 0);
    // Released from its guard because the layer it is attached to takes it over as its mask;
    // otherwise it would be destroyed twice.
    ZelLayer* colors = NewLayer(300, 300).Release();
    zelLayerAttachMask(layer, colors);
    // The selection is a proper one now, so the code comes from the mask, which was made without
    // kPixel8.
    EXPECT_EQ(zelCutLayer(layer, selection), kImagingLock);

    // A layer ends with its reduced copies, so it cannot end with one of them.
    ZelLayer* reduced = zelGetlayerZCache(layer, 100);
    // The test must stop here on null, since the lines below work on the reduced copy.
    ASSERT_TRUE(reduced);
    // If this were accepted, the layer would own the copy and the copy would own the layer, and
    // ending either would go round in a ring.
    zelLayerAttachMask(reduced, layer);
    EXPECT_EQ(Find<CLayer>(reduced)->mask, nullptr);
}

TEST(BadArguments, ViewsOfNothing) {
    HandleGuard view(zelCreateView(nullptr, nullptr));
    auto picture = NewPicture();
    // A variable of the same type as picture.Get(), so that both fit in one list and the property
    // can be set from its address.
    ZelPicture* const none = nullptr;
    RECT dirty{1, 1, 2, 2};
    // An empty rectangle, a reversed one, one 60000 wide, and one whose width of INT32_MAX -
    // INT32_MIN does not fit into 32 bits.
    for (const RECT& rect : {RECT{0, 0, 0, 0}, {5, 5, 2, 2}, {0, 0, 60000, 5}, {INT32_MIN, 0, INT32_MAX, 9}})
        for (ZelPicture* shown : {none, picture.Get()}) {
            // The answers of the two setters are not looked at: what counts is how the view
            // behaves afterwards, whether it took the values or not.
            zelSetViewProperty(view, kViewRect, &rect, sizeof(rect), 0);
            zelSetViewProperty(view, kViewPicture, &shown, sizeof(shown), 0);
            EXPECT_EQ(zelDrawView(view, nullptr, nullptr, 1), 0);
            EXPECT_EQ(zelDrawView(view, nullptr, nullptr, 0), 0);
            EXPECT_EQ(zelGetViewCache(view, 1), nullptr);
            // A living view answers 1 even with nothing to show, while the table above expects -14
            // for a bad handle.
            EXPECT_EQ(zelShowSelection(view, nullptr, nullptr, 0), 1);
        }
    EXPECT_EQ(zelViewGetDirty(view, nullptr), kImagingArgument);
    // The row for this function in the table passes over null without making the call, so null is
    // tried here.
    EXPECT_EQ(zelViewGetDirty(nullptr, &dirty), kImagingArgument);
    // The rectangle came in with a right edge of 2, so it is cleared even when there is no view.
    EXPECT_EQ(dirty.right, 0);
    EXPECT_EQ(zelViewSetShowQualityGrade(nullptr, 1), kImagingArgument);
    // Replaces the last rectangle of the loop with one that can be drawn. The view was last given
    // the real picture, so only the scroll position is extreme from here on.
    const RECT small{0, 0, 9, 9};
    const POINT far{INT32_MAX, INT32_MIN};
    zelSetViewProperty(view, kViewRect, &small, sizeof(small), 0);
    zelSetViewProperty(view, kViewScroll, &far, sizeof(far), 0);
    EXPECT_EQ(zelDrawView(view, nullptr, nullptr, 1), 0);
    // The loop found no cache, but this rectangle gets one although the picture is scrolled out to
    // the limits.
    EXPECT_NE(zelGetViewCache(view, 1), nullptr);
}

TEST(BadArguments, FilesOfNothing) {
    auto picture = NewPicture();
    ImportOptions import{};
    ExportOptions saving{};
    int32_t error = 5;
    // A missing path answers kImagingFailed, while the same gap in the Ref call below answers
    // kImagingOpen. The image info and export calls keep to the same pair.
    EXPECT_EQ(zelImportToPicture(nullptr, picture, nullptr, &import), kImagingFailed);
    // The file does not exist either, yet the answer is about the missing options.
    EXPECT_EQ(zelImportToPicture(nullptr, picture, u"/nowhere/a.jpg", nullptr), kImagingArgument);
    EXPECT_EQ(zelImportToPictureRef(nullptr, picture, nullptr, &import), kImagingOpen);
    for (int32_t mode : {-1, 10}) {
        import.size = sizeof(import);
        import.mode = mode;
        // Modes on either side of the accepted range. Again the answer is about the argument and
        // not about the file.
        EXPECT_EQ(zelImportToPicture(nullptr, picture, u"/nowhere/a.jpg", &import), kImagingArgument);
    }
    import.mode = kImportSized; // 0 x 0
    // The missing source decides the answer here, not the size of 0 x 0.
    EXPECT_EQ(zelImportToPictureRef(nullptr, picture, nullptr, &import), kImagingOpen);
    EXPECT_EQ(zelImportToLayer(nullptr, nullptr, &import, &error), nullptr);
    // Without a path the layer import gives null and leaves `error` alone; the Ref call after it,
    // which has no options either, does write a code.
    EXPECT_EQ(error, 5);
    EXPECT_EQ(zelImportToLayerRef(nullptr, nullptr, nullptr, &error), nullptr);
    EXPECT_EQ(error, kImagingArgument);
    EXPECT_EQ(zelGetImageInfo(nullptr, nullptr, nullptr), kImagingFailed);
    EXPECT_EQ(zelGetImageInfoRef(nullptr, nullptr, nullptr), kImagingOpen);
    EXPECT_EQ(zelExportImage(nullptr, nullptr, picture, &saving), kImagingFailed);
    EXPECT_EQ(zelExportImageRef(nullptr, nullptr, picture, &saving), kImagingOpen);
    EXPECT_EQ(zelExportImage(nullptr, u"/nowhere/a.jpg", picture, nullptr), kImagingArgument);
    // The picture takes over the new layer. With a layer inside, the exports below cannot fail for
    // lack of content, only for lack of a size.
    zelInsertLayer(picture, zelCreateLayer(0, 0, 5, 5, nullptr), 1); // the picture itself has no size
    saving.format = kFormatBmp;
    // Any negative code will do, since the test does not settle which one it has to be.
    EXPECT_LT(zelExportImageRef(nullptr, nullptr, picture, &saving), 0);
    // Unlike /nowhere, /tmp normally exists, so the failure comes from the picture and not from
    // the place.
    EXPECT_LT(zelExportImage(nullptr, u"/tmp/no-size.bmp", picture, &saving), 0);
    // Has no check of its own: with a null argument it only has to return.
    zelUnloadFilePlugIns(nullptr);
}

} // namespace
