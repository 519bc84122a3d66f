// Text with smooth edges: the same lines as other text, with layout boxes in fractions of a pixel.
#include "platform/drawing/smooth_text.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/graphics_private.h"
#include "platform/drawing/painting.h"
#include "platform/drawing/text_layout.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

// Only the name is kept; it is first used when GdipCreateFont copies it into a font record.
struct PlatformFontFamily {
    std::u16string name;
};

struct PlatformSmoothFont {
    // Settings picks one of the two by the rendering hint. Fonts from GdipCreateFont hold the same
    // model in both.
    QFont fitted, free; // to the lines of pixels, or not
    // The size in pixels is the font's pixel size times this. It stays 1 for fonts made from a
    // LOGFONTW.
    double scale = 1;   // at which both are drawn
};

// The defaults also serve calls that pass no format. `trimming` and `prefix` are indices into the
// tables in Settings, so they have to stay within the ranges that their setters check.
struct PlatformStringFormat {
    int flags = 0;
    int alignment = StringAlignmentNear;
    int trimming = StringTrimmingNone;
    int prefix = HotkeyPrefixNone;
    // In units of the layout box, not of the font; Settings divides it by the font's scale. 0
    // means no tab stops.
    double tabWidth = 0;
};

struct PlatformSmoothBrush {
    ARGB colour;
};

// Keeps no state: the desktop is started only when the first font is made. `token` just gets a
// value other than 0.
GpStatus GdiplusStartup(uintptr_t* token, const GdiplusStartupInput* input, void*) {
    if (!token || !input || input->GdiplusVersion != 1) {
        return InvalidParameter;
    }
    *token = 1;
    return Ok;
}

void GdiplusShutdown(uintptr_t) {}

// Objects of this interface are plain records that the caller frees.
template <class Object>
static GpStatus Give(Object** target, const Object& object) {
    // Checked before the allocation, so a failed call leaves nothing to free. On success the
    // caller owns the copy and hands it back to the matching delete call, which ends in Free.
    if (!target) {
        return InvalidParameter;
    }
    *target = new Object(object);
    return Ok;
}

template <class Object>
static GpStatus Free(Object* object) {
    delete object;
    return object ? Ok : InvalidParameter;
}

// Sets one int field, given as a pointer to member, to a value from 0 to `highest`. On failure the
// old value stays.
template <class Object>
static GpStatus Set(Object* object, int Object::*field, int value, int highest) {
    if (!object || value < 0 || value > highest) {
        return InvalidParameter;
    }
    object->*field = value;
    return Ok;
}

GpStatus GdipCreateFromHDC(HDC context, GpGraphics** graphics) {
    return context ? Give(graphics, GpGraphics{context}) : InvalidParameter;
}

GpStatus GdipCreateFromHDC2(HDC context, HANDLE, GpGraphics** graphics) {
    return GdipCreateFromHDC(context, graphics);
}

GpStatus GdipSetPageUnit(GpGraphics* graphics, int unit) {
    return graphics && unit == UnitPixel ? Ok : InvalidParameter;
}

GpStatus GdipDeleteGraphics(GpGraphics* graphics) {
    return Free(graphics);
}

GpStatus GdipSetTextRenderingHint(GpGraphics* graphics, int hint) {
    return Set(graphics, &GpGraphics::hint, hint, TextRenderingHintAntiAlias);
}

// The clip is kept in device pixels, since drawing cuts with it after the world transform. A
// negative size becomes 0, which is still a clip and lets nothing through, unlike an unset one.
GpStatus GdipSetClipRect(GpGraphics* graphics, float x, float y, float width, float height, int mode) {
    if (!graphics || mode != 0) {
        return InvalidParameter;
    }
    graphics->clip = QRectF(x, y, std::max(width, 0.0f), std::max(height, 0.0f));
    return Ok;
}

GpStatus GdipCreateFontFamilyFromName(const WCHAR* name, void*, GpFontFamily** family) {
    return name ? Give(family, GpFontFamily{name}) : InvalidParameter;
}

GpStatus GdipDeleteFontFamily(GpFontFamily* family) {
    return Free(family);
}

