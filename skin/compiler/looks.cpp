#include "skin/compiler/looks.h"

#include <algorithm>

namespace {

constexpr std::string_view kAppearance[] = {"look", "icon", "text", "font", "ink", "text-align", "entries"};

} // namespace

bool LookWriter::IsAppearance(std::string_view property) {
    return std::ranges::find(kAppearance, property) != std::end(kAppearance);
}

std::string LookWriter::Write(const ElementKind&, const std::vector<const Property*>& appearance) {
    for (const Property* property : appearance)
        if (property->name == "text" && property->values.size() == 1 && !property->values[0].quoted)
            file_.UseText(property->values[0].text, property->place);
    return {};
}

int LookWriter::UseLook(const Property&) {
    return 0;
}
