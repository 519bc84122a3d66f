// Private: asks keypoints how pictures overlap, and in which arrangement: a row, a column, or a grid.
#pragma once

#include "stitch/align/lookalikes.h"
#include "stitch/session/session.h"

#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

// The level at which keypoints are looked for: the first at which the smallest picture is small enough.
int ChooseKeypointLevel(const StitchSession& session);

// The pictures by their index, in the order of the list.
std::vector<int> AllPictures(const StitchSession& session);

struct Arrangement {
    std::vector<int> pictures; // row by row, by their index in the list as it stands
    int columns = 0;
    int links = 1;              // between neighbours
    int confirmed = 0;          // of these, by keypoints
    int elsewhere = 0;          // where keypoints say so
    int backward = 0;           // of the confirmed ones, between pictures that show nearly the same
    bool holdsTogether = false; // by the confirmed ones
    bool isSteep = false;       // a row that leads farther up or down than to the right

    double Doubt() const { return links > 0 ? 1 - double(confirmed) / links : 0; }
};

class OverlapWitness {
public:
    OverlapWitness(StitchSession& session, int level) : session_(session), level_(level) {}

    // Finds the keypoints of these pictures, which all other calls name by their index in the list.
    void Look(const std::vector<int>& pictures, ProgressBand band);

    // From one picture to another.
    struct Step {
        size_t witnesses = 0; // none: they share nothing
        PlanePoint shift;     // in widths and heights, between their centres: one may have been cropped

        Step Back() const { return {witnesses, {-shift.x, -shift.y}}; }
    };
    Step StepBetween(int first, int second);

    // Whether the second picture lies to the right of the first one, or below it, and shares a part with it.
    // How far it may stray from that side depends on the way to it, unless it is given, in widths or heights.
    bool AreNeighbours(int first, int second, bool toRight, std::optional<double> mostStray = {});

    // By how many widths the second picture lies to the right of the first one, when they share a part.
    std::optional<double> ShiftTo(int first, int second);

    // Fills in what keypoints say of an arrangement. Loosely, a single row may go up and down in small
    // steps, as by hand, and the rows of a grid may be staggered however close they lie.
    Arrangement Judge(Arrangement arrangement, bool isLoose = false);

    // Finds where keypoints put each picture.
    void FindPlaces(ProgressBand band);
    // The pictures as they lie there, in lines of so many.
    Arrangement LineUp(int columns) { return LineUp(AllPictures(session_), columns, false); }
    Arrangement LineUp(std::vector<int> pictures, int columns, bool isLoose);

private:
    // Puts them into the order that leads from the leftmost one each time to the nearest.
    void Follow(std::vector<int>& pictures) const;
    // Whether a single row leads on more than up and down, or the lines of a grid lie farther apart than the
    // pictures of one. Else it is a part of another arrangement.
    bool LieClearly(const std::vector<int>& pictures, int columns) const;

    StitchSession& session_;
    const int level_;
    std::vector<std::shared_ptr<SiftContext>> pictures_;
    std::map<std::pair<int, int>, Step> steps_; // the smaller index first
    std::vector<PlanePoint> places_;            // in widths and heights
};
