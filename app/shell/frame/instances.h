// One process a user: a later start hands its pictures to the first one.
#pragma once

#include <string>
#include <vector>

// Leaves the files that the arguments name in the settings, as absolute paths. The RAW file that a camera
// puts beside each picture doesn't count.
void StoreCommandLineFiles(const std::vector<std::u16string>& arguments);

// True when another process runs. Its window then comes to the front and hears of the stored pictures.
bool CheckSingleInstance();

// The last thing that the first process does: a thread that waits for its disk can keep it from ending.
void LetNextInstanceStart();
