// For tests: a folder of their own that goes with them.
#pragma once

#include "platform/system/text.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <unistd.h>

class TestFolder {
public:
    TestFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "seamweave-test-XXXXXX").native();
        path_ = mkdtemp(name.data());
    }
    ~TestFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    std::u16string operator/(std::string_view name) const { return FromHostPath(path_ / name); }
    // The same path for the host's own calls and for other programs.
    std::string File(std::string_view name) const { return path_ / name; }
    void Write(std::string_view name, std::string_view bytes) const {
        std::ofstream(path_ / name, std::ios::binary) << bytes;
    }
    std::string Read(std::string_view name) const {
        std::ifstream file(path_ / name, std::ios::binary);
        return std::string(std::istreambuf_iterator(file), {});
    }
    const std::filesystem::path& Path() const { return path_; }

private:
    std::filesystem::path path_;
};

// The process goes there, and back at the end of the scope.
class CurrentFolder {
public:
    explicit CurrentFolder(const std::filesystem::path& folder) : before_(std::filesystem::current_path()) {
        std::filesystem::current_path(folder);
    }
    ~CurrentFolder() { std::filesystem::current_path(before_); }
    CurrentFolder(const CurrentFolder&) = delete;
    CurrentFolder& operator=(const CurrentFolder&) = delete;

private:
    const std::filesystem::path before_;
};

// Runs another program through the shell; true when it ends with code 0. Nothing it starts waits for the
// terminal.
inline bool RunCommand(const std::string& command) {
    return std::system(("exec </dev/null; " + command + " 2>/dev/null").c_str()) == 0;
}
