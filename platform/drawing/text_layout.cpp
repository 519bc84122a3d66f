// Fonts from their records, and lines of text over QTextLayout. Lines are placed by whole heights of the font
// asked for, so that letters of a stand-in font do not move them.
#include "platform/drawing/text_layout.h"
#include "platform/system/text.h"

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QGuiApplication>
#include <QRawFont>
#include <QTextLayout>

#include <algorithm>
#include <climits>
#include <cmath>

// Null gives an empty string whatever the length says. A length of 0 or more is taken as it is, so
// zeros inside the text are kept.
QString ToText(const WCHAR* text, int length) {
    const auto* units = reinterpret_cast<const QChar*>(text);
    return text ? QString(units,
                          length < 0 ? static_cast<qsizetype>(std::char_traits<WCHAR>::length(text)) : length)
                : QString();
}

// The name may fill all of lfFaceName without a zero, so the search stops at LF_FACESIZE. A
// leading "@" is dropped: "@SimSun" becomes "SimSun". An empty result tells MakeFont to use the
// interface font.
static QString FaceName(const LOGFONTW& record) {
    const auto* end = std::find(record.lfFaceName, record.lfFaceName + LF_FACESIZE, u'\0');
    std::u16string_view face(record.lfFaceName, static_cast<size_t>(end - record.lfFaceName));
    face.remove_prefix(face.starts_with(u'@'));
    const bool interfaceFont =
        face.empty() || SameIgnoringCase(face, u"MS Shell Dlg") || SameIgnoringCase(face, u"MS Shell Dlg 2");
    return interfaceFont
               ? QString()
               : QString(reinterpret_cast<const QChar*>(face.data()), static_cast<int>(face.size()));
}

QFont MakeFont(const LOGFONTW& record, LetterFit fit, double scale, double across) {
    constexpr int kLargest = 4096;
    constexpr int kUsualSize = 13;
    const QStringList interfaceFont = QGuiApplication::font().families();
    const QString face = FaceName(record);
    QFont font;
    // The interface families stay behind the wanted face, so a face that is not installed falls
    // back to them.
    font.setFamilies(face.isEmpty() ? interfaceFont : QStringList(face) + interfaceFont);
    // A weight of 0 means that the caller does not care. Others are held in the 1 to 1000 that
    // QFont takes.
    font.setWeight(
        static_cast<QFont::Weight>(record.lfWeight == 0 ? FW_NORMAL : std::clamp(record.lfWeight, 1, 1000)));
    font.setItalic(record.lfItalic != 0);
    font.setUnderline(record.lfUnderline != 0);
    font.setStrikeOut(record.lfStrikeOut != 0);
    font.setFixedPitch((record.lfPitchAndFamily & 3) == FIXED_PITCH);
    font.setHintingPreference(fit == LetterFit::Grid    ? QFont::PreferFullHinting
                              : fit == LetterFit::Lines ? QFont::PreferVerticalHinting
                                                        : QFont::PreferNoHinting);
    font.setStyleStrategy(record.lfQuality == NONANTIALIASED_QUALITY ? QFont::NoAntialias
                                                                     : QFont::NoSubpixelAntialias);
    // QFont takes whole pixels above 0 only, so tiny heights become 1 and huge ones kLargest.
    const auto setSize = [&font](double size) {
        font.setPixelSize(static_cast<int>(std::lround(std::clamp(size, 1.0, double{kLargest}))));
    };
    // Multiplying by a double first keeps the lowest LONG from overflowing when its sign is taken
    // off.
    const double height = std::abs(double{1} * record.lfHeight) * scale;
    if (record.lfHeight == 0) {
        setSize(kUsualSize * scale);
    } else if (record.lfHeight < 0) {
        // A negative height is that of the letters without the leading inside the line, which is
        // what a pixel size means.
        setSize(height);
    } else { // the height of a line
        // A positive height covers ascent and descent, so their share is measured at a large size,
        // where rounding hardly counts. If they make 1250 at 1000 pixels, a height of 20 gives a
        // size of 16.
        font.setPixelSize(1000);
        const QFontMetricsF metrics(font);
        setSize(height * 1000 / (metrics.ascent() + metrics.descent()));
    }
    // This has to follow the size, as the usual width is measured with it. With a usual width of 6
    // and a wanted one of 9, the stretch is 150 percent.
    if (record.lfWidth != 0) {
        const double usual = QFontMetricsF(font).averageCharWidth();
        const double wanted = std::abs(double{1} * record.lfWidth) * across;
        font.setStretch(static_cast<int>(std::clamp(100 * wanted / std::max(usual, 0.1), 1.0, 4000.0)));
    }
    return font;
}

