// Formatted text in 16-bit units.
#include "outside/zelsys/zelsys.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <locale.h>
#include <string>

namespace {

// Numbers look the same in every language of the desktop; files and settings hold them.
class PlainNumbers {
public:
    // uselocale switches the locale of the calling thread alone and returns the one it replaces,
    // so other threads keep theirs and the destructor can put the old one back. Without this, a
    // decimal comma of the user's language would get into the text.
    PlainNumbers() : before_(uselocale(Plain())) {}
    ~PlainNumbers() { uselocale(before_); }

private:
    static locale_t Plain() {
        // Made once, even when several threads print their first number together, and kept until
        // the program ends.
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        return plain;
    }
    locale_t before_;
};

// One conversion: flags, width, precision and the length letters, as they stand in the format.
struct Conversion {
    std::string flags;
    int width = 0;
    // -1 means that no precision was given. That differs from 0: "%.0f" prints no decimals, "%f"
    // prints six.
    int precision = -1;
    std::string length;

    // Builds the format for snprintf anew, with the values of any '*' already filled in: flags
    // "-", width 5 and letter 'd' give "%-5d".
    std::string Format(char letter) const {
        std::string format = "%" + flags;
        if (width)
            format += std::to_string(width);
        if (precision >= 0)
            format += "." + std::to_string(precision);
        return format + length + letter;
    }
};

// Value must be the type that the letter and the length letters announce, because snprintf reads
// its argument by the format alone.
template <class Value>
std::u16string Number(const Conversion& conversion, char letter, Value value) {
    PlainNumbers plain;
    std::string format = conversion.Format(letter);
    // The first call writes nothing and returns the length needed. A failure, which is negative,
    // counts as 0, and one more byte holds the closing zero: -12 with "%5d" takes 5 + 1.
    std::string text(static_cast<size_t>(std::max(std::snprintf(nullptr, 0, format.c_str(), value), 0)) + 1,
                     '\0');
    std::snprintf(text.data(), text.size(), format.c_str(), value);
    return ToUtf16OrLatin1(text.c_str());
}

// Does for texts what snprintf does for numbers: the precision cuts, then the width fills with
// spaces. Both count 16-bit units.
std::u16string Padded(const Conversion& conversion, std::u16string text) {
    if (conversion.precision >= 0 && text.size() > static_cast<size_t>(conversion.precision))
        text.resize(static_cast<size_t>(conversion.precision));
    // The inner minimum keeps the unsigned difference from wrapping: width 4 and "ab" give 4 - 2 =
    // 2 spaces, width 2 and five units give 2 - 2 = 0.
    size_t missing = conversion.width - std::min<size_t>(conversion.width, text.size());
    bool left = conversion.flags.find('-') != std::string::npos;
    return text.insert(left ? text.size() : 0, missing, u' ');
}

} // namespace

int zelStrPrintF(char16_t* destination, const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // The destination may be one of the arguments.
    std::u16string out;
    // Reads a width or a precision and moves the format past it. Where neither '*' nor a digit
    // stands, it gives 0, so "%.f" has precision 0.
    auto number = [&] {
        if (*format == u'*') {
            format++;
            return va_arg(arguments, int);
        }
        int value = 0;
        // The cap keeps a long row of digits from overflowing the int, while the loop still
        // consumes all of them. A value taken through '*' is not capped.
        for (; *format >= u'0' && *format <= u'9'; format++)
            value = std::min(value * 10 + (*format - u'0'), 4096);
        return value;
    };
    // zelStrChar also finds the closing zero of its letters. Without the first test, the end of
    // the format would pass as a flag and the loops below would run beyond it.
    auto isOneOf = [&](const char16_t* letters) { return *format && zelStrChar(letters, *format); };
    while (*format) {
        if (*format != u'%') {
            out += *format++;
            continue;
        }
        format++;
        Conversion conversion;
        while (isOneOf(u"-+ #0"))
            conversion.flags += static_cast<char>(*format++);
        conversion.width = number();
        // A negative width can come through '*' and asks for left alignment, as in printf: -6
        // becomes the flag '-' and width 6.
        if (conversion.width < 0) {
            conversion.flags += '-';
            conversion.width = -conversion.width;
        }
        if (*format == u'.') {
            format++;
            // A negative precision from '*' stays as it is; Format and Padded both treat it as
            // none given.
            conversion.precision = number();
        }
        while (isOneOf(u"hlzjt"))
            conversion.length += static_cast<char>(*format++);
        // With one of these letters the argument is read as a long. With 'h' it is read as an int,
        // since shorter integers are widened to int among variable arguments.
        bool wide = conversion.length.find_first_of("lzjt") != std::string::npos;
        // A unit beyond ASCII becomes zero here and is dropped by the default case.
        char letter = *format < 0x80 ? static_cast<char>(*format) : '\0';
        // A format that ends inside a conversion, such as "50%", must stay on its zero so that the
        // outer loop stops.
        if (*format)
            format++;
        switch (letter) {
        case 'd':
        case 'i':
        case 'u':
        case 'x':
        case 'X':
        case 'o':
            out += wide ? Number(conversion, letter, va_arg(arguments, long))
                        : Number(conversion, letter, va_arg(arguments, int));
            break;
        case 'f':
        case 'F':
        case 'e':
        case 'E':
        case 'g':
        case 'G':
            // The argument is read as a double whatever length letters were given, so they must
            // not reach snprintf.
            conversion.length.clear();
            out += Number(conversion, letter, va_arg(arguments, double));
            break;
        case 'p':
            out += Number(conversion, letter, va_arg(arguments, void*));
            break;
        case 'c':
            out += Padded(conversion, std::u16string(1, static_cast<char16_t>(va_arg(arguments, int))));
            break;
        case 's': {
            const char16_t* text = va_arg(arguments, const char16_t*);
            out += Padded(conversion, text ? text : u"(null)");
            break;
        }
        case 'S': {
            const char* text = va_arg(arguments, const char*);
            out += Padded(conversion, ToUtf16OrLatin1(text ? text : "(null)"));
            break;
        }
        default:
            // "%%" ends up here and prints one percent sign. An unknown letter is printed without
            // its percent sign and takes no argument.
            if (letter)
                out += static_cast<char16_t>(letter);
        }
    }
    va_end(arguments);
    // Copied after the last argument has been read, since writing earlier would change an argument
    // that is also the destination.
    zelStrCopy(destination, out.c_str());
    return static_cast<int>(out.size());
}
