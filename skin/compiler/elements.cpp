/*
 * Builds the tree of elements for a layout and writes it as nested markup. ExpandElement puts
 * pieces in place and merges changes until plain tags, properties and children are left;
 * WriteElement walks that tree and translates values by the kind of their property. Texts and
 * looks named in properties become numbers, for which the walk turns to the shared VuiFile and one
 * LookWriter. CompileLayout runs these steps and writes the file last, when the walk is over.
 * NamedElementsOf needs just the expansion.
 */
#include "skin/compiler/elements.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Bounds the recursion of Expand and AddTo, so that a piece which contains itself ends in a
// message and not in an exhausted stack.
constexpr int kDeepest = 60;
constexpr char kPlaceInside[] = "place-inside";

// Keeps one property per name. A replaced one stays at its position, so the order is that of first
// mention.
void SetProperty(std::vector<Property>& properties, const Property& property) {
    const auto found = std::ranges::find(properties, property.name, &Property::name);
    if (found == properties.end())
        properties.push_back(property);
    else
        *found = property;
}

// Goes depth first, an element before its children, and returns the first match. The pointer holds
// until a vector that contains the element grows.
ElementSource* FindNamed(std::vector<ElementSource>& elements, const std::string& name) {
    for (ElementSource& element : elements) {
        if (element.name == name)
            return &element;
        if (ElementSource* found = FindNamed(element.children, name))
            return found;
    }
    return nullptr;
}

ElementSource Expand(const Definitions& definitions, const Statement& statement, int depth);

void AddTo(const Definitions& definitions, ElementSource& element, const Statement& statement, int depth) {
    for (const Property& property : statement.properties)
        SetProperty(element.properties, property);
    for (const Statement& child : statement.children) {
        const std::string& keyword = child.Keyword();
        // ".name" goes on with an element that the piece already has.
        if (keyword.size() > 1 && keyword[0] == '.') {
            // Also finds elements that earlier lines of this statement added. The tree is a copy,
            // so changing an element here leaves the piece's definition, and its other uses, as
            // they are.
            ElementSource* inner = FindNamed(element.children, keyword.substr(1));
            if (!inner)
                throw SourceError(child.place, "there is no '" + keyword.substr(1) + "' inside");
            AddTo(definitions, *inner, child, depth + 1);
        } else {
            element.children.push_back(Expand(definitions, child, depth + 1));
        }
    }
}

ElementSource Expand(const Definitions& definitions, const Statement& statement, int depth) {
    const std::string& keyword = statement.Keyword();
    if (depth > kDeepest)
        throw SourceError(statement.place, "'" + keyword + "' holds itself, or elements lie too deep");
    ElementSource element;
    // Pieces come before kinds, so a piece can take over the name of a kind. It can't build on
    // that kind then: it would find itself until kDeepest stops it.
    if (const auto piece = definitions.pieces.find(keyword); piece != definitions.pieces.end()) {
        // piece name kind property: ...
        const Statement& source = piece->second;
        if (source.words.size() != 3)
            throw SourceError(source.place, "expected: piece name kind property: ...");
        Statement inner = source;
        // For 'piece row cata' the copy reads as 'cata' with the piece's properties and children,
        // and expands like a line of a layout. The kind may be a piece again. 'row top' then makes
        // a 'cata' named top, and AddTo lays the properties of that line over the piece's.
        inner.words = {source.words[2]};
        element = Expand(definitions, inner, depth + 1);
    } else if (keyword.size() > 1 && keyword[0] == '@') {
        // The tag loses its '@' and isRecord remembers it, because Write puts records straight
        // into the body of their parent, not into subs.
        element.tag = keyword.substr(1);
        element.isRecord = true;
        // Keyframes name the kind of the element that they change.
        if (!HoldsProperties(element.tag) && !FindElementKind(element.tag))
            throw SourceError(statement.place, "there is no property '" + keyword + "'");
    } else if (FindElementKind(keyword)) {
        element.tag = keyword;
    } else {
        throw SourceError(statement.place, "'" + keyword + "' is neither a piece nor a kind of element");
    }
    if (statement.words.size() > 2)
        throw SourceError(statement.place,
                          "'" + statement.words[2].text + "' is too much: expected kind name property: ...");
    element.place = statement.place;
    if (statement.words.size() == 2)
        element.name = statement.words[1].text;
    AddTo(definitions, element, statement, depth);
    return element;
}

// The tag belongs to the entry: a name borne by two kinds is listed twice, while repeats of the
// same pair fall together.
void TakeNamed(const ElementSource& element, std::set<std::pair<std::string, std::string>>& named) {
    if (!element.name.empty())
        named.emplace(element.name, element.tag);
    for (const ElementSource& child : element.children)
        TakeNamed(child, named);
}

// ---- Markup

