/*
 * Splits an XMP text that is too long for one place into a first text and a second one, which
 * travels in numbered parts, and joins the two again. SplitLongXmp moves the longest properties
 * into a second tree, whose MD5 digest is noted in the first text and repeated in the head of each
 * part. JoinXmp reads that note, gathers the parts with the same digest and appends their
 * descriptions to the first tree. Both work on pugixml trees, whose nodes and attributes are mere
 * handles, so a document must outlive the handles into it.
 */
#include "codec/metadata/extended_xmp.h"

#include "codec/metadata/xmp_text.h"

#include <pugixml.hpp>

#include <bit>
#include <cmath>
#include <utility>

namespace {

// The length is given because the terminating zero belongs to the name; a view made from the
// literal alone would stop before it.
constexpr std::string_view kExtensionName("http://ns.adobe.com/xmp/extension/\0", 35);
constexpr std::string_view kNoteSpace = "http://ns.adobe.com/xmp/note/";
constexpr char kNoteName[] = "xmpNote:HasExtendedXMP";
constexpr size_t kDigestLength = 32; // in hexadecimal digits
// Name, digest, then two 32-bit numbers, the size of the whole second text and the place of this
// part in it: 35 + 32 + 8 = 75 bytes.
constexpr size_t kExtensionHead = kExtensionName.size() + kDigestLength + 8;
// With the head this makes 65475 bytes, below the 65533 that a JPEG segment can hold.
constexpr size_t kLongestPart = 65400;

// MD5, by which the first text names the second.
std::string DigestOf(std::string_view text) {
    constexpr int kTurns[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
    std::string padded(text);
    padded += '\x80';
    // Leaves 8 bytes of the last 64-byte block for the length. A text of 55 bytes is 56 with its
    // mark and fills one block; one of 56 bytes needs a second block, so it is padded to 120
    // before the length.
    padded.resize((padded.size() + 8 + 63) / 64 * 64 - 8);
    const uint64_t bits = uint64_t{text.size()} * 8;
    padded.append(reinterpret_cast<const char*>(&bits), sizeof bits);
    uint32_t state[4] = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    for (size_t at = 0; at < padded.size(); at += 64) {
        auto [a, b, c, d] = state;
        for (uint32_t i = 0; i < 64; i++) {
            const uint32_t round = i / 16;
            const uint32_t mixed = round == 0   ? (b & c) | (~b & d)
                                   : round == 1 ? (d & b) | (~d & c)
                                   : round == 2 ? b ^ c ^ d
                                                : c ^ (b | ~d);
            const uint32_t word = (round == 0   ? i
                                   : round == 1 ? 5 * i + 1
                                   : round == 2 ? 3 * i + 5
                                                : 7 * i) %
                                  16;
            // MD5 defines its 64 constants by the sine of 1 to 64, so they are computed instead of
            // listed.
            const auto constant =
                static_cast<uint32_t>(std::floor(std::fabs(std::sin(i + 1.0)) * 4294967296.0));
            const uint32_t sum = a + mixed + constant + LoadAs<uint32_t>(&padded[at + 4 * word]);
            // From the inside out: b takes the new value, c the old b, d the old c and a the old
            // d. The sum has to be taken before, from the old values.
            a = std::exchange(d,
                              std::exchange(c, std::exchange(b, b + std::rotl(sum, kTurns[round][i % 4]))));
        }
        state[0] += a;
        state[1] += b;
        state[2] += c;
        state[3] += d;
    }
    std::string digits;
    for (const uint8_t byte : std::bit_cast<std::array<uint8_t, 16>>(state)) {
        digits += "0123456789ABCDEF"[byte >> 4];
        digits += "0123456789ABCDEF"[byte & 15];
    }
    return digits;
}

// ---- Texts as trees

bool EndsWith(const char* name, std::string_view end) {
    return std::string_view(name).ends_with(end);
}

// Processing instructions are dropped by default. They are kept so that a packet wrapper around
// the XMP survives being written again.
bool Parse(std::span<const uint8_t> text, pugi::xml_document& document) {
    return document.load_buffer(text.data(), text.size(), pugi::parse_default | pugi::parse_pi);
}

// Raw format adds no indentation, so the size of a property measured alone is what it takes up in
// the whole text.
std::string Serialized(const pugi::xml_node& node) {
    struct Writer : pugi::xml_writer {
        void write(const void* data, size_t size) override {
            text.append(static_cast<const char*>(data), size);
        }
        std::string text;
    } writer;
    node.print(writer, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
    return std::move(writer.text);
}

std::string Serialized(const pugi::xml_document& document) {
    std::string text;
    for (const pugi::xml_node node : document)
        text += Serialized(node);
    return text;
}

// Where all descriptions stand.
pugi::xml_node DescriptionsOf(const pugi::xml_document& document) {
    // Goes by the end of the name, since the prefix is up to whoever wrote the text.
    return document.find_node([](const pugi::xml_node& node) { return EndsWith(node.name(), ":RDF"); });
}

bool DeclaresName(const pugi::xml_attribute& attribute) {
    return std::string_view(attribute.name()).starts_with("xmlns");
}

// The node's own attributes: what it is about and what names mean there.
void CopyFrame(const pugi::xml_node& from, pugi::xml_node to) {
    for (const pugi::xml_attribute attribute : from.attributes())
        if ((DeclaresName(attribute) || EndsWith(attribute.name(), "about")) &&
            !to.attribute(attribute.name()))
            to.append_copy(attribute);
}

// ---- Splitting

struct Property {
    pugi::xml_node description, element; // an element or
    pugi::xml_attribute attribute;       // an attribute
    // For an element its serialized length, for an attribute that of its value alone, without name
    // and quotes.
    size_t size;
};

std::vector<Property> LongestFirst(const pugi::xml_node& descriptions) {
    std::vector<Property> properties;
    for (const pugi::xml_node description : descriptions) {
        for (const pugi::xml_attribute attribute : description.attributes())
            if (!DeclaresName(attribute) && !EndsWith(attribute.name(), "about"))
                properties.push_back(
                    {description, {}, attribute, std::string_view(attribute.value()).size()});
        for (const pugi::xml_node element : description)
            properties.push_back({description, element, {}, Serialized(element).size()});
    }
    // Longest first, so that few properties have to move. Equal ones keep their order in the text.
    std::ranges::stable_sort(properties, std::greater(), &Property::size);
    return properties;
}

// Each property gets a description of its own in the second text, with the namespaces and the
// subject of the one it leaves. It is copied before it is removed, as removing it ends the handle.
void Move(Property& property, pugi::xml_node descriptions) {
    pugi::xml_node target = descriptions.append_child(property.description.name());
    CopyFrame(property.description, target);
    if (property.element) {
        target.append_copy(property.element);
        property.description.remove_child(property.element);
    } else {
        target.append_copy(property.attribute);
        property.description.remove_attribute(property.attribute);
    }
}

// An empty text with the same frame around its descriptions; returns where they belong.
pugi::xml_node CopyOuterFrame(const pugi::xml_node& descriptions, pugi::xml_document& to) {
    pugi::xml_node parent = to;
    // The descriptions' node can itself be the root. Its parent is then the document, which has no
    // name or attributes to copy.
    if (const pugi::xml_node outer = descriptions.parent(); outer.type() == pugi::node_element) {
        parent = parent.append_child(outer.name());
        CopyFrame(outer, parent);
    }
    parent = parent.append_child(descriptions.name());
    CopyFrame(descriptions, parent);
    return parent;
}

} // namespace

std::optional<SplitXmp> SplitLongXmp(std::span<const uint8_t> xmp, size_t longest) {
    pugi::xml_document document, second;
    pugi::xml_node descriptions = Parse(xmp, document) ? DescriptionsOf(document) : pugi::xml_node();
    if (!descriptions.first_child())
        return std::nullopt;
    // Collected before the note is added, so the note can't be moved out of the first text.
    std::vector<Property> properties = LongestFirst(descriptions);
    pugi::xml_node note = descriptions.prepend_child(descriptions.first_child().name());
    CopyFrame(note.next_sibling(), note);
    note.append_attribute("xmlns:xmpNote") = std::string(kNoteSpace).c_str();
    // Zeros hold the place of the digest, which isn't known until the second text is complete.
    // Being just as long, they make the size measured below right.
    note.append_attribute(kNoteName) = std::string(kDigestLength, '0').c_str();

    const pugi::xml_node target = CopyOuterFrame(descriptions, second);
    size_t left = Serialized(document).size();
    for (Property& property : properties) {
        if (left <= longest)
            break;
        Move(property, target);
        // An attribute frees more than its size says, so this may be too high but not too low: at
        // worst one property more than needed is moved.
        left -= std::min(left, property.size);
    }
    const std::string text = Serialized(second), digest = DigestOf(text);
    note.attribute(kNoteName) = digest.c_str();
    const std::string first = Serialized(document);
    // Frames and the note can't be moved, so the text may be too long even with all properties
    // gone.
    if (first.size() > longest)
        return std::nullopt;

    SplitXmp split{{first.begin(), first.end()}, {}};
    // A text of 100000 bytes makes two parts, 65400 bytes at 0 and 34600 at 65400. The cut may
    // fall inside a character, which does no harm because the parts are joined as bytes.
    for (size_t at = 0; at < text.size(); at += kLongestPart) {
        ByteRecord part(std::endian::big);
        part.Text(kExtensionName.data())
            .U8(0)
            .Text(digest.c_str())
            .U32(static_cast<uint32_t>(text.size()))
            .U32(static_cast<uint32_t>(at));
        part.Text(text.substr(at, kLongestPart).c_str());
        split.extensions.push_back(part.Get());
    }
    return split;
}

// ---- Joining

namespace {

// Empty unless all of it is there.
std::vector<uint8_t> SecondText(std::string_view digest, const std::vector<Segment>& segments) {
    std::vector<uint8_t> text;
    size_t found = 0;
    for (const Segment& segment : segments) {
        const std::span<const uint8_t> payload(segment.payload);
        if (payload.size() <= kExtensionHead || !StartsWith(payload, kExtensionName) ||
            !StartsWith(payload.subspan(kExtensionName.size()), digest))
            continue;
        const auto part = payload.subspan(kExtensionHead);
        const uint32_t size = LoadBig32(&payload[kExtensionHead - 8]),
                       at = LoadBig32(&payload[kExtensionHead - 4]);
        // Size and place come from the file. The first test keeps the allocation within what the
        // segments could hold, and the second comes before the third so that the subtraction can't
        // wrap.
        if (size > segments.size() * kLongestSegment || at > size || part.size() > size - at)
            return {};
        // Parts may come in any order; each one goes to its own place.
        text.resize(size);
        std::ranges::copy(part, text.begin() + at);
        found += part.size();
    }
    // With parts of 65400 and 34600 for a size of 100000 the sum is right. A missing part makes it
    // too small, one that comes twice in a full set too large, and both give an empty result.
    return found == text.size() ? text : std::vector<uint8_t>();
}

} // namespace

std::vector<uint8_t> JoinXmp(const std::vector<uint8_t>& first, const std::vector<Segment>& segments) {
    std::string text(first.begin(), first.end()), digest;
    // Only reads: the callback keeps the digest and offers no new value.
    ChangeXmp(text, kNoteSpace, "HasExtendedXMP", [&](std::string_view value) {
        digest = value;
        return std::nullopt;
    });
    // The length matters because an empty digest would match the parts of any text.
    const std::vector<uint8_t> extension =
        digest.size() == kDigestLength ? SecondText(digest, segments) : std::vector<uint8_t>();
    pugi::xml_document document, second;
    // Whatever fails from here on, the caller gets the first text as it was, note included.
    if (extension.empty() || !Parse(first, document) || !Parse(extension, second))
        return first;
    pugi::xml_node descriptions = DescriptionsOf(document);
    const pugi::xml_node others = DescriptionsOf(second);
    if (!descriptions || !others)
        return first;
    for (pugi::xml_node description : descriptions) {
        // The note can be an attribute or, below, an element. It goes because the joined text has
        // no second one. The loop must end after the removal, which invalidates the attribute it
        // stands on.
        for (pugi::xml_attribute attribute : description.attributes())
            if (EndsWith(attribute.name(), ":HasExtendedXMP")) {
                description.remove_attribute(attribute);
                break;
            }
        description.remove_child(description.find_child(
            [](const pugi::xml_node& node) { return EndsWith(node.name(), ":HasExtendedXMP"); }));
    }
    for (const pugi::xml_node description : others) {
        const pugi::xml_node copy = descriptions.append_copy(description);
        // Prefixes declared further out in the second text may be unknown in the first, so the
        // declarations move along with each description. The inner frame is copied before the
        // outer one, so the nearer meaning of a prefix holds, as in XML.
        CopyFrame(others, copy);
        CopyFrame(others.parent(), copy);
    }
    text = Serialized(document);
    return {text.begin(), text.end()};
}
