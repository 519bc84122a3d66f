/*
 * Turns the words of the command line into an Arguments value in one pass from left to right, so a
 * later layout option replaces an earlier one. Words that neither start with two dashes nor belong
 * to an option gather as picture names, in the order given. What concerns the whole line, the
 * number of pictures and the size of the grid, is checked after the pass. An empty result means
 * that the help or a complaint has been printed, so the caller has only to choose an exit code.
 */
#include "app/command_line/arguments.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iterator>
#include <string_view>

#include <strings.h>

namespace {

constexpr char kHelp[] = R"(Usage: stitch_host [options] picture picture ...

Joins overlapping photographs into one panorama.

  --row            the pictures lie side by side, from left to right
  --column         they lie one above the other, from top to bottom
  --ring           a row that closes: the last picture overlaps the first
  --tile 3x2       columns x rows, from left to right and top to bottom
  --tile           the same, columns and rows to be found
  --auto           find the layout and the order (this is what happens without a layout)
  --unordered      the layout is known, but the pictures come in any order
  --planar         flat originals such as scans, rather than a camera that turned
  --whole          keep the uneven edges
  --overlaps       draw where pictures overlap
  --seams          draw the seams
  --output FILE    where to write the panorama (otherwise panorama.jpg here);
                   the name ends in .jpg, .tif, .png, .bmp or .tga
)";

bool HasPictureEnding(const std::string& file) {
    constexpr const char* kEndings[] = {".jpg", ".jpeg", ".tif", ".tiff", ".png", ".bmp", ".tga"};
    // A bare ".jpg" has no extension for std::filesystem, so it is refused like a name without an
    // ending.
    const std::string ending = std::filesystem::path(file).extension();
    return std::any_of(std::begin(kEndings), std::end(kEndings),
                       [&](const char* known) { return strcasecmp(known, ending.c_str()) == 0; });
}

std::optional<Arguments> Refuse(const std::string& reason) {
    std::fprintf(stderr, "%s\nstitch_host --help lists the options.\n", reason.c_str());
    return std::nullopt;
}

} // namespace

std::optional<Arguments> ReadArguments(int count, char** values) {
    Arguments arguments;
    for (int i = 1; i < count; ++i) {
        const std::string_view value = values[i];
        if (value == "--help") {
            std::fputs(kHelp, stdout);
            return std::nullopt;
        }
        if (value == "--row") {
            arguments.layout = kLayoutRow;
        } else if (value == "--column") {
            arguments.layout = kLayoutColumn;
        } else if (value == "--ring") {
            arguments.layout = kLayoutRing;
        } else if (value == "--tile") {
            arguments.layout = kLayoutTiles;
            int columns = 0, rows = 0, length = 0;
            // %n stores how many characters were read and isn't counted in the result, so 2 means
            // both numbers. The word must end there: "3x2" gives length 3 and is taken, while
            // "3x2.jpg" stays a picture name.
            if (i + 1 < count && std::sscanf(values[i + 1], "%dx%d%n", &columns, &rows, &length) == 2 &&
                values[i + 1][length] == 0) {
                arguments.columns = columns;
                arguments.rows = rows;
                ++i;
            }
        } else if (value == "--auto") {
            arguments.layout.reset();
        } else if (value == "--unordered") {
            arguments.unordered = true;
        } else if (value == "--planar") {
            arguments.planar = true;
        } else if (value == "--whole") {
            arguments.whole = true;
        } else if (value == "--overlaps") {
            arguments.drawOverlaps = true;
        } else if (value == "--seams") {
            arguments.drawSeams = true;
        } else if (value == "--output") {
            if (++i == count)
                return Refuse("--output needs a file name.");
            arguments.output = values[i];
            if (!HasPictureEnding(arguments.output))
                return Refuse("The panorama's name must end in .jpg, .tif, .png, .bmp or .tga.");
        } else if (value.starts_with("--")) {
            // A single dash doesn't come here: "-a.jpg" counts as a picture.
            return Refuse("There is no option " + std::string(value) + ".");
        } else {
            arguments.pictures.emplace_back(value);
        }
    }
    // A line without words ends here too, with the help on stderr as it wasn't asked for.
    if (arguments.pictures.size() < 2) {
        std::fputs(kHelp, stderr);
        return std::nullopt;
    }
    // Zero columns mean a grid still to be found. The product is taken in 64 bits because two
    // large ints would overflow; 3x2 asks for exactly six pictures.
    if (arguments.columns != 0 &&
        (arguments.columns < 1 || arguments.rows < 1 ||
         int64_t{arguments.columns} * arguments.rows != int64_t(arguments.pictures.size())))
        return Refuse("Columns x rows must be the number of pictures.");
    return arguments;
}
