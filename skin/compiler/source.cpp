/*
 * Reads source text into a tree of statements in which the indentation says what belongs to what.
 * The parser goes through the lines once: it strips comments, joins continued lines, splits the
 * result into words and properties, and hangs it below the right parent with a stack of open
 * levels. The first mistake ends the reading with a SourceError that carries file and line.
 */
#include "skin/compiler/source.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <sstream>

namespace {

// Lines of one file, from the outside in.
class Parser {
public:
    Parser(const std::string& text, const std::string& fileName)
        : text_(text), file_(std::make_shared<const std::string>(fileName)) {}

    std::vector<Statement> Parse() {
        struct Level {
            int indent;
            std::vector<Statement>* statements;
        };
        std::vector<Statement> top;
        // The level at 0 is never popped, as no column is smaller. A deeper level points at the
        // children of the last statement one level up; it is popped before a sibling is added
        // there, since that may move the statements in memory.
        std::vector<Level> levels = {{0, &top}};
        std::istringstream lines(text_);
        for (std::string line; std::getline(lines, line);) {
            place_ = {file_, place_.line + 1};
            Trim(line);
            // Drawings may take several lines.
            int more = 0;
            // Comments are gone by now, so a ";" before a comment still continues the line. The
            // blanks that indent the next line stay and keep its first word apart from the last
            // one here.
            for (std::string next; line.ends_with(';') && std::getline(lines, next); more++) {
                Trim(next);
                line += next;
            }
            const size_t indent = line.find_first_not_of(' ');
            if (indent == std::string::npos)
                continue;
            if (line[indent] == '\t')
                Fail("indent with blanks, not with tabs");
            Statement statement = ParseLine(line, indent);
            place_.line += more;
            if (statement.words.empty() && statement.properties.empty())
                continue;

            const int column = static_cast<int>(indent);
            // Columns need not match an earlier line. After levels 0 and 4, a line at 2 closes the
            // 4 and opens a level at 2 below the same parent.
            while (column < levels.back().indent)
                levels.pop_back();
            if (column > levels.back().indent) {
                if (levels.back().statements->empty())
                    Fail("the first line must not be indented");
                levels.push_back({column, &levels.back().statements->back().children});
            }
            if (statement.words.empty()) {
                if (levels.size() < 2)
                    Fail("a property belongs below an element");
                // The owner is the last statement one level up, not the sibling above, so a
                // property may also follow the children of its element.
                Statement& owner = levels[levels.size() - 2].statements->back();
                for (const Property& property : statement.properties)
                    AddProperty(owner, property);
            } else {
                levels.back().statements->push_back(std::move(statement));
            }
        }
        return top;
    }

private:
    // Takes away the comment and the blanks at the end.
    static void Trim(std::string& line) {
        bool isQuoted = false;
        for (size_t at = 0; at < line.size(); at++) {
            // Steps over the escaped character, so that \" does not end the quoted text.
            if (line[at] == '\\' && isQuoted)
                at++;
            else if (line[at] == '"')
                isQuoted = !isQuoted;
            else if (!isQuoted && line.compare(at, 2, "//") == 0 && (at == 0 || line[at - 1] == ' '))
                line.erase(at);
        }
        // The file is read as binary, so lines from Windows still end in \r. A blank line finds
        // nothing, and npos + 1 is 0, which empties it.
        line.erase(line.find_last_not_of(" \r") + 1);
    }

    [[noreturn]] void Fail(const std::string& message) const { throw SourceError(place_, message); }

    void AddProperty(Statement& statement, const Property& property) const {
        if (std::ranges::any_of(statement.properties,
                                [&](const Property& known) { return known.name == property.name; }))
            Fail("'" + property.name + "' stands here twice");
        statement.properties.push_back(property);
    }

    // Words before the first property belong to the statement, later ones to the latest property:
    // "butn ok size: 10 20" has two words and one property with two values. A quoted word never
    // starts a property, even with a colon at its end.
    Statement ParseLine(const std::string& line, size_t at) {
        Statement statement;
        statement.place = place_;
        while (true) {
            at = line.find_first_not_of(' ', at);
            if (at == std::string::npos)
                return statement;
            // Both ways of reading move the position behind the word, which carries the loop
            // forward.
            Word word = line[at] == '"' ? ParseQuoted(line, at) : ParseBare(line, at);
            if (!word.quoted && word.text.size() > 1 && word.text.back() == ':') {
                word.text.pop_back();
                AddProperty(statement, {word.text, {}, place_});
            } else if (statement.properties.empty()) {
                statement.words.push_back(word);
            } else {
                statement.properties.back().values.push_back(word);
            }
        }
    }

    static Word ParseBare(const std::string& line, size_t& at) {
        const size_t end = std::min(line.find(' ', at), line.size());
        Word word{line.substr(at, end - at)};
        at = end;
        return word;
    }

    // \t, \n, \" and \\ stand for one character; any other backslash is one.
    Word ParseQuoted(const std::string& line, size_t& at) {
        Word word{"", true};
        for (at++; at < line.size() && line[at] != '"'; at++) {
            char next = at + 1 < line.size() ? line[at + 1] : '\0';
            // Backslashes before other letters stay, so "\d" remains two characters, but "\n" in a
            // path has to be written with a doubled backslash.
            if (line[at] == '\\' && next && std::string("tn\"\\").find(next) != std::string::npos) {
                word.text += next == 't' ? '\t' : next == 'n' ? '\n' : next;
                at++;
            } else {
                word.text += line[at];
            }
        }
        if (at == line.size())
            Fail("the text has no closing quotation mark");
        at++;
        return word;
    }

    // Only a reference, so the text has to outlive the parser.
    const std::string& text_;
    // Shared by the places in all statements, so they can name their file after the parser is
    // gone.
    std::shared_ptr<const std::string> file_;
    Place place_;
};

} // namespace

std::vector<Statement> ParseSource(const std::string& text, const std::string& fileName) {
    return Parser(text, fileName).Parse();
}

std::vector<Statement> ReadSource(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    // On some systems a folder can be opened like a file, so the stream alone doesn't tell.
    if (!std::filesystem::is_regular_file(file) || !stream)
        throw std::runtime_error(file.string() + ": error: the file can't be read");
    return ParseSource(std::string(std::istreambuf_iterator<char>(stream), {}), file.string());
}
