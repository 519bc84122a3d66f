/*
 * Turns what looks and elements say about appearance into layered pictures, and returns markup
 * that names these by number. Write sorts an element's properties and WriteFaces merges them with
 * the look into one State for each face. AddState then lets AddBox and AddContent collect the
 * layers and stores them in the file. UseLook takes the same way for a look without an element. A
 * State only points to properties held elsewhere, so these have to live until AddState returns.
 */
#include "skin/compiler/looks.h"

#include <algorithm>
#include <cmath>
#include <sstream>

namespace {

// Where elements and looks say the same, and how many values each takes.
struct Appearance {
    std::string_view name;
    // Only the upper limit is checked. Values that are left out read as empty later, and the
    // drawing code puts its defaults in.
    size_t mostValues;
};
// Decides both which properties of an element come here, through IsAppearance, and what a look may
// say. A new property has to be added here before a look can use it. For fill the four values are,
// for example, a colour, "to", a second colour and its percentage.
constexpr Appearance kAppearance[] = {
    {"look", 1},    {"entries", 1},  {"icon", 1},      {"icon-checked", 1}, {"text", 1},
    {"font", 1},    {"ink", 2},      {"icon-ink", 2},  {"fill", 4},         {"outline", 2},
    {"ring", 2},    {"corners", 1},  {"top-line", 2},  {"shadow", 3},       {"inset", 4},
    {"band", 2},    {"draw", 10000}, {"draw-size", 2}, {"text-align", 2},   {"icon-size", 1},
    {"icon-at", 1}, {"side", 2},     {"over", 1},      {"between", 1}};

// The words that may start or make up a state line in a look. "normal" is not among them: what
// stands on the look itself is the normal state.
constexpr std::string_view kStates[] = {"hover", "pressed", "disabled", "focused", "checked", "read-only"};

// Icons are drawn in coordinates from 0 to 24, whatever size they are shown in.
constexpr double kIconGrid = 24;
constexpr int kLongest = 2000; // pixels

std::vector<std::string> SplitWords(std::string_view text) {
    std::istringstream stream{std::string(text)};
    std::vector<std::string> words;
    for (std::string word; stream >> word;)
        words.push_back(word);
    return words;
}

bool Contains(const std::vector<std::string>& words, const std::string& word) {
    return std::ranges::find(words, word) != words.end();
}

// Names the first value that is too much: with a limit of 1, that is the one at position 1.
void ExpectAppearance(const Property& property) {
    const auto* known = std::ranges::find(kAppearance, property.name, &Appearance::name);
    if (known == std::end(kAppearance))
        throw SourceError(property.place, "looks have no '" + property.name + "'");
    if (property.values.size() > known->mostValues)
        throw SourceError(property.place, "'" + property.values[known->mostValues].text +
                                              "' is too much for '" + property.name + "'");
}

} // namespace

// What a look and an element say together about one state.
struct LookWriter::State {
    // One entry for each name, so what is put in later replaces what was there. WriteFaces relies
    // on this for its order of precedence.
    std::map<std::string, const Property*> properties;
    // Where errors point to when the property in question was not given at all.
    Place place;

    const Property* Find(const char* name) const {
        const auto found = properties.find(name);
        return found == properties.end() ? nullptr : found->second;
    }

    // The value at a position; empty when there is none or it says "none".
    Word Value(const char* name, size_t at = 0) const {
        const Property* property = Find(name);
        if (!property || at >= property->values.size())
            return {};
        const Word& word = property->values[at];
        // Only the bare word means nothing; a quoted "none" is a text to show.
        return word.text == "none" && !word.quoted ? Word() : word;
    }

    // An empty text in quotes counts as given, which the entries of menus need.
    bool Has(const char* name) const { return !Value(name).text.empty() || Value(name).quoted; }

    int Number(const char* name, int otherwise, size_t at = 0) const {
        const Word word = Value(name, at);
        if (word.text.empty())
            return otherwise;
        // The range is checked on the 64-bit number, before it is narrowed to int. A missing value
        // or "none" never gets here and takes the default.
        const int64_t number = ReadNumber(word, PlaceOf(name));
        if (number < 0 || number > kLongest)
            throw SourceError(PlaceOf(name),
                              "'" + word.text + "' is not from 0 to " + std::to_string(kLongest));
        return static_cast<int>(number);
    }

    const Place& PlaceOf(const char* name) const {
        const Property* property = Find(name);
        return property ? property->place : place;
    }

