// Fonts and text of device contexts.
#include "platform/drawing/text_drawing.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/painting.h"
#include "platform/drawing/text_layout.h"

#include <QFontMetricsF>

#include <algorithm>
#include <cmath>
#include <string>

// Copies the record, so the caller may change or drop its own at once. The last unit of the face
// name is forced to zero: a name that fills all 32 units keeps its first 31, and whoever reads it
// stops inside the array.
std::shared_ptr<FontObject> MakeFont(const LOGFONTW& record) {
    auto font = std::make_shared<FontObject>();
    font->record = record;
    font->record.lfFaceName[LF_FACESIZE - 1] = 0;
    return font;
}

HFONT CreateFontIndirectW(const LOGFONTW* font) {
    return font ? KeepDrawingObject(MakeFont(*font)) : nullptr;
}

namespace {

constexpr int kLetterTab = 8;

// Device pixels a logical unit, along a line of text and from line to line.
QSizeF TextScale(const PlatformDeviceContext& context) {
    // Takes the lengths of the mapped unit vectors, so a mirrored or turned mapping still gives
    // positive scales. A window of 100 by 200 on a viewport of 200 by 200 gives 2 along the line
    // and 1 down.
    const QTransform mapping = context.state.mapping.ToDevice();
    return QSizeF(std::hypot(mapping.m11(), mapping.m12()), std::hypot(mapping.m21(), mapping.m22()));
}

// Keeps one prepared font per context and builds it anew when the selected object or the scale
// differs. The reference points into that cache, so a later call may replace what it refers to;
// copy the font to hold it longer.
const QFont& SelectedFont(PlatformDeviceContext& context, const QSizeF& scale) {
    auto& ready = context.readyFont;
    if (ready.object != context.state.font.object || ready.scale != scale) {
        // Works on a copy, since the change of quality below is for this context and must not
        // reach the font object itself.
        LOGFONTW record = context.state.font.object->record;
        if (context.hardEdges) {
            record.lfQuality = NONANTIALIASED_QUALITY;
        }
        ready = {context.state.font.object, scale,
                 MakeFont(record, LetterFit::Grid, scale.height(), scale.width())};
    }
    return ready.font;
}

void FillTextBackground(PlatformDeviceContext& context, const QRectF& box) {
    // In any other background mode the pixels behind the letters stay. A box with broken edges
    // grows outwards to whole pixels.
    if (context.state.backgroundMode == OPAQUE) {
        FillPixels(context, box.toAlignedRect(), context.state.backgroundColour, R2_COPYPEN);
    }
}

// Where a text begins and how it is turned.
struct Placement {
    QPointF point; // device pixels
    double angle;  // degrees, clockwise
};

// Turns lfEscapement, in tenths of a degree, into clockwise degrees. 900 gives -90, text that
// reads upwards; under a mirroring mapping 2700 gives 270, which is the same direction. The point
// is left unrounded; ExtTextOutW rounds it only for painting, not for a path.
Placement PlaceText(const PlatformDeviceContext& context, const QPointF& point) {
    const QTransform mapping = context.state.mapping.ToDevice();
    // Fonts turn anticlockwise, and the other way where the mapping mirrors.
    double angle =
        context.state.font.object->record.lfEscapement / (mapping.determinant() < 0 ? 10.0 : -10.0);
    // A mapping that merely scales or moves must not add a turn: with a mirrored x axis atan2(0,
    // -1) would give 180 degrees and stand the text on its head.
    if (mapping.type() > QTransform::TxScale) {
        angle += std::atan2(mapping.m12(), mapping.m11()) * 180 / M_PI;
    }
    return {mapping.map(point), angle};
}

// Whether letters can stand alone, as they do when each gets its own distance.
bool LettersAreApart(const QString& text) {
    // Marks belong to the letter before them, and right-to-left letters and the scripts in this
    // range may take shape or place from their neighbours. One such letter is enough to keep the
    // whole text together. The range follows the order of Qt's enumeration and takes in everything
    // listed between its ends.
    return std::none_of(text.begin(), text.end(), [](QChar letter) {
        return letter.isMark() || letter.direction() == QChar::DirR || letter.direction() == QChar::DirAL ||
               (letter.script() >= QChar::Script_Devanagari && letter.script() <= QChar::Script_Khmer);
    });
}

} // namespace

