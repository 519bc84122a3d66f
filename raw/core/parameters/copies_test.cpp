// Defaults, copies and release. What these leak or release twice shows under the sanitizers.
#include "raw/test_picture.h"

namespace raw {
namespace {

// Checks that resets and clones neither share memory by mistake nor lose what they should keep.
// Fill loads a record with one sample of each kind of content, and GiveFullImage imitates a
// picture whose samples were used up by development. The clone tests then release the source
// before they read the clone, so a shared buffer would be read after its release. The fixture
// holds the clone in a second picture and disposes of it after each test.
class Copies : public PictureTest {
protected:
    // Several tests never fill the second picture or have released it already. Disposing then only
    // returns kIspBadArgument.
    void TearDown() override {
        ispDisposeRawImage(&copy);
        PictureTest::TearDown();
    }

    static void Fill(ParamRecord& record) {
        record.edits->spotPoints.push_back({{1, 2, 3, kIspChoose}});
        record.edits->redEyePoints.resize(2);
        record.edits->graduatedAdjusts.emplace_back().tables.tone.assign(9, 7);
        LocalAdjust& brush = record.edits->localAdjusts.emplace_back();
        // Set so that a test can see the clone switch it off.
        brush.values.showMask = 1;
        brush.strokes.push_back({{}, {4, 5}, {6, 7}});
        record.delightState = DelightParams{80};
        ASSERT_TRUE(record.exposureMap.Allocate(kSampleCount) && record.hostBuffer.Allocate(64) &&
                    record.outputImage.Allocate(64));
        record.exposureMap[5] = 55;
        // A pointer into the record's own hostBuffer. A clone that kept it would point into its
        // source.
        record.viewPlanes.image.samples = record.hostBuffer.data();
        record.imageReady = true;
    }

    // As the first development leaves a 4 x 6 sensor that was held on its side.
    void GiveFullImage() {
        RawContext& c = Context();
        // One column less than the full width of 6, because visibleLeft is 1.
        info.width = c.orientedWidth = 5;
        info.height = c.orientedHeight = 4;
        // The raw size is 4 x 6 and the full size 6 x 4: the quarter turn has been applied to the
        // image already.
        info.rotation = 90;
        c.rawWidth = c.fullHeight = 4;
        c.rawHeight = c.fullWidth = 6;
        c.visibleLeft = c.fullAspectX = c.fullAspectY = 1;
        c.fullFilterPattern = 0x49494949;
        c.fullImageReady = c.demosaicDone = true;
        ASSERT_TRUE(c.fullImage.Allocate(6 * 4 * 3));
        // The last of 6 * 4 * 3 = 72 samples, so a copy that is too short is noticed.
        c.fullImage[71] = 1234;
    }

