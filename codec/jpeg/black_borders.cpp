/*
 * Finds the black bars of a thumbnail in two separate ways. FindBorders looks the camera and the
 * exact sizes up in a list read from "Thumbs.ini", which all threads share under one lock.
 * MeasureBorders needs no list: it works out from both shapes how many lines the bars should have,
 * counts dark lines inwards from the edges and accepts the result when the rest has the picture's
 * shape.
 */
#include "codec/jpeg/black_borders.h"

#include "codec/io/streams.h"
#include "outside/zelsys/zelsys.h"
#include "platform/locks.h"

#include <cstdlib>
#include <map>
#include <utility>

namespace {

// ---- The list of cameras

constexpr size_t kLongestLine = 120;

struct ListEntry {
    PictureSizes sizes;
    BorderWidths borders;
    bool use;
};
using CameraName = std::pair<std::string, std::string>;
using CameraList = std::map<CameraName, std::vector<ListEntry>>;

// Lines end with a line feed, maybe behind a carriage return; what follows the last one is no line. Of a line
// that is too long one character is lost and the rest counts as the next line.
std::vector<std::string> ReadLines(ZelIOStream* stream) {
    std::vector<std::string> lines;
    std::string line;
    StreamReader reader(stream);
    for (int byte = reader.Next(); byte >= 0; byte = reader.Next()) {
        // Of 125 characters without a line feed, 120 become a line, the next is dropped and the
        // last 4 begin another.
        if (byte != '\n' && line.size() < kLongestLine) {
            line += static_cast<char>(byte);
            continue;
        }
        if (!line.empty() && line.back() == '\r')
            line.pop_back();
        lines.push_back(std::exchange(line, {}));
    }
    return lines;
}

std::vector<std::string> Fields(const std::string& line) {
    // There is one field from the start, so an empty line gives one empty field, and two tabs in a
    // row give an empty one between them.
    std::vector<std::string> fields(1);
    for (char c : line) {
        if (c == '\t')
            fields.emplace_back();
        else
            fields.back() += c;
    }
    return fields;
}

// Drops a line without both names or with numbers that don't parse in full; fields behind the
// fourth are ignored.
void AddLine(CameraList& list, const std::string& line) {
    const std::vector<std::string> fields = Fields(line);
    if (fields.size() < 4 || fields[0].empty() || fields[1].empty())
        return;
    ListEntry entry{};
    PictureSizes& sizes = entry.sizes;
    BorderWidths& borders = entry.borders;
    char use = 0;
    int further = 0;
    // The file has left, right, top, bottom, another order than BorderWidths: "H,0,0,7,8,r0" means
    // 7 at the top and 8 at the bottom. The number behind the r must be there but is not kept.
    if (std::sscanf(fields[2].c_str(), "%d,%d,%d,%d", &sizes.width, &sizes.height, &sizes.thumbnailWidth,
                    &sizes.thumbnailHeight) != 4 ||
        std::sscanf(fields[3].c_str(), "%c,%d,%d,%d,%d,r%d", &use, &borders.left, &borders.right,
                    &borders.top, &borders.bottom, &further) != 6)
        return;
    // Any other letter still makes an entry, for which FindBorders answers neverUse.
    entry.use = use == 'H' || use == 'h';
    list[{fields[0], fields[1]}].push_back(entry);
}

CameraList ReadList() {
    CameraList list;
    char16_t folder[260] = {};
    if (!zelGetWorkDirectory(0, folder))
        return list;
    const std::u16string path(folder);
    // Keeps the folder up to its last slash, so a name without one at the end would lose its last
    // part. Without any slash, rfind's npos plus 1 is 0 and the bare file name remains.
    const std::u16string file = path.substr(0, path.rfind(u'/') + 1) + u"Thumbs.ini";
    const FileStream stream(zelIOCreateStdStream(file.c_str(), kStreamReadOnly));
    if (!stream)
        return list;
    // Lines count only after the section's heading. No later heading ends the section; one without
    // tabs is merely dropped by AddLine.
    bool inSection = false;
    for (const std::string& line : ReadLines(stream.get())) {
        if (inSection)
            AddLine(list, line);
        else
            inSection = line.starts_with("[BL");
    }
    return list;
}

std::string EightBit(const std::u16string& text) {
    // Three bytes for each UTF-16 unit are enough for UTF-8, and one more for the ending zero.
    // Returning c_str() cuts off what was not used.
    std::string result(text.size() * 3 + 1, 0);
    zelStrToCStr(result.data(), text.c_str());
    return result.c_str();
}

// ---- Measuring

class Bars {
public:
    explicit Bars(const Thumbnail& picture) : picture_(picture) {}

