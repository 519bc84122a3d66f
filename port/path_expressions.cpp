// Path expressions: their text, and how they become the path of a file.
#include "port/path_expressions.h"

#include "port/file_references.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>
#include <vector>

// Builds path expressions as plain text and turns them into references on demand. Creating and
// appending only edit the text; registered folders and values are looked up when it is resolved,
// so later registrations still count. Resolve picks the starting path from the beginning of the
// text: a folder registered for a key after "$", the caller's base after "$$", otherwise the root
// or nothing. ResolveBelow then appends the segments, replacing those that start with "%" by
// registered values, and hands the folded path to InternPath.
struct ZelFSExp {
    std::u16string text;
};

namespace {

constexpr size_t kLongestPath = 517;
// The root counts as one: 129 names below it are accepted, 130 are not.
constexpr size_t kMostSegments = 130;
constexpr size_t kKeyLength = 4;

// Keeps the low byte of each unit and drops the rest, so different texts may give the same bytes.
std::string LowBytes(std::u16string_view text) {
    std::string bytes(text.size(), '\0');
    std::transform(text.begin(), text.end(), bytes.begin(), [](char16_t unit) { return char(unit); });
    return bytes;
}

std::u16string Widened(std::string_view text) {
    std::u16string wide(text.size(), u'\0');
    // Goes through an unsigned byte, since a negative char would be extended: 0xE9 must become
    // 0x00E9, not 0xFFE9.
    std::transform(text.begin(), text.end(), wide.begin(), [](char byte) { return uint8_t(byte); });
    return wide;
}

void AppendSeparator(std::u16string& path) {
    // An empty path gets no separator, or a relative path would turn into one from the root.
    if (!path.empty() && !path.ends_with(u'/'))
        path += u'/';
}

// Calls the function with each segment; a separator at the very end begins none.
template <class Visit>
void ForEachSegment(std::u16string_view text, Visit visit) {
    // "/a/b" visits an empty segment, "a" and "b"; "a/" visits only "a". An empty text visits
    // nothing.
    while (!text.empty()) {
        size_t end = std::min(text.find(u'/'), text.size());
        visit(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

void AppendValue(std::u16string& path, std::u16string_view name) {
    auto value = RegisteredValue(LowBytes(name));
    // An unknown name adds nothing: "/x/%unknown/y" becomes "/x/y".
    if (!value)
        return;
    std::u16string_view rest = *value;
    // Leading separators go, because the value is placed below the path so far even when it was
    // registered from the root.
    rest.remove_prefix(std::min(rest.find_first_not_of(u'/'), rest.size()));
    ForEachSegment(rest, [&](std::u16string_view segment) {
        AppendSeparator(path);
        // Segments with "%" inside a value are left out and not looked up, so values cannot refer
        // to each other or to themselves.
        if (!segment.starts_with(u'%'))
            path += segment;
    });
}

// Appends the segments of an expression to the path that stands so far, and makes the reference.
ZelFSRef* ResolveBelow(std::u16string path, std::u16string_view segments) {
    ForEachSegment(segments, [&](std::u16string_view segment) {
        AppendSeparator(path);
        if (segment.starts_with(u'%'))
            AppendValue(path, segment.substr(1));
        else
            path += segment;
    });
    // Measured before folding, so a path that ".." would have shortened can still be too long.
    if (path.size() > kLongestPath)
        return nullptr;
    auto folded = FoldPath(path);
    return folded ? InternPath(*folded) : nullptr;
}

// Starts looking at the given unit; without a separator from there on, nothing follows.
std::u16string_view AfterSegment(std::u16string_view text, size_t from) {
    size_t separator = text.find(u'/', from);
    return separator == text.npos ? std::u16string_view() : text.substr(separator + 1);
}

ZelFSRef* Resolve(std::u16string_view text, const ZelFSRef* base) {
    // Tested before the single "$", which would match as well. The key is not looked up in this
    // form: the base stands in for its folder.
    if (text.starts_with(u"$$")) {
        // The unit after the dollars belongs to the key text, whatever it is.
        return base ? ResolveBelow(base->path, AfterSegment(text, 3)) : nullptr;
    }
    if (text.starts_with(u'$')) {
        // Only the first four bytes make the key, so "$PROGRAM/UI" uses "PROG". A shorter name
        // leaves the remaining bytes zero.
        std::string name = LowBytes(text.substr(1, std::min(text.find(u'/'), text.size()) - 1));
        PathKey key = 0;
        std::memcpy(&key, name.data(), std::min(name.size(), kKeyLength));
        if (key == 0)
            return nullptr;
        // A key without a folder gives a relative path: "$NONE/x/y" becomes "x/y".
        return ResolveBelow(RegisteredFolder(key).value_or(u""), AfterSegment(text, 1));
    }
    if (text.find(u'/') == text.npos)
        return nullptr;
    // The first segment is skipped whatever it says. "P//a" leaves "/a", whose root must be passed
    // on as the starting path, because appending an empty segment to an empty path would lose it.
    std::u16string_view rest = AfterSegment(text, 0);
    return ResolveBelow(rest.starts_with(u'/') ? u"/" : u"", rest);
}

template <class Text>
ZelFSExp* NewExpression(Text makeText) {
    return AnswerOr<ZelFSExp*>(nullptr, [&] { return new ZelFSExp{makeText()}; });
}

void AppendSegment(std::u16string& text, std::u16string_view segment) {
    // Joins with one separator when either side brings its own: "$PROG/a/" and "/b" give
    // "$PROG/a/b".
    if (segment.starts_with(u'/')) {
        if (text.ends_with(u'/'))
            text.pop_back();
    } else if (!text.ends_with(u'/')) {
        text += u'/';
    }
    text += segment;
}

} // namespace

// A segment of n dots removes n - 1 segments before it: "/a/b/.../x" becomes "/x", while
// "/a/.../x" fails because the root would have to go.
std::optional<std::u16string> FoldPath(std::u16string_view path) {
    // The root counts as a segment of its own, the empty one before the first separator. Like the first
    // segment of a relative path it is never removed.
    std::vector<std::u16string_view> kept;
    bool first = true;
    bool folded = true;
    ForEachSegment(path, [&](std::u16string_view segment) {
        const bool begins = std::exchange(first, false);
        // Doubled separators leave empty segments, which are dropped; only the first one means the
        // root.
        if (segment.empty() && !begins)
            return;
        if (!begins && segment.find_first_not_of(u'.') == segment.npos) {
            // With the root and "a" kept, two dots leave the root, but three would leave nothing.
            if (kept.size() < segment.size())
                folded = false;
            else
                kept.resize(kept.size() - (segment.size() - 1));
        } else {
            kept.push_back(segment);
        }
        if (kept.size() > kMostSegments)
            folded = false;
        // The visit cannot be stopped early. The failure stays set, and clearing keeps the list
        // from growing meanwhile.
        if (!folded)
            kept.clear();
    });
    if (!folded)
        return std::nullopt;

    std::u16string result;
    for (size_t i = 0; i < kept.size(); ++i) {
        if (i > 0)
            result += u'/';
        result += kept[i];
    }
    // The root alone joins to an empty text and needs its separator added. Otherwise a separator
    // at the end stays only if the path came with one.
    const bool onlyRoot = kept.size() == 1 && kept[0].empty();
    if (onlyRoot || (path.ends_with(u'/') && !kept.empty()))
        result += u'/';
    return result;
}

std::optional<std::u16string> PathBelow(const ZelFSRef* reference, const PathKey* key, const ZelFSRef* base) {
    if (!reference || !FitsPathBuffer(reference->path))
        return std::nullopt;
    std::optional<std::u16string> folder;
    // A base takes precedence, and the key's folder is then not looked up.
    if (base)
        folder = base->path;
    else if (key)
        folder = RegisteredFolder(*key);
    if (!folder || !reference->path.starts_with(*folder))
        return std::nullopt;
    std::u16string_view rest = reference->path;
    rest.remove_prefix(folder->size());
    // The root's separator is already part of the prefix removed, so the rest is complete as it
    // is.
    if (rest.empty() || *folder == u"/")
        return std::u16string(rest);
    // The prefix must end at a segment: "/home/u/database" is not below "/home/u/data".
    if (!rest.starts_with(u'/'))
        return std::nullopt;
    return std::u16string(rest.substr(1));
}

ZelFSRef* Zel0FSRAppendPathComponent(const ZelFSRef* reference, const char16_t* segment) {
    if (!reference || !segment)
        return nullptr;
    // The text may hold several segments, and "%" and ".." work in it. The reference's own path is
    // the starting path, so a "%" there stays literal.
    return AnswerOr<ZelFSRef*>(nullptr, [&] { return ResolveBelow(reference->path, segment); });
}

ZelFSExp* Zel0FSExpCreateAbs(const ZelFSRef* reference) {
    if (!reference)
        return nullptr;
    // A path from the root gives "P//s/UI", and Resolve recognises the root by the second
    // separator.
    return NewExpression([&] { return u"P/" + reference->path; });
}

ZelFSExp* Zel0FSExpCreateTK(const char* key) {
    if (!key)
        return nullptr;
    // At most four bytes are read, so a key that fills them needs no terminator.
    return NewExpression([&] { return u'$' + Widened({key, strnlen(key, kKeyLength)}); });
}

ZelFSExp* Zel0FSExpCreateExp(const char16_t* text) {
    if (!text)
        return nullptr;
    return NewExpression([&] { return std::u16string(text); });
}

ZelFSExp* Zel0FSExpCreateAbsOnKey(const ZelFSRef* reference, const PathKey* key, const ZelFSRef* base) {
    // Without a key's characters the first folder would be taken for them when the expression is resolved.
    if (!key || *key == 0)
        return nullptr;
    return AnswerOr<ZelFSExp*>(nullptr, [&]() -> ZelFSExp* {
        auto below = PathBelow(reference, key, base);
        if (!below)
            return nullptr;
        // The key is only spelled into the text, and it ends at its first zero byte. Whether it is
        // followed as "$" or "$$" depends on the base.
        char name[kKeyLength];
        std::memcpy(name, key, kKeyLength);
        std::u16string text = (base ? u"$$" : u"$") + Widened({name, strnlen(name, kKeyLength)});
        if (!below->empty())
            AppendSegment(text, *below);
        return new ZelFSExp{text};
    });
}

int32_t Zel0FSExpGetExp(const ZelFSExp* expression, char16_t* buffer, int32_t size) {
    if (!expression || expression->text.empty())
        return 0;
    const auto needed = static_cast<int32_t>(expression->text.size() + 1);
    // Copies the whole text with its terminator or nothing; the answer is the size needed either
    // way.
    if (buffer && size >= needed)
        std::memcpy(buffer, expression->text.c_str(), needed * sizeof(char16_t));
    return needed;
}

// On entry the size is the room in the buffer, on return the length of the key without its
// terminator. "$$DATA/x" needs room for 5 and answers 4. The result stays true with a size of 0
// when the room is too small or no separator ends the key. A buffer passed without a size must
// have room for the key and its terminator.
bool Zel0FSExpIsRelPath(const ZelFSExp* expression, char16_t* buffer, int32_t* size) {
    if (!expression || !expression->text.starts_with(u"$$"))
        return false;
    const std::u16string_view text = expression->text;
    const size_t separator = text.find(u'/');
    std::u16string_view key;
    if (separator != text.npos)
        key = text.substr(2, separator - 2);
    if (size && (separator == text.npos || (buffer && static_cast<int64_t>(key.size()) >= *size))) {
        *size = 0;
        return true;
    }
    if (buffer && separator != text.npos)
        buffer[key.copy(buffer, key.size())] = 0;
    if (size)
        *size = static_cast<int32_t>(key.size());
    return true;
}

bool Zel0FSExpAppendSeg(ZelFSExp* expression, const char16_t* segment) {
    if (!expression || !segment)
        return false;
    return AnswerOr(false, [&] {
        std::u16string text = expression->text;
        AppendSegment(text, segment);
        // The change is made on a copy and swapped in at the end, so an exception leaves the
        // expression as it was.
        expression->text.swap(text);
        return true;
    });
}

bool Zel0FSExpAppendVal(ZelFSExp* expression, const char* name) {
    if (!expression || !name)
        return false;
    return AnswerOr(false, [&] {
        std::u16string text = expression->text;
        if (!text.ends_with(u'/'))
            text += u'/';
        // Only the name is stored; its value is looked up at each resolving.
        text += u'%' + Widened(name);
        expression->text.swap(text);
        return true;
    });
}

ZelFSRef* Zel0FSExpCalculateFSRCreate(const ZelFSExp* expression, const ZelFSRef* base) {
    if (!expression || expression->text.empty())
        return nullptr;
    // Leaves the expression unchanged, so it can be resolved again with another base. The caller
    // releases the reference.
    return AnswerOr<ZelFSRef*>(nullptr, [&] { return Resolve(expression->text, base); });
}

void Zel0FSExpRelease(ZelFSExp* expression) {
    delete expression;
}
