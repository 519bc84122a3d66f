// A poster on A4 at 300 dots an inch, from cells of 400 pixels that are doubled. The time grows with the
// sheets; the memory must not.
#include "platform/drawing/bitmaps.h"
#include "platform/kernel/test_folder.h"
#include "platform/printing/printer_table.h"
#include "platform/system/memory.h"
#include "print/print.h"

#include <benchmark/benchmark.h>

#include <random>
#include <sys/resource.h>

// Measures printing a poster to a PDF file, for jobs of 1, 6 and 18 sheets. One cell is built
// before the timing starts and then tiled over the print area of each sheet, drawn at twice its
// side. Each run reports its time and the peak memory of the process.
static constexpr int kCellSide = 400, kPrintedSide = 800;

// A slope with some grain.
static HANDLE MakeCell() {
    constexpr int kBytes = kCellSide * kCellSide * 3;
    // Header and pixels share one block. A row takes 400 * 3 = 1200 bytes, a multiple of four, so
    // it needs no padding.
    auto* header = static_cast<BITMAPINFOHEADER*>(GlobalAlloc(GHND, sizeof(BITMAPINFOHEADER) + kBytes));
    *header = {sizeof *header, kCellSide, kCellSide, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
    std::minstd_rand random;
    // The slope ends at 199 and the grain adds at most 15, so 214 still fits a byte. The
    // generator's default seed gives the same pixels each run.
    for (int i = 0; i < kBytes; ++i)
        reinterpret_cast<BYTE*>(header + 1)[i] = static_cast<BYTE>(i * 200 / kBytes + random() % 16);
    return header;
}

static void Poster(benchmark::State& state) {
    const TestFolder folder;
    const PrintersForTests printers({PdfPrinter(u"Office", folder.File("job.pdf"))});
    CPrintDesk desk;
    RECT area;
    desk.GetPrintArea(&area);
    const HANDLE cell = MakeCell();
    for (auto _ : state) {
        desk.StartPrint(u"Poster");
        for (int sheet = 0; sheet < state.range(); ++sheet) {
            desk.StartPage();
            // Cells in the last row and column may reach past the area: a width of 2480 takes four
            // columns, 3200 in all.
            for (int y = area.top; y < area.bottom; y += kPrintedSide) {
                for (int x = area.left; x < area.right; x += kPrintedSide)
                    desk.PrintOneCell({x, y, x + kPrintedSide, y + kPrintedSide}, cell, 0);
            }
            desk.EndPage();
        }
        if (!desk.EndPrint(0))
            state.SkipWithError("The job failed.");
    }
    GlobalFree(cell);
    // The peak never falls within a process, so the sheet counts run upwards; a later figure
    // includes the earlier runs.
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}

BENCHMARK(Poster)->Arg(1)->Arg(6)->Arg(18)->Iterations(1)->MeasureProcessCPUTime()->Unit(
    benchmark::kMillisecond);
