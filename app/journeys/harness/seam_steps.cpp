/*
 * Works the pages for corrections with real clicks, and takes the places to click from the data of
 * the pages themselves. Seam lines and marks give pixels of a picture, OnScreen turns these into
 * places on the screen, and the mouse steps use the result. The seam lines are read from the
 * fine-tune page, but the marks from the current page, so OpenOverlap has to come before
 * ShownMarks.
 */
#include "app/journeys/harness/seam_steps.h"

#include "app/journeys/harness/the_panorama.h"
#include "app/shell/base/display_scale.h"
#include "app/workflow/seams/adjust_page.h"
#include "app/workflow/seams/fine_tune_page.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <algorithm>

void OpenCorrections() {
    Click("butn_finetune");
    WaitForPage(MainView().FineTunePage());
}

const std::vector<SeamLine>& SeamLines() {
    return MainView().GetPage<CFineTunePage>(MainView().FineTunePage())->Overlay().lines;
}

POINT OnScreen(POINT pixel, const char* control) {
    // The message converts the pixel in place; the parameter is a copy, so the caller's point
    // stays as it was.
    Send(Control<kClassImageControl>(control), kImageControlPictureToView, 1, &pixel);
    const RECT place = PlaceOf(Control(control));
    return {place.left + pixel.x, place.top + pixel.y};
}

void OpenOverlap(size_t overlap, PageSlot page) {
    const RECT area = SeamLines().at(overlap).Overlap();
    POINT point = MiddleOf(area);
    // Where overlaps cross, the middle may lie in several of them and the click could open another
    // one. Then a point near the left edge is taken: for an overlap from x 100 to 600 that is 200
    // instead of 350.
    const auto holdsPoint = [&](const SeamLine& line) { return Contains(line.Overlap(), point); };
    if (std::ranges::count_if(SeamLines(), holdsPoint) > 1)
        point.x = area.left + WidthOf(area) / 5;
    Click(OnScreen(point));
    WaitForPage(page);
}

MarkedPair ShownMarks() {
    return MainView().GetPage<CAdjustPage>(MainView().CurrentPage())->GetMarks();
}

POINT HandleOfMark(int side, int mark) {
    const POINT tip =
        OnScreen(ShownMarks()[side].marks[mark], side ? "imgc_imagcontrol2" : "imgc_imagcontrol1");
    return {tip.x + Scaled(6), tip.y + Scaled(6)};
}

POINT BesideSeam(size_t overlap, double share) {
    const SeamLine& line = SeamLines().at(overlap);
    const RECT area = line.Overlap();
    // The share must stay below 1, since at() throws past the end: 0.5 of 1000 points is index
    // 500, 1.0 would be index 1000.
    POINT point = line.Course().at(static_cast<size_t>(share * static_cast<double>(line.Course().size())));
    // Stepping a fifth towards the middle leaves the seam without leaving the overlap: between x
    // 100 and 600, a seam at 300 gives 400, and one at 500 also gives 400.
    const POINT middle = MiddleOf(area);
    if (ThePanorama().GetStitchMode() == StitchMode::kVertical)
        point.y += (point.y < middle.y ? 1 : -1) * HeightOf(area) / 5;
    else
        point.x += (point.x < middle.x ? 1 : -1) * WidthOf(area) / 5;
    return OnScreen(point);
}

void WaitForSeamPoints(size_t overlap, size_t count) {
    WaitFor("a seam through " + std::to_string(count) + " points", [&] {
        // Looked up anew at each check, because the program runs between checks and may change its
        // lines.
        const SeamLine& line = SeamLines().at(overlap);
        const auto isOnSeam = [&](POINT point) { return line.RunsThrough(point); };
        return line.Edits().points.size() == count && std::ranges::all_of(line.Edits().points, isOnSeam);
    });
    WaitForPage(MainView().FineTunePage());
}
