/*
 * Exercises saving as a round trip: a picture is built in memory, written into a folder that
 * belongs to the test, then loaded again or read as raw bytes and compared with what went in. The
 * later tests turn to failure, where a save that is cancelled, out of space, locked out or short
 * of pixels has to leave the previous file untouched. Handles are held by guards, and small helper
 * classes change the state of the process or of a block for a limited scope. The metadata test
 * needs the exiftool command on the machine.
 */
#include "imaging/test_files.h"
#include "platform/kernel/test_full_disk.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <unistd.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// The order of a directory listing is unspecified, so callers may count the names or compare them
// without order, but not by position.
std::vector<std::string> NamesIn(const TestFolder& folder) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path()))
        names.push_back(entry.path().filename());
    return names;
}

void Set(ZelPicture* picture, int32_t id, int32_t value) {
    zelSetPictureProperty(picture, id, &value, sizeof(value), 0);
}

TEST(Export, PixelsComeBack) {
    const TestFolder folder;
    // A row is 37 * 3 = 111 bytes, which BMP pads to 112, so a mix-up of row length and stride
    // shifts the pixels and shows up in the comparison.
    auto picture = PictureOf(37, 23, SoftScene); // no multiple of anything
    for (const char* name : {"a.bmp", "a.tif", "a.png", "a.lmd", "a.tga"}) {
        ASSERT_EQ(Save(picture, folder / name, kFormatAny), 0) << name;
        auto loaded = Load(folder / name);
        EXPECT_EQ(LayerPixels(loaded), LayerPixels(picture)) << name;
        EXPECT_EQ(Find<CPicture>(loaded)->LayerCount(), 1);
    }

    // A single layer goes through its own export call, here with a clone that the guard owns
    // rather than the layer inside the picture.
    HandleGuard layer(zelCloneLayer(zelGetLayer(picture, 1, nullptr), 1, nullptr));
    ExportOptions options = Exporting(kFormatBmp);
    EXPECT_EQ(zelExportLayer(Plugs(), (folder / "layer.bmp").c_str(), layer, &options), 0);
    EXPECT_EQ(LayerPixels(Load(folder / "layer.bmp")), LayerPixels(picture));
}

TEST(Export, AProfileThatDoesNotFitThePixelsIsLeftOut) {
    const TestFolder folder;
    for (const std::string space : {"RGB ", "GRAY"}) {
        // The smallest header of an ICC profile: 128 bytes, whose first four hold the total size
        // with the high byte first, so 0x80 in the fourth byte means 128. The colour space stands
        // at offset 16 as four letters, padded with a space.
        std::string profile(128, '\0');
        profile[3] = '\x80';
        profile.replace(16, 4, space);
        auto picture = PictureOf(8, 8, SoftScene);
        zelSetPictureProperty(picture, kItemColorProfile, profile.data(), 128, 0);
        ASSERT_EQ(Save(picture, folder / "a.jpg", kFormatJpeg), 0);
        // The profile is looked for as raw bytes in the file. The picture is in colour, so just
        // the RGB profile may turn up there.
        EXPECT_EQ(folder.Read("a.jpg").find(profile) != std::string::npos, space == "RGB ");
    }
}

TEST(Export, AGreyTiffStaysGreyAndKeepsItsProfile) {
    const TestFolder folder;
    auto picture = NewPicture();
    zelInsertLayer(picture, NewLayer(8, 8, kPixel8).Release(), 1);
    // Width, height and depth are all 8 here, so one loop sets the three of them to match the
    // layer.
    for (int32_t id : {kPictureWidth, kPictureHeight, kPictureBitsPerPixel})
        Set(picture, id, 8);
    for (const std::string space : {"GRAY", "RGB "}) {
        std::string profile(128, '\0');
        profile[3] = '\x80';
        profile.replace(16, 4, space);
        zelSetPictureProperty(picture, kItemColorProfile, profile.data(), 128, 0);
        ASSERT_EQ(Save(picture, folder / "a.tif", kFormatTiff), 0);
        // Both profiles must be kept, unlike in the JPEG test. What changes is how the 8-bit
        // pixels are described: as grey with a grey profile, as palette entries with an RGB one.
        EXPECT_NE(folder.Read("a.tif").find(profile), std::string::npos);
        ImageInfo info{};
        info.size = sizeof info;
        ASSERT_EQ(zelGetImageInfo(Plugs(), (folder / "a.tif").c_str(), &info), 0);
        EXPECT_EQ(info.colorModel, space == "GRAY" ? kColorGrey : kColorPalette);
    }
}