    // Dark lines in a row from `from` on, counted inwards from an edge, at most so many.
    int Left(int from, int most) const {
        return Count(from, most, picture_.width, [&](int i) { return IsDarkColumn(i); });
    }
    int Right(int from, int most) const {
        return Count(from, most, picture_.width, [&](int i) { return IsDarkColumn(picture_.width - 1 - i); });
    }
    int Top(int from, int most) const {
        return Count(from, most, picture_.height, [&](int i) { return IsDarkRow(i); });
    }
    int Bottom(int from, int most) const {
        return Count(from, most, picture_.height, [&](int i) { return IsDarkRow(picture_.height - 1 - i); });
    }

private:
    template <class IsDark>
    static int Count(int from, int most, int all, IsDark isDark) {
        // Stops at the first line that is not dark, at the limit or at the far edge. A limit of 0
        // or below gives 0.
        int count = 0;
        while (count < most && from + count < all && isDark(from + count))
            count++;
        return count;
    }
    bool IsDark(int x, int y) const {
        // Both must hold: (100, 100, 60) is still dark, but (90, 40, 40) is too colourful. A
        // single brighter pixel ends a bar, as whole rows and columns are asked for.
        constexpr int kBrightest = 100, kMostColor = 40;
        const uint8_t* pixel = &picture_.pixels[(size_t(y) * picture_.width + x) * 3];
        const auto [low, high] = std::minmax({pixel[0], pixel[1], pixel[2]});
        return high <= kBrightest && high - low <= kMostColor;
    }
    bool IsDarkColumn(int x) const {
        for (int y = 0; y < picture_.height; y++) {
            if (!IsDark(x, y))
                return false;
        }
        return true;
    }
    bool IsDarkRow(int y) const {
        for (int x = 0; x < picture_.width; x++) {
            if (!IsDark(x, y))
                return false;
        }
        return true;
    }

    const Thumbnail& picture_;
};

// Two opposite bars of together `expected` lines.
struct Pair {
    int first, second;
    bool bothFull; // both reach the expected width; the picture may be dark there
};

template <class CountFirst, class CountSecond>
Pair MeasurePair(int expected, CountFirst countFirst, CountSecond countSecond) {
    // Each side is first followed one line past its half, to notice a picture that is dark itself.
    // With 14 expected, that is 8: two bars of 7 stop before it, and two counts of 8 set bothFull.
    const int half = expected / 2 + 1;
    int first = countFirst(0, half), second = countSecond(0, half);
    const bool bothFull = first == half && second == half;
    // When only one side reached the limit, the bars may be uneven, and it goes on for what is
    // missing: all 14 on one side give 8 and 0, then 6 more.
    const int missing = expected - first - second;
    if (first == half && missing > 0)
        first += countFirst(first, missing);
    else if (second == half && missing > 0)
        second += countSecond(second, missing);
    return {first, second, bothFull};
}

} // namespace

