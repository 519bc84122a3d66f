#include "print/captions.h"
#include "print/templates/template_files.h"
#include "print/test_printing.h"

using testing::ElementsAre;
using Rect = std::array<int32_t, 4>;

namespace {

std::string Grid(const std::string& name, double width, double height, double pitchX, double pitchY) {
    std::ostringstream text;
    text << "<Layout LayoutName='" << name
         << "'><Grid><LeftOffset>0</LeftOffset><TopOffset>0</TopOffset><Width>" << width << "</Width><Height>"
         << height << "</Height><HorizontalPitch>" << pitchX << "</HorizontalPitch><VerticalPitch>" << pitchY
         << "</VerticalPitch></Grid></Layout>";
    return text.str();
}

std::string Paper(const std::string& content, const std::string& width = "8.5") {
    return "<Papers Orientation='Portrait' Unit='inch'><PaperDefinition><Size><PaperWidth>" + width +
           "</PaperWidth><paperheight>11</paperheight></Size>" + content + "</PaperDefinition></Papers>";
}

std::string Category(const std::string& attributes, const std::string& layout = "Name='L'",
                     const std::string& object = "Width='2' Height='2'") {
    return "<Templates><Category " + attributes + "><Layout Width='8.5' Height='11' " + layout + "><Object " +
           object + "/></Layout></Category></Templates>";
}

class Templates : public PrintTest {
protected:
    // Letter, with a printable area of 8 x 10.2 inches in its corner.
    void InstallLetter(int dots) {
        PrinterDescription printer = Printer(u"Office", dots);
        printer.papers[1].margins = {0, 0, 1270, 2032};
        std::swap(printer.papers[0], printer.papers[1]);
        Install({printer});
    }

    int32_t Load(const std::filesystem::path& from) {
        CopyText(name, kPrintNameSize, FromHostPath(from));
        return desk.LoadLabelSpec(name);
    }

    std::vector<std::u16string> Brands() {
        std::vector<std::u16string> names;
        while (desk.GetBrandName(static_cast<int32_t>(names.size()), name))
            names.push_back(name);
        return names;
    }

    std::vector<std::u16string> Names(const WCHAR* brand) {
        std::vector<std::u16string> names;
        while (desk.GetTemplateNameByBrandName(brand, static_cast<int32_t>(names.size()), name))
            names.push_back(name);
        return names;
    }

    CTemplate Get(const WCHAR* brand, int32_t index = 0, int32_t apply = 0) {
        const std::unique_ptr<CTemplate> found(desk.GetTemplateByID(brand, index, apply, nullptr));
        EXPECT_TRUE(found);
        return found ? *found : CTemplate();
    }