TEST(Export, LayersComeBack) {
    const TestFolder folder;
    auto picture = PictureOf(60, 40, SoftScene);
    // The layer is 30 wide and 40 high and begins 5 pixels left of the picture, so the test also
    // shows that the part outside is neither cut off nor moved.
    ZelLayer *top = zelCreateLayer(-5, 10, 25, 50, nullptr), *mask = zelCreateLayer(-5, 10, 25, 50, nullptr);
    const int32_t eight = 8;
    zelSetLayerProperty(mask, kLayerBitsPerPixel, &eight, 4, 0);
    // Every row gets its own colour, so swapped or shifted rows are noticed. The last one, 39 *
    // 0x020305, has the bytes 78, 117 and 195; none exceeds 255, so nothing carries into the next
    // channel.
    for (int32_t y = 0; y < 40; ++y)
        for (ZelLayer* layer : {top, mask})
            zelSetLayerBits(nullptr, layer, 0, y, 30, y + 1, 0, y * 0x020305);
    CLayer* layer = Find<CLayer>(top);
    layer->mask = mask;
    layer->opacity = 102;
    layer->isVisible = 0;
    // The length is in bytes: seven letters and the closing zero make 8 * 2 = 16.
    zelSetLayerProperty(top, kLayerName, u"Overlay", 16, 0);
    zelInsertLayer(picture, top, 2);
    ASSERT_EQ(Save(picture, folder / "a.lmd", kFormatAny), 0);

    auto loaded = Load(folder / "a.lmd");
    ASSERT_EQ(Find<CPicture>(loaded)->LayerCount(), 2);
    EXPECT_EQ(LayerPixels(loaded, 1), LayerPixels(picture, 1));
    EXPECT_EQ(LayerPixels(loaded, 2), LayerPixels(picture, 2));
    const CLayer* again = Find<CPicture>(loaded)->Layer(2);
    EXPECT_TRUE(AreEqual(again->rect, layer->rect));
    EXPECT_EQ(again->opacity, 102);
    EXPECT_EQ(again->isVisible, 0);
    ASSERT_TRUE(again->Mask());
    EXPECT_EQ(LayerPixels(*again->Mask()), LayerPixels(*layer->Mask()));
    char16_t name[260] = {};
    zelGetLayerProperty(again->Handle(), kLayerName, name, sizeof(name), nullptr);
    EXPECT_EQ(std::u16string(name), u"Overlay");
}

TEST(Export, AFloatingSelectionIsSavedAndLeavesTheLayerAsItIs) {
    const TestFolder folder;
    auto picture = PictureOf(60, 40, SoftScene);
    ZelLayer *layer = zelGetLayer(picture, 1, nullptr), *floating = zelCreateLayer(5, 5, 15, 15, nullptr);
    zelSetLayerBits(nullptr, floating, 0, 0, 10, 10, 0, 0x102030);
    zelLayerAttachFloat(layer, floating);
    // The element is just a value to recognise, for which the picture's own handle serves. It is
    // read back after both exports, because either could have changed it while dealing with the
    // floating selection.
    HANDLE element = picture, after = nullptr;
    zelSetLayerProperty(layer, kLayerElement, &element, sizeof(element), 0);
    ASSERT_EQ(Save(picture, folder / "a.lmd", kFormatAny), 0);
    ExportOptions options = Exporting(kFormatBmp);
    EXPECT_EQ(zelExportLayer(Plugs(), (folder / "layer.bmp").c_str(), layer, &options), 0);
    zelGetLayerProperty(layer, kLayerElement, &after, sizeof(after), nullptr);
    EXPECT_EQ(after, element);
    // The point (10, 10) lies inside the floating square from 5 to 15. In rows of 60 pixels its
    // first byte is at (10 * 60 + 10) * 3 = 1830, and 0x10 is the top byte of the colour 0x102030.
    EXPECT_EQ(LayerPixels(Load(folder / "a.lmd"))[(10 * 60 + 10) * 3], 0x10);
    EXPECT_EQ(LayerPixels(Load(folder / "layer.bmp"))[(10 * 60 + 10) * 3], 0x10);
}

