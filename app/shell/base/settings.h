// What the program remembers for its user (Seamweave.ini), and how it is set up (Stitch.set beside it).
#pragma once

#include "platform/errand.h"
#include "platform/types.h"

#include <string>
#include <vector>

std::u16string GetUserIniPath();
// Makes the user's file when it is missing. One that is not UTF-16 starts over empty.
void EnsureIniUnicodeMark();

// A folder that is gone gives the user's pictures folder. One whose disk doesn't answer may only have to wake
// up: the last two stay then, while the first is for a dialog that would wait for it.
std::u16string LoadLastOpenFolder(const Patience& patience = {});
void SaveLastOpenFolder(const std::u16string& folder);
std::u16string LoadLastTreeFolder();
void SaveLastTreeFolder(const std::u16string& folder);
std::u16string LoadDefaultExportPath(const Patience& patience = {});
void SaveDefaultExportPath(const std::u16string& folder);

int LoadLastOutputSize();
bool LoadShowTips();
int LoadLastExportQuality();
void SaveLastExportQuality(int quality);
int LoadLastExportType();
void SaveLastExportType(int type);
// The user's own colours in the colour chooser: kCustomColors of them, white where there is none.
std::vector<COLORREF> LoadCustomColors();
void SaveCustomColors(const std::vector<COLORREF>& colors);

// ---- Pictures that a start of the program hands to the first page, of its own process or of a running one

// Where the settings can't be written, they are kept for this process alone. False while those of another
// start wait there.
bool SaveHandOver(const std::vector<std::u16string>& files);
bool IsHandOverKept();
bool HasHandOver();
// For the process that they are meant for, as soon as it hears of them; the next ones wait behind them.
// Whoever left them in the settings waits until they are gone from there. False when there were none, or
// only those `inWork` or waiting last: somebody was impatient.
bool KeepHandOver(const std::vector<std::u16string>& inWork = {});

struct HandOver {
    std::vector<std::u16string> files;
    int mode = 0; // 1 a row, 2 a full circle, 3 a column; otherwise the choice on the page stays
};

// Those of one start, the first one's first. They are cleared in the settings, so that no later start takes
// them again.
HandOver TakeHandOver();

// ---- Set-up

const std::u16string& GetAppVersionString();
bool IsManualFrameSupported();
bool IsNikonSupported();
int GetGroupMaxImages();
