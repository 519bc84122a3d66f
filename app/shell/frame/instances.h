// One process a user: a later start hands its pictures to the first one.
#pragma once

#include <string>
#include <vector>

// Leaves those of the arguments that name pictures in the settings, as absolute paths.
void StoreCommandLineFiles(const std::vector<std::u16string>& arguments);

// True when another process runs. Its window then comes to the front and hears of the stored pictures.
bool CheckSingleInstance();

// The last thing that the first process does: a thread that waits for its disk can keep it from ending.
void LetNextInstanceStart();