TEST(Export, TurnedTextAndSparseLayersComeBack) {
    const TestFolder folder;
    auto picture = PictureOf(60, 40, SoftScene);
    // A pure rotation, as 0.8 and 0.6 squared add up to 1, followed by a move of 25 and -5. The
    // edges end up slanted, so the layer covers its rectangle only in part.
    const TransformMatrix matrix{{0.8, 0.6, 0, -0.6, 0.8, 0, 25, -5, 1}};
    ZelLayer* turned = zelTransform(zelGetLayer(picture, 1, nullptr), &matrix, 0, 0);
    ZelLayer* text = zelCloneLayer(zelGetLayer(picture, 1, nullptr), 1, nullptr);
    const int32_t kind = kContentText;
    zelSetLayerProperty(text, kLayerContentKind, &kind, sizeof(kind), 0);
    TextLayerRecord record{};
    record.text = zelHeapAlloc(nullptr, 4, 0);
    record.textLength = 1;
    zelSetLayerProperty(text, kLayerTextRecord, &record, sizeof(record), 0);
    zelHeapFree(nullptr, record.text);
    const int32_t blockWidth = 16;
    ZelLayer* sparse = zelCreateLayer(0, 0, 60, 40, nullptr);
    zelSetLayerProperty(sparse, kLayerBlockWidth, &blockWidth, sizeof(blockWidth), 0);
    // With blocks 16 wide, columns 16 to 32 are exactly the second block, so the blocks beside it
    // never receive pixels.
    zelSetLayerBits(nullptr, sparse, 16, 0, 32, 20, 0, 0x40A0F0); // the rest stays see-through
    // The copies above were taken from layer 1 first. Once the text is inserted at 1, that number
    // means the text layer, which is what the checks below rely on.
    zelInsertLayer(picture, turned, 0);
    zelInsertLayer(picture, sparse, 0);
    zelInsertLayer(picture, text, 1);
    // Compares what the eye would see: the layers are merged at full size, and the pixels are
    // copied out before the guard releases the merged layer.
    const auto shown = [](ZelPicture* from) {
        const HandleGuard all(zelMergeLayers(from, 1, 1, nullptr, nullptr, 0, nullptr));
        return LayerPixels(*Find<CLayer>(all));
    };
    ASSERT_EQ(Save(picture, folder / "a.lmd", kFormatAny), 0);
    for (int32_t asBitmap : {0, 1}) {
        ImportOptions options = Importing(kImportLayers);
        options.bitmap = asBitmap;
        auto loaded = Load(folder / "a.lmd", options);
        EXPECT_EQ(LayerPixels(loaded, 1), LayerPixels(picture, 1)) << asBitmap;
        EXPECT_EQ(Find<CPicture>(loaded)->Layer(1)->contentKind, kContentText);
        if (asBitmap) // these have no masks
            continue;
        const std::vector<uint8_t> now = shown(loaded), before = shown(picture);
        // Blending may round differently after loading, so each byte may be off by one. The form
        // with four iterators also fails when the two sizes differ.
        EXPECT_TRUE(std::equal(now.begin(), now.end(), before.begin(), before.end(),
                               [](int a, int b) { return std::abs(a - b) <= 1; }));
    }
}