    // A colour, with the percentage that may stand behind it.
    Color ColorAt(const Definitions& definitions, const char* name, size_t at = 0) const {
        Color color = definitions.FindColor(Value(name, at), PlaceOf(name));
        const std::string share = Value(name, at + 1).text;
        if (share.ends_with('%')) {
            const double percentage = ReadReal(share.substr(0, share.size() - 1), PlaceOf(name));
            if (percentage < 0 || percentage > 100)
                throw SourceError(PlaceOf(name), "'" + share + "' is not from 0% to 100%");
            // 100% becomes 255 and 40% becomes 102. The percentage replaces the alpha that the
            // colour had.
            color.alpha = static_cast<uint8_t>(std::lround(percentage * 2.55));
        } else if (!share.empty() && share != "to" && !IsNumber({share})) {
            // What may follow a colour is a percentage, the "to" of a gradient or a number such as
            // a line width. Anything else is most likely a property whose colon was forgotten, as
            // in "fill: #000000  ink #FFFFFF".
            throw SourceError(PlaceOf(name), "'" + share + "' can't stand behind a colour");
        }
        return color;
    }

    // Four values are left, top, right and bottom. Two are across and down, so "inset: 2 3" gives
    // 2 at the left and right and 3 at the top and bottom. One value holds for all sides.
    Margins Sides(const char* name) const {
        const Property* property = Find(name);
        const size_t count = property ? property->values.size() : 0;
        if (count == 4)
            return {Number(name, 0), Number(name, 0, 1), Number(name, 0, 2), Number(name, 0, 3)};
        const int across = Number(name, 0), down = count == 2 ? Number(name, 0, 1) : across;
        return {across, down, across, down};
    }
};

bool LookWriter::IsAppearance(std::string_view property) {
    return std::ranges::find(kAppearance, property, &Appearance::name) != std::end(kAppearance);
}

// Checks the whole look, with all its states, whenever it is asked for. The code that merges
// states can therefore rely on known names, and a mistake in a look that nothing uses goes
// unnoticed.
const Statement& LookWriter::FindLook(const std::string& name, const Place& place) const {
    const auto found = definitions_.looks.find(name);
    if (found == definitions_.looks.end())
        throw SourceError(place, "there is no look '" + name + "'");
    const Statement& look = found->second;
    std::ranges::for_each(look.properties, ExpectAppearance);
    for (const Statement& line : look.children) {
        for (const Word& word : line.words)
            if (std::ranges::find(kStates, word.text) == std::end(kStates))
                throw SourceError(line.place, "there is no state '" + word.text + "'");
        std::ranges::for_each(line.properties, ExpectAppearance);
        if (!line.children.empty())
            throw SourceError(line.children[0].place, "nothing can stand below a state");
    }
    return look;
}

// Text and entries are written at once, in the order in which they stand. The look and everything
// else wait until the end, because each picture needs all of them together.
std::string LookWriter::Write(const ElementKind& kind, const std::vector<const Property*>& appearance) {
    std::string markup;
    const Statement* look = nullptr;
    std::vector<const Property*> own;
    for (const Property* property : appearance) {
        if (property->values.empty())
            throw SourceError(property->place, "'" + property->name + "' has no value");
        ExpectAppearance(*property);
        const Word& value = property->values[0];
        if (property->name == "look") {
            look = &FindLook(value.text, property->place);
        } else if (property->name == "entries") {
            // Menus keep these for their entries, whose texts they put in.
            const Property empty = {"text", {{"", true}}, property->place};
            // The empty text in quotes makes AddContent add a text layer, with font, colour and
            // alignment, for the menu to fill. It also means that a look for entries needs a font.
            markup += WriteFaces(MenuFaces(), &FindLook(value.text, property->place), {&empty});
        } else if (property->name == "text" && !kind.textTag.empty()) {
            const int text =
                value.quoted ? file_.UseLiteral(value.text) : file_.UseText(value.text, property->place);
            markup += std::string(kind.textTag) + "{" + MarkupInteger(text) + "}";
        } else {
            // A text also ends up here when the kind has no tag for it; it then becomes part of
            // the picture.
            own.push_back(property);
        }
    }
    // A look or property of its own came from the list, so the list has a first element here.
    if ((look || !own.empty()) && kind.faces.empty())
        throw SourceError(appearance.front()->place,
                          "a '" + std::string(kind.tag) + "' shows nothing of its own");
    return look || !own.empty() ? markup + WriteFaces(kind.faces, look, own) : markup;
}