class ElementWriter {
public:
    ElementWriter(const Definitions& definitions, VuiFile& file)
        : definitions_(definitions), file_(file), looks_(definitions, file) {}

    // `place`: where it stands across the flow unless it says so itself, or null.
    std::string Write(const ElementSource& element, const Property* place = nullptr) {
        const ElementKind* kind = FindElementKind(element.tag);
        std::string body;
        if (!element.name.empty()) {
            constexpr size_t kLongestName = 31;
            if (element.name.size() > kLongestName)
                throw SourceError(element.place, "names have at most 31 letters");
            body += "name{" + MarkupText(element.name, element.place) + "}";
        }
        // Appearance properties are gathered and handed over in one call, while the others are
        // written as they come. The pointers lead into element.properties, which stays unchanged
        // meanwhile.
        std::vector<const Property*> appearance;
        for (const Property& property : element.properties) {
            if (LookWriter::IsAppearance(property.name))
                appearance.push_back(&property);
            else if (property.name != kPlaceInside)
                body += WriteProperty(property);
        }
        if (!appearance.empty()) {
            if (!kind)
                throw SourceError(appearance.front()->place,
                                  "'" + appearance.front()->name + "' belongs to elements");
            body += looks_.Write(*kind, appearance);
        }
        // A parent's place-inside reaches its direct children, not the ones below them, and a
        // child's own place wins. Records take none.
        if (place && !element.isRecord && !element.Find("place"))
            body += WriteProperty({"place", place->values, place->place});
        std::string children;
        // Everything inside a record goes into its body, so a record has no subs.
        for (const ElementSource& child : element.children)
            (child.isRecord || element.isRecord ? body : children) +=
                Write(child, element.Find(kPlaceInside));
        if (!children.empty())
            body += "subs{" + children + "}";
        return element.tag + "{" + body + "}";
    }

private:
    std::string WriteProperty(const Property& property) {
        if (property.name == "size")
            return WriteSize(property);
        const PropertyKind* kind = FindProperty(property.name);
        if (!kind)
            throw SourceError(property.place, "there is no property '" + property.name + "'");
        return std::string(kind->tag) + "{" + WriteValue(property, *kind) + "}";
    }

    const Word& Only(const Property& property) const {
        if (property.values.size() != 1)
            throw SourceError(property.place, "'" + property.name + "' takes one value");
        return property.values[0];
    }

    std::string WriteValue(const Property& property, const PropertyKind& kind) {
        const Place& place = property.place;
        switch (kind.type) {
        case ValueType::kInteger: {
            int64_t sum = 0; // "ctrl shift" adds up
            // Called for its exception: without a value the sum would quietly be 0.
            if (property.values.empty())
                Only(property);
            for (const Word& word : property.values)
                sum += Integer(word, kind, place);
            return MarkupInteger(sum);
        }
        case ValueType::kPair:
            return Numbers(property, {"x", "y"},
                           property.values.size() == 1 ? std::vector{0, -1} : std::vector{0, 1});
        case ValueType::kRectangle:
            // One value counts for all sides. Of two, the first is for left and right, the second
            // for top and bottom: '4 8' gives 4, 8, 4, 8.
            return Numbers(property, {"left", "top", "right", "bottom"},
                           property.values.size() == 1   ? std::vector{0, 0, 0, 0}
                           : property.values.size() == 2 ? std::vector{0, 1, 0, 1}
                                                         : std::vector{0, 1, 2, 3});
        case ValueType::kText: {
            const Word& word = Only(property);
            return MarkupInteger(word.quoted ? file_.UseLiteral(word.text) : file_.UseText(word.text, place));
        }
        case ValueType::kName:
            return MarkupText(Only(property).text, place);
        case ValueType::kLook:
            return MarkupInteger(looks_.UseLook(property));
        case ValueType::kColor: {
            const Color color = definitions_.FindColor(Only(property), place);
            // Red is the lowest byte: '#FF8000' gives 255 + 128 * 256 = 33023. Alpha is left out.
            return MarkupInteger(color.red | color.green << 8 | color.blue << 16);
        }
        case ValueType::kReal: {
            const double value = ReadReal(Only(property).text, place);
            // The bytes are written in memory order, two hexadecimal digits for each, so no
            // precision is lost. On a little-endian machine 1.0 becomes '~000000000000f03f'.
            unsigned char bytes[sizeof(value)];
            std::memcpy(bytes, &value, sizeof(value));
            std::string digits = "~";
            for (unsigned char byte : bytes) {
                digits += "0123456789abcdef"[byte >> 4];
                digits += "0123456789abcdef"[byte & 15];
            }
            return digits;
        }
        }
        return {};
    }