TextLines::~TextLines() = default;

// Takes the "&" signs out; the letters behind them are underlined, and "&&" stands for one sign.
static QString TakeMnemonics(const QString& text, TextSettings::Mnemonics mnemonics,
                             std::vector<int>& underlined) {
    if (mnemonics == TextSettings::Mnemonics::Literal || !text.contains(u'&')) {
        return text;
    }
    QString plain;
    // "&Save && &Quit" becomes "Save & Quit" with places 0 and 7. A place is the length of the
    // plain text before its letter is added, so it counts in the result and not in the source.
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'&' && i + 1 < text.size()) {
            ++i;
            if (text[i] != u'&' && mnemonics == TextSettings::Mnemonics::Underlined) {
                underlined.push_back(static_cast<int>(plain.size()));
            }
        } else if (text[i] == u'&') {
            // A single "&" at the very end has no letter to mark and is dropped.
            continue;
        }
        plain.append(text[i]);
    }
    return plain;
}

// Goes by script, so signs that several scripts share, such as "、", are not wide themselves.
// AddParagraph needs only one wide letter in a pair to join it.
static bool IsWide(QChar letter) {
    const QChar::Script script = letter.script();
    return script == QChar::Script_Han || script == QChar::Script_Hiragana ||
           script == QChar::Script_Katakana || script == QChar::Script_Hangul;
}

// The text is cleaned first, then cut at line ends into paragraphs, which AddParagraph turns into
// one or more lines each. Only then are lines dropped for the height, and the widths settled last.
// The replacements swap one unit for one, so the places in `underlined` stay right.
TextLines::TextLines(const QString& text, const TextSettings& settings) : settings_(settings) {
    const QFontMetricsF metrics(settings.font);
    ascent_ = std::ceil(metrics.ascent());
    descent_ = std::ceil(metrics.descent());

    std::vector<int> underlined;
    QString plain = TakeMnemonics(text, settings.mnemonics, underlined);
    if (settings.tabWidth <= 0) {
        plain.replace(u'\t', u' ');
    }
    if (settings.singleLine) {
        plain.replace(u'\r', u' ').replace(u'\n', u' ');
    }
    qsizetype start = 0;
    // The "<=" lets an empty text through once, so it still has one empty line and a height.
    while (start <= plain.size()) {
        qsizetype end = start;
        while (end < plain.size() && plain[end] != u'\n' && plain[end] != u'\r') {
            ++end;
        }
        std::vector<int> here;
        for (const int place : underlined) {
            // Places count from the start of the whole text, but AddParagraph wants them from the
            // start of its paragraph.
            if (place >= start && place < end) {
                here.push_back(static_cast<int>(place - start));
            }
        }
        AddParagraph(plain.mid(start, end - start), here);
        if (end >= plain.size()) {
            break;
        }
        // A "\r\n" is one line end, while "\n\n" leaves an empty line between: "a\n\nb" makes
        // three lines.
        start = end + (plain[end] == u'\r' && end + 1 < plain.size() && plain[end + 1] == u'\n' ? 2 : 1);
        if (start == plain.size()) {
            break; // a line end at the very end begins no line
        }
    }

    // What does not fit below is left out; the last line that stays tells so.
    const double lineHeight = ascent_ + descent_ + settings.leading;
    if (settings.height >= 0) {
        // The last line has no leading below it, so one leading is added to the room before
        // dividing. With lines of 16, a leading of 2 and a height of 34, (34 + 2) / 18 gives 2
        // lines. The first line stays even when it is too high.
        const auto fitting =
            static_cast<size_t>(std::max(1.0, std::floor((settings.height + settings.leading) / lineHeight)));
        if (lines_.size() > fitting) {
            lines_.resize(fitting);
            lines_.back() = Trimmed(lines_.back(), lines_.back().layout->text(), {}, true);
        }
    }
    // This comes after all trimming, because Trimmed builds new lines without overhang and
    // compares bare widths with the room.
    for (Line& line : lines_) {
        if (settings.roomForOverhang) {
            AddOverhang(line);
        }
        width_ = std::max(width_, line.width);
    }
}

