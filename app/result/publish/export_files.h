// The files that exports read and write. What goes wrong ends the export with its message.
#pragma once

#include "app/shell/base/strings.h"
#include "codec/codec.h"

#include <span>
#include <vector>

// Appears under its name whole, or never.
class ExportFile {
public:
    explicit ExportFile(const std::u16string& path);

    void Write(std::span<const uint8_t> bytes);
    void PutInPlace();

private:
    NewFile file_;
};

// Files and folders that an export has made, and that go again unless it succeeds.
class ProvisionalFiles {
public:
    ProvisionalFiles() = default;
    ~ProvisionalFiles();
    ProvisionalFiles(const ProvisionalFiles&) = delete;
    ProvisionalFiles& operator=(const ProvisionalFiles&) = delete;

    // Before it is made: what lies there already is not the export's to remove. Answers the path.
    std::u16string Expect(const std::u16string& path);
    void Add(const std::u16string& path) { paths_.push_back(path); }
    void Keep() { paths_.clear(); }

private:
    std::vector<std::u16string> paths_;
};

// Empty when it is missing or longer than `mostBytes`.
std::vector<uint8_t> ReadTemplate(const std::u16string& path, size_t mostBytes);

void CheckPathLength(const std::u16string& path);
