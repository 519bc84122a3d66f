// Private: text laid out in lines, the same for measuring as for drawing.
#pragma once

#include "platform/drawing/text_drawing.h"

#include <QFont>
#include <QPainter>
#include <QString>
#include <QTextOption>

#include <memory>
#include <vector>

class QTextLayout;

// How letters are fitted to the pixels: in both directions, which makes their widths whole pixels too; only
// to the lines, which keeps the distances of the typeface; or not at all.
enum class LetterFit { Grid, Lines, Free };

// Device pixels a logical unit: `scale` downwards, `across` for a width that the record gives. Needs the
// desktop.
QFont MakeFont(const LOGFONTW& record, LetterFit fit, double scale = 1, double across = 1);

// A length below 0: up to the zero.
QString ToText(const WCHAR* text, int length);

struct TextSettings {
    enum class Mnemonics { Literal, Underlined, Removed };
    enum class Trimming { None, Letter, Word, EndEllipsis, WordEllipsis, PathEllipsis };

    QFont font;
    double width = -1;       // room for a line; below 0: no limit
    double height = -1;      // lines that do not fit whole are left out, but for the first
    bool wrap = false;       // at words; a word that is too long goes over the edge
    bool singleLine = false; // line ends count as blanks
    double tabWidth = 0;     // 0: tabs count as blanks
    double leading = 0;      // between two lines
    Mnemonics mnemonics = Mnemonics::Literal;
    Trimming trimming = Trimming::None;
    bool rightToLeft = false;
    bool roomForOverhang = false;     // widths count what letters reach over their own place
    bool wideLettersTogether = false; // East Asian texts break at blanks only
    bool wideLettersTurned = false;   // to the left, so that they stand upright in a line that runs downwards
};

class TextLines {
public:
    TextLines(const QString& text, const TextSettings& settings);
    ~TextLines();

    double Width() const { return width_; }
    double Height() const;
    int Count() const { return static_cast<int>(lines_.size()); }
    double Ascent() const { return ascent_; }

    // In the painter's pen. `alignment` places the lines in `width`, from `left` on.
    void Draw(QPainter& painter, double left, double top, double width, Qt::Alignment alignment) const;

private:
    struct Line {
        std::shared_ptr<QTextLayout> layout; // of this line alone
        double width;
        double left; // room before the first letter
    };

    void Prepare(QTextLayout& layout, QTextOption::WrapMode wrap) const;
    Line MakeLine(const QString& text, const std::vector<int>& underlined) const;
    void AddParagraph(const QString& text, const std::vector<int>& underlined);
    Line Trimmed(const Line& line, const QString& text, const std::vector<int>& underlined,
                 bool moreFollows) const;
    QString Shorten(const QString& text, bool moreFollows) const;
    void AddOverhang(Line& line) const;
    void DrawTurned(QPainter& painter, const Line& line, const QPointF& place) const;

    TextSettings settings_;
    double ascent_, descent_;
    double width_ = 0;
    std::vector<Line> lines_;
};
