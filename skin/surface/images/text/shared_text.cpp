#include "skin/surface/images/text/shared_text.h"

#include "platform/locks.h"

#include <unordered_map>

namespace {

// Outlives every object that may still be released while the process ends.
struct Table {
    Mutex mutex;
    std::unordered_map<std::u16string_view, std::weak_ptr<const std::u16string>> texts GUARDED_BY(mutex);
};

Table& TheTable() {
    static Table& table = *new Table;
    return table;
}

void Forget(const std::u16string* text) {
    Table& table = TheTable();
    {
        Guard lock(table.mutex);
        // Meanwhile another object may have brought the same text anew.
        if (auto found = table.texts.find(*text); found != table.texts.end() && found->second.expired())
            table.texts.erase(found);
    }
    delete text;
}

} // namespace

SharedText ShareText(std::u16string_view text) {
    Table& table = TheTable();
    Guard lock(table.mutex);
    if (auto found = table.texts.find(text); found != table.texts.end()) {
        if (SharedText shared = found->second.lock())
            return shared;
        table.texts.erase(found);
    }
    SharedText shared(new std::u16string(text), Forget);
    table.texts.emplace(*shared, shared);
    return shared;
}
