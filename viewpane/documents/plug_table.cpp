/*
 * Once the host has supplied a table it is found without locking; until then the lock lets one
 * thread load while others wait.
 */
#include "viewpane/documents/plug_table.h"

#include "platform/locks.h"

#include <atomic>
#include <memory>

namespace viewpane {
namespace {

std::atomic<PlugTable*> supplied;

Mutex loading;
std::unique_ptr<PlugTable, decltype(&zelIOUnloadPlugs)> own GUARDED_BY(loading)(nullptr, zelIOUnloadPlugs);

} // namespace

void SupplyPlugTable(PlugTable* table) {
    supplied = table;
}

PlugTable* FindPlugTable() {
    if (PlugTable* table = supplied)
        return table;
    const Guard lock(loading);
    if (!own)
        own.reset(zelIOLoadPlugs());
    // Read again, since the host may have supplied its table during the wait or the loading.
    PlugTable* suppliedMeanwhile = supplied;
    return suppliedMeanwhile ? suppliedMeanwhile : own.get();
}

} // namespace viewpane
