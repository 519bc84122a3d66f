// What holds for every operation. The rows come from the families: see test_operations.h.
#include "ops/drawing/drawing.h"
#include "ops/filters/filters.h"
#include "ops/geometry/geometry.h"
#include "ops/painting/painting.h"
#include "ops/test_operations.h"
#include "outside/zelsys/test_counted_heap.h"

#include <fstream>

namespace {

// As in the program, pixels may be paged out. The address sanitizer sees more in the default heap.
#ifndef __SANITIZE_ADDRESS__
class SmallRunHeap : public testing::Environment {
    // The heap is made with the environment object and becomes the run heap before the first test
    // starts.
    void SetUp() override { zelInitRunHeap(heap_); }
    void TearDown() override { zelHeapDestroy(heap_); }

    ZelHeap heap_ = zelHeapCreate(1 << 20);
};
// Registered while globals are initialised, ahead of the test run. GoogleTest owns the object from
// then on and deletes it.
const auto* const registered = testing::AddGlobalTestEnvironment(new SmallRunHeap);
#endif

// Every code starts with this value, so finding it afterwards shows that the operation wrote
// nothing.
constexpr int32_t kUntouched = 12345;
constexpr RECT kSeveralBlocks{7, -3, 52, 27};

struct Format {
    uint32_t flag;
    int32_t bits;
};
// The order matters: a test that needs just one format takes the first that its row accepts. Grey
// and palette layers both have 8 bits and differ only in the palette that the subject is given.
constexpr Format kFormats[] = {{kColor24, 24}, {kGrey8, 8},    {kPalette8, 8},
                               {kGrey16, 16},  {kColor32, 32}, {kColor48, 48}};

// A layer in a picture, between two others.
class Subject {
public:
    Subject(OwnedLayer made, Format format) : picture_(zelCreatePicture(nullptr)) {
        if (format.flag == kPalette8)
            GivePalette(made, 256);
        Insert(picture_, BlankLayer(kSeveralBlocks, format.bits));
        layer = Insert(picture_, std::move(made));
        Insert(picture_, BlankLayer(kSeveralBlocks, format.bits));
        // The subject is the second of the three layers, and it is made current so that a change
        // of the current layer would show.
        Expect(SetPropertyOf(picture_, kPictureCurrentLayer, 2));
        // Taken last, because the state includes the layer count and the current layer.
        before_ = State();
    }

    // Equal samples are not enough: the very same layer must still stand at its position.
    bool IsAsItWas() const { return State() == before_ && zelGetLayer(picture_, 2, nullptr) == layer; }

    // Owned by the picture, so it lives only as long as this subject.
    ZelLayer* layer;

private:
    std::vector<Samples> State() const {
        ZelLayer* mask = MaskOf(layer);
        return {Image(layer).samples,
                mask ? Image(mask).samples : Samples(),
                EdgesOf(RectOf(layer)),
                EdgesOf(RectOf(mask)),
                {PropertyOf(picture_, kPictureLayerCount), PropertyOf(picture_, kPictureCurrentLayer)}};
    }

