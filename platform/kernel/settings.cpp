// A settings file is read as a list of lines. Writing changes the one line that it is about, so everything
// else in the file stays as it is.
#include "platform/kernel/settings.h"

#include "platform/errors.h"
#include "platform/kernel/file_replacement.h"
#include "platform/locks.h"
#include "platform/system/text.h"

#include <algorithm>
#include <fcntl.h>
#include <fstream>
#include <sys/file.h>
#include <unistd.h>
#include <vector>

namespace {

using Text = std::u16string_view;
using Lines = std::vector<std::u16string>;

// Text of blanks alone gives an empty view. U+FEFF counts as a blank, so a byte order mark before
// the first line does not hide the section or key in it. The result points into the text that was
// given.
Text Trim(Text text) {
    constexpr Text kBlanks = u" \t\r\uFEFF";
    const size_t start = text.find_first_not_of(kBlanks);
    return start == text.npos ? Text() : text.substr(start, text.find_last_not_of(kBlanks) - start + 1);
}

std::u16string Decode(const std::string& bytes) {
    // The mark tells the order of the bytes: after FF FE the bytes 16 4E are U+4E16, after FE FF
    // it is 4E 16. Without either mark the bytes go to ToUtf16.
    const bool lowFirst = bytes.starts_with("\xFF\xFE");
    if (!lowFirst && !bytes.starts_with("\xFE\xFF"))
        return ToUtf16(bytes);
    std::u16string text;
    // Starts behind the mark; a single byte left over at the end is dropped.
    for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
        const auto low = static_cast<unsigned char>(bytes[lowFirst ? i : i + 1]);
        const auto high = static_cast<unsigned char>(bytes[lowFirst ? i + 1 : i]);
        text += static_cast<char16_t>(high << 8 | low);
    }
    return text;
}

// A file that is not there has no lines; one that can't be read must not be taken for empty and written anew.
Lines ReadLines(const std::filesystem::path& path, bool* failed = nullptr) {
    std::ifstream file(path, std::ios::binary);
    std::string bytes;
    // The last, shorter piece already sets the stream's fail state, so the loop goes by the bytes
    // that arrived.
    for (char piece[4096]; file.read(piece, sizeof piece).gcount() > 0;)
        bytes.append(piece, static_cast<size_t>(file.gcount()));
    const std::u16string text = Decode(bytes);
    std::error_code error;
    // A file that did not open counts as failed if it exists, or if even that could not be found
    // out.
    if (failed)
        *failed = file.bad() || (!file.is_open() && (std::filesystem::exists(path, error) || error));
    Lines lines;
    // A line break at the very end starts no further line, but empty lines in between are kept,
    // because they are written back.
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find(u'\n', at), text.size());
        Text line = Text(text).substr(at, end - at);
        if (line.ends_with(u'\r'))
            line.remove_suffix(1);
        lines.emplace_back(line);
        at = end + 1;
    }
    return lines;
}

bool WriteLines(const std::filesystem::path& path, const Lines& lines) {
    std::string bytes = "\xFF\xFE";
    // Every line ends in "\n" alone, the last one too, since ReadLines has taken off any "\r".
    for (const std::u16string& line : lines)
        for (const char16_t unit : line + u'\n') {
            bytes += static_cast<char>(unit & 0xFF);
            bytes += static_cast<char>(unit >> 8);
        }
    FileReplacement replacement(path);
    // Commit is reached only after all bytes were written.
    return replacement.Write(bytes) && replacement.Commit(false);
}

// The name in a [section] line; nothing for any other line.
Text SectionName(Text line) {
    line = Trim(line);
    // Without "]" the length is huge and substr takes the rest of the line. "[]" gives an empty
    // name and so neither starts nor ends a section.
    return line.starts_with(u'[') ? Trim(line.substr(1, line.find(u']') - 1)) : Text();
}

// The key of a line, nothing for comments and empty lines.
Text KeyName(Text line) {
    line = Trim(line);
    // A line without "=" is a key as a whole, and Value answers nothing for it.
    return line.starts_with(u';') ? Text() : Trim(line.substr(0, line.find(u'=')));
}

Text Value(Text line) {
    const size_t equals = line.find(u'=');
    Text value = equals == line.npos ? Text() : Trim(line.substr(equals + 1));
    // One pair goes, and only if both ends are the same quote: "' c '" keeps its blanks. A lone
    // quote is too short to be a pair.
    if (value.size() > 1 && value.front() == value.back() &&
        (value.front() == u'"' || value.front() == u'\''))
        value = value.substr(1, value.size() - 2);
    return value;
}

