// layout_compiler source.layout target.vui [dependencies.d]
// layout_compiler --names target.h dependencies.d source.layout...
#include "skin/compiler/elements.h"

#include <fstream>
#include <iostream>
#include <span>
#include <sstream>

namespace {

// The bytes go to a neighbour with ".new" behind its name, which then takes the place of the
// target. A failed write throws before the rename, so the target still holds what it held.
void WriteFile(const std::filesystem::path& path, const std::string& bytes) {
    const std::filesystem::path fresh = path.string() + ".new";
    std::ofstream stream(fresh, std::ios::binary);
    // The flush belongs to the check: the stream may hold bytes back, and a full disk shows only
    // when they go out.
    if (!(stream << bytes) || !stream.flush())
        throw std::runtime_error(path.string() + ": error: the file can't be written");
    // Closed before the rename, since Windows may refuse to rename a file that is open.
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

void WriteDependencies(const std::filesystem::path& path, const std::string& target,
                       const std::set<std::filesystem::path>& files) {
    std::string dependencies = Escaped(target) + ":";
    for (const std::filesystem::path& file : files)
        dependencies += " \\\n " + Escaped(file.string());
    WriteFile(path, dependencies + "\n");
}

// A header with the names and classes of all controls. It stays as it is while they do, so that nothing
// compiles anew.
void WriteNames(const std::string& target, const std::string& dependencies, std::span<char*> layouts) {
    std::set<std::pair<std::string, std::string>> named;
    std::set<std::filesystem::path> files;
    for (const char* layout : layouts) {
        Definitions definitions;
        definitions.Load(std::filesystem::path(layout));
        // The same name and class in two layouts give one line of the header. The same name with
        // another class gives a second line, as the pair is what is compared.
        named.merge(NamedElementsOf(definitions));
        files.merge(definitions.files);
    }
    std::string header =
        "// Made by the build: the controls of all layouts, in the order of their names.\n"
        "#pragma once\n\n#include \"outside/zelbase/zelbase.h\"\n\n#include <string_view>\n\n"
        "struct LayoutControl {\n    std::string_view name;\n    uint32_t kind;\n};\n\n"
        "inline constexpr LayoutControl kLayoutControls[] = {\n";
    for (const auto& [name, kind] : named)
        header += "    {\"" + name + "\", Tag(\"" + kind + "\")},\n";
    header += "};\n";
    // A missing target reads as empty text, which differs from the header, so the first run writes
    // it.
    std::ostringstream present;
    present << std::ifstream(target, std::ios::binary).rdbuf();
    if (present.str() != header)
        WriteFile(target, header);
    // Written even when the header stays, since the layouts may include other files than before.
    WriteDependencies(dependencies, target, files);
}

} // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::cerr << "layout_compiler source.layout target.vui [dependencies.d]\n"
                     "layout_compiler --names target.h dependencies.d source.layout...\n";
        return 2;
    }
    try {
        if (std::string(arguments[1]) == "--names" && count > 3) {
            WriteNames(arguments[2], arguments[3], {arguments + 4, arguments + count});
            return 0;
        }
        Definitions definitions;
        definitions.Load(std::filesystem::path(arguments[1]));
        // The layout is compiled before the target is touched, so a mistake in the source leaves
        // the old target in place.
        WriteFile(arguments[2], CompileLayout(definitions));
        if (count > 3)
            WriteDependencies(arguments[3], arguments[2], definitions.files);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