TEST(Export, FewerColorsWhenThePictureAsksForThem) {
    const TestFolder folder;
    auto picture = PictureOf(50, 30, SoftScene);
    struct {
        int32_t bits, colors;
    } const cases[] = {{8, 256}, {4, 16}, {1, 2}};
    // The number of colours is two to the power of the bits, as in 2^4 = 16. The order matters:
    // the last round leaves a file of one bit per pixel, which the second half of the test uses as
    // its source.
    for (const auto& [bits, colors] : cases) {
        Set(picture, 104, bits);
        ASSERT_EQ(Save(picture, folder / "a.bmp", kFormatBmp), 0);
        auto loaded = Load(folder / "a.bmp");
        ASSERT_TRUE(Find<CPicture>(loaded)->Palette());
        EXPECT_EQ(Find<CPicture>(loaded)->Palette()->count, colors);
    }
    // Like the file that the picture came from.
    std::u16string source = folder / "a.bmp";
    auto twin = PictureOf(50, 30, SoftScene);
    // The length counts bytes with the closing zero, so a path of 20 characters gives 42. The twin
    // asks for no depth itself; the two colours expected below can come only from the file named
    // here.
    zelSetPictureProperty(twin, 114, source.c_str(), static_cast<int32_t>(source.size() * 2 + 2), 0);
    ASSERT_EQ(Save(twin, folder / "b.bmp", kFormatBmp), 0);
    auto loaded = Load(folder / "b.bmp");
    ASSERT_TRUE(Find<CPicture>(loaded)->Palette());
    EXPECT_EQ(Find<CPicture>(loaded)->Palette()->count, 2);
    EXPECT_EQ(zelCheckCanSave(Plugs(), picture, kFormatBmp), 1);
    EXPECT_EQ(zelCheckCanSave(Plugs(), picture, kFormatGif), 0);
}

// The files of root are out of reach while it lives.
class OtherUser {
public:
    // Only root has to step down; for others this sets the id they already have. Just the
    // effective id changes, so the real one remains and lets the destructor switch back.
    OtherUser() { EXPECT_EQ(seteuid(geteuid() == 0 ? 65534 : geteuid()), 0); }
    ~OtherUser() { EXPECT_EQ(seteuid(getuid()), 0); }
};

TEST(Export, TheOldFileStaysWholeWhateverFails) {
    const TestFolder folder;
    auto picture = PictureOf(300, 200, [](int32_t x, int32_t y) {
        // The products wrap around at 256 and look like noise. The 180000 bytes of pixels
        // therefore stay large in the packed formats too, far above the size limits tried below.
        return std::array{uint8_t(x * y), uint8_t(x * x + y), uint8_t(y * y)}; // nothing packs it well
    });
    for (const char* name : {"a.jpg", "a.bmp", "a.tif", "a.png", "a.lmd"}) {
        const std::u16string path = folder / name;
        folder.Write(name, "irreplaceable");
        // Counting the names also catches a temporary file left behind. This is why each round
        // removes its file at the end; otherwise the next would find two.
        auto isOld = [&] { return folder.Read(name) == "irreplaceable" && NamesIn(folder).size() == 1; };

        ExportOptions options = Exporting(kFormatAny);
        for (int32_t step : {1, 5, 25}) {
            options.user = &step;
            // Counts down through the user pointer and says yes once, at the call with the number
            // in step. With 5 the fifth question cancels. The expected result at 25 means that
            // every format has to ask at least that often.
            options.cancel = [](void* user) { return int32_t{--*static_cast<int32_t*>(user) == 0}; };
            EXPECT_EQ(zelExportImage(Plugs(), path.c_str(), picture, &options), kImagingCancelled) << name;
            EXPECT_TRUE(isOld()) << name;
        }
        for (rlim_t size : {rlim_t{100}, rlim_t{1000}}) {
            int32_t result;
            {
                // The limit lasts for the save alone and is gone before the checks read the file.
                const FullDisk disk(size);
                result = Save(picture, path, kFormatAny);
            }
            EXPECT_LT(result, 0) << name;
            EXPECT_TRUE(isOld()) << name << " of " << size;
        }
        {
            const OtherUser user;
            std::error_code ignored;
            // When the process is not root the two ids are equal, and the save is skipped because
            // it would be allowed. As root, the save runs under the other id and must fail to
            // open.
            EXPECT_EQ(geteuid() == getuid() ? kImagingOpen : Save(picture, path, kFormatAny), kImagingOpen);
        }
        EXPECT_TRUE(isOld()) << name;
        std::filesystem::remove(folder.Path() / name);
    }
}

