// Private: a PDF whose pages are one picture each, stored without loss. A page is in the file, and its
// failure known, when it has been added. Qt's writer tells of no failure, rounds the sheet to whole points
// and keeps several copies of a picture.
#pragma once

#include "platform/printing/papers.h"

#include <cstdio>

class PdfWriter {
public:
    // The file is empty and stays the caller's.
    PdfWriter(std::FILE* file, std::u16string_view title);

    // The pixels of the printable area: top row first, blue first, rows padded to 4 bytes. After one failure
    // all calls fail.
    bool AddPage(const Sheet& sheet, const uint8_t* pixels);
    bool Finish();
    bool HasPages() const { return !pages_.empty(); }

private:
    void Write(std::string_view bytes);
    bool Flush();
    int NewObject();
    void BeginObject(int number);
    void WriteObject(int number, const std::string& content);
    int WritePicture(SIZE size, const uint8_t* pixels);
    void WriteCompressed(SIZE size, const uint8_t* pixels);

    std::FILE* file_;
    uint64_t written_ = 0;
    bool isGood_ = true;
    std::vector<uint64_t> offsets_; // of the objects, whose numbers start at 1
    int pageList_, information_;
    std::vector<int> pages_;
};
