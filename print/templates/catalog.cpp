/*
 * Holds the templates by brand, in two lists: those read from files and the generic ones built for
 * a paper. Loading empties both, reads the files, joins split brands and then sorts, so the
 * generic list stays empty until BuildGenericBrands is called. Lookups prefer a generic brand to a
 * file brand of the same name. They return pointers into the lists, which end with the next load
 * or, for generic brands, the next build.
 */
#include "print/templates/catalog.h"
#include "print/templates/template_files.h"

#include <algorithm>

namespace printdesk {

template <class Item>
static Item* Named(std::vector<Item>& items, std::u16string_view name) {
    // Exact and case-sensitive; of several equal names the first is found.
    const auto found = std::ranges::find(items, name, &Item::name);
    return found == items.end() ? nullptr : &*found;
}

void CTemplateCatalog::Load(const std::vector<std::u16string>& paths) {
    brands_.clear();
    genericBrands_.clear();
    // The reader is given the list itself and adds to it file by file, so the order of the paths
    // decides the order before sorting.
    TemplateReader reader(brands_);
    for (const std::u16string& path : paths)
        reader.Read(path);
    MergeBrands();
    SortBrands();
}

// These makers' papers come in several files and categories.
void CTemplateCatalog::MergeBrands() {
    std::vector<TemplateBrand> merged;
    for (TemplateBrand& brand : brands_) {
        const bool joins = brand.name == u"Avery" || brand.name == u"HP" || brand.name == u"Kodak";
        // The first entry keeps its order, title and source file, and later ones give it just
        // their templates: two "Avery" entries with 3 and 5 templates become one with 8.
        if (TemplateBrand* first = joins ? Named(merged, brand.name) : nullptr)
            std::ranges::move(brand.templates, std::back_inserter(first->templates));
        else
            merged.push_back(std::move(brand));
    }
    brands_ = std::move(merged);
}

// By their order. Those of the usual order go by name, other equals stay as they were read.
void CTemplateCatalog::SortBrands() {
    constexpr int32_t kUsualOrder = 4;
    for (TemplateBrand& brand : brands_) {
        // An order of 0, the default, means that none was given. Replaced before sorting, or such
        // brands would come first: orders 9, 0 and 1 sort as 1, 4, 9.
        if (brand.order == 0)
            brand.order = kUsualOrder;
    }
    std::ranges::stable_sort(brands_, [](const TemplateBrand& a, const TemplateBrand& b) {
        return a.order != b.order ? a.order < b.order : a.order == kUsualOrder && a.name < b.name;
    });
}

bool CTemplateCatalog::IsGenericBrand(std::u16string_view name) const {
    return std::ranges::count(genericBrands_, name, &TemplateBrand::name) > 0;
}

TemplateBrand* CTemplateCatalog::FindBrand(std::u16string_view name) {
    return Named(IsGenericBrand(name) ? genericBrands_ : brands_, name);
}

tagTPLABEL* CTemplateCatalog::LookupTemplate(std::u16string_view brand, std::u16string_view name) {
    TemplateBrand* found = FindBrand(brand);
    // Generic templates may carry a count and a suffix in their names, and must be asked for with
    // both.
    return found ? Named(found->templates, name) : nullptr;
}

} // namespace printdesk