    RawImageInfo copy{};
};

TEST_F(Copies, DefaultsResetOneRecord) {
    int32_t index = 0;
    ispSetParamHue(&info, 10);
    // An index beyond the end selects the last record, the one checked as records[3] below.
    ispSetParamCurrentIndex(&info, 9);
    ispSetParamHue(&info, 20);
    ispSetParamLevel(&info, 5, 100, 2, kIspBlue);
    Fill(Record());
    Raised();
    ispSetParamCurrentIndex(&info, 0);
    // Index -1 ends up at that same record. The current index and the hue of record 0 must come
    // through unchanged.
    EXPECT_EQ(ispSetParamDefaultForIndex(&info, -1), kIspOk);
    ispGetParamCurrentIndex(&info, &index);
    EXPECT_EQ(std::pair(index, Record().hue), std::pair(0, 10));

    const ParamRecord& r = Context().records[3];
    EXPECT_EQ(std::tuple(r.hue, r.levelWhite[3], r.levelGamma[3], r.vignettingMidpoint, r.noiseMethod,
                         r.linearHigh),
              std::tuple(0, 255, 1, 0.5f, 1, 255));
    // The reset curve is 64 per level: 1 gives 64 and 255 gives 16320. Point 256 repeats the last
    // value.
    EXPECT_EQ(std::tuple(r.channelCurves[2][1], r.channelCurves[2][255], r.channelCurves[2][256]),
              std::tuple(64, 16320, 16320));
    EXPECT_EQ(r.region, (Rect{0, 4000, 0, 3000}));
    EXPECT_EQ(r.crop, r.region);
    // Local adjustments are cleared by a reset, spots are not.
    EXPECT_TRUE(r.edits->localAdjusts.empty() && !r.edits->spotPoints.empty());
    EXPECT_TRUE(r.IsDirty(kHueSatDirty) && r.IsDirty(kDevelopDirty) && !r.IsDirty(kFillLightDirty));
}

TEST_F(Copies, ARecordsCloneOutlivesItsSource) {
    Fill(Context().records[0]);
    // The destination is filled too, so that cloning has old buffers to release.
    Fill(Context().records[1]);
    ispSetParamHue(&info, 33);
    // Points into the destination's buffer, which the clone frees. The pointer must be null
    // afterwards.
    info.outputImage = Context().records[1].outputImage.data();
    ASSERT_EQ(ispCloneParamInfo(&info, 0, 1), kIspOk);
    EXPECT_FALSE(info.outputImage);

    // Empties the source: buffers, denoise handle and edits go, while plain values such as the hue
    // stay.
    EXPECT_EQ(ispFreeImageBufferByParam(&info, 0), kIspOk);
    EXPECT_EQ(Record().hue, 33);
    EXPECT_TRUE(!Record().viewPlanes.image.samples && !Record().exposureMap && !Record().denoiseHandle &&
                Record().edits->spotPoints.empty());
    // This failed clone aims at record 1 again. The checks below therefore also show that a
    // failure leaves the destination intact.
    EXPECT_EQ(ispCloneParamInfo(&info, 0, 1), kIspOutOfMemory) << "the source has no denoise handle now";

    const ParamRecord& clone = Context().records[1];
    EXPECT_EQ(std::tuple(clone.hue, clone.exposureMap[5], clone.delightState->strength),
              std::tuple(33, 55, 80));
    EXPECT_TRUE(clone.denoiseHandle && !clone.viewPlanes.image.samples && !clone.imageReady);
    EXPECT_EQ(clone.edits->spotPoints.size(), 1u);
    EXPECT_EQ(clone.edits->graduatedAdjusts.at(0).tables.tone.at(8), 7);
    EXPECT_EQ(clone.edits->localAdjusts.at(0).strokes.at(0).ys.at(1), 7);
    // Fill had set it to 1.
    EXPECT_EQ(clone.edits->localAdjusts.at(0).values.showMask, 0);
}

TEST_F(Copies, AWorkCopySharesListsButNoBuffers) {
    Fill(Record());
    {
        // The block ends the work copy's life, so the checks after it show that the record's own
        // map and lists survive.
        ParamRecord work = MakeWorkCopy(Record());
        EXPECT_TRUE(work.isTemporary && !work.imageReady && !work.exposureMap);
        // Compares the pointers themselves: both records use the same lists and the same handle.
        EXPECT_TRUE(work.edits == Record().edits && work.denoiseHandle == Record().denoiseHandle);
        ASSERT_TRUE(work.exposureMap.Allocate(kSampleCount));
    }
    EXPECT_EQ(Record().exposureMap[5], 55);
    EXPECT_EQ(Record().edits->redEyePoints.size(), 2u);
}

TEST_F(Copies, APicturesCloneHasItsOwnSamplesAndLock) {
    GiveSamples(0x16161616, 100, 200, 300);
    Fill(Record());
    int32_t destroyed = 0;
    // The function given here counts how often the lock is destroyed.
    ispSetMutex(
        &info, nullptr, [](void*, void* user) { return ++*static_cast<int32_t*>(user); }, nullptr, nullptr,
        &destroyed);
    Context().mutex.handle = &destroyed;
    // Would stop any work at once. The clone must not inherit it.
    ispSetAbortFunction(
        &info, [](void*) { return 1; }, nullptr);
    ASSERT_TRUE(Context().thumbnail.Allocate(12));
    info.thumbnail = Context().thumbnail.data();

    ASSERT_EQ(ispCloneRawImageInfo(&copy, &info), kIspOk);
    EXPECT_EQ(ispDisposeRawImage(&info), kIspOk);
    EXPECT_TRUE(!info.context && info.width == 0 && !info.thumbnail);
    // The first call cleared info, so a second one finds no context and releases nothing.
    EXPECT_EQ(ispDisposeRawImage(&info), kIspBadArgument);

    EXPECT_EQ(copy.context->rawSamples[0], 100);
    EXPECT_TRUE(!copy.thumbnail && !copy.context->abort.WantsStop());
    EXPECT_EQ(copy.context->Current().delightState->strength, 80);
    EXPECT_EQ(ispSetParamDefault(&copy), kIspOk);
    ispDisposeRawImage(&copy);
    // Both pictures are gone by now, yet only the source had the lock's handle.
    EXPECT_EQ(destroyed, 1);
}

TEST_F(Copies, ADevelopedPicturesCloneStartsFromTheUprightImage) {
    GiveFullImage();
    ASSERT_EQ(ispCloneRawImageInfo(&copy, &info), kIspOk);
    ispDisposeRawImage(&info);
    const RawContext& c = *copy.context;
    // Width 6 less the left margin of 1 leaves 5 visible columns, and the rotation of 90 has
    // become 0.
    EXPECT_EQ(
        std::tuple(copy.rotation, c.sampleLayout, c.rawWidth, c.rawHeight, c.leftMargin, c.visibleWidth),
        std::tuple(0, 3, 6, 4, 1, 5));
    EXPECT_EQ(c.filterPattern, 0x49494949u);
    EXPECT_EQ(c.rawSamples[71], 1234);
    // The handle in the last record shows that the defaults ran for the clone, as they do when the
    // source has no samples.
    EXPECT_TRUE(!c.fullImageReady && c.demosaicDone && c.records[3].denoiseHandle);
}

TEST_F(Copies, TheHostsPictureIsClonedWithWhatWaitsForItsHook) {
    GiveFullImage();
    Context().hostImageMode = true;
    Context().workSpacePending = kPending16Bit;
    // Holds 144 elements, so index 143 below is the last.
    ASSERT_TRUE(Context().workSpaceBuffer.Allocate(6 * 4 * 6));
    Context().workSpaceBuffer[143] = 9;
    ASSERT_EQ(ispCloneRawImageInfo(&copy, &info), kIspOk);
    ispDisposeRawImage(&info);
    const RawContext& c = *copy.context;
    // Here the full image stays an image and stays ready, where the test before expects it to
    // become samples.
    EXPECT_EQ(std::tuple(c.fullImage[71], c.workSpaceBuffer[143], c.workSpacePending, c.fullImageReady),
              std::tuple(1234, 9, 2, true));
}

} // namespace
} // namespace raw
