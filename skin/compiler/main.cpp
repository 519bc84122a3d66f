// layout_compiler source.layout target.vui [dependencies.d]
#include "skin/compiler/elements.h"

#include <fstream>
#include <iostream>

namespace {

void WriteFile(const std::filesystem::path& path, const std::string& bytes) {
    const std::filesystem::path fresh = path.string() + ".new";
    std::ofstream stream(fresh, std::ios::binary);
    if (!(stream << bytes) || !stream.flush())
        throw std::runtime_error(path.string() + ": error: the file can't be written");
    stream.close();
    std::filesystem::rename(fresh, path);
}

// Blanks end a name in a list of dependencies.
std::string Escaped(const std::string& path) {
    std::string escaped;
    for (char letter : path) {
        if (letter == ' ' || letter == '#')
            escaped += '\\';
        escaped += letter;
    }
    return escaped;
}

} // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::cerr << "layout_compiler source.layout target.vui [dependencies.d]\n";
        return 2;
    }
    try {
        Definitions definitions;
        definitions.Load(std::filesystem::path(arguments[1]));
        WriteFile(arguments[2], CompileLayout(definitions));
        if (count > 3) {
            std::string dependencies = Escaped(arguments[2]) + ":";
            for (const std::filesystem::path& file : definitions.files)
                dependencies += " \\\n " + Escaped(file.string());
            WriteFile(arguments[3], dependencies + "\n");
        }
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
