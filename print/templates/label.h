// Private: the record of one layout in the catalogue, and the arithmetic of its cells.
#pragma once

#include "print/print.h"

#include <optional>

namespace printdesk {

constexpr int32_t kTemplateUnitsPerInch = 600; // of what is read from files
constexpr size_t kLabelNameSize = 256;
constexpr int64_t kMostCells = 4096; // a layout with more is damaged

// From the corner of the paper.
struct LabelCell {
    int32_t x = 0, y = 0, width = 0, height = 0;
    std::u16string maskPath = {}, objectName = {};
};

struct tagTPLABEL {
    std::u16string sourceFile, name, category;
    std::u16string unit; // of the file's numbers
    SIZE paper = {};
    bool portrait = true;
    std::vector<LabelCell> cells; // column by column
    double recommendedScaling = 1;
    uint32_t filterState = 0;
    SIZE perforationAdjustment = {};
    std::u16string perforationType;
    bool perforated = false, goodForGreetingCard = false, rollPaper = false;
    SIZE resolution = {kTemplateUnitsPerInch, kTemplateUnitsPerInch}; // of all its lengths
};

struct TemplateBrand {
    enum Kind { kPaperDefinitions, kCategories };

    std::u16string name, sourceFile, title;
    std::vector<tagTPLABEL> templates = {};
    bool isGenericSource = false;
    int32_t order = 0;
    Kind kind = kPaperDefinitions;
};

// From one resolution to another.
int32_t Rescaled(int32_t length, int32_t from, int32_t to);
// How many cells, from `start` on, end at `limit` or before. Without a pitch there is one at most.
int64_t CountFitting(int64_t start, int64_t size, int64_t pitch, int64_t limit);
// Copies of the first cell, column by column; none when they are too many.
std::optional<std::vector<LabelCell>> Repeated(const LabelCell& first, SIZE pitch, int64_t columns,
                                               int64_t rows);

// Moves the cells into the middle of an area, and cuts them to it. A record without cells gets one that fills
// it.
void CentreLabelCells(tagTPLABEL& label, SIZE resolution, const RECT& area);
// Gives the record a printer's orientation and resolution.
void BringToPrinter(tagTPLABEL& label, bool portrait, SIZE resolution);
// The cells of an index print: the record's pattern repeated over the area, above the room for text. None
// when its cells differ in size.
std::optional<std::vector<LabelCell>> GetIndexCellList(const tagTPLABEL& label, const RECT& area,
                                                       int32_t textRoom);

} // namespace printdesk
