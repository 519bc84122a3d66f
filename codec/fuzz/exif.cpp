// EXIF data as a segment holds it: read with and without the tags that nobody knows, and written again.
#include "codec/metadata/exif_leftovers.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::span<const uint8_t> bytes(data, size);
    // Drops nothing, so a tag that is missing after the second reading was lost in writing or
    // reading, not to a filter.
    const auto keepAll = [](TagGroup, uint32_t, TiffDirectory&) { return true; };
    ExifGroups all, known;
    std::optional<Thumbnail> none;
    ReadExif(bytes, KeepAllTags, all, none);
    ReadExif(bytes, KeepKnownTags, known, none);
    // Both readings come from the same bytes and differ only in their filter.
    AddLeftovers(FindLeftovers(all, known), known);
    BuildExif(known, nullptr);
    // A function and a lambda have different types; the list needs both wrapped as
    // DirectoryFilter.
    for (const DirectoryFilter filter : {DirectoryFilter(KeepKnownTags), DirectoryFilter(keepAll)}) {
        ExifGroups groups;
        std::optional<Thumbnail> thumbnail;
        ReadExif(bytes, filter, groups, thumbnail);
        ReadMeta(bytes, filter, groups);
        BuildMeta(groups);
        BuildTiffExif(groups, 8);
        const std::vector<uint8_t> written = BuildExif(groups, thumbnail ? &*thumbnail : nullptr);
        if (written.empty())
            continue;
        // What was written is read again.
        ExifGroups again;
        std::optional<Thumbnail> sameThumbnail;
        // ReadExif gets the result without the six bytes that BuildExif puts in front.
        ReadExif(std::span(written).subspan(6), keepAll, again, sameThumbnail);
        for (TagGroup group : {kGroupPicture, kGroupGps, kGroupInterop}) {
            const size_t tags = groups[group] ? groups[group]->size() : 0;
            // Extra tags pass, lost ones abort: 5 written and 4 read back stop the run. Groups of
            // 4000 or more aren't compared.
            if (tags > 0 && tags < 4000 && (!again[group] || again[group]->size() < tags))
                std::abort();
        }
    }
    return 0;
}
