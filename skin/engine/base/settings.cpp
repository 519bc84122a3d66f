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
    switch (call.message) {
    case kSettingsGet:
        if (const SettingRecord* setting = call.B(kSettingsGet))
            return GetSetting(setting->key, setting->value);
        return 0;
    case kSettingsSet:
        if (const SettingRecord* setting = call.B(kSettingsSet))
            SetSetting(setting->key, setting->value);
        return 0;
    }
    return call.Base();
}
