// Private: pictures, masks and seam maps parked in numbered files of the temporary folder. Files are written
// in the background; whatever reads or deletes one waits for the writers first.
#pragma once

#include "stitch/session/picture.h"

#include <array>
#include <climits>
#include <functional>
#include <future>
#include <string>

// The numbers of a parked picture and its mask, -1 when there is none.
struct ParkedPicture {
    int image = -1, mask = -1;
};

class TempFileCache {
public:
    TempFileCache() = default;
    ~TempFileCache();

    // Makes the folder when it is missing; all stitches of the user share it. The first of them deletes
    // what a killed program has left there. Throws kStitchFailed.
    void MakeFolder();
    // Stays while other stitches use it.
    void RemoveFolder();

    // A new empty file's number. Throws kStitchFailed.
    int ReserveNumber();
    void DeleteNumber(int& number); // nothing for -1; the number becomes -1
    void Delete(ParkedPicture& parked);

    void SaveImage(int number, const CImage& picture) const;
    void SaveMask(int number, const CoverageMask& mask) const;
    void SaveWords(int number, const std::vector<uint16_t>& values, int width, int height) const;

    // These two read a part, whose left side is a multiple of 8. A file that is lost is kStitchNoMemory.
    CImage LoadImage(int number, const RECT& part);
    CoverageMask LoadMask(int number, const RECT& part);
    std::vector<uint16_t> LoadWords(int number, int& width, int& height);

    // Reserves two numbers and saves copies of a tile and its mask in the background.
    void Park(ParkedPicture& parked, const CImage& tile, CoverageMask mask);
    // Reserves a number and saves the map in the background.
    void ParkWords(int& number, std::vector<uint16_t> words, int width, int height);

    void WaitForWriters();

private:
    void JoinFolder();
    void LeaveFolder();
    // Takes no memory: it is needed where that has run out, too.
    std::array<char, PATH_MAX> PathOf(int number) const;
    // Gives the files up when they can't be written.
    void StartWriter(std::vector<int> numbers, std::function<void()> write);

    std::string folder_;  // ends in a separator
    int folderLock_ = -1; // the open folder: every living stitch has a shared lock on it
    std::vector<std::future<void>> writers_;
};