// Some letters begin before their place or end behind it, such as j and f.
void TextLines::AddOverhang(Line& line) const {
    const QString text = line.layout->text().trimmed();
    if (text.isEmpty()) {
        return;
    }
    const QFontMetricsF metrics(settings_.font);
    // A bearing is negative where ink reaches out of the letter's place, so only those count,
    // rounded up to whole pixels.
    const auto before = [&](QChar letter) { return std::ceil(std::max(0.0, -metrics.leftBearing(letter))); };
    const auto behind = [&](QChar letter) { return std::ceil(std::max(0.0, -metrics.rightBearing(letter))); };
    const QChar first = text.front(), last = text.back();
    const bool leftToRight = !text.isRightToLeft() && !settings_.rightToLeft;
    // In right-to-left text the first letter may stand at either edge, so each side gets the
    // larger need of both letters. Otherwise a first letter reaching out by 1 and a last one by 2
    // give a left of 1 and 3 more width.
    line.left = leftToRight ? before(first) : std::max(before(first), before(last));
    line.width += line.left + (leftToRight ? behind(last) : std::max(behind(first), behind(last)));
}

double TextLines::Height() const {
    // Leading counts between lines only: 3 lines of 16 with a leading of 2 are 3 * 16 + 2 * 2 = 52
    // high.
    return Count() * (ascent_ + descent_) + std::max(0, Count() - 1) * settings_.leading;
}