    OwnedPicture picture_;
    std::vector<Samples> before_;
};

OwnedLayer WithEmptyCells(int32_t bits) {
    OwnedLayer layer = BlankLayer(kSeveralBlocks, bits);
    const OwnedLayer noise = NoiseLayer(RectAt({20, 2}, {12, 9}), bits);
    const POINT corner{27, 11};
    zelCopyLayer(layer, noise, &corner, nullptr);
    Expect(FillPixels(layer, RectAt({0, 0}, kTestBlock), 0x204060)); // a block without memory
    // Only one block of the mask is filled, at partial coverage; the rest of the mask stays empty.
    Expect(FillPixels(AttachEmptyMask(layer), RectAt({0, 0}, kTestBlock), 200));
    return layer;
}

// Its mask is an outline, where the engine makes one.
OwnedLayer Turned(int32_t bits) {
    // As 0.8² + 0.6² = 1, this turns without scaling, by about 37 degrees, so the edges fall
    // across pixels.
    const TransformMatrix turn{{0.8, 0.6, 0, -0.6, 0.8, 0, 0, 0, 1}};
    return Made(zelTransform(NoiseLayer(kSeveralBlocks, bits), &turn, 1, 0));
}

std::vector<Subject> SubjectsOf(Format format) {
    std::vector<Subject> subjects;
    subjects.emplace_back(WithNoiseMask(NoiseLayer(kSeveralBlocks, format.bits)), format);
    // A single pixel, a single row and a narrow column catch operations that reach for neighbours
    // which are not there.
    for (const RECT& rect : {RECT{0, 0, 1, 1}, RECT{0, 0, 40, 1}, RECT{0, 0, 2, 30}, kSeveralBlocks})
        subjects.emplace_back(NoiseLayer(rect, format.bits), format);
    subjects.emplace_back(WithEmptyCells(format.bits), format);
    subjects.emplace_back(Turned(format.bits), format);
    return subjects;
}

Subject UsualSubject(const OperationRow& row) {
    // The search result is used unchecked, so a row has to accept at least one format of the list.
    const Format format = *std::ranges::find_if(kFormats, [&](Format f) { return f.flag & row.formats; });
    return {WithNoiseMask(NoiseLayer(kSeveralBlocks, format.bits)), format};
}

// Rows that refuse as a failure report one general code whatever the reason. For the others the
// specific code counts if they have an error pointer; without one the value stays untouched.
int32_t CodeOfRefusal(const OperationRow& row, int32_t code) {
    if (row.refusesAsFailure)
        return kFilterFailed;
    return row.hasErrorPointer ? code : kUntouched;
}

int32_t CodeOfFailure(const OperationRow& row, int32_t status) {
    // A row that stores a status reports the given one, such as a cancellation; other rows that
    // tell of failure report the general code. The refusal rules then apply on top.
    return !TellsFailure(row.stores)
               ? kUntouched
               : CodeOfRefusal(row, row.stores == Stores::kStatus ? status : kFilterFailed);
}

struct Outcome {
    bool isMade;
    int32_t code;
};

// Whatever comes of it, the source stays as it was and no memory is lost.
Outcome Try(const OperationCall& call, const Subject& subject, FilterProgress* progress = nullptr,
            int64_t failingBlock = -1) {
    // Counted before the call and compared once the result is destroyed, so anything the operation
    // kept shows as a leak.
    const int64_t live = liveBlocks;
    int32_t code = kUntouched;
    blocksBeforeFailure = failingBlock;
    ZelLayer* result = call(subject.layer, progress, &code);
    // Switched off straight after the call, or the allocations of the checks below would fail too.
    blocksBeforeFailure = -1;
    EXPECT_NE(result, subject.layer);
    // The result must not belong to a picture yet; it is the caller's to insert or destroy.
    EXPECT_EQ(PropertyOf(result, kLayerPicture), nullptr);
    zelDestroyLayer(result);
    EXPECT_EQ(liveBlocks, live);
    EXPECT_TRUE(subject.IsAsItWas());
    return {result != nullptr, code};
}

} // namespace

TEST_P(EveryOperation, TakesItsFormatsInEveryShapeAndRefusesTheOthers) {
    const OperationRow& row = GetParam();
    for (Format format : kFormats)
        for (const Subject& subject : SubjectsOf(format)) {
            SCOPED_TRACE(testing::Message() << format.bits << " bits, format " << format.flag << ", "
                                            << testing::PrintToString(EdgesOf(RectOf(subject.layer))));
            Listener listener;
            // Refused formats go through the same checks as accepted ones: the source stays
            // unchanged and no memory is kept.
            const auto [isMade, code] = Try(row.call, subject, &listener);
            if (!(format.flag & row.formats)) {
                EXPECT_FALSE(isMade);
                EXPECT_EQ(code, CodeOfRefusal(row, kFilterFormat));
            } else if (isMade || !row.needsContrast) {
                EXPECT_TRUE(isMade);
                EXPECT_EQ(code, TellsSuccess(row.stores) ? CodeOfRefusal(row, kFilterDone) : kUntouched);
                // Progress may repeat a value but must not go back. An operation that needs
                // contrast may return nothing for a flat subject, and then neither its code nor
                // its progress is checked.
                EXPECT_TRUE(std::ranges::is_sorted(listener.positions));
                EXPECT_THAT(listener.positions,
                            testing::Each(testing::AllOf(testing::Ge(0), testing::Le(100))));
            }
        }
}

TEST_P(EveryOperation, BearsExtremeParameters) {
    for (Format format : kFormats) {
        if (!(format.flag & GetParam().formats))
            continue;
        for (const Subject& subject : SubjectsOf(format))
            for (const OperationCall& call : GetParam().extremes)
                EXPECT_NE(Try(call, subject).code, kFilterArgument);
    }
}

TEST_P(EveryOperation, RefusesBadArguments) {
    const OperationRow& row = GetParam();
    const Subject subject = UsualSubject(row);
    std::vector<OperationCall> calls = row.refused;
    // Every operation must refuse a missing layer, so that call joins the bad arguments of the
    // row.
    calls.push_back(
        [&](ZelLayer*, FilterProgress*, int32_t* error) { return row.call(nullptr, nullptr, error); });
    for (const OperationCall& call : calls) {
        const auto [isMade, code] = Try(call, subject);
        EXPECT_FALSE(isMade);
        EXPECT_EQ(code, CodeOfRefusal(row, kFilterArgument));
        // The same refusal must also work when the caller passes no place for the code.
        EXPECT_EQ(call(subject.layer, nullptr, nullptr), nullptr);
    }
}