// Qt knows only whole sizes, so one size is scaled to all others.
GpStatus GdipCreateFont(const GpFontFamily* family, float size, int style, int unit, GpFont** font) {
    constexpr int kModelSize = 256;
    // Written as a negation so that a NaN size is refused too.
    if (!family || !(size > 0) || unit != UnitPixel) {
        return InvalidParameter;
    }
    if (!StartDesktop()) {
        return GenericError;
    }
    LOGFONTW record = {};
    // A negative height asks for the size of the letters themselves, without the internal leading
    // of the line.
    record.lfHeight = -kModelSize;
    record.lfWeight = style & FontStyleBold ? FW_BOLD : FW_NORMAL;
    record.lfItalic = (style & FontStyleItalic) != 0;
    // Longer names are cut to the 31 characters that fit. The record was zeroed, so the copy ends
    // in a null character, which `copy` does not write.
    family->name.copy(record.lfFaceName, LF_FACESIZE - 1);
    const QFont model = MakeFont(record, LetterFit::Free);
    // A size of 12 gives a scale of 12 / 256 = 0.046875. With one model for both fields, the hint
    // changes the smoothing of such a font but not its widths.
    return Give(font, GpFont{model, model, double{size} / kModelSize});
}

// Undoes the scaling: 256 * 0.046875 gives 12 again.
GpStatus GdipGetFontSize(const GpFont* font, float* size) {
    if (!font || !size) {
        return InvalidParameter;
    }
    *size = static_cast<float>(font->free.pixelSize() * font->scale);
    return Ok;
}

GpStatus GdipCreateFontFromLogfontW(HDC context, const LOGFONTW* record, GpFont** font) {
    if (!context || !record) {
        return InvalidParameter;
    }
    if (!StartDesktop()) {
        return GenericError;
    }
    // Here the two fonts differ in how letters are fitted, so the hint also decides about the
    // widths of the text.
    return Give(font, GpFont{MakeFont(*record, LetterFit::Lines), MakeFont(*record, LetterFit::Free)});
}

GpStatus GdipDeleteFont(GpFont* font) {
    return Free(font);
}

GpStatus GdipCreateStringFormat(int flags, WORD, GpStringFormat** format) {
    return Give(format, GpStringFormat{flags});
}

GpStatus GdipDeleteStringFormat(GpStringFormat* format) {
    return Free(format);
}

GpStatus GdipSetStringFormatAlign(GpStringFormat* format, int alignment) {
    return Set(format, &GpStringFormat::alignment, alignment, StringAlignmentFar);
}

static GpStatus Get(const GpStringFormat* format, int GpStringFormat::*field, int* value) {
    if (!format || !value) {
        return InvalidParameter;
    }
    *value = format->*field;
    return Ok;
}

GpStatus GdipGetStringFormatAlign(const GpStringFormat* format, int* alignment) {
    return Get(format, &GpStringFormat::alignment, alignment);
}

GpStatus GdipGetStringFormatFlags(const GpStringFormat* format, int* flags) {
    return Get(format, &GpStringFormat::flags, flags);
}

// The first offset is ignored, and so are all distances after the first. A count of 0 or less
// takes the tab stops away.
GpStatus GdipSetStringFormatTabStops(GpStringFormat* format, float, int count, const float* distances) {
    if (!format || (count > 0 && !distances)) {
        return InvalidParameter;
    }
    format->tabWidth = count > 0 ? distances[0] : 0;
    return Ok;
}

GpStatus GdipSetStringFormatTrimming(GpStringFormat* format, int trimming) {
    // The limit is the last index of kTrimmings in Settings; a new mode needs an entry there as
    // well.
    return Set(format, &GpStringFormat::trimming, trimming, StringTrimmingEllipsisPath);
}

GpStatus GdipSetStringFormatHotkeyPrefix(GpStringFormat* format, int prefix) {
    return Set(format, &GpStringFormat::prefix, prefix, HotkeyPrefixHide);
}

GpStatus GdipCreateSolidFill(ARGB colour, GpSolidFill** brush) {
    return Give(brush, GpSolidFill{colour});
}

GpStatus GdipDeleteBrush(GpBrush* brush) {
    return Free(brush);
}

GpStatus GdipFillRectangle(GpGraphics* graphics, const GpBrush* brush, float x, float y, float width,
                           float height) {
    if (!graphics || !brush) {
        return InvalidParameter;
    }
    const QRectF area(x, y, std::max(width, 0.0f), std::max(height, 0.0f));
    const QRectF drawable(graphics->context->Drawable().boundingRect());
    // A turned rectangle is covered by its upright bounding box, and the result is rounded
    // outwards to whole pixels.
    const QRect bounds =
        (graphics->world.mapRect(area) & drawable & graphics->clip.value_or(drawable)).toAlignedRect();
    Paint(*graphics->context, bounds, [&](QPainter& painter) {
        // The clip has to come before the transform: QPainter reads a clip rectangle in the
        // coordinates valid at that moment, and `bounds` is in device pixels.
        painter.setClipRect(bounds, Qt::IntersectClip);
        painter.setTransform(graphics->world, true);
        // The unturned area is filled and the painter turns it. fromRgba keeps the alpha of the
        // colour, which the plain QColor constructor would drop.
        painter.fillRect(area, QColor::fromRgba(brush->colour));
    });
    return Ok;
}