// As if the page file could not be read any more.
struct LostPixels : CBlockState {
    // Gives the block pixel memory of the right size, its stride times its height, from a heap
    // that is destroyed at once, so the block still has an object for its pixels but nothing
    // behind it. Naming the member through the derived struct is what C++ requires for reaching a
    // protected member this way.
    static void Lose(CBlock& block) {
        const ZelHeap heap = zelHeapCreate(1 << 20);
        block.*& LostPixels::pixels_ = PixelMemory::Make(heap, size_t(block.stride) * HeightOf(block.rect));
        zelHeapDestroy(heap);
    }
};

TEST(Export, LostPixelsAreNotSavedAsWhite) {
    const TestFolder folder;
    auto picture = PictureOf(300, 20, SoftScene);
    CLayer& layer = *Find<CPicture>(picture)->Layer(1);
    // One block loses its pixels while the others can still be read, so a save that got partly
    // through must still report failure and keep the old file.
    LostPixels::Lose(*layer.Data()->BlockAt(1));
    for (const char* name : {"a.bmp", "a.lmd"}) {
        folder.Write(name, "irreplaceable");
        EXPECT_LT(Save(picture, folder / name, kFormatAny), 0) << name;
        EXPECT_TRUE(folder.Read(name) == "irreplaceable") << name;
    }
    // Merging has to fail as well, both at full size and when reduced, and shows it by an empty
    // handle rather than by a picture with a gap.
    for (int32_t reduction : {1, 4})
        EXPECT_FALSE(HandleGuard(zelMergeLayers(picture, 1, reduction, nullptr, nullptr, 0, nullptr)));
    EXPECT_EQ(zelCopyLayer(NewLayer(300, 20), layer.Handle(), nullptr, nullptr), kImagingFailed);
}

TEST(Export, TheOptionsLearnHowThePictureWasSaved) {
    const TestFolder folder;
    auto picture = PictureOf(8, 8, SoftScene);
    Set(picture, kSaveOptionWord, 7);
    ExportOptions options = Exporting(kFormatAny);
    // The format goes in as any and is settled by the name's ending. The same structure carries
    // the answer back, along with the word stored in the picture.
    ASSERT_EQ(zelExportImage(Plugs(), (folder / "a.jpg").c_str(), picture, &options), 0);
    EXPECT_EQ(options.format, kFormatJpeg);
    EXPECT_EQ(options.word2, 7);
    EXPECT_EQ(options.formatOptions, nullptr);
}

TEST(Export, StaysInItsFolderWhenTheProcessGoesElsewhere) {
    TestFolder folder, other;
    constexpr auto kProtected = std::filesystem::perms::owner_read;
    // Both folders hold a file of the same name, so a relative path resolved too late would find a
    // target in the wrong folder instead of failing.
    for (const TestFolder* each : {&folder, &other}) {
        each->Write("a.bmp", "old");
        permissions(each->Path() / "a.bmp", kProtected);
    }
    const CurrentFolder here(folder.Path());
    ExportOptions options = Exporting(kFormatBmp);
    // A lambda without captures can become a plain function pointer, so the folder to switch to
    // arrives through the user pointer.
    options.progress = [](int32_t, void* other) {
        std::filesystem::current_path(static_cast<TestFolder*>(other)->Path());
    };
    options.user = &other;
    EXPECT_EQ(zelExportImage(Plugs(), u"a.bmp", PictureOf(20, 10, SoftScene), &options), 0);
    EXPECT_NE(folder.Read("a.bmp"), "old");
    // A new file in this place, or one made writable for the save, would have other permissions.
    EXPECT_EQ(status(other.Path() / "a.bmp").permissions(), kProtected);
}