TEST_P(EveryOperation, EndsCleanlyWhenCancelled) {
    const OperationRow& row = GetParam();
    const Subject subject = UsualSubject(row);
    Listener whole;
    Try(row.call, subject, &whole);
    // The full run counts how often the operation asks whether to go on, and also proves the row's
    // claim about cancelling.
    ASSERT_EQ(whole.questions > 0, row.cancels);
    // Starts from the last question and halves: 20 questions are tried at 20, 10, 5, 2 and 1. This
    // reaches late and early stages without a run for each question.
    for (int32_t question = whole.questions; question > 0; question /= 2) {
        Listener listener;
        listener.cancelsAt = question;
        const auto [isMade, code] = Try(row.call, subject, &listener);
        EXPECT_FALSE(isMade) << question;
        EXPECT_EQ(code, CodeOfFailure(row, kImagingCancelled)) << question;
    }
}

TEST_P(EveryOperation, EndsCleanlyWhenMemoryRunsOut) {
    const OperationRow& row = GetParam();
    const Subject subject = UsualSubject(row);
    zelDestroyLayer(row.call(subject.layer, nullptr, nullptr)); // what is made once and kept
    // The counter goes down by one for each block taken. Starting from -1, a run that takes 40
    // blocks leaves -41, and the line below turns that into 40. The run before this keeps one-time
    // allocations out of the count.
    blocksBeforeFailure = -1;
    zelDestroyLayer(row.call(subject.layer, nullptr, nullptr));
    const int64_t needed = -1 - blocksBeforeFailure;
    constexpr int64_t kMostTries = 150;
    int32_t failures = 0;
    // Small operations are tried at every block, large ones in steps that keep within 150 tries:
    // 400 blocks give a step of 3 and 134 tries. An operation may cope with a failed block and
    // still return a layer, so only runs without a result have their code checked.
    for (int64_t block = 0; block < needed; block += needed / kMostTries + 1)
        if (const auto [isMade, code] = Try(row.call, subject, nullptr, block); !isMade) {
            ++failures;
            EXPECT_EQ(code, CodeOfFailure(row, row.statusWithoutMemory)) << block;
        }
    // Without this, the test would pass even if no failure ever reached the operation.
    EXPECT_GT(failures, 0);
}

// A block there would be opaque black.
TEST(Operations, ThatWorkOnBlocksLeaveEmptyCellsEmpty) {
    const OwnedLayer layer = WithEmptyCells(kPixel24);
    // Makes sure that the source really has an empty cell there; otherwise the checks on the
    // results would say nothing about keeping one.
    ASSERT_FALSE(HasBlockAt(layer, {0, kTestBlock.cy}));
    for (const OperationCall& call :
         {CallOf(zopMedian, 2), CallOf(zopCrossHatch, {12}), CallOf(zopWetBrush, {6, 50, 50}),
          CallOf(zopDarkMarker, {4}), CallOf(zopFillColor, {1, 2, 3, 0, nullptr})}) {
        const OwnedLayer result = Made(call(layer, nullptr, nullptr));
        EXPECT_TRUE(HasBlockAt(result, {0, 0}));
        EXPECT_FALSE(HasBlockAt(result, {0, kTestBlock.cy}));
    }
}

// For the eye. Reads photo.ppm in the current folder and writes a file for each operation beside it, with
// blue behind the mask: ops_test --gtest_also_run_disabled_tests --gtest_filter='*Photograph*'
TEST_P(EveryOperation, DISABLED_ShowsItselfOnAPhotograph) {
    std::ifstream in("photo.ppm", std::ios::binary);
    std::string kind;
    int32_t width, height, white;
    // The extra get() takes the one whitespace character that ends a PPM header, so the bytes
    // after it are pixels.
    ASSERT_TRUE(in >> kind >> width >> height >> white && in.get() && kind == "P6");
    const Bytes rgb(std::istreambuf_iterator<char>(in), {});
    const auto stored = [&](int32_t x, int32_t y, int32_t channel) {
        // The file stores red first, so the channel index is turned round: red gives offset 0. A
        // file that is too short makes at() throw.
        return rgb.at((size_t(y) * width + x) * kChannels + kRed - channel);
    };
    const int32_t bits = DepthOf(UsualSubject(GetParam()).layer);
    const OwnedLayer photo = Image(width, height, bits, stored).ToLayer({}, {256, 256});

    const OwnedLayer result = Made(GetParam().call(photo, nullptr, nullptr));
    const Image colors(result);
    // Without a mask, a single opaque sample stands in for the coverage.
    const Image coverage = MaskOf(result) ? Image(CoverageOf(result)) : Image(RowLayer(kPixel8, {255}));
    std::ofstream out(GetParam().name + ".ppm", std::ios::binary);
    out << "P6 " << colors.width << " " << colors.height << " 255\n";
    for (int32_t y = 0; y < colors.height; ++y)
        for (int32_t x = 0; x < colors.width; ++x)
            for (int32_t channel : {kRed, kGreen, kBlue}) {
                // With one channel the remainder is always 0, so grey is written three times. Wide
                // samples lose their lower eight bits.
                const int32_t sample = colors(x, y, channel % colors.channels) >> (colors.IsWide() ? 8 : 0);
                const int32_t behind = channel == kBlue ? 255 : 160;
                // Full coverage gives the sample itself and none gives the background; at 0 a
                // pixel comes out as 160, 160, 255.
                out.put(char(behind + (sample - behind) * coverage(x, y) / 255));
            }
}