// Turns hint, box and format into what TextLines needs. `layout` must come from Upright, so that
// its sides are already in the font's own units.
static TextSettings Settings(const GpGraphics& graphics, const GpFont& font, const GpRectF& layout,
                             const GpStringFormat& format) {
    using Trimming = TextSettings::Trimming;
    // The order follows the values of the StringTrimming and HotkeyPrefix constants, which index
    // both tables.
    constexpr Trimming kTrimmings[] = {Trimming::None,        Trimming::Letter,       Trimming::Word,
                                       Trimming::EndEllipsis, Trimming::WordEllipsis, Trimming::PathEllipsis};
    constexpr TextSettings::Mnemonics kMnemonics[] = {TextSettings::Mnemonics::Literal,
                                                      TextSettings::Mnemonics::Underlined,
                                                      TextSettings::Mnemonics::Removed};
    // Hints 2 and 4 take the free font, 0, 1 and 3 the fitted one. Hints 1 and 2 also switch
    // smoothing off.
    const bool free =
        graphics.hint == TextRenderingHintAntiAlias || graphics.hint == TextRenderingHintSingleBitPerPixel;
    const bool hard = graphics.hint == TextRenderingHintSingleBitPerPixel ||
                      graphics.hint == TextRenderingHintSingleBitPerPixelGridFit;

    TextSettings settings;
    settings.font = free ? font.free : font.fitted;
    if (hard) {
        settings.font.setStyleStrategy(QFont::NoAntialias);
    }
    // -1 stands for an unbounded side. Without a width there is nothing to wrap at, whatever the
    // flags say.
    settings.width = layout.Width > 0 ? layout.Width : -1;
    settings.height = layout.Height > 0 ? layout.Height : -1;
    settings.wrap = !(format.flags & StringFormatFlagsNoWrap) && settings.width >= 0;
    settings.trimming = kTrimmings[format.trimming];
    settings.mnemonics = kMnemonics[format.prefix];
    // With a scale of 0.046875, stops 48 pixels apart lie 1024 font units apart.
    settings.tabWidth = format.tabWidth / font.scale;
    settings.roomForOverhang = true;
    settings.rightToLeft = format.flags & StringFormatFlagsDirectionRightToLeft;
    settings.wideLettersTurned = format.flags & StringFormatFlagsDirectionVertical;
    return settings;
}

// Near is where reading begins.
static Qt::Alignment Side(const GpStringFormat& format) {
    if (format.alignment == StringAlignmentCenter) {
        return Qt::AlignHCenter;
    }
    const bool fromRight = format.flags & StringFormatFlagsDirectionRightToLeft;
    // Reading from the right swaps the sides: near is then right and far is left.
    return (format.alignment == StringAlignmentFar) != fromRight ? Qt::AlignRight : Qt::AlignLeft;
}

// Without width the lines lie about the layout's corner.
static double LeftEdge(const GpRectF& layout, Qt::Alignment side, double width) {
    // Without width, a text 50 wide starts at X - 50 when set to the right and at X - 25 when
    // centered. In a box of 100, a centered text 41 wide starts at X + 29, because half the room
    // of 59 is rounded down.
    const double room = layout.Width > 0 ? layout.Width - width : -width;
    return layout.X + (side & Qt::AlignRight ? room : side & Qt::AlignHCenter ? std::floor(room / 2) : 0);
}

// From the place where a text is set, upright and in the font's own size, to the device. The corner of the
// layout box stays where it is.
static QTransform ToDevice(const GpRectF& layout, const GpFont& font, const GpStringFormat& format,
                           double textHeight) {
    // Qt applies the last call to a point first. The corner goes to the origin, the text is turned
    // if it is vertical, then scaled, and the corner goes back. Turning by 90 degrees brings the
    // text left of the origin, and moving it by its height brings it back: with a height of 40, a
    // point at (5, 10) from the corner lands at (30, 5) before scaling.
    QTransform transform = QTransform::fromTranslate(layout.X, layout.Y).scale(font.scale, font.scale);
    if (format.flags & StringFormatFlagsDirectionVertical) {
        transform.translate(textHeight, 0).rotate(90);
    }
    return transform.translate(-layout.X, -layout.Y);
}