    static std::vector<Rect> Cells(const CTemplate& layout) {
        std::vector<Rect> cells;
        for (const _CELLRECT& cell : layout.GetCellList())
            cells.push_back(Sides(cell.rect));
        return cells;
    }
};

TEST(TemplateUnits, FollowTheUnit) {
    const std::tuple<const WCHAR*, const WCHAR*, int32_t> cases[] = {
        {u"2.54", u"cm", 600},    {u" +25.4x", u"mm", 600},
        {u"15e-1", u"inch", 900}, {u".5", u"percentage", 2550},
        {u"7.9", u"Inch", 7},     {u"nan", u"inch", 0},
        {u"", u"inch", 0}};
    for (const auto& [text, unit, units] : cases)
        EXPECT_EQ(printdesk::ToTemplateUnits(text, unit, 5100), units) << ToUtf8(text);
}

TEST_F(Templates, BrandsAreJoinedAndSorted) {
    folder.Write("a.XML", Category("Name='Avery US'", "Model='5' Name='First'"));
    folder.Write("b.xml", Category("Name='Zeta' Order='2'"));
    folder.Write("c.xml", Category("Name='Avery Photo US Sizes'", "Name='Second'"));
    folder.Write("d.xml", Category("Name='Zweckform'"));
    folder.Write("e.xml", "<?xml version='1.0' encoding='windows-1252'?>" + Category("Name='Ab\x80'"));
    folder.Write("f.xml.bak", Category("Name='Old'"));
    folder.Write("HP Greeting Card.xml", Paper(Grid("Card", 5, 7, 5, 7)));
    std::filesystem::create_directory(folder.Path() / "g.xml");
    ASSERT_TRUE(Load(folder.Path()));
    EXPECT_EQ(name, folder / "");
    EXPECT_FALSE(Load(folder.Path() / "missing"));
    EXPECT_THAT(Brands(), ElementsAre(u"Zeta", u"Ab€", u"Avery", u"HP"));
    EXPECT_THAT(Names(u"Avery"), ElementsAre(u"5-First", u"Second"));
}

TEST_F(Templates, DamagedFilesAndLayoutsAreLeftOut) {
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "<a>";
    for (int i = 0; i < 100000; ++i)
        deep += "</a>";
    folder.Write("deep.xml", deep);
    folder.Write("cut.xml", Category("Name='Cut'").substr(0, 70));
    folder.Write("empty.xml", "");
    folder.Write("many.xml",
                 Category("Name='Many'", "Name='L'", "HorizontalCount='2e9' VerticalCount='2e9'"));
    folder.Write("Generic.xml",
                 Paper(Grid("Negative", -1e300, -1, -1, 1e300) + Grid("Dust", 0, 0, 0.002, 0.002), "1e300"));
    folder.Write("Odd.xml", Paper(Grid(std::string(999, 'n'), 4, 6, 0, -1) + "<Layout/>"));
    ASSERT_TRUE(Load(folder.Path()));
    EXPECT_THAT(Brands(), ElementsAre(u"Generic", u"Many", u"Odd"));
    EXPECT_THAT(Names(u"Many"), ElementsAre());
    EXPECT_THAT(Names(u"Odd"), ElementsAre(std::u16string(255, u'n')));
    EXPECT_THAT(Cells(Get(u"Odd")), ElementsAre(Rect{0, 0, 400, 600}));
    Get(u"Generic", 0, 1);
}

TEST_F(Templates, ObjectsRepeatWithinThePaperAndFollowThePrinter) {
    folder.Write(
        "a.xml",
        Category("Name='Labels'", "Name='L' RecommendedScaling='95'",
                 "Name='Round' Mask='masks\\m.png' Left='1' Width='3' Height='3' HorizontalCount='3' "
                 "VerticalCount='4' VerticalOffset='2.5'"));
    Load(folder.Path());
    const CTemplate upright = Get(u"Labels");
    ASSERT_EQ(upright.GetCellCount(), 8);
    EXPECT_EQ(Cells(upright)[5], (Rect{400, 250, 700, 550}));
    EXPECT_EQ(upright.GetCellList()[7].maskPath, folder / "masks/m.png");
    EXPECT_EQ(upright.GetFilterState(), 0x10000u);
    EXPECT_DOUBLE_EQ(upright.GetRecommendedScaling(), 0.95);
    EXPECT_TRUE(upright.IsPerforated() && desk.TemplateHaveCell(&upright, 300, 300, 0));

    desk.SetPortrait(0);
    const CTemplate lying = Get(u"Labels");
    SIZE paper;
    lying.GetTemplatePaperSize(&paper.cx, &paper.cy);
    EXPECT_EQ(std::tuple(paper.cx, paper.cy, lying.GetPortrait()), std::tuple(1100, 850, 0));
    EXPECT_EQ(Cells(lying)[5], (Rect{250, 400, 550, 700}));
}

TEST_F(Templates, TypeAndPerforationCountInTheirOrder) {
    folder.Write(
        "P.xml",
        Paper(Grid("Before", 4, 6, 4, 6) + "<Type IsPerforated='TRUE' IsRollPaper='true'/>" +
              "<PerforationDefinition><PerforationType>Micro</PerforationType></PerforationDefinition>" +
              Grid("After", 4, 6, 4, 6)));
    Load(folder.Path());
    const CTemplate before = Get(u"P", 0), after = Get(u"P", 1);
    EXPECT_EQ(std::tuple(before.IsPerforated(), after.IsPerforated(), after.IsRollPaper()),
              std::tuple(0, 1, 0));
    EXPECT_EQ(before.GetPerforatedType() + std::u16string(u"|") + after.GetPerforatedType(), u"Micro|");
    EXPECT_EQ(after.GetFilterState(), 0x20u);
}

TEST_F(Templates, PhotoSizesAreTiledForTheCurrentPaper) {
    InstallLetter(600);
    folder.Write("Generic.xml", Paper(Grid("Photo", 4, 6, 4, 6) + Grid("Too large", 8.4, 10.9, 9, 11)));
    Load(folder.Path());
    EXPECT_THAT(Names(u"Generic"), ElementsAre(u"Photo (2) - Letter", u"Fit to printable area"));
    EXPECT_THAT(Cells(Get(u"Generic")), ElementsAre(Rect{600, 600, 4200, 3000}, Rect{600, 3120, 4200, 5520}));
    EXPECT_THAT(Cells(Get(u"Generic", 1)), ElementsAre(Area()));

    desk.SelectPaperName(u"A3");
    desk.SetFitAreaGenericName(u"All");
    EXPECT_TRUE(desk.ReloadGenericTemplate(nullptr));
    EXPECT_THAT(Names(u"Generic"), ElementsAre(u"Photo (4) - A3", u"Too large (1) - A3", u"All"));

    desk.SelectPaperName(u"Letter");
    folder.Write("Generic.xml", Paper(Grid("Whole", 8, 10.2, 9, 11)));
    Load(folder.Path());
    EXPECT_THAT(Names(u"Generic"), ElementsAre(u"Whole (1) - Letter"));
}

TEST_F(Templates, SelectingOneMatchesThePaperOrFakesIt) {
    folder.Write("Fits.xml", Paper(Grid("L", 4, 6, 9, 9)));
    folder.Write("Wide.xml", Paper(Grid("L", 4, 6, 9, 9), "9"));
    Load(folder.Path());
    EXPECT_EQ(desk.SelectTemplateByName(u"Fits", u"l"), 0);
    EXPECT_EQ(desk.SelectTemplateByName(u"Fits", u"L"), 1);
    EXPECT_EQ(PaperName(), u"Letter");
    EXPECT_THAT(Cells(Get(u"Fits", 0, 1)), ElementsAre(Rect{225, 250, 625, 850}));

    EXPECT_EQ(desk.SelectTemplateByName(u"Wide", u"L"), kTemplateOnCustomPaper);
    desk.SetPortrait(0);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 1100, 900));
    EXPECT_EQ(desk.EnableFakeMode(0), 1);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 1080, 830));

    PrinterDescription printer = Printer();
    printer.largestPaper = {30000, 30000};
    Install({printer});
    Load(folder.Path());
    EXPECT_EQ(desk.SelectTemplateByName(u"Wide", u"L"), 1);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 880, 1080));
}

