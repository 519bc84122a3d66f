#include "viewpane/documents/plug_table.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace viewpane {
namespace {

std::atomic<PlugTable*> supplied;

std::mutex loading;
std::unique_ptr<PlugTable, decltype(&zelIOUnloadPlugs)> own(nullptr, zelIOUnloadPlugs);

} // namespace

void SupplyPlugTable(PlugTable* table) {
    supplied = table;
}

PlugTable* FindPlugTable() {
    if (PlugTable* table = supplied)
        return table;
    const std::lock_guard lock(loading);
    if (!own)
        own.reset(zelIOLoadPlugs());
    PlugTable* suppliedMeanwhile = supplied;
    return suppliedMeanwhile ? suppliedMeanwhile : own.get();
}

} // namespace viewpane