// The layout box as it is there.
static GpRectF Upright(GpRectF layout, const GpFont& font, const GpStringFormat& format) {
    // Vertical lines run along the height of the box, so that height becomes the width they wrap
    // at. The corner is not scaled, because ToDevice holds it fixed. A box of 120 by 24 at scale
    // 0.046875 becomes 2560 by 512.
    if (format.flags & StringFormatFlagsDirectionVertical) {
        std::swap(layout.Width, layout.Height);
    }
    return {layout.X, layout.Y, static_cast<float>(layout.Width / font.scale),
            static_cast<float>(layout.Height / font.scale)};
}

// Lays the text out upright in font units, then maps the covered box back through ToDevice. The
// world transform is left out, so the answer is in the same coordinates as `layout`.
GpStatus GdipMeasureString(GpGraphics* graphics, const WCHAR* text, int length, const GpFont* font,
                           const GpRectF* layout, const GpStringFormat* format, GpRectF* box, int* characters,
                           int* lines) {
    if (!graphics || !text || !font || !layout || !box) {
        return InvalidParameter;
    }
    const GpStringFormat given = format ? *format : GpStringFormat();
    const GpRectF upright = Upright(*layout, *font, given);
    const TextLines measured(ToText(text, length), Settings(*graphics, *font, upright, given));
    const QRectF covered = ToDevice(upright, *font, given, measured.Height())
                               .mapRect(QRectF(LeftEdge(upright, Side(given), measured.Width()), upright.Y,
                                               measured.Width(), measured.Height()));
    *box = {static_cast<float>(covered.x()), static_cast<float>(covered.y()),
            static_cast<float>(covered.width()), static_cast<float>(covered.height())};
    if (characters) {
        *characters = static_cast<int>(ToText(text, length).size());
    }
    if (lines) {
        *lines = measured.Count();
    }
    return Ok;
}

GpStatus GdipDrawString(GpGraphics* graphics, const WCHAR* text, int length, const GpFont* font,
                        const GpRectF* layout, const GpStringFormat* format, const GpBrush* brush) {
    if (!graphics || !text || !font || !layout || !brush) {
        return InvalidParameter;
    }
    const GpStringFormat given = format ? *format : GpStringFormat();
    const GpRectF upright = Upright(*layout, *font, given);
    const TextSettings settings = Settings(*graphics, *font, upright, given);
    const TextLines lines(ToText(text, length), settings);
    const Qt::Alignment side = Side(given);
    // In a bounded box, Draw places the lines within its width. Without one, the text's own width,
    // rounded up, serves as the box, and LeftEdge has already moved it to its side.
    const double width = upright.Width > 0 ? upright.Width : std::ceil(lines.Width());
    const double left = upright.Width > 0 ? upright.X : LeftEdge(upright, side, width);
    const double reach = std::ceil(lines.Ascent()); // letters may reach a little over their box
    const double drawn = std::max(width, std::ceil(lines.Width()));
    // Lines wider than the box may stick out on either side, depending on alignment, so the excess
    // is added on both. With a width of 100, lines of 130 and a reach of 10, this runs from left -
    // 40 to left + 140.
    const QRectF touched(left - (drawn - width) - reach, upright.Y - reach, drawn * 2 - width + 2 * reach,
                         lines.Height() + 2 * reach);
    PlatformDeviceContext& context = *graphics->context;
    // In Qt the left factor acts first: the text is laid into its box before the world transform
    // moves it.
    const QTransform toDevice = ToDevice(upright, *font, given, lines.Height()) * graphics->world;
    const QRectF drawable(context.Drawable().boundingRect());
    const QRect bounds =
        (toDevice.mapRect(touched) & drawable & graphics->clip.value_or(drawable)).toAlignedRect();
    Paint(context, bounds, [&](QPainter& painter) {
        // On opaque pixels Qt makes the edges of some typefaces bolder. A picture of the letters alone has
        // their true coverage.
        QImage letters(bounds.size(), QImage::Format_ARGB32_Premultiplied);
        // A new QImage has undefined contents.
        letters.fill(Qt::transparent);
        QPainter lettering(&letters);
        lettering.translate(-bounds.topLeft());
        // Combined with the translation, not put in its place: points go to the device first and
        // from there into the picture, whose corner is that of `bounds`.
        lettering.setTransform(toDevice, true);
        lettering.setRenderHint(QPainter::Antialiasing, font->scale != 1 || graphics->world.isRotating());
        lettering.setPen(QColor::fromRgba(brush->colour));
        lines.Draw(lettering, left, upright.Y, width, side);
        // Painting has to be finished before the picture is used as a source.
        lettering.end();
        painter.drawImage(bounds.topLeft(), letters);
    });
    return Ok;
}
