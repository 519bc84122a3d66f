// picture_compiler source.pictures folder: the drawings that are files of their own, such as cursors.
#include "skin/compiler/drawing.h"

#include <cmath>
#include <iostream>

namespace {

// Answers null for a property that is absent, but throws for one with fewer values than asked for.
// A caller may therefore use the indexes below that number without a check of its own.
const Property* Find(const Statement& picture, const std::string& name, size_t values) {
    for (const Property& property : picture.properties) {
        if (property.name != name)
            continue;
        if (property.values.size() < values)
            throw SourceError(property.place, "'" + name + "' needs more values");
        return &property;
    }
    return nullptr;
}

// The index has to be below the number of values that Find was asked for.
double NumberOf(const Property& property, size_t index) {
    return ReadReal(property.values[index].text, property.place);
}

QImage Render(const Statement& picture, const Definitions& definitions, double scale) {
    const Property *size = Find(picture, "size", 2), *drawing = Find(picture, "draw", 1);
    if (!size || !drawing)
        throw SourceError(picture.place, "a picture needs 'size' and 'draw'");
    // Halves round away from zero: a length of 12.5 gives 13 pixels at scale 1 and 25 at scale 2.
    const auto pixels = [&](double length) { return static_cast<int>(std::lround(length * scale)); };
    QImage image = NewPicture(pixels(NumberOf(*size, 0)), pixels(NumberOf(*size, 1)));
    const Property* ground = Find(picture, "ground", 1);
    if (ground)
        FillBox(image, {}, definitions.FindColor(ground->values[0], ground->place));
    Pen pen = {{255, 255, 255}, 2};
    // The halo is the same drawing in another color and goes first, so that the white strokes
    // drawn after it lie on top.
    if (const Property* halo = Find(picture, "halo", 2)) {
        const Pen around = {definitions.FindColor(halo->values[0], halo->place), pen.width,
                            NumberOf(*halo, 1)};
        Draw(image, definitions, drawing->values, scale, around, drawing->place);
    }
    Draw(image, definitions, drawing->values, scale, pen, drawing->place);
    // A ground fills the whole picture, so alpha is dropped then; without one it has to be kept.
    image.convertTo(ground ? QImage::Format_RGB888 : QImage::Format_ARGB32);
    // The spot is scaled like the size: "3 4" is stored as "3,4" at scale 1 and as "6,8" at scale
    // 2. It travels inside the PNG as a text entry.
    if (const Property* spot = Find(picture, "hot-spot", 2))
        image.setText("HotSpot",
                      QString("%1,%2").arg(pixels(NumberOf(*spot, 0))).arg(pixels(NumberOf(*spot, 1))));
    return image;
}

void Save(const QImage& image, const std::filesystem::path& path) {
    // Names may hold folders of their own. Folders that exist already are no error.
    std::filesystem::create_directories(path.parent_path());
    if (!image.save(QString::fromStdString(path), "PNG"))
        throw std::runtime_error(path.string() + ": error: the file can't be written");
}

void Compile(const std::filesystem::path& source, const std::filesystem::path& folder) {
    Definitions definitions;
    // Statements take effect in their order, so an include has to stand above the pictures that
    // use its colors.
    for (const Statement& statement : ReadSource(source)) {
        if (statement.words.size() != 2)
            throw SourceError(statement.place, "one name is expected here");
        const std::string& name = statement.words[1].text;
        if (statement.Keyword() == "include") {
            // Looked for beside the source, not in the folder the program was started from.
            definitions.Load(source.parent_path() / name);
        } else if (statement.Keyword() == "cursor") {
            // One cursor makes two files: "arrow" gives "arrow.png" and, at twice the size,
            // "arrow-large.png".
            Save(Render(statement, definitions, 1), folder / "Cursors" / (name + ".png"));
            Save(Render(statement, definitions, 2), folder / "Cursors" / (name + "-large.png"));
        } else if (statement.Keyword() == "picture") {
            const Property* scale = Find(statement, "scale", 1);
            // The name is taken as it stands, with its ending, and the content is PNG whatever
            // that ending says.
            Save(Render(statement, definitions, scale ? NumberOf(*scale, 0) : 1), folder / name);
        } else {
            throw SourceError(statement.place, "'" + statement.Keyword() + "' is not known");
        }
    }
}

} // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "picture_compiler source.pictures folder\n";
        return 2;
    }
    try {
        Compile(arguments[1], arguments[2]);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