void TextLines::Prepare(QTextLayout& layout, QTextOption::WrapMode wrap) const {
    // AlignAbsolute keeps right-to-left lines at the left of their layout too. Draw does the real
    // alignment, which would otherwise be applied twice.
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setTextDirection(settings_.rightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    option.setWrapMode(wrap);
    option.setFlags(QTextOption::IncludeTrailingSpaces);
    if (settings_.tabWidth > 0) {
        option.setTabStopDistance(settings_.tabWidth);
    }
    layout.setTextOption(option);
}

// Lays the text out as one line that never breaks. The layout is shared, so copies of a Line point
// to the same one, and `left` stays 0 until AddOverhang sets it.
TextLines::Line TextLines::MakeLine(const QString& text, const std::vector<int>& underlined) const {
    auto layout = std::make_shared<QTextLayout>(text, settings_.font);
    Prepare(*layout, QTextOption::NoWrap);
    QList<QTextLayout::FormatRange> formats;
    for (const int place : underlined) {
        QTextLayout::FormatRange range;
        range.start = place;
        range.length = 1;
        range.format.setFontUnderline(true);
        formats.append(range);
    }
    layout->setFormats(formats);
    layout->beginLayout();
    QTextLine line = layout->createLine();
    if (line.isValid()) {
        // Far wider than a line of text gets, so the width read below is that of the text and not
        // of a limit.
        line.setLineWidth(1 << 22);
    }
    layout->endLayout();
    return {layout, line.isValid() ? layout->lineAt(0).horizontalAdvance() : 0, 0};
}

// Adds one line when the text fits or must not wrap, and otherwise one line for each part that the
// word breaks give. Every line passes through `add`, which has it trimmed if it is still too wide,
// as a single long word may be.
void TextLines::AddParagraph(const QString& text, const std::vector<int>& underlined) {
    const auto add = [&](Line line, const QString& content, const std::vector<int>& places) {
        const bool tooWide = settings_.width >= 0 && line.width > settings_.width + 0.01;
        lines_.push_back(tooWide ? Trimmed(line, content, places, false) : line);
    };
    const Line whole = MakeLine(text, underlined);
    if (!settings_.wrap || whole.width <= settings_.width) {
        add(whole, text, underlined);
        return;
    }

    QString content = text;
    std::vector<int> places = underlined;
    // Runs from the back, so an insertion moves only letters already visited. In "漢字" the joiner
    // goes in at 1, and an underline at 1 moves to 2. The test for a low surrogate keeps a pair
    // from being split.
    for (qsizetype i = settings_.wideLettersTogether ? content.size() - 1 : 0; i > 0; --i) {
        if ((IsWide(content[i]) || IsWide(content[i - 1])) && !content[i].isSpace() &&
            !content[i - 1].isSpace() && !content[i].isLowSurrogate()) {
            content.insert(i, QChar(0x2060)); // joins words without being seen
            for (int& place : places) {
                place += place >= i ? 1 : 0;
            }
        }
    }

    // The layout only finds where lines may end: it is not exact about blanks and letters at their ends, and
    // would break differently in the width that was measured. So each line is measured alone, and asked to be
    // shorter until it fits or is one word.
    QTextLayout breaks(content, settings_.font);
    Prepare(breaks, QTextOption::WordWrap);
    breaks.beginLayout();
    for (QTextLine part = breaks.createLine(); part.isValid(); part = breaks.createLine()) {
        // The first offer is one font size too generous, so that the layout does not break too
        // early. The loop below takes back what is too much.
        part.setLineWidth(settings_.width + settings_.font.pixelSize());
        for (int length = INT_MAX;;) {
            QString words = content.mid(part.textStart(), part.textLength());
            // Blanks where a line breaks are not drawn and must not make it too wide.
            while (!words.isEmpty() && words.back().isSpace()) {
                words.chop(1);
            }
            std::vector<int> here;
            for (const int place : places) {
                if (place >= part.textStart() && place < part.textStart() + words.size()) {
                    here.push_back(place - part.textStart());
                }
            }
            const Line line = MakeLine(words, here);
            // Stops when the line fits, or when the last request left the part no shorter, which
            // means that no earlier break exists. INT_MAX lets the first round pass this test.
            if (line.width <= settings_.width + 0.01 || part.textLength() >= length) {
                add(line, words, here);
                break;
            }
            length = part.textLength();
            // Just under the measured width, so the last word no longer fits and the layout has to
            // break before it. A line of 112.3 in a room of 100 is asked for again at 112.25.
            part.setLineWidth(std::max(line.width - 0.05, 0.0));
        }
    }
    breaks.endLayout();
}

// The longest shortened form of a line that fits.
QString TextLines::Shorten(const QString& text, bool moreFollows) const {
    using Trimming = TextSettings::Trimming;
    const Trimming how = settings_.trimming;
    const QString dots = how == Trimming::Letter || how == Trimming::Word ? QString() : QStringLiteral("...");
    // A text that fits stays whole, but gets the dots when lines after it were left out.
    if (MakeLine(text + (moreFollows ? dots : QString()), {}).width <= settings_.width) {
        return text + (moreFollows ? dots : QString());
    }
    // A path keeps its last name when that fits, other texts their second half.
    qsizetype slash = std::max(text.lastIndexOf(u'/'), text.lastIndexOf(u'\\'));
    const bool middle = how == Trimming::PathEllipsis;
    if (middle && slash > 0 && MakeLine(dots + text.mid(slash), {}).width > settings_.width) {
        slash = -1;
    }
    // Builds the form that keeps `count` units. For "/docs/old/a.txt" with the slash at 9, 5 units
    // give "/docs.../a.txt". Without a slash, 5 units of "abcdefgh" give "abc...gh". Both cuts
    // step aside rather than split a surrogate pair.
    const auto kept = [&](qsizetype count) {
        while (count > 0 && count < text.size() && text[count].isLowSurrogate()) {
            --count;
        }
        if (!middle) {
            return text.left(count) + dots;
        }
        if (slash > 0) {
            return text.left(std::min(count, slash)) + dots + text.mid(slash);
        }
        qsizetype tail = text.size() - count / 2;
        tail += tail < text.size() && text[tail].isLowSurrogate() ? 1 : 0;
        return text.left(count - count / 2) + dots + text.mid(tail);
    };
    if (MakeLine(dots, {}).width > settings_.width) {
        return kept(0);
    }
    // Searches by halves for the largest count that fits; `low` always fits, as the dots alone
    // were tested above. Rounding the middle up matters: with 3 and 4 left, rounding down would
    // try 3 for ever.
    qsizetype low = 0, high = middle && slash > 0 ? slash : text.size() - 1;
    while (low < high) {
        const qsizetype count = (low + high + 1) / 2;
        MakeLine(kept(count), {}).width <= settings_.width ? low = count : high = count - 1;
    }
    if (how == Trimming::Word || how == Trimming::WordEllipsis) {
        // Goes back to the end of a word. In "one two three" a count of 6 gives "one", but 7 keeps
        // "one two", since the blank stands right there. A first word that is too long is cut
        // between letters.
        const qsizetype blank = text.lastIndexOf(u' ', low);
        low = blank > 0 ? blank : low;
    }
    return kept(low);
}

TextLines::Line TextLines::Trimmed(const Line& line, const QString& text, const std::vector<int>& underlined,
                                   bool moreFollows) const {
    // Without trimming or a limit the line stays as it is and may reach over the edge.
    if (settings_.trimming == TextSettings::Trimming::None || settings_.width < 0) {
        return line;
    }
    const QString shortened = Shorten(text, moreFollows);
    std::vector<int> same;
    // An underline stays only where the shortened text has the same letter in the same place, so
    // none ends up below the dots.
    std::copy_if(underlined.begin(), underlined.end(), std::back_inserter(same),
                 [&](int place) { return place < shortened.size() && shortened[place] == text[place]; });
    return MakeLine(shortened, same);
}

// Whether a letter stands upright in East Asian texts that run downwards. Brackets and dashes turn with the
// line.
static bool StandsUpright(char32_t letter) {
    // These lie inside the ranges below but turn with the line, so they are looked up first: "「"
    // turns, "漢" stands upright, and "A" is in no range.
    constexpr std::u32string_view kTurning =
        U"〈〉《》「」『』【】〔〕〖〗〘〙〚〛〜〝〞〟〰゠ー（）－：；＜＝＞［］＿｛｜｝～｟｠";
    constexpr struct {
        char32_t first, last;
    } kUpright[] = {{0x1100, 0x11FF}, {0x2E80, 0xA4CF}, {0xA960, 0xA97F}, {0xAC00, 0xD7FF},  {0xF900, 0xFAFF},
                    {0xFE10, 0xFE1F}, {0xFE30, 0xFE6F}, {0xFF01, 0xFF60}, {0x1F000, 0x3FFFF}};
    return kTurning.find(letter) == kTurning.npos && std::ranges::any_of(kUpright, [&](const auto& range) {
               return letter >= range.first && letter <= range.last;
           });
}

// Draws a line for a painter that is already turned so that the line runs downwards. Upright
// letters go one by one, each turned back about its own centre; the letters between them are drawn
// together, unturned.
void TextLines::DrawTurned(QPainter& painter, const Line& line, const QPointF& place) const {
    constexpr double kAboveBaseline = 0.38; // the middle of a square letter
    constexpr std::u32string_view kStops = U"、。，．";
    constexpr std::u32string_view kSmall = U"ぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ";
    constexpr double kSmallShift = 0.125; // to the right and up, where such letters stand in upright lines
    const QTextLine part = line.layout->lineAt(0);
    const std::u32string letters = line.layout->text().toStdU32String();
    const auto middle = part.y() + part.ascent() - kAboveBaseline * settings_.font.pixelSize();
    const auto units = [](char32_t letter) { return QChar::requiresSurrogates(letter) ? 2 : 1; };
    // `start` and `end` count UTF-16 units as the layout does, while `i` counts whole letters. A
    // letter beyond 0xFFFF moves them by 2 and `i` by 1.
    int start = 0;
    for (size_t i = 0; i < letters.size();) {
        const char32_t first = letters[i];
        const bool upright = StandsUpright(first);
        int end = start;
        do {
            // Marks stay with the letter before them, or they would be turned about a centre of
            // their own.
            end += units(letters[i++]);
        } while (i < letters.size() &&
                 (QChar::isMark(letters[i]) || (!upright && !StandsUpright(letters[i]))));
        const QPointF centre = place + QPointF((part.cursorToX(start) + part.cursorToX(end)) / 2, middle);
        for (const QGlyphRun& run : part.glyphRuns(start, end - start)) {
            painter.save();
            if (upright) {
                painter.translate(centre);
                painter.rotate(-90);
                if (kStops.find(first) != kStops.npos) { // from the lower left to the upper right
                    const QRectF ink = run.rawFont().boundingRect(run.glyphIndexes().first());
                    // Moves the ink to the opposite side of the centre by twice its distance. Ink
                    // 4 to the left and 4 below is shifted by 8 and -8, and ends 4 to the right
                    // and 4 above.
                    painter.translate(2 * (centre - place - run.positions().first() - ink.center()));
                } else if (kSmall.find(first) != kSmall.npos) {
                    painter.translate(QPointF(kSmallShift, -kSmallShift) * settings_.font.pixelSize());
                }
                // Together with the first translation this makes the rotation turn about the
                // centre instead of the origin.
                painter.translate(-centre);
            }
            painter.drawGlyphRun(place, run);
            painter.restore();
        }
        start = end;
    }
}

void TextLines::Draw(QPainter& painter, double left, double top, double width,
                     Qt::Alignment alignment) const {
    double baseline = top + ascent_;
    for (const Line& line : lines_) {
        if (line.layout->lineCount() > 0) {
            // Rounding the width up and halves down adds no fraction to the place. A line of 60.4
            // in 100 leaves 39, so a centred one begins 19 from the left.
            const double room = width - std::ceil(line.width);
            const double x = alignment & Qt::AlignRight     ? left + room
                             : alignment & Qt::AlignHCenter ? left + std::floor(room / 2)
                                                            : left;
            const QTextLine part = line.layout->lineAt(0);
            const QPointF place = QPointF(x + line.left, baseline - part.ascent()) - part.position();
            if (settings_.wideLettersTurned) {
                DrawTurned(painter, line, place);
            } else {
                part.draw(&painter, place);
            }
        }
        baseline += ascent_ + descent_ + settings_.leading;
    }
}
