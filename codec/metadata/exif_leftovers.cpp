/*
 * Carries along the Exif tags that reported items don't cover. FindLeftovers subtracts the
 * reported groups from all groups, BuildLeftovers turns the rest into a payload, and AddLeftovers
 * merges such a rest into other groups later. The maker group is left out of kGroups; only the
 * note's tag gets special treatment.
 */
#include "codec/metadata/exif_leftovers.h"

#include <string_view>

namespace {

constexpr TagGroup kGroups[] = {kGroupPicture, kGroupExif, kGroupGps, kGroupInterop};
constexpr size_t kHeader = 6;

} // namespace

bool KeepAllTags(TagGroup group, uint32_t, TiffDirectory& directory) {
    std::erase_if(directory, [](const auto& entry) { return entry.second.type == kTagNone; });
    return group != kGroupMaker;
}

ExifGroups FindLeftovers(const ExifGroups& all, const ExifGroups& reported) {
    ExifGroups leftovers;
    leftovers.isBigEndian = all.isBigEndian;
    for (TagGroup group : kGroups) {
        if (!all[group])
            continue;
        TiffDirectory rest = *all[group];
        if (group == kGroupExif && rest.contains(kTagMakerNote)) {
            // The note itself is reported, as a value or as a group.
            const uint32_t place = rest[kTagMakerNote].offset;
            // A reported note leaves just its old offset, as a Long, which AddLeftovers puts back
            // into the note.
            if (place != 0 && reported[group] && reported[group]->contains(kTagMakerNote))
                rest[kTagMakerNote] = TiffValue::Long(place);
            else if (reported[kGroupMaker])
                rest.erase(kTagMakerNote);
        }
        std::erase_if(rest, [&](const auto& entry) {
            return reported[group] && reported[group]->contains(entry.first) && entry.first != kTagMakerNote;
        });
        if (!rest.empty())
            leftovers[group] = std::move(rest);
    }
    return leftovers;
}

std::vector<uint8_t> BuildLeftovers(const ExifGroups& all, const ExifGroups& reported) {
    const std::vector<uint8_t> payload = BuildExif(FindLeftovers(all, reported), nullptr);
    // An empty Exif block still tells the byte order, which would be lost if a big-endian file had
    // no leftovers.
    return payload.empty() && all.isBigEndian ? BuildEmptyExif(true) : payload;
}

void AddLeftovers(const ExifGroups& leftovers, ExifGroups& groups) {
    groups.isBigEndian |= leftovers.isBigEndian;
    for (TagGroup group : kGroups) {
        if (!leftovers[group])
            continue;
        if (!groups[group])
            groups[group].emplace();
        for (const auto& [tag, value] : *leftovers[group]) {
            if (tag != kTagMakerNote || value.type != kTagLong) {
                // Tags that are already there win over leftovers.
                groups[group]->try_emplace(tag, value);
            } else if (const auto note = groups[group]->find(tag); note != groups[group]->end()) {
                note->second.offset = value.Number();
            }
        }
    }
}

bool IsExifSegment(std::span<const uint8_t> payload) {
    constexpr std::string_view kName("Exif\0", 5);
    // Strictly longer than the header, so ExifOf, which checks nothing, gets at least one byte.
    return payload.size() > kHeader && std::memcmp(payload.data(), kName.data(), kName.size()) == 0;
}

std::span<const uint8_t> ExifOf(std::span<const uint8_t> payload) {
    return payload.subspan(kHeader);
}