// A picture is written for every state that the look says something about; the controls find another one for
// the rest.
std::string LookWriter::WriteFaces(std::span<const Face> faces, const Statement* look,
                                   const std::vector<const Property*>& own) {
    // What counts, from weakest to strongest: the look's general properties, the element's own,
    // the look's lines for states, and icon-checked. A hover fill in the look therefore still
    // shows on an element that has a fill of its own.
    std::string markup;
    for (const Face& face : faces) {
        const std::vector<std::string> words = SplitWords(face.state);
        State state;
        bool isNeeded = face.state == "normal";
        if (look) {
            state.place = look->place;
            for (const Property& property : look->properties)
                state.properties[property.name] = &property;
        }
        for (const Property* property : own) {
            state.place = property->place;
            state.properties[property->name] = property;
        }
        // The general states first, then what holds for several of them together.
        for (size_t count = 1; look && count <= words.size(); count++)
            for (const std::string& first : words)
                for (const Statement& line : look->children) {
                    // The loop over the words makes lines with one state apply in the order of the
                    // face's words, not in that of the look. For the state "checked hover", the
                    // line for checked comes first, the one for hover replaces what both set, and
                    // a line for the two together has the last word.
                    if (line.words.size() != count || line.Keyword() != first ||
                        !std::ranges::all_of(line.words,
                                             [&](const Word& word) { return Contains(words, word.text); }))
                        continue;
                    for (const Property& property : line.properties)
                        state.properties[property.name] = &property;
                    // A line calls for a picture only if it names the last word of the face's
                    // state. A line for checked alone changes what "checked hover" would show, but
                    // doesn't cause it to be written.
                    isNeeded |= std::ranges::any_of(
                        line.words, [&](const Word& word) { return word.text == words.back(); });
                }
        // Comes after the state lines, so it replaces an icon from these too. It looks for the
        // property and not for a value, so "icon-checked: none" takes the icon away. Every checked
        // face has to be written then, whether or not the look has a line for it.
        if (const Property* icon = state.Find("icon-checked"); icon && Contains(words, "checked")) {
            state.properties["icon"] = icon;
            isNeeded = true;
        }
        if (isNeeded)
            markup += std::string(face.tag) + "{" + MarkupInteger(AddState(state)) + "}";
    }
    return markup;
}

// The first value is the look, the second an icon that replaces the look's own. Only the general
// properties count here; lines for states are left out.
int LookWriter::UseLook(const Property& property) {
    if (property.values.empty())
        throw SourceError(property.place, "'" + property.name + "' has no value");
    const Statement& look = FindLook(property.values[0].text, property.place);
    State state;
    state.place = property.place;
    for (const Property& part : look.properties)
        state.properties[part.name] = &part;
    // Stands outside the condition because the state keeps its address until AddState is done.
    Property icon = {"icon", {}, property.place};
    if (property.values.size() > 1) {
        icon.values = {property.values[1]};
        state.properties["icon"] = &icon;
    }
    return AddState(state);
}

// The box goes in before icon and text, which belong on top of it.
int LookWriter::AddState(const State& state) {
    std::vector<Layer> layers;
    AddBox(state, layers);
    AddContent(state, layers);
    // A state without a picture would show that of another one.
    if (layers.empty())
        layers.push_back({AddFill(file_, {0, 0, 0, 0})});
    return AddImageSet(file_, layers);
}

// ---- The box