// Lays out and draws in device pixels and turns only the results back into logical units. The
// rectangle is mapped first, then the lines are broken to its width; DT_CALCRECT leaves after
// measuring, before anything is painted.
int DrawTextW(HDC context, const WCHAR* text, int length, RECT* rectangle, UINT flags) {
    if (!context || !text || !rectangle || !StartDesktop()) {
        return 0;
    }
    using Mnemonics = TextSettings::Mnemonics;
    using Trimming = TextSettings::Trimming;
    const QSizeF scale = TextScale(*context);
    const QTransform mapping = context->state.mapping.ToDevice();
    const QPointF corner = mapping.map(QPointF(rectangle->left, rectangle->top));
    const QPointF opposite = mapping.map(QPointF(rectangle->right, rectangle->bottom));
    // The mapping may flip an axis, so the mapped corners can come in either order. If top and
    // bottom land on 60 and 20, the box starts at 20 and is 40 high.
    const double left = std::min(corner.x(), opposite.x()), top = std::min(corner.y(), opposite.y());
    const double width = std::abs(opposite.x() - corner.x()), height = std::abs(opposite.y() - corner.y());

    TextSettings settings;
    settings.font = SelectedFont(*context, scale);
    const QFontMetricsF metrics(settings.font);
    settings.width = width;
    settings.singleLine = flags & DT_SINGLELINE;
    // A single line is never wrapped, even when DT_WORDBREAK is set too.
    settings.wrap = flags & DT_WORDBREAK && !settings.singleLine;
    settings.tabWidth = flags & DT_EXPANDTABS ? std::ceil(metrics.averageCharWidth()) * kLetterTab : 0;
    // Comes after DT_EXPANDTABS and overrides its width. Flags of 0x1080 carry 16 in bits 8 to 15,
    // so a tab is 16 average letters wide.
    if (flags & DT_TABSTOP) {
        settings.tabWidth = std::ceil(metrics.averageCharWidth()) * (flags >> 8 & 255);
    }
    settings.leading = flags & DT_EXTERNALLEADING ? std::ceil(metrics.leading()) : 0;
    // Where several of these flags are set the first one tested wins: DT_NOPREFIX before
    // DT_HIDEPREFIX, and below it path before word before end ellipsis.
    settings.mnemonics = flags & DT_NOPREFIX     ? Mnemonics::Literal
                         : flags & DT_HIDEPREFIX ? Mnemonics::Removed
                                                 : Mnemonics::Underlined;
    settings.trimming = flags & DT_PATH_ELLIPSIS   ? Trimming::PathEllipsis
                        : flags & DT_WORD_ELLIPSIS ? Trimming::WordEllipsis
                        : flags & DT_END_ELLIPSIS  ? Trimming::EndEllipsis
                                                   : Trimming::None;
    settings.rightToLeft = flags & DT_RTLREADING;
    settings.wideLettersTogether = flags & DT_NOFULLWIDTHCHARBREAK;
    // When measuring, the height is what the caller wants to learn, so the one in the rectangle
    // must not limit the layout.
    if (flags & DT_EDITCONTROL && !(flags & DT_CALCRECT)) {
        settings.height = height;
    }
    const TextLines lines(ToText(text, length), settings);

    // Rounds up to whole pixels first, then to whole units, so that the measured width holds the
    // same lines when it comes back as a rectangle. At a scale of 0.5, 41.2 pixels become 42 and
    // then 84 units, which map to 42 pixels again; without the inner rounding it would be 83 units
    // and 41.5 pixels.
    const auto logicalWidth = static_cast<int>(std::ceil(std::ceil(lines.Width()) / scale.width()));
    const auto logicalHeight = static_cast<int>(std::ceil(lines.Height() / scale.height()));
    if (flags & DT_CALCRECT) {
        rectangle->right = rectangle->left + logicalWidth;
        rectangle->bottom = rectangle->top + logicalHeight;
        return logicalHeight;
    }

    double y = top;
    // Vertical placement counts for single lines only. A text higher than its box sticks out
    // above: 16 pixels centred in 10 start 3 above the top.
    if (flags & DT_SINGLELINE && flags & DT_BOTTOM) {
        y = top + height - lines.Height();
    } else if (flags & DT_SINGLELINE && flags & DT_VCENTER) {
        y = top + std::floor((height - lines.Height()) / 2);
    }
    const Qt::Alignment alignment = flags & DT_RIGHT    ? Qt::AlignRight
                                    : flags & DT_CENTER ? Qt::AlignHCenter
                                                        : Qt::AlignLeft;
    // Whole pixels, or the letters would be smeared.
    const double x = std::floor(left + 0.5);
    y = std::floor(y + 0.5);
    // Negative when the text is wider than the box: 62 pixels in 50 give -12, so the background
    // starts 12 pixels left of the box when aligned right and 6 when centred. Only the background
    // needs this sum, since Draw gets the width and the alignment.
    const double free = width - std::ceil(lines.Width());
    const double begin = alignment & Qt::AlignRight     ? free
                         : alignment & Qt::AlignHCenter ? std::floor(free / 2)
                                                        : 0;
    FillTextBackground(*context, QRectF(x + begin, y, std::ceil(lines.Width()), lines.Height()));
    // Letters may reach a little over the rectangle sideways. A text that does not fit is cut off.
    const double reach = lines.Width() <= width ? std::ceil(metrics.height() / 2) : 0;
    // DT_NOCLIP takes a rectangle far larger than a surface; the step after it cuts either
    // rectangle down to what the context can draw on.
    const QRectF room = flags & DT_NOCLIP
                            ? QRectF(-1e9, -1e9, 2e9, 2e9)
                            : QRectF(x, std::floor(top + 0.5), width, height).adjusted(-reach, 0, reach, 0);
    const QRect bounds = (room & QRectF(context->Drawable().boundingRect())).toAlignedRect();
    Paint(*context, bounds, [&](QPainter& painter) {
        painter.setPen(ToColour(context->state.textColour));
        lines.Draw(painter, x, y, width, alignment);
    });
    // Counts from the top of the rectangle to the end of the text, not just the text. At a scale
    // of 1, a text 16 high at the bottom of a box of 60 starts at 44 and answers 60.
    return static_cast<int>(std::ceil((y - top) / scale.height())) + logicalHeight;
}

