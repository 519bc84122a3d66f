/*
 * Holds the fixed vocabulary of the layout language: which properties exist, which states an
 * element can show, and the four-letter tags that stand for them. The lookups compare whole names
 * with these tables and answer a pointer into them, which stays valid as long as the program runs,
 * or null for an unknown name. Property kinds, element kinds and property holders are separate
 * tables, so a tag is looked up apart in each of them.
 */
#include "skin/compiler/vocabulary.h"

#include <algorithm>

namespace {

using enum ValueType;

// A row gives the name in sources, the tag, the type of the value and, for some integers, words
// that stand for numbers. An empty name means that only the tag can be used. Words belong to their
// own row: "centre" is 0 for "across" but 2 for "edit-align", and "right" is 2 for one and 3 for
// the other. The values for ctrl, alt and shift are separate bits, so a sum such as 2 + 8 = 10
// still tells which keys are meant.
constexpr PropertyKind kProperties[] = {
    // Elements
    {"visible", "visi", kInteger},
    {"enabled", "enab", kInteger},
    {"least", "minf", kPair},
    {"most", "maxf", kPair},
    {"at", "orig", kPair},
    {"place", "posi", kInteger, "centre=0 start=1 end=2"},
    {"rank", "pror", kInteger},
    {"lines", "lnbk", kInteger, "one=1 unwrapped=2 wrapped=3"},
    {"cut", "abbr", kInteger},
    {"focus", "cfoc", kInteger},
    {"tabs", "fcgp", kText},
    {"tip", "tips", kText},
    {"cursor", "curs", kText},
    {"key", "cmdk", kInteger},
    {"key-with", "cmdm", kInteger, "ctrl=2 alt=4 shift=8"},
    {"tip-is-linked", "evui", kInteger},
    {"id", "ptid", kInteger},
    // Containers
    {"flow", "lymd", kInteger, "down=0 right=1 wrap=3"},
    {"gap", "spac", kPair},
    {"pad", "bord", kRectangle},
    {"groups", "algn", kPair},
    {"look-covers", "bgmd", kInteger, "all=0 inside=1 children=2"},
    {"layout-ends", "dttp", kInteger},
    {"across", "halg", kInteger, "centre=0 left=1 right=2"},
    {"down", "valg", kInteger, "centre=0 top=1 bottom=2"},
    {"length", "x", kInteger},
    // Focus groups, buttons and their groups, tabs
    {"first", "defe", kText},
    {"moves-with", "skey", kInteger, "tab=9"},
    {"checked", "chkd", kInteger},
    {"chosen", "rgsd", kInteger},
    {"pages", "lnkc", kText},
    {"group", "lnkg", kText},
    {"fade", "anim", kInteger},
    {"fade-time", "timl", kInteger},
    {"snap-across", "hext", kInteger},
    {"snap-down", "vext", kInteger},
    {"", "drct", kInteger},
    // Lists, albums, combo boxes
    {"many", "msel", kInteger},
    {"line-tips", "stip", kInteger},
    {"bar", "sscr", kInteger},
    {"sorted", "sort", kInteger, "no=0 up=1 down=2"},
    {"line-layouts", "cels", kName},
    {"cell-width", "thmw", kInteger},
    {"cell-height", "thmh", kInteger},
    {"least-across", "minl", kInteger},
    {"most-across", "maxl", kInteger},
    {"fills-line", "isav", kInteger},
    {"cell-layout", "taui", kName},
    {"ignores-keys", "igka", kInteger},
    {"drags", "bsdd", kInteger},
    {"marquee", "bmrq", kInteger},
    {"marquee-scrolls", "bscl", kInteger},
    {"", "xpmd", kInteger},
    {"", "ultm", kInteger},
    {"cell-margins", "ltmg", kRectangle},
    {"", "tscm", kInteger},
    {"bar-across", "hssm", kInteger, "never=0 always=1 needed=2"},
    {"bar-down", "vssm", kInteger, "never=0 always=1 needed=2"},
    {"most-lines", "maxc", kInteger},
    {"opens-over", "posp", kInteger},
    {"list-width", "lmiw", kInteger},
    {"list-layout", "laui", kName},
    // Edit fields
    {"scrolls-across", "ahsl", kInteger},
    {"scrolls-down", "avsl", kInteger},
    {"", "whsl", kInteger},
    {"", "wvsl", kInteger},
    {"many-lines", "mtln", kInteger},
    {"takes-enter", "wnrt", kInteger},
    {"password", "pswd", kInteger},
    {"read-only", "rdly", kInteger},
    {"digits", "numb", kInteger},
    {"", "oemc", kInteger},
    {"edit-align", "talg", kInteger, "left=0 centre=2 right=3"},
    {"letters", "cstp", kInteger, "typed=0 small=1 capital=2"},
    {"most-letters", "lmit", kInteger},
    {"ground", "nbcr", kColor},
    {"ground-read-only", "rbcr", kColor},
    {"ground-disabled", "dbcr", kColor},
    // Splitters, folder trees, picture views
    {"live", "rlmd", kInteger},
    {"tree-buttons", "hbtn", kInteger},
    {"tree-lines", "hlin", kInteger},
    {"renames", "edlb", kInteger},
    {"never-drags", "nodd", kInteger},
    {"keeps-selection", "swsl", kInteger},
    {"check-boxes", "ckbx", kInteger},
    {"follows-pointer", "tksl", kInteger},
    {"opens-one", "siex", kInteger},
    {"whole-rows", "frsl", kInteger},
    {"mode", "mode", kInteger},
    {"", "path", kName},
    {"", "zoom", kPair},
    {"", "tran", kInteger},
    // Menus
    {"text-gap", "tesp", kInteger},
    {"key-ink", "keyc", kColor},
    {"title", "titl", kText},
    {"help", "mdes", kText},
    {"ticked", "ched", kInteger},
    {"is-line", "isse", kInteger},
    {"is-check", "isch", kInteger},
    {"", "eaui", kInteger},
    {"shortcut", "shtk", kInteger},
    {"shortcut-with", "shtm", kInteger, "ctrl=2 alt=4 shift=8"},
    {"label", "ckmu", kText},
    {"line-look", "sepa", kLook},
    {"arrow", "shar", kLook},
    {"arrow-hover", "sha2", kLook},
    {"up-look", "upno", kLook},
    {"up-look-disabled", "upds", kLook},
    {"down-look", "dnno", kLook},
    {"down-look-disabled", "dnds", kLook},
    // Animations and what they fade
    {"rate", "rate", kInteger},
    {"repeat", "rept", kInteger},
    {"time", "dist", kInteger},
    {"restarts", "rest", kInteger},
    {"finishes", "sted", kInteger},
    {"keyframe-time", "kytm", kInteger},
    {"from", "csrc", kName},
    {"to", "cdst", kName},
    {"part", "raio", kInteger},
    {"controls", "ctrl", kName},
    {"from-face", "sbgn", kInteger},
    {"to-face", "send", kInteger},
    {"", "tgmd", kInteger, "state=1 change=2 event=3 animation=4"},
    {"", "tgfm", kInteger},
    {"", "tgen", kInteger},
    {"", "tgto", kInteger},
    {"", "tgrv", kInteger},
    {"", "pt1x", kInteger},
    {"", "pt1y", kInteger},
    {"", "pt2x", kInteger},
    {"", "pt2y", kInteger},
    // Aliases
    {"stands-for", "nori", kName},
};

// None of these tags is an element kind or a property, so the other two lookups answer null for
// them and HoldsProperties has to be asked.
constexpr std::string_view kHolders[] = {"trig", "strg", "cvpt", "fram", "kyfm"};

// A face pairs a tag with the words that name the state. The normal state comes first in this
// table and in those below.
constexpr Face kPlain[] = {{"norm", "normal"}, {"disa", "disabled"}};
// Focus is told apart only for the normal and the hover state; there is no pressed state with
// focus.
constexpr Face kButton[] = {{"norm", "normal"},   {"roll", "hover"},   {"push", "pressed"},
                            {"disa", "disabled"}, {"nmfc", "focused"}, {"rlfc", "hover focused"}};
// Six unchecked states, then the same six checked ones in the same order. The tags of a pair
// differ only in the first letter, such as "urol" and "crol".
constexpr Face kCheckBox[] = {
    {"unor", "normal"},           {"urol", "hover"},           {"upsh", "pressed"},
    {"ugrd", "disabled"},         {"unrf", "focused"},         {"urlf", "hover focused"},
    {"cnor", "checked"},          {"crol", "checked hover"},   {"cpsh", "checked pressed"},
    {"cgrd", "checked disabled"}, {"cnrf", "checked focused"}, {"crlf", "checked hover focused"}};
// Not as even as the check box: the checked half has no hover state, with or without focus. Both
// disabled states have tags of their own, "gdof" and "gdon".
constexpr Face kRadioButton[] = {{"norm", "normal"},           {"roll", "hover"},
                                 {"push", "pressed"},          {"gdof", "disabled"},
                                 {"nmfc", "focused"},          {"rlfc", "hover focused"},
                                 {"nmon", "checked"},          {"phon", "checked pressed"},
                                 {"gdon", "checked disabled"}, {"nofc", "checked focused"}};
// "push" means checked here, while the same tag means pressed for a button. A tag therefore has a
// meaning only together with the table of its element.
constexpr Face kCell[] = {{"norm", "normal"},   {"roll", "hover"},   {"push", "checked"},
                          {"disa", "disabled"}, {"nmfc", "focused"}, {"phfc", "checked focused"}};
// Mixes two sets of tags: normal and checked use "norm" and "push" as a cell does, but hover and
// focus use the tags of a check box. There is no pressed state and no disabled one that is
// checked.
constexpr Face kTab[] = {
    {"norm", "normal"},        {"urol", "hover"},           {"disa", "disabled"},
    {"push", "checked"},       {"crol", "checked hover"},   {"unrf", "focused"},
    {"urlf", "hover focused"}, {"cnrf", "checked focused"}, {"crlf", "checked hover focused"}};
constexpr Face kTextField[] = {{"norm", "normal"}, {"nmfc", "focused"}, {"disa", "disabled"}};
// Unlike the text field above, this one has a read-only state in place of the focused one.
constexpr Face kEditField[] = {{"norm", "normal"}, {"rdos", "read-only"}, {"disa", "disabled"}};
constexpr Face kSplitter[] = {{"norm", "normal"}, {"roll", "hover"}, {"disa", "disabled"}};
// No element kind refers to this table; it is reached through MenuFaces alone. It names the same
// seven states as kMenuEntry, so a state added to one is unknown to the other until it is added
// there too.
constexpr Face kMenu[] = {{"itno", "normal"},         {"itnr", "hover"},   {"itdi", "disabled"},
                          {"itdr", "disabled hover"}, {"itch", "checked"}, {"itcr", "checked hover"},
                          {"itpd", "pressed"}};
// Hover, checked hover, disabled hover and pressed share their tags with kMenu. Normal, disabled
// and checked do not: "chec" here is "itch" there.
constexpr Face kMenuEntry[] = {{"norm", "normal"},         {"itnr", "hover"},   {"disa", "disabled"},
                               {"itdr", "disabled hover"}, {"chec", "checked"}, {"itcr", "checked hover"},
                               {"itpd", "pressed"}};

// Empty faces mark an element without states of its own, such as "spac" or "tabg". The faces refer
// to the tables above, so those have to live as long as this one. Only "mece" fills the third
// column, with the tag of the "title" property. "spac" is also the tag of the property "gap",
// which does no harm, as elements and properties are looked up apart.
constexpr ElementKind kElementKinds[] = {
    {"elem", {}},           {"cata", kPlain},  {"ocat", {}},
    {"focg", kPlain},       {"spac", {}},      {"anmt", {}},
    {"pamt", {}},           {"fset", {}},      {"stet", {}},
    {"view", kPlain},       {"butn", kButton}, {"chck", kCheckBox},
    {"rado", kRadioButton}, {"radg", kPlain},  {"thum", kButton},
    {"scrl", kPlain},       {"swpl", kPlain},  {"cell", kCell},
    {"list", kPlain},       {"tabi", kTab},    {"tabg", {}},
    {"tabl", kPlain},       {"albm", kPlain},  {"scpn", kPlain},
    {"alis", {}},           {"comb", kPlain},  {"ctxt", kTextField},
    {"sedt", kEditField},   {"cdfa", kPlain},  {"slba", kPlain},
    {"ckme", kCheckBox},    {"meba", kPlain},  {"mece", kMenuEntry, "titl"},
    {"mbtn", kButton},      {"irct", kPlain},  {"splt", kSplitter},
    {"imgc", kPlain},       {"pict", kPlain},  {"trec", kPlain},
    {"trev", kPlain},       {"plcb", kPlain},  {"drmv", kPlain},
    {"drrz", kButton},
};

} // namespace

// Takes the name or the tag, so "gap" and "spac" find the same row. The first match counts, so a
// new name must not repeat the name or tag of a row above it.
const PropertyKind* FindProperty(std::string_view name) {
    const auto* found = std::ranges::find_if(kProperties, [&](const PropertyKind& kind) {
        // Without this check an empty name would match the first row that has none, "drct".
        return !name.empty() && (kind.name == name || kind.tag == name);
    });
    return found == std::end(kProperties) ? nullptr : found;
}

bool HoldsProperties(std::string_view tag) {
    return std::ranges::find(kHolders, tag) != std::end(kHolders);
}

// The span refers to a table that lives as long as the program, so callers may keep it.
std::span<const Face> MenuFaces() {
    return kMenu;
}

// Compares the tag exactly, with upper and lower case told apart. No row has an empty tag, so an
// empty one answers null without a check like that in FindProperty.
const ElementKind* FindElementKind(std::string_view tag) {
    const auto* found = std::ranges::find(kElementKinds, tag, &ElementKind::tag);
    return found == std::end(kElementKinds) ? nullptr : found;
}