void LookWriter::AddBox(const State& state, std::vector<Layer>& layers) {
    const Margins inset = state.Sides("inset");
    // A drawing takes the place of the whole box: fill, outline, ring, shadow and top line are not
    // looked at then.
    if (state.Has("draw")) {
        // One value makes a square, so "draw-size: 16" is 16 by 16. At least one pixel is kept in
        // each direction, so that a picture is never empty.
        const int width = std::max(state.Number("draw-size", 24), 1),
                  height = std::max(state.Number("draw-size", width, 1), 1);
        const Color ink = state.Has("ink") ? state.ColorAt(definitions_, "ink") : Color();
        const auto paint = [&](int density) {
            QImage picture = NewPicture(width * density, height * density);
            Draw(picture, definitions_, state.Find("draw")->values, density, {ink}, state.PlaceOf("draw"));
            return picture;
        };
        layers.push_back({AddPicture(file_, paint), inset});
        return;
    }
    const bool hasFill = state.Has("fill"), hasOutline = state.Has("outline"), hasRing = state.Has("ring"),
               hasShadow = state.Has("shadow"), hasTopLine = state.Has("top-line");
    // Corners or a band alone draw nothing, as they only shape what the others paint.
    if (!hasFill && !hasOutline && !hasRing && !hasShadow && !hasTopLine)
        return;
    const Color fill = hasFill ? state.ColorAt(definitions_, "fill") : Color{0, 0, 0, 0};
    const bool hasGradient = hasFill && state.Value("fill", 1).text == "to";
    const int corners = state.Number("corners", 0), band = state.Number("band", 0);
    // A plain area needs no picture that stretches. Anything that gives it a shape or a second
    // colour does.
    if (!hasOutline && !hasRing && !hasShadow && !hasTopLine && !hasGradient && !corners && !band) {
        layers.push_back({AddFill(file_, fill), inset});
        return;
    }

    // shadow: black 40% 6        ring: ink 2
    const int shadow = hasShadow ? state.Number("shadow", 0, 2) : 0;
    if (hasShadow && !shadow)
        throw SourceError(state.PlaceOf("shadow"), "expected: shadow: colour percentage width");
    const int outline = hasOutline ? state.Number("outline", 1, 1) : 0;
    // How far the ring stands inside the edge of the box. The ring is one pixel wide, so the
    // margin below has to reach one further.
    const int ringAt = hasRing ? state.Number("ring", 0, 1) : 0;
    // The part on each side that must not stretch. With a shadow of 6, corners of 4 and an outline
    // of 1 it is 6 + 4 = 10, which makes the picture 21 by 21 with one pixel in the middle to
    // stretch. A gradient makes it 44 high, to have rows for its steps.
    const int margin = shadow + std::max({corners, outline, hasRing ? ringAt + 1 : 0, hasTopLine ? 1 : 0});
    constexpr int kGradientHeight = 24;
    Margins margins = {margin, margin, margin, margin};
    int width = 2 * margin + 1, height = 2 * margin + (hasGradient ? kGradientHeight : 1);
    // The box stands in from the edges by the width of the shadow, which needs that room around
    // it.
    Box box = {double(shadow), double(shadow), double(shadow), double(shadow), double(corners)};
    // "band: 4" makes the picture 6 high and leaves the first and last row free, so the stripe has
    // 4 rows between them. With "wide" the same is done to the columns.
    if (band) {
        // Free pixels beside the stripe, which repeat up to the edges.
        if (state.Value("band", 1).text == "wide") {
            width = band + 2;
            margins.left = margins.right = 0;
            box.left = box.right = 1;
        } else {
            height = band + 2;
            margins.top = margins.bottom = 0;
            box.top = box.bottom = 1;
        }
    }
    const auto paint = [&](int density) {
        QImage picture = NewPicture(width * density, height * density);
        const auto inside = [&](int by) {
            // Moves every side in and makes the corners smaller by the same amount, so that a ring
            // runs parallel to the edge. Corners of 4 moved in by 2 have a radius of 2, or 4 at a
            // density of 2.
            return Box{(box.left + by) * density, (box.top + by) * density, (box.right + by) * density,
                       (box.bottom + by) * density, std::max(box.corners - by, 0.0) * density};
        };
        // The order matters from here on, as each step paints over the ones before: the shadow
        // lies at the bottom and the top line above everything.
        if (hasShadow)
            ShadeBox(picture, inside(0), state.ColorAt(definitions_, "shadow"), shadow * density);
        if (hasFill)
            FillBox(picture, inside(0), fill, hasGradient ? state.ColorAt(definitions_, "fill", 2) : fill);
        if (hasOutline)
            OutlineBox(picture, inside(0), state.ColorAt(definitions_, "outline"), outline * density);
        if (hasRing)
            OutlineBox(picture, inside(ringAt), state.ColorAt(definitions_, "ring"), density);
        // The distance from the bottom leaves just one row free to paint. With a height of 21 and
        // a density of 2, 40 of the 42 rows are left out.
        if (hasTopLine)
            FillBox(picture, {0, 0, 0, (height - 1.0) * density}, state.ColorAt(definitions_, "top-line"));
        return picture;
    };
    layers.push_back({AddStretching(file_, paint, margins), inset});
}

// ---- Icon and text

