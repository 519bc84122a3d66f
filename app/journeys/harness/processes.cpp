/*
 * Forks copies of this process that do some work or run a command, and sees to it that they end
 * with their owner. Both constructors go through Fork; HasEnded and Wait share Reap, which keeps
 * the result once it has one. XServer builds on this with two commands that report over a pipe
 * when they are ready.
 */
#include "app/journeys/harness/processes.h"

#include <csignal>
#include <cstdio>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

constexpr int kNotStarted = 127;

static pid_t Fork() {
    // What is still buffered would be in both processes and could be printed twice.
    std::fflush(nullptr);
    const pid_t id = fork();
    if (id == 0)
        prctl(PR_SET_PDEATHSIG, SIGKILL);
    return id;
}

ChildProcess::ChildProcess(const std::function<void()>& work) : id_(Fork()) {
    if (id_ != 0)
        return;
    try {
        work();
    } catch (...) { // must not reach the copy of the test runner
        std::terminate();
    }
    _exit(0);
}

ChildProcess::ChildProcess(const std::vector<std::string>& command) {
    std::vector<char*> words;
    for (const std::string& word : command)
        words.push_back(const_cast<char*>(word.c_str()));
    words.push_back(nullptr);
    id_ = Fork();
    if (id_ == 0) {
        execvp(words[0], words.data());
        _exit(kNotStarted);
    }
}

ChildProcess::~ChildProcess() {
    if (!HasEnded())
        kill(id_, SIGTERM);
    Wait();
}

// An ended process can be waited for just once, so the result is kept: exit code 3 stays 3,
// SIGKILL becomes 128 + 9 = 137. A failed fork counts as 127.
void ChildProcess::Reap(int options) {
    int status = 0;
    if (id_ < 0)
        result_ = kNotStarted;
    else if (!result_ && waitpid(id_, &status, options) == id_)
        result_ = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

bool ChildProcess::HasEnded() {
    Reap(WNOHANG);
    return result_.has_value();
}

int ChildProcess::Wait() {
    Reap(0);
    return result_.value_or(kNotStarted);
}

// Starts a shell command with the end of a pipe as its file 3, and answers the first line that it writes
// there.
static std::string StartAndListen(std::optional<ChildProcess>& process, const std::string& command) {
    int ends[2];
    if (pipe(ends) != 0)
        return {};
    process.emplace([&] {
        dup2(ends[1], 3);
        execlp("sh", "sh", "-c", ("exec " + command + " >/dev/null 2>&1").c_str(), nullptr);
    });
    // While this end is open here, read would not see the end of the pipe if the command died
    // without a word.
    close(ends[1]);
    std::string line;
    for (char letter; read(ends[0], &letter, 1) == 1 && letter != '\n';)
        line += letter;
    close(ends[0]);
    return line;
}

XServer::XServer(SIZE screen, const std::string& folder) {
    const std::string size = std::to_string(screen.cx) + "x" + std::to_string(screen.cy) + "x24";
    // -r: keys don't repeat, however long a busy machine takes to let them go.
    const std::string number =
        StartAndListen(server_, "Xvfb -r -displayfd 3 -nolisten tcp -screen 0 " + size);
    // The outer shell puts its own process number in for $$, and openbox has that number after
    // exec. So the startup command writes to the pipe that openbox holds as file 3.
    const std::string manager = "env -u XDG_CACHE_HOME -u XDG_CONFIG_HOME HOME='" + folder +
                                "' DISPLAY=:" + number +
                                " openbox --sm-disable --startup \"sh -c 'echo ready >/proc/$$/fd/3'\"";
    if (!number.empty() && StartAndListen(manager_, manager) == "ready")
        display_ = ":" + number;
}
