// Categories: layouts made of objects, each of which may repeat, have a name and have a mask.
#include "platform/numbers.h"
#include "print/names.h"
#include "print/templates/template_files.h"

#include <algorithm>

namespace printdesk {

namespace {

// Empty for a category that is left out.
std::u16string_view BrandOfCategory(std::u16string_view category) {
    // A category that is not listed is its own brand. The result may be a view of the argument, so
    // the caller copies it.
    constexpr std::pair<std::u16string_view, std::u16string_view> kBrands[] = {
        {u"Avery A4 and A5", u"Avery"},      {u"Avery Photo A4 and A5", u"Avery"},
        {u"Avery Photo US Sizes", u"Avery"}, {u"Avery US", u"Avery"},
        {u"HP Photographic", u"HP"},         {u"KODAK Ink Jet Papers", u"Kodak"},
        {u"Avery AfterBurner", u""},         {u"Zweckform", u""}};
    for (const auto& [name, brand] : kBrands) {
        if (name == category)
            return brand;
    }
    return category;
}

// A mask lies in the folder of its file, or below. Empty for one that would not.
std::u16string MaskPathOf(const std::u16string& file, std::u16string mask) {
    // Backslashes go first, or "..\a" would pass the test below. The slashes put around the mask
    // let ".." match at both ends too: "../a" becomes "/../a/" and is refused, while "a..b" is
    // accepted.
    std::ranges::replace(mask, u'\\', u'/');
    if (mask.empty() || (u"/" + mask + u"/").find(u"/../") != mask.npos)
        return {};
    // The file "/t/a.xml" with the mask "m/b.png" gives "/t/m/b.png". Without a slash in the file,
    // rfind gives npos, adding 1 makes it 0, and the mask stands alone.
    return file.substr(0, file.rfind(u'/') + 1) + mask;
}

// Adds the object's cells to those of the objects before it. False makes the caller give up the
// whole layout, not just this object.
bool ParseObject(tagTPLABEL& label, const XmlElement& object, SizeFilter& filter) {
    // `missing` replaces an absent or empty attribute only; text that is no number still gives 0.
    const auto length = [&](std::u16string_view name, int32_t missing = 0) {
        return object.Attribute(name).empty() ? missing : ToTemplateUnits(object.Attribute(name), label.unit);
    };
    const auto count = [&](std::u16string_view name) {
        return ToInt(NumberIn(AttributeOr(object, name, u"1")));
    };
    const auto fits = [&](const LabelCell& cell) {
        return cell.x + cell.width <= label.paper.cx && cell.y + cell.height <= label.paper.cy;
    };
    const LabelCell first = {length(u"Left"),
                             length(u"Top"),
                             length(u"Width"),
                             length(u"Height"),
                             MaskPathOf(label.sourceFile, Fitted(object.Attribute(u"Mask"))),
                             Fitted(object.Attribute(u"Name"))};
    if (fits(first))
        filter.Classify(first);
    // Without offsets the cells lie edge to edge: the step is then the cell's own width or height,
    // such as 1500 for a cell 1500 wide.
    const auto cells =
        Repeated(first, {length(u"HorizontalOffset", first.width), length(u"VerticalOffset", first.height)},
                 count(u"HorizontalCount"), count(u"VerticalCount"));
    if (!cells)
        return false;
    for (const LabelCell& cell : *cells) {
        // The square test also sees cells that lie off the paper, whereas only fitting ones enter
        // the label. Such a cell is left out without failing the layout.
        filter.TestSquare(cell);
        if (fits(cell))
            label.cells.push_back(cell);
    }
    // The limit is for the layout so far, as `cells` also holds those of earlier objects.
    return std::ssize(label.cells) <= kMostCells;
}

bool ParseObjectLayout(tagTPLABEL& label, const XmlElement& layout) {
    const std::u16string model(layout.Attribute(u"Model")), name(layout.Attribute(u"Name"));
    // Model "A1" and name "Cards" give "A1-Cards"; without a model the name stands alone.
    label.name = Fitted(model.empty() ? name : model + u"-" + name, kLabelNameSize);
    if (label.name.empty() || !layout.HasContent())
        return false;
    label.paper = {ToTemplateUnits(layout.Attribute(u"Width"), label.unit),
                   ToTemplateUnits(layout.Attribute(u"Height"), label.unit)};
    label.recommendedScaling = ScalingOf(layout);
    // A missing attribute reads as 100, and 100 * 0.01 is exactly 1 in a double, so only a scaling
    // that is really different marks the layout as perforated.
    if (label.recommendedScaling != 1) {
        label.perforated = true;
        label.perforationType = u"Perforated";
    }
    // One filter for all objects, because the state for squares needs the same side throughout the
    // layout.
    SizeFilter filter;
    for (const XmlElement& object : layout.children) {
        if (object.name == u"Object" && !ParseObject(label, object, filter))
            return false;
    }
    label.filterState = filter.State();
    return true;
}

} // namespace

void TemplateReader::LoadTemplateCategories(const XmlElement& templates) {
    std::u16string_view unit = AttributeOr(templates, u"Unit", u"inch");
    for (const XmlElement& category : templates.children) {
        if (category.name != u"Category")
            continue;
        unit = AttributeOr(category, u"Unit", unit); // also for the later ones
        const std::u16string title = Fitted(category.Attribute(u"Name"));
        TemplateBrand brand = {.name = std::u16string(BrandOfCategory(title)),
                               .sourceFile = path_,
                               .title = title,
                               .order = ToInt(NumberIn(category.Attribute(u"Order"))),
                               .kind = TemplateBrand::kCategories};
        // The unit was taken over above, so even a category skipped here sets it for those that
        // follow.
        if (brand.name.empty() || !category.HasContent())
            continue;
        for (const XmlElement& layout : category.children) {
            // A fresh label each time, so a layout that fails halfway leaves nothing behind for
            // the next.
            tagTPLABEL label;
            label.sourceFile = path_;
            label.category = title;
            label.unit = unit;
            if (layout.name == u"Layout" && ParseObjectLayout(label, layout))
                brand.templates.push_back(std::move(label));
        }
        brands_.push_back(std::move(brand));
    }
}

} // namespace printdesk
