/*
 * Leads to the pages that put pictures in order and reads back what they show. The readers share
 * PanelsOf, which finds the panels in sight and sorts them line by line, so places, names and the
 * current picture come in the same order. WaitForOrder goes further and compares the names on the
 * screen with the pictures held by the stitch session.
 */
#include "app/journeys/harness/album_steps.h"

#include "app/journeys/harness/the_panorama.h"
#include "app/shell/windows/application.h"
#include "app/workflow/bridge/grid_order.h"
#include "app/workflow/bridge/stitch_bridge.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "skin/engine/engine.h"

#include <gtest/gtest.h>

namespace {

constexpr size_t kPlacesInGridLine = 4;

void WaitForAlbum() {
    WaitFor("the album", [] { return IsWindowEnabled(MainFrameWindow()) && IsShown("albumtable"); });
    Settle();
}

std::vector<ZelObject> PanelsOf(const char* album) {
    std::vector<ZelObject> panels = FindAllShown("PanelThumb", Control(album));
    // Panels scrolled out of sight still exist, but don't overlap the album.
    std::erase_if(
        panels, [&](ZelObject panel) { return IsEmpty(Intersect(PlaceOf(panel), PlaceOf(Control(album)))); });
    // Sorted by the lower edge, then from the left: panels of one line may differ in height, but
    // have to end at the same level.
    std::ranges::sort(panels, {},
                      [](ZelObject panel) { return std::pair(PlaceOf(panel).bottom, PlaceOf(panel).left); });
    return panels;
}

// A tip begins with "Name: row-1.jpg".
std::string NameOf(ZelObject panel) {
    const ZelObject text = Send(FindAllShown("Warning", panel).at(0), kElementGetTooltip);
    const std::string tip = TextOf(text);
    const std::string line = tip.substr(0, tip.find('\n'));
    // What follows the last blank of the first line is the file, so its name must not contain
    // blanks. With an empty tip rfind gives npos, and npos + 1 is 0, so the name is empty too.
    return std::filesystem::path(line.substr(line.rfind(' ') + 1)).stem();
}

} // namespace

void OpenAlbum(const std::string& picture, const char* arrangement) {
    ChooseSeries(picture);
    Click(arrangement);
    WaitFor("the chosen pictures", [] { return IsEnabled("butn_next"); });
    Press("Return");
    WaitForAlbum();
}

std::vector<RECT> AlbumPlaces(const char* album) {
    std::vector<RECT> places;
    std::ranges::transform(PanelsOf(album), std::back_inserter(places), PlaceOf);
    return places;
}

std::vector<std::string> AlbumNames(const char* album) {
    std::vector<std::string> names;
    std::ranges::transform(PanelsOf(album), std::back_inserter(names), NameOf);
    return names;
}

void WaitForOrder(const std::vector<std::string>& names) {
    WaitForAlbum();
    WaitFor("the order " + testing::PrintToString(names) + " in place of " +
                testing::PrintToString(AlbumNames()),
            [&] { return AlbumNames() == names; });
    const PageSlot page = MainView().CurrentPage();
    std::vector<std::string> wanted = names, held;
    // The session's order differs from the screen's by rows, whose length depends on the page.
    // Free places help to fill the rows, so they may be erased only afterwards.
    TurnRowsOver(wanted, page == kPageTileAlbum       ? kPlacesInGridLine
                         : page == kPageAlbumVertical ? 1
                                                      : names.size());
    std::erase(wanted, "");
    for (int32_t i = 0; i < ThePanorama().StitchSession().PictureCount(); i++)
        held.push_back(ToHostPath(ThePanorama().StitchSession().GetPath(i)).stem());
    EXPECT_EQ(held, wanted);
}

// Several marked pictures would give their names run together, which equals no single name; none
// gives an empty string.
std::string CurrentInAlbum(const char* album) {
    std::string names;
    for (const ZelObject panel : PanelsOf(album))
        if (!FindAllShown("Current", panel).empty())
            names += NameOf(panel);
    return names;
}

void GoBackToAlbum() {
    Click("butn_back");
    AnswerMessage(kStringSaveChanges, "butn_no");
    WaitForAlbum();
}