BorderAnswer FindBorders(const std::u16string& make, const std::u16string& model, const PictureSizes& sizes,
                         BorderWidths& borders) {
    struct Table {
        Mutex lock;
        CameraList list GUARDED_BY(lock);
    };
    static Table& table = *new Table; // threads may still ask at exit
    const Guard guard(table.lock);
    // A list that is still empty is read again on each call, so a file that comes later is found.
    // Once it has entries, it stays for the life of the process.
    if (table.list.empty())
        table.list = ReadList();
    const auto camera = table.list.find({EightBit(make), EightBit(model)});
    if (camera == table.list.end())
        return BorderAnswer::unknown;
    for (const ListEntry& entry : camera->second) {
        if (entry.sizes.width != sizes.width || entry.sizes.height != sizes.height ||
            entry.sizes.thumbnailWidth != sizes.thumbnailWidth ||
            entry.sizes.thumbnailHeight != sizes.thumbnailHeight)
            continue;
        // Filled in for neverUse too, and left alone when the answer is unknown.
        borders = entry.borders;
        return entry.use ? BorderAnswer::known : BorderAnswer::neverUse;
    }
    return BorderAnswer::unknown;
}

// Both picture sizes must be above zero. The borders are overwritten even when the answer is
// false, unless the first check already refuses.
bool MeasureBorders(const Thumbnail& thumbnail, int pictureWidth, int pictureHeight, BorderWidths& borders) {
    const int64_t W = pictureWidth, H = pictureHeight;
    const int w = thumbnail.width, h = thumbnail.height;
    // Whether the rest of the thumbnail has the picture's shape, give or take some pixels.
    const auto fits = [&](const BorderWidths& bars, int tolerance) {
        const int64_t width = w - bars.left - bars.right, height = h - bars.top - bars.bottom;
        // How many lines the shorter side lacks. With 3000x2000 and a rest of 160x106, 320,000 /
        // 3000 - 106 is 0; without bars, 120 rows would need 180 columns, and 20 are missing.
        const int64_t missing = height * W <= width * H ? width * H / W - height : height * W / H - width;
        return width > 0 && height > 0 && missing <= tolerance;
    };

    // Refuses square shapes, a thumbnail lying the other way than its picture, one longer than
    // 160, and one that is not exactly 4:3 or 3:4.
    if ((W - H) * (w - h) <= 0 || std::max(w, h) > 160 || (4 * w != 3 * h && 4 * h != 3 * w))
        return false;
    borders = {};
    if (std::abs(double(W) / double(H) - double(w) / h) < 0.01)
        return fits(borders, 2);

    const Bars bars(thumbnail);
    const auto left = [&](int from, int most) { return bars.Left(from, most); };
    const auto right = [&](int from, int most) { return bars.Right(from, most); };
    const auto top = [&](int from, int most) { return bars.Top(from, most); };
    const auto bottom = [&](int from, int most) { return bars.Bottom(from, most); };
    // The picture is narrower than the thumbnail, so the bars are at the sides: 1250x1000 fills
    // 150 of 160 columns and leaves 10.
    if (W * h <= H * w) {
        auto [l, r, bothFull] = MeasurePair(static_cast<int>(w - W * h / H), left, right);
        if (bothFull) {
            // The dark may go on, with bars on all four sides. Counting continues from where it
            // stopped, up to the middle.
            const BorderWidths all{l + left(l, w / 2), top(0, h / 2), r + right(r, w / 2), bottom(0, h / 2)};
            if (all.left + all.right > l + r && all.top > 0 && all.bottom > 0) {
                borders = all;
                return fits(all, 1);
            }
        }
        // Uneven bars both get the wider width, 7 and 6 become 7 and 7. A bar on one side only
        // stays alone.
        if (l > 0 && r > 0)
            l = r = std::max(l, r);
        borders = {l, 0, r, 0};
    } else {
        // Here the bars are above and below: 3000x2000 fills 106 of 120 rows and leaves 14.
        const int expected = static_cast<int>(h - H * w / W);
        auto [t, b, bothFull] = MeasurePair(expected, top, bottom);
        if (bothFull) {
            const int more = (h - expected) / 2;
            const BorderWidths all{left(0, w / 2), t + top(t, more), right(0, w / 2), b + bottom(b, more)};
            if (all.top + all.bottom > t + b) {
                borders = all;
                return all.left > 0 && all.right > 0 && fits(all, 1);
            }
        }
        if (t > 0 && b > 0)
            t = b = std::max(t, b);
        borders = {0, t, 0, b};
    }
    return fits(borders, 2);
}