TEST_F(Templates, AnIndexPrintFillsTheAreaAboveItsText) {
    InstallLetter(100);
    folder.Write("a.xml", Category("Name='Index'", "Name='L'",
                                   "Width='2' Height='2' HorizontalCount='2' VerticalCount='2'"));
    Load(folder.Path());
    desk.EnableIndexPrint(1);
    EXPECT_EQ(Get(u"Index").GetCellCount(), 4);
    const _IndexPrintInfo info = {{0, 0, 1, 0}};
    desk.SetIndexPrintInfo(&info);
    const std::vector<Rect> cells = Cells(Get(u"Index"));
    ASSERT_EQ(cells.size(), 16u); // a fifth row would reach into the two lines
    EXPECT_EQ(cells[0][1], (1020 - 2 * printdesk::GetOneLineTextSize(100) - 800) / 2);
    EXPECT_EQ(cells[15][2], 800);
}

TEST_F(Templates, OurOwnAreSound) {
    ASSERT_TRUE(Load(TEMPLATE_FOLDER));
    EXPECT_THAT(Brands(), ElementsAre(u"Photo Sizes", u"Index Print Layouts", u"Panorama Strips"));
    EXPECT_THAT(Names(u"Photo Sizes"), testing::Contains(u"10 x 15 cm (2) - A4"));
    for (const int32_t index : {0, 1})
        EXPECT_EQ(Get(u"Panorama Strips", index).GetCellCount(), 3);
}

} // namespace