TEST(Export, ProtectedFilesAreReplaced) {
    const TestFolder folder;
    auto picture = PictureOf(8, 8, SoftScene);
    folder.Write("a.bmp", "old");
    std::filesystem::permissions(folder.Path() / "a.bmp", std::filesystem::perms::owner_read);
    EXPECT_EQ(Save(picture, folder / "a.bmp", kFormatAny), 0);
    EXPECT_EQ(LayerPixels(Load(folder / "a.bmp")), LayerPixels(picture));
}

// Duplicates are listed (-a) and numbers are left unconverted (-n), so a tag written twice or
// slightly changed alters the text. The list goes into the same folder and is overwritten by the
// next call, so the result has to be kept as a string.
std::string TagsOf(const TestFolder& folder, const char* name) {
    const std::string out = folder.Path() / "tags.txt";
    std::system(("exiftool -s -s -a -n -Make -Artist -ISO -ExposureTime -GPSLatitude -Rating -Title "
                 "-Orientation -ProfileDescription '" +
                 (folder.Path() / name).string() + "' > " + out)
                    .c_str());
    return folder.Read("tags.txt");
}

TEST(Export, MetadataSurvivesAnEdit) {
    const TestFolder folder;
    ASSERT_EQ(Save(PictureOf(200, 150, SoftScene), folder / "camera.jpg", kFormatJpeg), 0);
    const std::string path = folder.Path() / "camera.jpg";
    ASSERT_TRUE(
        RunCommand("exiftool -q -overwrite_original -Make=Acme '-Artist=Zoë' -ISO=200 -ExposureTime=1/250 "
                   "-GPSLatitude=48.5 -GPSLatitudeRef=N -XMP:Rating=4 -XMP:Title=Alps -Orientation#=6 " +
                   path));
    const std::string before = TagsOf(folder, "camera.jpg");
    // Without this, two empty lists would compare as equal if the tool had written nothing.
    EXPECT_THAT(before, testing::HasSubstr("Title: Alps"));

    auto picture = Load(folder / "camera.jpg");
    // Changing one pixel makes this a real edit, so the saves below cannot be a mere copy of the
    // file.
    zelSetLayerBits(nullptr, zelGetLayer(picture, 1, nullptr), 3, 3, 4, 4, 0, 0xFF);
    for (const char* name : {"b.jpg", "b.tif"}) {
        ASSERT_EQ(Save(picture, folder / name, kFormatAny), 0);
        EXPECT_EQ(TagsOf(folder, name), before) << name;
    }

    // Only the metadata, into the file that is there.
    HandleGuard words(zelClonePicture(picture, 0, nullptr));
    ExportOptions options = Exporting(kFormatTiff);
    // The target is a JPEG file, so asking for TIFF is refused as a wrong argument.
    EXPECT_EQ(zelExportImage(Plugs(), (folder / "b.jpg").c_str(), words, &options), kImagingArgument);
    zelSetExifInfo(words, kItemTagsPicture + 7, u"Someone", 16);
    options.format = kFormatJpeg;
    EXPECT_EQ(zelExportImage(Plugs(), (folder / "b.jpg").c_str(), words, &options), 0);
    EXPECT_NE(TagsOf(folder, "b.jpg"), before);
    // The 200 * 150 * 3 = 90000 bytes of pixels show that the image is still in the file after its
    // words were replaced.
    EXPECT_EQ(LayerPixels(Load(folder / "b.jpg")).size(), size_t{200 * 150 * 3});
    // Metadata alone cannot make a new file; there has to be one to put it into.
    EXPECT_EQ(zelExportImage(Plugs(), (folder / "none.jpg").c_str(), words, &options), kImagingOpen);
}

} // namespace