// Both are the end of the lines if the section is missing; otherwise head is before end. Inserting
// or erasing lines makes them invalid.
struct Section {
    Lines::const_iterator head, end; // the [section] line, and where the next one or the file's end is
};

Section FindSection(const Lines& lines, Text name) {
    const auto isSection = [](const std::u16string& line) { return !SectionName(line).empty(); };
    auto head = std::find_if(lines.begin(), lines.end(), [&](const std::u16string& line) {
        return SameIgnoringCase(SectionName(line), name);
    });
    // The first section with the name counts. The search for the next one starts behind the head,
    // which would otherwise find itself.
    return {head, head == lines.end() ? head : std::find_if(head + 1, lines.end(), isSection)};
}

Lines::const_iterator FindKey(const Section& section, Text key) {
    // Without a section there is no line behind head to start from.
    if (section.head == section.end)
        return section.end;
    return std::find_if(section.head + 1, section.end,
                        [&](const std::u16string& line) { return SameIgnoringCase(KeyName(line), key); });
}

DWORD AnswerList(const std::vector<Text>& names, WCHAR* target, DWORD size) {
    std::u16string list;
    for (const Text name : names)
        (list += name) += u'\0';
    if (size < 2)
        return 0;
    // One unit is kept for the second zero. "Other", "user" and "last" make 16 units; with a size
    // of 8 the first 7 are copied, the "u" at the end becomes a zero, another zero follows, and
    // the answer is 6.
    const size_t length = std::min<size_t>(list.size(), size - 1);
    list.copy(target, length);
    if (length < list.size())
        target[length - 1] = 0;
    target[length] = 0;
    return static_cast<DWORD>(length < list.size() ? size - 2 : length);
}

DWORD AnswerNames(const Lines& lines, const WCHAR* section, WCHAR* target, DWORD size) {
    std::vector<Text> names;
    // The names are views into lines, which must stay unchanged until AnswerList has copied them.
    // An unknown section gives an empty list.
    if (!section) {
        for (const std::u16string& line : lines)
            if (const Text name = SectionName(line); !name.empty())
                names.push_back(name);
    } else if (const Section found = FindSection(lines, Trim(section)); found.head != found.end) {
        for (auto line = found.head + 1; line != found.end; ++line)
            if (const Text key = KeyName(*line); !key.empty())
                names.push_back(key);
    }
    return AnswerList(names, target, size);
}

// Held while a file is read, changed and written again. The folder stands for the file, because the file
// itself is replaced.
class WriterLock {
public:
    // The mutex keeps out other threads, the lock on the folder other processes that use it too.
    // If the folder can't be opened, only the mutex holds. O_CLOEXEC keeps a program started
    // meanwhile from inheriting the descriptor and, with it, the lock.
    explicit WriterLock(const std::filesystem::path& path) : guard_(OfThisProcess()) {
        const std::filesystem::path folder = path.parent_path();
        folder_ = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        if (folder_ >= 0)
            flock(folder_, LOCK_EX);
    }
    // Closing the folder gives up its lock; guard_ is released after that.
    ~WriterLock() {
        if (folder_ >= 0)
            close(folder_);
    }
    WriterLock(const WriterLock&) = delete;
    WriterLock& operator=(const WriterLock&) = delete;

private:
    static Mutex& OfThisProcess() {
        // Never destroyed, so it still works while static objects are taken down at exit. All
        // files share it.
        static Mutex& mutex = *new Mutex;
        return mutex;
    }
    Guard<Mutex> guard_;
    int folder_;
};

// Blanks and quotes at the ends would not be read back.
std::u16string Quoted(Text value) {
    // " 9 " is stored with quotes around it. A value that begins with a quote gets another pair,
    // of which Value removes just the outer one. Emptiness is tested first because front() needs a
    // letter.
    const bool plain = value.empty() || (Trim(value).size() == value.size() && value.front() != u'"' &&
                                         value.front() != u'\'');
    return plain ? std::u16string(value) : u'"' + std::u16string(value) + u'"';
}

