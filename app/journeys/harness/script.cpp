// The script has a stack of its own. A timer switches to it, because timers come after all other messages and
// are handled by every loop.
#include "app/journeys/harness/script.h"

#include "platform/windows/timers.h"

#include <sanitizer/common_interface_defs.h>
#include <sanitizer/tsan_interface.h>
#include <ucontext.h>
#include <utility>
#include <vector>

namespace {

// Runs a script and the program by turns on one thread, each on its own stack. RunWithScript sets
// both up; GiveTurn, called by the timer, goes to the script, and YieldToProgram or LetProgramCall
// goes back. They share the two sides and the flags, which are not reset, so a process can do this
// for one program only.
constexpr size_t kStackBytes = 8 << 20;
constexpr UINT kTurnMilliseconds = 10;

struct Side {
    ucontext_t context;
    const void* stack = nullptr;
    size_t stackBytes = 0;
    void* fiber = nullptr;
};

Side programSide, scriptSide;
const std::function<void()>* theScript = nullptr;
std::function<void()> waitingCall;
bool isScriptsTurn = false, isScriptThrough = false, hasProgramEnded = false;

// The sanitizers have to be told of both stacks.
void Arrive([[maybe_unused]] Side& from, [[maybe_unused]] void* keptFrames) {
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_finish_switch_fiber(keptFrames, &from.stack, &from.stackBytes);
#endif
}

void Switch(Side& from, Side& to) {
    void* keptFrames = nullptr;
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_start_switch_fiber(&keptFrames, to.stack, to.stackBytes);
#endif
#ifdef __SANITIZE_THREAD__
    from.fiber = __tsan_get_current_fiber();
    if (!to.fiber)
        to.fiber = __tsan_create_fiber(0);
    __tsan_switch_to_fiber(to.fiber, 0);
#endif
    // Has to be set before the swap, as the other side runs on at once and GiveTurn reads it.
    isScriptsTurn = &to == &scriptSide;
    swapcontext(&from.context, &to.context);
    Arrive(to, keptFrames);
}

void RunScript() {
    Arrive(programSide, nullptr);
    (*theScript)();
    isScriptThrough = true;
    // The context has no uc_link to go on with, so the script's side leaves here for good;
    // isScriptThrough keeps GiveTurn from coming back.
    Switch(scriptSide, programSide);
}

void GiveTurn() {
    // The timer may also fire in a loop that runs inside a call of the script, which has the turn
    // already.
    if (!isScriptsTurn && !isScriptThrough)
        Switch(programSide, scriptSide);
    // Taken out before it runs: the call may have a loop of its own, whose timer comes back here
    // and would otherwise make it again.
    if (!isScriptsTurn && waitingCall)
        std::exchange(waitingCall, nullptr)();
}

} // namespace

void RunWithScript(const std::function<void()>& program, const std::function<void()>& script) {
    std::vector<char> stack(kStackBytes);
    theScript = &script;
    getcontext(&scriptSide.context);
    scriptSide.context.uc_stack = {stack.data(), 0, stack.size()};
    scriptSide.stack = stack.data();
    scriptSide.stackBytes = stack.size();
    makecontext(&scriptSide.context, RunScript, 0);
    SetTimer(nullptr, 0, kTurnMilliseconds, [](HWND, UINT, uintptr_t, DWORD) { GiveTurn(); });
    program();
    // From here on YieldToProgram returns at once, so one last turn takes the script to its end.
    hasProgramEnded = true;
    GiveTurn();
}

void YieldToProgram() {
    if (!hasProgramEnded)
        Switch(scriptSide, programSide);
}

void LetProgramCall(std::function<void()> call) {
    waitingCall = std::move(call);
    YieldToProgram();
}

bool HasProgramEnded() {
    return hasProgramEnded;
}
