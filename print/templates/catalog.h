// Private: all templates by brand. The brands of the file "Generic" are photo sizes: for each there is a
// generic brand of the same name, tiled for the current paper, which hides it.
#pragma once

#include "print/templates/label.h"

namespace printdesk {

// In device pixels.
struct CurrentPaper {
    SIZE size, resolution;
    RECT printable;
    bool portrait;
};

class CTemplateCatalog {
public:
    // In place of all that it held.
    void Load(const std::vector<std::u16string>& paths);
    // False, and nothing changes, for a paper without extent. A suffix that is not empty follows every name.
    bool BuildGenericBrands(const CurrentPaper& paper, bool countInName, std::u16string_view suffix);

    const std::vector<TemplateBrand>& Brands() const { return brands_; } // those of the files, sorted
    bool IsGenericBrand(std::u16string_view name) const;
    // Null when there is none.
    TemplateBrand* FindBrand(std::u16string_view name);
    tagTPLABEL* LookupTemplate(std::u16string_view brand, std::u16string_view name);

    std::u16string fitAreaName = u"Fit to printable area";

private:
    void MergeBrands();
    void SortBrands();

    std::vector<TemplateBrand> brands_, genericBrands_;
};

} // namespace printdesk
