// For tests: a script that takes turns with the program on one thread.
#pragma once

#include <functional>

// Returns when both are through.
void RunWithScript(const std::function<void()>& program, const std::function<void()>& script);

// For the script: returns when the program next finds neither input nor painting to do, in whatever loop; at
// once when it has ended.
void YieldToProgram();
bool HasProgramEnded();

// For the script: has the program's side make a call that handles messages itself, at its next turn.
void LetProgramCall(std::function<void()> call);
