// Private: a font's description.
#pragma once

#include "skin/engine/messages.h"

struct FontDesc : ZelClass<FontDesc, kClassFont> {
    FontRecord record = {};

    Word Handle(const Call& call);
};
