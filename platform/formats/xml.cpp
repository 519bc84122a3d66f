/*
 * Reads a whole XML file into memory, lets pugixml parse it, and copies the result into a tree of
 * elements in UTF-16 that no longer depends on pugixml. Limits on size and depth are checked on
 * the way, and any failure gives no tree at all. Searches then walk the finished tree and return
 * pointers into it.
 */
#include "platform/formats/xml.h"
#include "platform/system/encodings.h"
#include "platform/system/text.h"

#include <pugixml.hpp>

#include <algorithm>
#include <fstream>

namespace {

constexpr uintmax_t kLargestFile = 8 << 20;
// The document has depth 0 and the root 1, so 32 nested elements pass and a 33rd is refused. This
// bounds the recursion of Convert, and that of Collect on a loaded tree.
constexpr int kDeepest = 32;
// By default pugixml drops the declaration, but Parse needs its encoding.
constexpr unsigned kParsing = pugi::parse_default | pugi::parse_declaration;

bool Parse(const std::string& bytes, pugi::xml_document& document) {
    const pugi::xml_parse_result result = document.load_buffer(bytes.data(), bytes.size(), kParsing);
    const pugi::xml_node first = document.first_child();
    const std::string declared =
        first.type() == pugi::node_declaration ? first.attribute("encoding").value() : "";
    // UTF-8 is also what pugixml falls back to for an encoding it does not know. So the first
    // result stands if it detected another one, or if none or a UTF is declared; otherwise the
    // bytes are decoded and parsed again.
    if (result.encoding != pugi::encoding_utf8 || declared.empty() ||
        SameIgnoringCase(ToUtf16(declared.substr(0, 3)), u"utf")) {
        return result;
    }
    const auto text = TextDecoder(declared.c_str()).ToUtf8(bytes); // one that pugixml does not know
    return text && document.load_buffer(text->data(), text->size(), kParsing, pugi::encoding_utf8);
}

std::u16string Trimmed(std::u16string_view text) {
    constexpr std::u16string_view kBlanks = u" \t\r\n";
    const size_t first = text.find_first_not_of(kBlanks);
    return first == text.npos
               ? u""
               : std::u16string(text.substr(first, text.find_last_not_of(kBlanks) + 1 - first));
}

// Appends the element's text to `outerText`. False when it is nested too deep.
bool Convert(pugi::xml_node node, int depth, XmlElement& element, std::u16string& outerText) {
    element.name = ToUtf16(node.name());
    for (const pugi::xml_attribute attribute : node.attributes()) {
        element.attributes.emplace_back(ToUtf16(attribute.name()), ToUtf16(attribute.value()));
    }
    // The elements share one growing string, and the part from here on is this element's own. In
    // <a>x<b> y </b></a>, b gets "y" and a gets "x y".
    const size_t start = outerText.size();
    for (const pugi::xml_node child : node.children()) {
        if (child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) {
            outerText += ToUtf16(child.value());
        } else if (child.type() == pugi::node_element &&
                   (depth == kDeepest ||
                    !Convert(child, depth + 1, element.children.emplace_back(), outerText))) {
            return false;
        }
    }
    element.text = Trimmed(std::u16string_view(outerText).substr(start));
    return true;
}

// Puts a parent before its descendants. The pointers hold only while the searched tree lives
// unchanged; its top is never a find itself, only a parent.
void Collect(const XmlElement& parent, std::u16string_view name, std::vector<FoundXmlElement>& found) {
    for (const XmlElement& child : parent.children) {
        if (child.name == name) {
            found.push_back({&child, &parent});
        }
        Collect(child, name, found);
    }
}

} // namespace

std::u16string_view XmlElement::Attribute(std::u16string_view attributeName) const {
    const auto found =
        std::ranges::find_if(attributes, [&](const auto& each) { return each.first == attributeName; });
    return found == attributes.end() ? std::u16string_view() : found->second;
}

std::optional<XmlElement> LoadXmlFile(std::u16string_view path) {
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(ToHostPath(path), error);
    if (error || size > kLargestFile) {
        return std::nullopt;
    }
    std::string bytes(size, 0);
    pugi::xml_document document;
    XmlElement top;
    std::u16string text;
    // A file that has become shorter since its size was taken fails in read. Since pugixml accepts
    // several elements side by side at the top, the single root is checked here.
    if (!std::ifstream(ToHostPath(path), std::ios::binary).read(bytes.data(), std::ssize(bytes)) ||
        !Parse(bytes, document) || !Convert(document, 0, top, text) || top.children.size() != 1) {
        return std::nullopt;
    }
    return top;
}

std::vector<FoundXmlElement> FindXmlElements(const XmlElement& top, std::u16string_view name) {
    std::vector<FoundXmlElement> found;
    Collect(top, name, found);
    return found;
}
