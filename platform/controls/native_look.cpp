/*
 * Dresses Qt's widgets in the dark colours, font and measures of the skin. WearNativeLook does
 * this once for the whole application: it installs the style, then the palettes, the font and the
 * toolkit's translation. One scale factor lies behind all lengths; the style asks ScaledForNative
 * whenever it measures or draws, so a new factor needs no new style. The font holds a finished
 * size, however, so SetNativeScale must set it again once the application is dressed. Before that
 * it only stores the factor, which WearNativeLook then finds.
 */
#include "platform/controls/native_look.h"
#include "platform/controls/dialog_icons.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/painting.h"
#include "platform/system/language.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>
#include <QToolTip>
#include <QTranslator>

#include <cmath>

namespace {

// In pixels at scale 1, like the lengths below; each is scaled where it is used.
constexpr int kFontHeight = 13;
constexpr int kCorner = 4;
constexpr int kTextInset = 8, kArrowWidth = 28; // of lists that open

// Stays between 1 and 16, since SetNativeScale is the only writer and clamps it.
double nativeScale = 1;
// Becomes true once and stays so. Until then there is no font of ours that a new scale would have
// to renew.
bool isDressed = false;

QPalette DarkPalette() {
    constexpr std::pair<QPalette::ColorRole, COLORREF> kColors[] = {
        {QPalette::Window, kNativePanel},       {QPalette::WindowText, kNativeText},
        {QPalette::Base, kNativeField},         {QPalette::AlternateBase, kNativePanel},
        {QPalette::Text, kNativeText},          {QPalette::PlaceholderText, kNativeDisabledText},
        {QPalette::Button, kNativeRaised},      {QPalette::ButtonText, kNativeText},
        {QPalette::Highlight, kNativeHover},    {QPalette::HighlightedText, kNativeText},
        {QPalette::ToolTipBase, kNativeRaised}, {QPalette::ToolTipText, kNativeText},
        {QPalette::Link, kNativeLink},          {QPalette::LinkVisited, kNativeLink},
        {QPalette::Light, kNativeLine},         {QPalette::Midlight, kNativeLine},
        {QPalette::Mid, kNativeLine},           {QPalette::Dark, kNativeField}};
    // This constructor derives a full set of roles from a button and a window colour, so a role
    // that the table leaves out still suits the dark ones.
    QPalette palette(ToColour(kNativeRaised), ToColour(kNativePanel));
    for (const auto& [role, color] : kColors) {
        palette.setColor(role, ToColour(color));
    }
    // Has to follow the loop above: setColor without a group writes the disabled group too and
    // would wipe out the grey texts.
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(QPalette::Disabled, role, ToColour(kNativeDisabledText));
    }
    return palette;
}

// Qt's own style, with the flat buttons and the outlined fields of the skin, and measures that grow with it.
class NativeStyle : public QProxyStyle {
public:
    // Fusion paints from the palette instead of the desktop's theme, so the colours of DarkPalette
    // reach the parts that are not drawn here.
    NativeStyle() : QProxyStyle(QStringLiteral("Fusion")) {}

