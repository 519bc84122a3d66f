/*
 * Finds the file of a font through fontconfig, first by comparing the bare file names of the
 * installed fonts, then by asking for the best match to the name as a family. An empty string
 * stands for no result in both steps.
 */
#include "platform/system/font_files.h"

#include "platform/system/text.h"

#include <fontconfig/fontconfig.h>
#include <memory>

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

std::string FileOf(const FcPattern* font) {
    FcChar8* file = nullptr;
    // The string belongs to the pattern, so it is copied on return, before BestFileFor's temporary
    // pattern is destroyed.
    const bool isKnown = font && FcPatternGetString(font, FC_FILE, 0, &file) == FcResultMatch;
    return isKnown ? reinterpret_cast<const char*>(file) : "";
}

std::string InstalledFile(std::u16string_view name) {
    const FcFontSet* fonts = FcConfigGetFonts(nullptr, FcSetSystem);
    for (int i = 0; fonts && i < fonts->nfont; i++)
        if (std::string path = FileOf(fonts->fonts[i]);
            SameIgnoringCase(ToUtf16(path.substr(path.rfind('/') + 1)), name))
            return path;
    return {};
}

std::string BestFileFor(const std::string& family) {
    const Pattern wanted(FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family.c_str(), FC_OUTLINE,
                                        FcTypeBool, FcTrue, nullptr),
                         FcPatternDestroy);
    // fontconfig expects both substitutions, the configured and the default one, before a match.
    if (!wanted || !FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern))
        return {};
    FcDefaultSubstitute(wanted.get());
    FcResult result = FcResultNoMatch;
    return FileOf(Pattern(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy).get());
}

} // namespace

std::string FindFontFile(std::u16string_view fileName) {
    const std::string installed = InstalledFile(fileName);
    // "Sans.ttf" asks for the family "Sans"; a name without a dot is used whole.
    return installed.empty() ? BestFileFor(ToUtf8(fileName.substr(0, fileName.rfind(u'.')))) : installed;
}
