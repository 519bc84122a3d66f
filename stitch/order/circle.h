// Private: finds out whether a row of pictures leads all the way round, even when it goes on beyond its first
// picture.
#pragma once

#include "stitch/order/overlap_witness.h"

#include <vector>

class Circle {
public:
    // Pictures are named by their index in the list, as the witness does, which must have seen them all.
    Circle(OverlapWitness& witness, std::vector<int> row);

    // Whether its end shows the same again as its beginning, and no other pictures speak against it.
    bool IsClosed() const { return length_ > 0; }
    // For a row whose last picture has the first one on its right. False when it is too short for a circle.
    bool Close();

    const std::vector<int>& Pictures() const { return row_; }
    // How many at the end lie on the first one or beyond it.
    int Surplus() const;
    // Moves those to the end that their neighbours make superfluous, and gives their number.
    int PutSurplusLast();

private:
    bool IsConfirmed(double length, int end) const;

    OverlapWitness& witness_;
    std::vector<int> row_;
    std::vector<double> places_; // along the row, in widths of a picture
    double length_ = 0;          // once round
};

// Takes the pictures at the end of a full circle out that lie on its first one or beyond.
void LeaveOutSurplus(StitchSession& session, ProgressBand band);