    // Scales what the base style answers, such as 16 to 24 at scale 1.5. Zero and negative answers
    // pass unchanged, because -1 is no length: for layout spacings it tells Qt to ask elsewhere.
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        const int length = QProxyStyle::pixelMetric(metric, option, widget);
        return Grows(metric) && length > 0 ? ScaledForNative(length) : length;
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* details) const override {
        switch (hint) {
        case SH_ComboBox_Popup: // a long list would be as high as the screen
        case SH_DialogButtonBox_ButtonsHaveIcons:
        case SH_EtchDisabledText:
        case SH_ItemView_ActivateItemOnSingleClick:
            return false;
        case SH_LineEdit_PasswordCharacter:
            return '*';
        default:
            return QProxyStyle::styleHint(hint, option, widget, details);
        }
    }

    // Sets lower limits only; a long text or a large font still makes a control bigger. Rows of
    // lists get a least height, and push buttons a least width as well.
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override {
        constexpr int kControlHeight = 32, kButtonWidth = 96, kRowHeight = 24;
        QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        if (type == CT_ItemViewItem) {
            return size.expandedTo({0, ScaledForNative(kRowHeight)});
        }
        if (type != CT_PushButton && type != CT_LineEdit && type != CT_ComboBox) {
            return size;
        }
        if (type == CT_ComboBox) {
            // Replaces the base style's width, so that it agrees with subControlRect. At scale 1 a
            // text of 100 gives 100 + 16 + 28 = 144; the text field there takes 144 - 8 - 28 =
            // 108, which leaves 8 free before the arrow.
            size.setWidth(contents.width() + ScaledForNative(2 * kTextInset + kArrowWidth));
        }
        return size.expandedTo(
            {type == CT_PushButton ? ScaledForNative(kButtonWidth) : 0, ScaledForNative(kControlHeight)});
    }

    QIcon standardIcon(StandardPixmap which, const QStyleOption* option,
                       const QWidget* widget) const override {
        // A null icon means that there is no picture of our own for this one, and the base style's
        // is used.
        const QIcon own = DialogIcon(which);
        return own.isNull() ? QProxyStyle::standardIcon(which, option, widget) : own;
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        if (element == PE_PanelButtonCommand) {
            DrawButton(*option, *painter);
        } else if (element == PE_PanelMenu) {
            // The whole place in the edge colour, then all but one pixel on each side in the panel
            // colour: what remains is a border, one pixel wide at every scale.
            painter->fillRect(option->rect, ToColour(kNativeEdge));
            painter->fillRect(option->rect.adjusted(1, 1, -1, -1), ToColour(kNativePanel));
        } else if (element == PE_FrameLineEdit) {
            DrawBox(*painter, option->rect, Qt::NoBrush, ToColour(kNativeEdge));
        } else {
            QProxyStyle::drawPrimitive(element, option, painter, widget);
            // Drawn after the base style, so that the outline covers its frame; without a brush
            // the tick inside stays visible.
            if (element == PE_IndicatorCheckBox) {
                DrawBox(*painter, option->rect, Qt::NoBrush, ToColour(kNativeEdge));
            }
        }
    }

    // Places the parts of combo boxes, which drawComplexControl and Qt's own label drawing both
    // rely on. visualRect mirrors them for languages written from right to left, so the arrow then
    // stands on the left.
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override {
        const QRect whole = option->rect;
        const int arrow = ScaledForNative(kArrowWidth), inset = ScaledForNative(kTextInset);
        if (control == CC_ComboBox && part == SC_ComboBoxArrow) {
            // Moves only the left edge: in a box 144 wide with an arrow of 28 it goes 116 to the
            // right, which leaves the last 28.
            return visualRect(option->direction, whole, whole.adjusted(whole.width() - arrow, 0, 0, 0));
        }
        if (control == CC_ComboBox && part == SC_ComboBoxEditField) {
            return visualRect(option->direction, whole, whole.adjusted(inset, 0, -arrow, 0));
        }
        const QRect usual = QProxyStyle::subControlRect(control, option, part, widget);
        const int line = ScaledForNative(1);
        // The editor of a spin box is a widget of its own and paints over its parent. Cutting its
        // place down keeps it off the outline and the round corners that drawComplexControl adds.
        return control == CC_SpinBox && part == SC_SpinBoxEditField
                   ? usual & whole.adjusted(ScaledForNative(kCorner), line, -ScaledForNative(kCorner), -line)
                   : usual;
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        // Nothing of the base style is used for a combo box here. Its text is no part of this
        // call; Qt draws that as a separate element.
        if (control == CC_ComboBox) {
            DrawButton(*option, *painter);
            DrawArrow(*painter, subControlRect(control, option, SC_ComboBoxArrow, widget),
                      option->palette.color(QPalette::ButtonText));
            return;
        }
        QProxyStyle::drawComplexControl(control, option, painter, widget);
        if (control == CC_SpinBox) {
            DrawBox(*painter, option->rect, Qt::NoBrush, ToColour(kNativeEdge));
        }
    }

