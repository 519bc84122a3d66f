// Private: the two dialects of template files, paper definitions and categories. A file may hold both.
#pragma once

#include "platform/formats/xml.h"
#include "print/templates/label.h"

namespace printdesk {

// Reads one file after another into a list of brands.
class TemplateReader {
public:
    explicit TemplateReader(std::vector<TemplateBrand>& brands) : brands_(brands) {}

    // A file that does not parse adds nothing, and neither does a layout that can't be read.
    void Read(const std::u16string& path);

private:
    void LoadPaperDefinitions(const std::vector<FoundXmlElement>& definitions);
    // `model` has what all records of the definition share.
    void ReadDefinition(const XmlElement& definition, tagTPLABEL model);
    TemplateBrand& BrandOf(const XmlElement& definition);
    void ReadPaperSize(const XmlElement& size, std::u16string_view unit);
    void LoadTemplateCategories(const XmlElement& templates);

    std::vector<TemplateBrand>& brands_;
    std::u16string path_, title_; // of the file
    // These stay in force from definition to definition, and from file to file.
    std::u16string paperName_;
    SIZE paperSize_ = {};
};

// A percentage is a fraction of `base`. What is no number counts as 0.
int32_t ToTemplateUnits(std::u16string_view text, std::u16string_view unit, int32_t base = 0);

// ---- What both dialects share

double NumberIn(std::u16string_view text);
// "RecommendedScaling", as a fraction.
double ScalingOf(const XmlElement& element);
std::u16string_view AttributeOr(const XmlElement& element, std::u16string_view name,
                                std::u16string_view missing);

// Finds the standard photo sizes among the cells of a layout.
class SizeFilter {
public:
    void Classify(const LabelCell& cell);
    void TestSquare(const LabelCell& cell);
    uint32_t State() const;

private:
    uint32_t sizes_ = 0;
    bool metSquareSize_ = false, allSquare_ = true;
    std::optional<int32_t> side_;
};

} // namespace printdesk
