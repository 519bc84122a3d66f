// What a block costs: making one, touching it and freeing it, and locking one that is in memory.
#include "outside/zelsys/zelsys.h"

#include <benchmark/benchmark.h>

#include <cstring>

static ZelHeap HeapOf(const benchmark::State& state) {
    // One heap is made on the first call and shared by both benchmarks and all their threads, also
    // when the argument picks null. Static initialisation makes the other threads wait until it is
    // there.
    static ZelHeap paging = zelHeapCreate(uint64_t{1} << 30);
    return state.range(0) ? paging : nullptr;
}

static void Lock(benchmark::State& state) {
    ZelHeap heap = HeapOf(state);
    HANDLE block = zelHeapAlloc(heap, 196608, 0);
    for (auto _ : state) {
        // The result is not used otherwise, so DoNotOptimize keeps the compiler from dropping it.
        benchmark::DoNotOptimize(zelHeapLock(heap, block, 0));
        zelHeapUnlock(heap, block, 0);
    }
    zelHeapFree(heap, block);
}
BENCHMARK(Lock)->ArgName("paging")->Arg(0)->Arg(1)->Threads(1)->Threads(4);

static void AllocFillFree(benchmark::State& state) {
    ZelHeap heap = HeapOf(state);
    size_t size = static_cast<size_t>(state.range(1));
    for (auto _ : state) {
        HANDLE block = zelHeapAlloc(heap, size, 0);
        // Writing every byte brings all pages of the block into memory, so their cost is part of
        // the time.
        std::memset(zelHeapLock(heap, block, 0), 1, size);
        zelHeapUnlock(heap, block, 1);
        zelHeapFree(heap, block);
    }
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(size));
}
BENCHMARK(AllocFillFree)
    ->ArgNames({"paging", "size"})
    ->ArgsProduct({{0, 1}, {64, 196608, 10000000, 50'000'000}})
    ->Threads(1)
    ->Threads(4);