// A negative length becomes 0 and draws no letters; unlike in DrawTextW, -1 does not mean up to
// the terminator.
BOOL TextOutW(HDC context, int x, int y, const WCHAR* text, int length) {
    return ExtTextOutW(context, x, y, 0, nullptr, text, static_cast<UINT>(std::max(length, 0)), nullptr);
}

// Fills the rectangle first, then lays out the text unturned around its reference point, and last
// moves and turns it into place, either as outlines added to the path or as painted letters.
BOOL ExtTextOutW(HDC context, int x, int y, UINT options, const RECT* rectangle, const WCHAR* text,
                 UINT length, const int* distances) {
    // A null text is fine with length 0, so a caller can fill just the rectangle. The upper limit
    // keeps the later cast to int in range.
    if (!context || (!text && length > 0) || length > INT32_MAX || !StartDesktop()) {
        return FALSE;
    }
    DrawingState& state = context->state;
    QRegion box;
    if (rectangle && options & (ETO_OPAQUE | ETO_CLIPPED)) {
        box = RectanglePixels(*context, rectangle->left, rectangle->top, rectangle->right, rectangle->bottom);
        if (options & ETO_OPAQUE) {
            FillPixels(*context, box, state.backgroundColour, R2_COPYPEN);
        }
    }
    // The rectangle is filled by now, and a text the budget refuses is left out without reporting
    // failure. The product is taken in 64 bits because 32 would overflow from 429497 units on.
    if (length == 0 || !DrawingBudget::Spend(int64_t{10000} * length)) {
        return TRUE;
    }

    const QSizeF scale = TextScale(*context);
    const QString content = ToText(text, static_cast<int>(length));
    TextSettings settings;
    settings.font = SelectedFont(*context, scale);
    settings.singleLine = true;
    settings.rightToLeft = (options & ETO_RTLREADING) || (state.textAlignment & TA_RTLREADING);
    settings.wideLettersTurned = state.font.object->record.lfFaceName[0] == u'@';
    const TextLines line(content, settings);

    // Each letter where its distance puts it, or the whole line as it comes.
    struct Piece {
        QString text;
        std::unique_ptr<TextLines> letters;
        double x;
    };
    std::vector<Piece> pieces;
    double width = line.Width();
    if (distances) {
        // With ETO_PDY the distances come in pairs, and only the first of each pair is used: {10,
        // 0, 12, 0} moves by 10 and 12.
        const UINT step = options & ETO_PDY ? 2 : 1;
        // If the letters cannot stand alone no pieces are made and the line is drawn whole, but
        // its width for alignment and background still comes from the distances.
        const bool apart = LettersAreApart(content);
        width = 0;
        for (UINT i = 0; i < length; ++i) {
            const auto place = static_cast<qsizetype>(i);
            // The second half of a surrogate pair is drawn with the first, and a blank needs no
            // drawing, yet the distances of both still count below. One index serves text and
            // distances, so the two must match unit for unit.
            if (apart && !content[place].isLowSurrogate() && !content[place].isSpace()) {
                const int units = content[place].isHighSurrogate() ? 2 : 1;
                const QString letter = content.mid(place, units);
                pieces.push_back({letter, std::make_unique<TextLines>(letter, settings), width});
            }
            width += distances[size_t{i} * step] * scale.width();
        }
    }

    // With TA_UPDATECP the text goes to the current point, and x and y are ignored.
    const bool fromHere = state.textAlignment & TA_UPDATECP;
    const QPointF start = fromHere ? state.currentPoint : QPointF(x, y);
    const Placement placement = PlaceText(*context, start);
    // These constants share bits: TA_CENTER (6) contains TA_RIGHT (2), and TA_BASELINE (24)
    // contains TA_BOTTOM (8). So the larger one serves as the mask and the result is compared as a
    // whole; testing single bits would take centred text for right-aligned.
    const UINT across = state.textAlignment & TA_CENTER, down = state.textAlignment & TA_BASELINE;
    const double left = across == TA_CENTER ? -std::floor(width / 2) : across == TA_RIGHT ? -width : 0;
    const double top = down == TA_BASELINE ? -line.Ascent() : down == TA_BOTTOM ? -line.Height() : 0;

    // While a path is collected nothing is painted, not even the text's background. addText wants
    // the baseline, hence the ascent on top of the upper edge.
    if (context->collectingPath) {
        QPainterPath letters;
        if (pieces.empty()) {
            letters.addText(left, top + line.Ascent(), settings.font, content);
        }
        for (const Piece& piece : pieces) {
            letters.addText(left + piece.x, top + line.Ascent(), settings.font, piece.text);
        }
        context->path->addPath(QTransform()
                                   .translate(placement.point.x(), placement.point.y())
                                   .rotate(placement.angle)
                                   .map(letters));
    } else {
        // Qt applies the last step first: the letters turn about the reference point, then move to
        // its pixel. The order must stay, or the place would turn as well.
        QTransform turned;
        const QPoint pixel = PixelAt(placement.point);
        turned.translate(pixel.x(), pixel.y());
        turned.rotate(placement.angle);
        const QRectF area(left, top, width, line.Height());
        // ETO_OPAQUE replaces the text's own background. Turned text gets none, as the upright box
        // around it would cover much more than the letters.
        if (placement.angle == 0 && !(options & ETO_OPAQUE)) {
            FillTextBackground(*context, turned.mapRect(area));
        }
        // Distances may add up to less than the natural width, so both areas count. A line's
        // height is added on every side for strokes that reach out of them.
        const double reach = std::ceil(line.Height());
        QRect bounds = (turned.mapRect(area.united(QRectF(left, top, line.Width(), line.Height())))
                            .adjusted(-reach, -reach, reach, reach) &
                        QRectF(context->Drawable().boundingRect()))
                           .toAlignedRect();
        if (options & ETO_CLIPPED && rectangle) {
            bounds &= box.boundingRect();
        }
        Paint(*context, bounds, [&](QPainter& painter) {
            painter.setTransform(turned * painter.transform());
            painter.setPen(ToColour(state.textColour));
            if (pieces.empty()) {
                line.Draw(painter, left, top, width, Qt::AlignLeft);
            }
            for (const Piece& piece : pieces) {
                // Each place is rounded by itself from the exact sum, so errors do not pile up:
                // distances of 5 at a scale of 1.5 put letters at 7.5 and 15, drawn at 8 and 15.
                piece.letters->Draw(painter, left + std::floor(piece.x + 0.5), top, piece.letters->Width(),
                                    Qt::AlignLeft);
            }
        });
    }
    // Moves the current point along the line in logical units, so the next text joins on.
    // Right-aligned text moves it back by its width, centred text leaves it. An escapement of 900
    // gives the direction (0, -1), up where y grows downwards.
    if (fromHere && across != TA_CENTER) {
        const double angle = state.font.object->record.lfEscapement * M_PI / 1800;
        state.currentPoint += QPointF(std::cos(angle), -std::sin(angle)) *
                              ((across == TA_RIGHT ? -width : width) / scale.width());
    }
    return TRUE;
}

