// Private: the settings of the process.
#pragma once

#include "skin/engine/engine.h"

int32_t GetSetting(int32_t key, int32_t otherwise);
void SetSetting(int32_t key, int32_t value);

struct EngineSettings : ZelClass<EngineSettings, kClassSettings> {
    Word Handle(const Call& call);
};
