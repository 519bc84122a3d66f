// Private: shares the rows of a picture out to the cores, a piece of so many rows at a time.
#pragma once

#include "platform/numbers.h"
#include "platform/parallel.h"
#include "stitch/session/host_callbacks.h"

#include <algorithm>

constexpr int kRowsPerPiece = 32;

// Runs work(0) .. work(count - 1) on all cores, while the host hears how many are begun.
template <class Work>
void ParallelFor(int count, ProgressBand band, Work work) {
    ParallelFor(count, work, [&](int begun) {
        band.Report(begun, count);
        return true;
    });
}

// Calls work(from, to) for pieces of the rows first .. last - 1. With a band the host hears how far it is.
template <class Work>
void ForPieces(int first, int last, int rowsPerPiece, const ProgressBand* band, Work work) {
    const int pieces = static_cast<int>(DivideUp(last - first, rowsPerPiece));
    const auto doPiece = [&](int piece) {
        const int from = first + piece * rowsPerPiece;
        work(from, std::min(from + rowsPerPiece, last));
    };
    band ? ParallelFor(pieces, *band, doPiece) : ParallelFor(pieces, doPiece);
}

// The same, with work(y) for each row.
template <class Work>
void ForRows(int first, int last, int rowsPerPiece, const ProgressBand* band, Work work) {
    ForPieces(first, last, rowsPerPiece, band, [&](int from, int to) {
        for (int y = from; y < to; ++y)
            work(y);
    });
}

template <class Work>
void ForRows(int first, int last, Work work) {
    ForRows(first, last, kRowsPerPiece, nullptr, work);
}