UINT SetTextAlign(HDC context, UINT alignment) {
    return context ? std::exchange(context->state.textAlignment, alignment) : 0xFFFFFFFF;
}

// Measures as one line and rounds the way DrawTextW does, so that the two agree on the same text.
// On failure the size stays untouched.
BOOL GetTextExtentPoint32W(HDC context, const WCHAR* text, int length, SIZE* size) {
    if (!context || !text || length < 0 || !size || !StartDesktop()) {
        return FALSE;
    }
    const QSizeF scale = TextScale(*context);
    TextSettings settings;
    settings.font = SelectedFont(*context, scale);
    settings.singleLine = true;
    const TextLines line(ToText(text, length), settings);
    *size = {static_cast<LONG>(std::ceil(std::ceil(line.Width()) / scale.width())),
             static_cast<LONG>(std::ceil(line.Height() / scale.height()))};
    return TRUE;
}

BOOL GetTextExtentPointW(HDC context, const WCHAR* text, int length, SIZE* size) {
    return GetTextExtentPoint32W(context, text, length, size);
}

BOOL GetTextMetricsW(HDC context, TEXTMETRICW* metrics) {
    if (!context || !metrics || !StartDesktop()) {
        return FALSE;
    }
    const LOGFONTW& record = context->state.font.object->record;
    const QSizeF scale = TextScale(*context);
    const QFont& font = SelectedFont(*context, scale);
    const QFontMetricsF sizes(font);
    const auto logical = [](double pixels, double unit) {
        return static_cast<LONG>(std::ceil(pixels / unit));
    };
    *metrics = {};
    // The height is the sum of the rounded parts, so it always equals ascent plus descent.
    // Rounding it separately could be one off.
    metrics->tmAscent = logical(std::ceil(sizes.ascent()), scale.height());
    metrics->tmDescent = logical(std::ceil(sizes.descent()), scale.height());
    metrics->tmHeight = metrics->tmAscent + metrics->tmDescent;
    // What the line has beyond the letter size: a height of 16 with letters of 13 leaves 3. Never
    // below 0.
    metrics->tmInternalLeading = std::max(0, metrics->tmHeight - logical(font.pixelSize(), scale.height()));
    metrics->tmExternalLeading = logical(sizes.leading(), scale.height());
    metrics->tmAveCharWidth = logical(sizes.averageCharWidth(), scale.width());
    metrics->tmMaxCharWidth = logical(sizes.maxWidth(), scale.width());
    // The weight comes from the font really in use, the style bytes further down from the record
    // as it was asked for.
    metrics->tmWeight = font.weight();
    metrics->tmDigitizedAspectX = metrics->tmDigitizedAspectY = 96;
    metrics->tmFirstChar = u' ';
    metrics->tmLastChar = 0xFFFC;
    metrics->tmDefaultChar = 0x1F;
    metrics->tmBreakChar = u' ';
    metrics->tmItalic = record.lfItalic;
    metrics->tmUnderlined = record.lfUnderline;
    metrics->tmStruckOut = record.lfStrikeOut;
    metrics->tmPitchAndFamily = record.lfPitchAndFamily;
    metrics->tmCharSet = record.lfCharSet;
    return TRUE;
}

