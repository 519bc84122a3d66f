// Private: shares the rows of a picture out to the cores, a piece of so many rows at a time.
#pragma once

#include "platform/numbers.h"
#include "platform/parallel.h"
#include "stitch/session/host_callbacks.h"

#include <algorithm>

constexpr int kRowsPerPiece = 32;

// Calls work(from, to) for pieces of the rows first .. last - 1. With a band the host hears how far it is;
// false when it wants to stop.
template <class Work>
bool ForPieces(int first, int last, int rowsPerPiece, const ProgressBand* band, Work work) {
    const int pieces = static_cast<int>(DivideUp(last - first, rowsPerPiece));
    const auto doPiece = [&](int piece) {
        const int from = first + piece * rowsPerPiece;
        work(from, std::min(from + rowsPerPiece, last));
    };
    if (band)
        return ParallelFor(pieces, doPiece, [&](int begun) { return band->Report(begun, pieces); });
    ParallelFor(pieces, doPiece);
    return true;
}

// The same, with work(y) for each row.
template <class Work>
bool ForRows(int first, int last, int rowsPerPiece, const ProgressBand* band, Work work) {
    return ForPieces(first, last, rowsPerPiece, band, [&](int from, int to) {
        for (int y = from; y < to; ++y)
            work(y);
    });
}

template <class Work>
void ForRows(int first, int last, Work work) {
    ForRows(first, last, kRowsPerPiece, nullptr, work);
}
