// One table of settings for the process, read and written through any object of the class. The rules that
// pick texts and pictures by language look here.
#include "skin/engine/base/settings.h"

#include <map>

namespace {

std::map<int32_t, int32_t>& Table() {
    static std::map<int32_t, int32_t> table;
    return table;
}

} // namespace

int32_t GetSetting(int32_t key, int32_t otherwise) {
    auto found = Table().find(key);
    return found == Table().end() ? otherwise : found->second;
}

void SetSetting(int32_t key, int32_t value) {
    Table()[key] = value;
}

Word EngineSettings::Handle(const Call& call) {
    const SettingRecord* record = call.b;
    switch (call.message) {
    case kSettingsGet:
        return record ? GetSetting(record->key, record->value) : 0;
    case kSettingsSet:
        if (record)
            SetSetting(record->key, record->value);
        return 0;
    }
    return call.Base();
}