DWORD GetFontLanguageInfo(HDC context) {
    return context ? GCP_REORDER : 0;
}

// The reading directions of Unicode as the numbers 1 to 11; 0 for what has none.
static WORD ReadingDirection(char32_t letter) {
    switch (QChar::direction(letter)) {
    case QChar::DirL:
        return C2_LEFTTORIGHT;
    case QChar::DirR:
    case QChar::DirAL:
        return C2_RIGHTTOLEFT;
    case QChar::DirEN:
        return 3;
    case QChar::DirES:
        return 4;
    case QChar::DirET:
        return 5;
    case QChar::DirAN:
        return 6;
    case QChar::DirCS:
        return 7;
    case QChar::DirB:
        return 8;
    case QChar::DirS:
        return 9;
    case QChar::DirWS:
        return 10;
    case QChar::DirON:
        return 11;
    // Marks and the invisible direction controls, among others, end here.
    default:
        return 0;
    }
}

// The locale plays no part. Any kind but CT_CTYPE2 fails, and so does a length of 0.
BOOL GetStringTypeExW(DWORD, DWORD kind, const WCHAR* text, int length, WORD* types) {
    if (kind != CT_CTYPE2 || !text || !types || length == 0) {
        return FALSE;
    }
    // A negative length includes the terminator, so the caller needs room for it: "ab" fills three
    // words.
    const size_t count = length < 0 ? std::char_traits<WCHAR>::length(text) + 1 : static_cast<size_t>(length);
    for (size_t i = 0; i < count; ++i) {
        // Looks ahead only inside the count. Both halves of a pair get the direction of the whole
        // letter; half a pair is judged by itself.
        const bool pair =
            i + 1 < count && QChar::isHighSurrogate(text[i]) && QChar::isLowSurrogate(text[i + 1]);
        types[i] = ReadingDirection(pair ? QChar::surrogateToUcs4(text[i], text[i + 1]) : char32_t{text[i]});
        if (pair) {
            types[i + 1] = types[i];
            ++i;
        }
    }
    return TRUE;
}