void Change(Lines& lines, Text section, const WCHAR* key, const WCHAR* value) {
    const Section found = FindSection(lines, section);
    const bool exists = found.head != lines.end();
    if (!key) {
        // For a missing section this range is empty and nothing happens.
        lines.erase(found.head, found.end);
        return;
    }
    const auto line = FindKey(found, key);
    const bool hasKey = line != found.end;
    if (!value) {
        if (hasKey)
            lines.erase(line);
        return;
    }
    // A line that is replaced takes the caller's spelling of the key: writing X over "x=1" leaves
    // "X=...".
    std::u16string fresh = key + (u'=' + Quoted(value));
    if (hasKey) {
        lines[size_t(line - lines.cbegin())] = std::move(fresh);
    } else if (exists) {
        auto last = found.end; // before the blank lines that part the sections
        // Stops at the [section] line at the latest, which is never blank.
        while (Trim(last[-1]).empty())
            --last;
        lines.insert(last, std::move(fresh));
    } else {
        lines.push_back(u'[' + std::u16string(section) + u']');
        lines.push_back(std::move(fresh));
    }
}

} // namespace

DWORD GetPrivateProfileStringW(const WCHAR* section, const WCHAR* key, const WCHAR* standard, WCHAR* value,
                               DWORD size, const WCHAR* path) {
    if (!path || !value || size == 0)
        return 0;
    // A file that can't be read is like an empty one here, so the answer is the standard.
    const Lines lines = ReadLines(ToHostPath(path));
    if (!section || !key)
        return AnswerNames(lines, section, value, size);
    const Section found = FindSection(lines, Trim(section));
    const auto line = FindKey(found, Trim(key));
    // A key with nothing behind "=" answers the empty text, not the standard.
    CopyText(value, size, line != found.end ? Value(*line) : Text(standard ? standard : u""));
    return static_cast<DWORD>(lstrlenW(value));
}

UINT GetPrivateProfileIntW(const WCHAR* section, const WCHAR* key, int standard, const WCHAR* path) {
    WCHAR value[64];
    // The standard also stands in for an empty value. A null key is turned away first, because it
    // would ask for the list of names.
    if (!section || !key || GetPrivateProfileStringW(section, key, u"", value, 64, path) == 0)
        return static_cast<UINT>(standard);
    Text text = Trim(value);
    const bool negative = text.starts_with(u'-');
    if (negative || text.starts_with(u'+'))
        text.remove_prefix(1);
    const UINT base = text.starts_with(u"0x") || text.starts_with(u"0X") ? 16 : 10;
    if (base == 16)
        text.remove_prefix(2);
    UINT number = 0;
    for (const char16_t unit : text) {
        const char16_t letter = LowerCase(unit);
        // 16 marks whatever is no digit and ends the loop in both bases. "0x1F rest" gives 1 * 16
        // + 15 = 31 and stops at the blank; text without any digit gives 0.
        const UINT digit = letter >= u'0' && letter <= u'9'   ? letter - u'0'
                           : letter >= u'a' && letter <= u'f' ? letter - u'a' + 10u
                                                              : 16u;
        if (digit >= base)
            break;
        number = number * base + digit;
    }
    // Unsigned arithmetic wraps: "-12" gives 4294967284, which is -12 again as an int.
    return negative ? 0 - number : number;
}

BOOL WritePrivateProfileStringW(const WCHAR* section, const WCHAR* key, const WCHAR* value,
                                const WCHAR* path) {
    const Text name = Trim(section ? section : u"");
    // When a whole section is to go there is no key, and this name passes the checks below in its
    // place.
    const Text keyName = key ? key : u"key";
    constexpr Text kBreaks = u"\r\n";
    // Refuses what would be read back as something else: "]" ends a section name early, "=" ends a
    // key, "[" or ";" at its start makes the line a section or a comment, and a line break makes
    // two lines.
    if (!path || name.empty() || name.find_first_of(u"]\r\n") != name.npos || Trim(keyName).empty() ||
        keyName.find_first_of(u"=\r\n") != keyName.npos || Trim(keyName).find_first_of(u"[;") == 0 ||
        (value && Text(value).find_first_of(kBreaks) != Text::npos)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return FALSE;
    }
    const std::filesystem::path file = ToHostPath(path);
    // Taken before reading and held until the file is written. Otherwise two writers could start
    // from the same lines, and the later one would undo the other's change.
    const WriterLock lock(file);
    bool failed = false;
    Lines lines = ReadLines(file, &failed);
    if (failed) {
        SetLastError(ERROR_ACCESS_DENIED);
        return FALSE;
    }
    Change(lines, name, key, value);
    return WriteLines(file, lines);
}
