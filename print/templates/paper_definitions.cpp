// Paper definitions: a paper with layouts that are grids of one cell. Children count in their order, so a
// type holds for the layouts after it, and a perforation for those before it.
#include "platform/numbers.h"
#include "platform/rects.h"
#include "print/names.h"
#include "print/templates/template_files.h"

#include <algorithm>
#include <span>

namespace printdesk {

namespace {

// The first match wins, and null means there is none. The pointer leads into the parent's own
// children, so it holds only as long as they stay unchanged.
const XmlElement* ChildOf(const XmlElement& parent, std::u16string_view name) {
    const auto found = std::ranges::find_if(
        parent.children, [&](const XmlElement& child) { return SameIgnoringCase(child.name, name); });
    return found == parent.children.end() ? nullptr : &*found;
}

// A missing child reads like one without text: empty, which becomes a length of 0 in
// ToTemplateUnits.
std::u16string_view ChildText(const XmlElement& parent, std::u16string_view name) {
    const XmlElement* child = ChildOf(parent, name);
    return child ? child->text : std::u16string_view();
}

// Reads the first child as the grid, whatever its name is. The unit and the paper of `label` must
// be set before, since the lengths and the number of cells depend on them. On false the caller
// drops the label.
bool ParseGridLayout(tagTPLABEL& label, const XmlElement& layout) {
    if (layout.children.empty() || !layout.children.front().HasContent())
        return false;
    const XmlElement& grid = layout.children.front();
    const auto length = [&](std::u16string_view name) {
        return ToTemplateUnits(ChildText(grid, name), label.unit);
    };
    const LabelCell first = {length(u"LeftOffset"), length(u"TopOffset"), length(u"Width"),
                             length(u"Height")};
    const SIZE pitch = {length(u"HorizontalPitch"), length(u"VerticalPitch")};
    // The file states no counts, so columns and rows follow from the first cell, the pitch and the
    // paper.
    auto cells = Repeated(first, pitch, CountFitting(first.x, first.width, pitch.cx, label.paper.cx),
                          CountFitting(first.y, first.height, pitch.cy, label.paper.cy));
    if (!cells)
        return false;
    label.recommendedScaling = ScalingOf(grid);
    label.cells = std::move(*cells);
    SizeFilter filter;
    // A grid without cells is still accepted; its filter has seen nothing and gives the state 0.
    // Otherwise the first cell stands for all, as the others repeat it.
    if (!label.cells.empty()) {
        filter.Classify(first);
        filter.TestSquare(first);
    }
    label.filterState = filter.State();
    return true;
}

void ReadType(const XmlElement& type, tagTPLABEL& model) {
    // Flags only add up: a later type can't take back what an earlier one set. The comparison is
    // exact, so "true" in small letters does not count.
    model.perforated |= type.Attribute(u"IsPerforated") == u"TRUE";
    model.goodForGreetingCard |= type.Attribute(u"GoodForGreetingCard") == u"TRUE";
    model.rollPaper |= type.Attribute(u"IsRollPaper") == u"TRUE";
}

// A second perforation replaces the type in all labels so far, even with an empty one, while the
// adjustment stays unless the new one brings its own. Percentages refer to `paper`, the size in
// force here, which may differ from a label's own.
void ReadPerforation(const XmlElement& perforation, SIZE paper, std::span<tagTPLABEL> labels) {
    for (tagTPLABEL& label : labels) {
        label.perforationType = Fitted(ChildText(perforation, u"PerforationType"));
        for (const XmlElement& child : perforation.children) {
            if (child.name == u"PerforationAdjustment" && child.HasContent()) {
                label.perforationAdjustment = {
                    ToTemplateUnits(ChildText(child, u"HorizontalAdjustment"), label.unit, paper.cx),
                    ToTemplateUnits(ChildText(child, u"VerticalAdjustment"), label.unit, paper.cy)};
            }
        }
    }
}

} // namespace

void TemplateReader::LoadPaperDefinitions(const std::vector<FoundXmlElement>& definitions) {
    if (definitions.empty())
        return;
    const XmlElement& file = *definitions.front().parent;
    // A parent without attributes means inches and portrait. If it has some, but no orientation,
    // the layouts are not portrait.
    const bool saysNothing = file.attributes.empty();
    const std::u16string_view unit = saysNothing ? u"inch" : file.Attribute(u"Unit");
    tagTPLABEL model;
    model.sourceFile = path_;
    model.portrait = saysNothing || file.Attribute(u"Orientation") == u"Portrait";
    for (const FoundXmlElement& found : definitions) {
        // Set anew from the parent's unit each time, so a definition's own unit ends with it.
        model.unit = AttributeOr(*found.element, u"Unit", unit);
        if (found.element->HasContent())
            ReadDefinition(*found.element, model);
    }
}

TemplateBrand& TemplateReader::BrandOf(const XmlElement& definition) {
    std::u16string name = Fitted(ChildText(definition, u"Brand"));
    if (name.empty())
        name = title_ == u"HP Greeting Card" ? u"HP" : Fitted(title_);
    // A brand that is known already keeps its title and file, and its new templates take their
    // category from that title.
    if (const auto found = std::ranges::find(brands_, name, &TemplateBrand::name); found != brands_.end())
        return *found;
    const bool isGeneric = title_ == u"Generic";
    // Generic sources go before the first brand that is not one, the rest to the end: with one
    // generic brand and two others, the next generic one gets index 1.
    const auto place =
        isGeneric ? std::ranges::find(brands_, false, &TemplateBrand::isGenericSource) : brands_.end();
    return *brands_.insert(
        place, {.name = name, .sourceFile = path_, .title = title_, .isGenericSource = isGeneric});
}

// A side that is not given keeps its former value, but one that is given without a number becomes
// 0.
void TemplateReader::ReadPaperSize(const XmlElement& size, std::u16string_view unit) {
    if (const XmlElement* width = ChildOf(size, u"PaperWidth"))
        paperSize_.cx = ToTemplateUnits(width->text, unit);
    if (const XmlElement* height = ChildOf(size, u"PaperHeight"))
        paperSize_.cy = ToTemplateUnits(height->text, unit);
}

// Works in one pass, so name, size and type act on the layouts that follow. `model` is a copy,
// which keeps the flags of one definition out of the next.
void TemplateReader::ReadDefinition(const XmlElement& definition, tagTPLABEL model) {
    TemplateBrand& brand = BrandOf(definition);
    model.category = brand.title;
    // Kept apart from the brand's templates until the end, since a perforation must reach the
    // labels of this definition but not those the brand had before.
    std::vector<tagTPLABEL> labels;
    for (const XmlElement& child : definition.children) {
        if (child.name == u"Brand") {
            brand.order = ToInt(NumberIn(child.Attribute(u"Order")));
        } else if (child.name == u"Name") {
            paperName_ = Fitted(child.text, kLabelNameSize);
        } else if (child.name == u"Size") {
            ReadPaperSize(child, model.unit);
        } else if (child.name == u"Type") {
            ReadType(child, model);
        } else if (child.name == u"PerforationDefinition") {
            ReadPerforation(child, paperSize_, labels);
        } else if (child.name == u"Layout") {
            tagTPLABEL label = model;
            // A layout's own name also becomes the name for later layouts without one, even if
            // this layout is then dropped.
            label.name = paperName_ = Fitted(AttributeOr(child, u"LayoutName", paperName_), kLabelNameSize);
            label.paper = paperSize_;
            if (ParseGridLayout(label, child))
                labels.push_back(std::move(label));
        }
    }
    for (tagTPLABEL& label : labels) {
        if (brand.isGenericSource || label.rollPaper)
            CentreLabelCells(label, label.resolution, RectAt({0, 0}, label.paper));
        // `brand` refers into `brands_`, so nothing may insert a brand between BrandOf and here.
        brand.templates.push_back(std::move(label));
    }
}

} // namespace printdesk