    // kind.words is a list such as 'left=1 right=2'. The loop goes from one word's start to the
    // next, so 'top=' isn't found within 'stop='. For 'right=', at moves from 0 to 7 and atoi
    // reads the 2; after the last word, at equals the size and the loop ends. atoi doesn't know
    // where the view ends, so the list must lie in zero-terminated text.
    static int64_t Integer(const Word& word, const PropertyKind& kind, const Place& place) {
        const std::string_view words = kind.words;
        const std::string wanted = word.text + "=";
        for (size_t at = 0; at < words.size(); at = std::min(words.find(' ', at), words.size() - 1) + 1)
            if (words.substr(at).starts_with(wanted))
                return std::atoi(words.data() + at + wanted.size());
        // Comes after the list, so a property can give 'yes' and 'no' numbers of its own.
        if (word.text == "yes" || word.text == "no")
            return word.text == "yes";
        // The virtual number of a letter's or digit's key.
        if (kind.tag == "cmdk" || kind.tag == "shtk")
            if (word.text.size() == 1 && std::isupper(static_cast<unsigned char>(word.text[0])))
                return word.text[0];
        return ReadNumber(word, place);
    }

    // `order` says which value goes to which name; -1 leaves it out.
    static std::string Numbers(const Property& property, std::initializer_list<const char*> names,
                               const std::vector<int>& order) {
        // Refuses three values, which no order covers. Callers choose the order by the count, so
        // after this check its indices lie within the values.
        if (property.values.empty() || property.values.size() > names.size() || property.values.size() == 3)
            throw SourceError(property.place, "'" + property.name + "' has the wrong number of values");
        std::string record;
        size_t i = 0;
        for (const char* name : names) {
            const int from = order[i++];
            const int64_t value =
                from < 0 ? 0 : ReadNumber(property.values[static_cast<size_t>(from)], property.place);
            // A zero is not written, just like a value that was left out.
            if (value)
                record += std::string(name) + "{" + MarkupInteger(value) + "}";
        }
        return record;
    }

    // size: 120 fit      size: fill fill*2
    static std::string WriteSize(const Property& property) {
        if (property.values.size() != 2)
            throw SourceError(property.place, "expected: size: width height");
        std::string modes, spec;
        // The first round is for the width, the second for the height. Mode 1 is fit, 3 is fill,
        // and 2, a plain number, is not written. 'fit fill*2' gives wcmd 1, hcmd 3 and a spec with
        // just y 2; a bare 'fill' counts as 'fill*1'.
        for (size_t i = 0; i < 2; i++) {
            const Word& word = property.values[i];
            int64_t value = 0;
            int mode = 2;
            if (word.text == "fit") {
                mode = 1;
            } else if (word.text == "fill") {
                mode = 3;
                value = 1;
            } else if (word.text.starts_with("fill*")) {
                mode = 3;
                value = ReadNumber({word.text.substr(5)}, property.place);
            } else {
                value = ReadNumber(word, property.place);
            }
            if (mode != 2)
                modes += std::string(i ? "hcmd{" : "wcmd{") + MarkupInteger(mode) + "}";
            if (value)
                spec += std::string(i ? "y{" : "x{") + MarkupInteger(value) + "}";
        }
        return modes + "spec{" + spec + "}";
    }

    const Definitions& definitions_;
    VuiFile& file_;
    LookWriter looks_;
};

} // namespace

const Property* ElementSource::Find(std::string_view property) const {
    const auto found = std::ranges::find(properties, property, &Property::name);
    return found == properties.end() ? nullptr : &*found;
}

// Pieces are looked up now, not when they were read, so their order in the sources doesn't matter,
// but all must be loaded.
ElementSource ExpandElement(const Definitions& definitions, const Statement& statement) {
    return Expand(definitions, statement, 0);
}

std::string WriteElement(const Definitions& definitions, const ElementSource& element, VuiFile& file) {
    return ElementWriter(definitions, file).Write(element);
}

// Takes any number of layouts and any outermost kind, unlike CompileLayout, but fails where the
// expansion fails.
std::set<std::pair<std::string, std::string>> NamedElementsOf(const Definitions& definitions) {
    std::set<std::pair<std::string, std::string>> named;
    for (const Statement& layout : definitions.layouts)
        TakeNamed(ExpandElement(definitions, layout), named);
    return named;
}

std::string CompileLayout(const Definitions& definitions) {
    VuiFile file(definitions);
    if (definitions.layouts.empty())
        return file.Write({});
    if (definitions.layouts.size() > 1)
        throw SourceError(definitions.layouts[1].place, "a layout has one outermost element");
    const ElementSource root = ExpandElement(definitions, definitions.layouts[0]);
    // Checked after the expansion, so that a piece which comes down to one of these kinds can
    // stand outermost.
    if (root.tag != "cata" && root.tag != "proj")
        throw SourceError(root.place, "the outermost element must be a 'cata', not a '" + root.tag + "'");
    // The argument is worked out first, so the texts and looks that the walk asks for are known to
    // file before Write runs.
    return file.Write(WriteElement(definitions, root, file));
}
