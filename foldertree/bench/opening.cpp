// Opening a folder is to cost in proportion to that folder alone, and waiting nothing.
#include "foldertree/test_tree.h"
#include "platform/windows/timers.h"

#include <benchmark/benchmark.h>

namespace {

// Arguments: the folders in it, those in each of them, and those that were loaded elsewhere in the tree.
void OpenFolder(benchmark::State& state) {
    const TestTree test;
    Send(test.tree, kTreeSetWatching, 0);
    test.Make({"other"});
    for (int i = 0; i < state.range(0); i++)
        for (int inner = 0; inner < state.range(1); inner++)
            test.Make({"folder/" + std::to_string(i) + "/" + std::to_string(inner)});
    for (int i = 0; i < state.range(2); i++)
        test.Make({"other/" + std::to_string(i)});
    Send(test.tree, kTreeSetWatching, 1);
    Send(test.tree, kTreeExpand, test.Opened("other"), TVE_COLLAPSE);
    const HTREEITEM item = test.Opened("folder");
    for (auto _ : state) {
        Send(test.tree, kTreeReload, item); // also deletes the items of the time before
        Send(test.tree, kTreeExpand, item, TVE_EXPAND);
        HandleMessages();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(OpenFolder)
    ->ArgNames({"folders", "below", "elsewhere"})
    ->Args({100, 1, 0})
    ->Args({1000, 1, 0})
    ->Args({10000, 1, 0})
    ->Args({100, 100, 0})
    ->Args({100, 1, 10000})
    ->Unit(benchmark::kMillisecond);

// Its processor time is that of waiting for a second.
void Idle(benchmark::State& state) {
    constexpr UINT kMilliseconds = 1000;
    const TestTree test;
    test.Make({"a/b"});
    test.Click(test.Item("a/b"));
    const uintptr_t timer = SetTimer(nullptr, 0, kMilliseconds, nullptr);
    for (auto _ : state)
        for (MSG message; GetMessageW(&message, nullptr, 0, 0) && (message.hwnd || message.wParam != timer);)
            DispatchMessageW(&message);
    KillTimer(nullptr, timer);
}
BENCHMARK(Idle)->Iterations(2)->Unit(benchmark::kMillisecond);

} // namespace