private:
    // Only those that the base style does not work out from others, which would grow twice.
    static bool Grows(PixelMetric metric) {
        constexpr PixelMetric kGrowing[] = {
            PM_ScrollBarExtent,       PM_ScrollBarSliderMin,  PM_SmallIconSize,
            PM_LargeIconSize,         PM_ButtonIconSize,      PM_ListViewIconSize,
            PM_MessageBoxIconSize,    PM_TreeViewIndentation, PM_TextCursorWidth,
            PM_ButtonMargin,          PM_SplitterWidth,       PM_LayoutHorizontalSpacing,
            PM_LayoutVerticalSpacing, PM_LayoutLeftMargin,    PM_LayoutTopMargin,
            PM_LayoutRightMargin,     PM_LayoutBottomMargin,  PM_IndicatorWidth,
            PM_IndicatorHeight,       PM_CheckBoxLabelSpacing};
        return std::ranges::count(kGrowing, metric);
    }

    // A pen paints half of its width on either side of the path. Moving the path inwards by half a
    // line keeps the outline inside the place, where it isn't clipped: at scale 1 by 0.5, so that
    // it fills exactly the outermost pixels.
    static void DrawBox(QPainter& painter, const QRect& place, const QBrush& fill, const QColor& outline) {
        const double line = ScaledForNative(1), corner = ScaledForNative(kCorner);
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(fill);
        painter.setPen(QPen(outline, line));
        painter.drawRoundedRect(QRectF(place).adjusted(line / 2, line / 2, -line / 2, -line / 2), corner,
                                corner);
        painter.restore();
    }

    // An open angle, 10 wide and 5 high around the origin. The painter scales it, so the line
    // width grows along with the points and nothing is rounded.
    static void DrawArrow(QPainter& painter, const QRectF& place, const QColor& color) {
        constexpr QPointF kPoints[] = {{-5, -2.5}, {0, 2.5}, {5, -2.5}};
        constexpr double kLine = 1.25;
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        // Moves before it scales; the other way round the centre of the place would be multiplied
        // by the scale too.
        painter.translate(place.center());
        painter.scale(nativeScale, nativeScale);
        painter.setPen(QPen(color, kLine, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(kPoints, std::size(kPoints));
        painter.restore();
    }

    // Also draws the body of combo boxes. The first state that fits decides: a disabled button
    // shows neither press nor hover, and a pressed one looks sunken although the mouse is over it.
    // The outline has the colour of the fill, and so can't be seen, unless the button is disabled
    // or has the focus.
    static void DrawButton(const QStyleOption& option, QPainter& painter) {
        const auto has = [&](State state) { return bool(option.state & state); };
        const COLORREF fill = !has(State_Enabled)               ? kNativePanel
                              : has(State_Sunken)               ? kNativeField
                              : has(State_MouseOver | State_On) ? kNativeHover
                                                                : kNativeRaised;
        const COLORREF outline = !has(State_Enabled)   ? kNativeLine
                                 : has(State_HasFocus) ? kNativeSoftText
                                                       : fill;
        DrawBox(painter, option.rect, ToColour(fill), ToColour(outline));
    }
};

// Puts the skin's family in front and keeps the desktop's families behind it for signs that it
// lacks. It is taken out of the list first, so that it isn't named twice if the desktop uses it
// already.
void SetFont() {
    QFont font = QApplication::font();
    QStringList families = font.families();
    families.removeAll(QString::fromUtf16(kNativeFontFamily));
    font.setFamilies(QStringList(QString::fromUtf16(kNativeFontFamily)) + families);
    // Whole pixels: 13 at scale 1.5 is 19.5 and becomes 20.
    font.setPixelSize(ScaledForNative(kFontHeight));
    font.setHintingPreference(QFont::PreferVerticalHinting);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    QApplication::setFont(font, "QWidget"); // texts in device contexts keep the desktop's as their stand-in
}

// The toolkit's own words, in the language of the program's texts.
void LoadTranslation() {
    // The application owns the translator, because installTranslator doesn't take it over and it
    // must live as long as it is installed.
    auto* translator = new QTranslator(qApp);
    const QLocale language(SpeaksGerman() ? QLocale::German : QLocale::English);
    // Searches for a file such as qtbase_de among Qt's translations. If there is none, nothing is
    // installed and Qt keeps its built-in English.
    if (translator->load(language, QStringLiteral("qtbase"), QStringLiteral("_"),
                         QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        QApplication::installTranslator(translator);
    }
}

} // namespace

void SetNativeScale(double scale) {
    constexpr double kLargest = 16;
    // 0.5 becomes 1 and 20 becomes 16. A scale that is not a number fails the comparison and gives
    // 1 as well.
    nativeScale = scale >= 1 ? std::min(scale, kLargest) : 1;
    if (isDressed) {
        SetFont();
    }
}

// Rounds to the nearest pixel, halves away from zero: 3 at scale 1.5 is 4.5 and gives 5. As the
// scale is at least 1, a line of one pixel never vanishes.
int ScaledForNative(int length) {
    return static_cast<int>(std::lround(length * nativeScale));
}

void WearNativeLook() {
    // The order matters: if the desktop doesn't start, the flag is not touched and a later call
    // tries again. After the first success every further call ends here.
    if (!StartDesktop() || std::exchange(isDressed, true)) {
        return;
    }
    // The application takes ownership of the style.
    QApplication::setStyle(new NativeStyle);
    QApplication::setPalette(DarkPalette());
    // Tooltips have a palette of their own and don't follow the application's.
    QToolTip::setPalette(DarkPalette());
    SetFont();
    LoadTranslation();
}
