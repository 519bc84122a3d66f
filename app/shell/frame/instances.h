// One process a user: a later start hands its pictures to the first one.
#pragma once

#include <string>
#include <vector>

// The files that the arguments name, as absolute paths. The RAW file that a camera puts beside each picture
// doesn't count, and folders don't.
std::vector<std::u16string> FilesOfCommandLine(const std::vector<std::u16string>& arguments);

// Leaves these files in the settings, for the first page. True when another process runs: its window then
// comes to the front, and hears of them if there is a picture among them.
bool CheckSingleInstance(const std::vector<std::u16string>& arguments);

// The last thing that the first process does: a thread that waits for its disk can keep it from ending.
void LetNextInstanceStart();