int LookWriter::AddIcon(const State& state, const std::string& name, int size) {
    const auto icon = definitions_.icons.find(name);
    if (icon == definitions_.icons.end())
        throw SourceError(state.PlaceOf("icon"), "there is no icon '" + name + "'");
    // An ink for the icon alone comes first, then the one it shares with the text, then the colour
    // named "text".
    const char* ink = state.Has("icon-ink") ? "icon-ink" : "ink";
    const Color color =
        state.Has(ink) ? state.ColorAt(definitions_, ink) : definitions_.FindColor({"text"}, state.place);
    // Leaves out the word "icon" and the name, so "icon dot  dot 12,12 5" is drawn from "dot 12,12
    // 5".
    const std::vector<Word> words(icon->second.words.begin() + 2, icon->second.words.end());
    return AddPicture(file_, [&](int density) {
        QImage picture = NewPicture(size * density, size * density);
        // The scale brings the grid to the size wanted: 20 pixels at a density of 2 give 40 / 24,
        // which puts the point 12,12 at 20,20, the middle of the picture.
        Draw(picture, definitions_, words, size * density / kIconGrid, {color}, icon->second.place);
        return picture;
    });
}

void LookWriter::AddContent(const State& state, std::vector<Layer>& layers) {
    const Word text = state.Value("text"), icon = state.Value("icon");
    const bool hasText = state.Has("text"), hasIcon = !icon.text.empty();
    // One value for the sides holds for both.
    const int left = state.Number("side", 0), right = state.Number("side", left, 1);
    const int over = state.Number("over", 0), between = state.Number("between", 8),
              iconSize = std::max(state.Number("icon-size", 20), 1);
    // Without a word about it, an icon stands left of a text, or in the middle when it is alone.
    const std::string iconAt = state.Has("icon-at") ? state.Value("icon-at").text
                               : hasText            ? "left"
                                                    : "middle";
    if (!Contains({"left", "right", "above", "middle"}, iconAt))
        throw SourceError(state.PlaceOf("icon-at"), "icons stand left, right, above or in the middle");

    // The text gives way to the icon on the side where that stands. With a side of 10, an icon of
    // 20 and 8 between them, the text starts at 38. An icon in the middle takes no room from it.
    Margins textInsets = {left, over, right, over};
    if (hasIcon) {
        Layer layer = {AddIcon(state, icon.text, iconSize)};
        const int taken = iconSize + between;
        if (iconAt == "left") {
            layer.insets.left = left;
            layer.across = Align::kStart;
            textInsets.left += taken;
        } else if (iconAt == "right") {
            layer.insets.right = right;
            layer.across = Align::kEnd;
            textInsets.right += taken;
        } else if (iconAt == "above") {
            layer.insets.top = over;
            layer.down = Align::kStart;
            textInsets.top += taken;
        }
        layers.push_back(layer);
    }
    // Leaves before the font is looked up, so a look that shows no text works without a font named
    // "body".
    if (!hasText)
        return;

    Align across = Align::kCentre, down = Align::kCentre;
    // The two words may come in either order, since each one tells by itself which direction it is
    // for. "centre" changes nothing, as both directions start there.
    for (size_t i = 0; i < 2; i++) {
        const std::string word = state.Value("text-align", i).text;
        if (word == "left" || word == "right")
            across = word == "left" ? Align::kStart : Align::kEnd;
        else if (word == "top" || word == "bottom")
            down = word == "top" ? Align::kStart : Align::kEnd;
        else if (!word.empty() && word != "centre")
            throw SourceError(state.PlaceOf("text-align"), "texts stand left, right, centre, top or bottom");
    }
    const std::string fontName = state.Has("font") ? state.Value("font").text : "body";
    const auto font = definitions_.fonts.find(fontName);
    if (font == definitions_.fonts.end())
        throw SourceError(state.PlaceOf("font"), "there is no font '" + fontName + "'");
    // The lines of a text stand as the text does. Fonts count left, right, centre.
    const int lines = across == Align::kStart ? 0 : across == Align::kEnd ? 1 : 2;
    const Color color =
        state.Has("ink") ? state.ColorAt(definitions_, "ink") : definitions_.FindColor({"text"}, state.place);
    // In quotes it is the text itself, otherwise the name of one that is defined in the sources.
    const int number =
        text.quoted ? file_.UseLiteral(text.text) : file_.UseText(text.text, state.PlaceOf("text"));
    layers.push_back(
        {AddText(file_, number, file_.UseFont(font->second, lines), color), textInsets, across, down});
}
