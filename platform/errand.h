// Work that may never end: it looks at the user's disks, or asks another machine. It is done on a thread of
// its own, and when nothing is heard of that for a while, it is left behind:
//
//     const auto exists = RunErrand(path, {}, [](const std::u16string& path) { return IsFile(path); }, path);
//     if (!exists)
//         ... // the disk doesn't answer, which isn't "no"
//
// Don't ask before whether a disk answers: it may fall silent in the next moment. Near disks are treated
// alike. An errand takes copies of all that it needs, since it may outlive whoever sent it. It holds no lock
// that others need. Before it changes what others see, such as putting a file in its place, it asks
// IsGivenUp.
#pragma once

#include "platform/export.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

// How long a disk may be silent. A wireless network often is for some seconds, and a disk that sleeps needs
// ten to wake up; but nobody waits that long for a window that stands still.
constexpr std::chrono::seconds kLongPatience(20), kShortPatience(3);
// For what can be guessed when no answer comes.
constexpr std::chrono::milliseconds kGlance(500);

struct Patience {
    // Without `goOn` this is for the whole errand. With it, an errand that gets on may take any time, and
    // this is how long it may stand still.
    std::chrono::milliseconds time = kShortPatience;
    // Called again and again meanwhile, to keep windows alive. False gives the errand up.
    std::function<bool()> goOn = nullptr;
};

// For the work: whether the one who sent it has given it up, and told the user so.
EXPORTED bool IsGivenUp();
// For work that goes to several disks: which one it turns to.
EXPORTED void TellPlace(const std::u16string& where);
// For work that closes or flushes a file: some disks send it only then, and nothing is heard of them
// meanwhile. So much may be on its way from now on.
EXPORTED void TellSending(int64_t bytes);

// The thread of an errand. What is still under way when this is destroyed is given up.
class EXPORTED ErrandThread {
public:
    // `where`: a path or the name of a machine. What was waited for the same disk already counts for all.
    // When the system gives no further thread, the work is done at once.
    ErrandThread(std::u16string where, std::function<void()> work);
    ErrandThread(ErrandThread&&) = default;
    ~ErrandThread();

    bool HasEnded() const;
    // False when it was given up.
    bool Wait(const Patience& patience);
    // For those who wait in another way, and ask again and again: whether it has stood still for so long.
    bool IsSilentFor(std::chrono::milliseconds time);

private:
    struct State;
    std::shared_ptr<State> state_;
};

template <class Answer>
class Errand {
public:
    template <class Work, class... Needs>
    explicit Errand(std::u16string where, Work work, Needs... needs)
        : thread_(std::move(where), [outcome = outcome_, work, ... needs = std::move(needs)]() mutable {
              try {
                  if constexpr (std::is_void_v<std::invoke_result_t<Work, Needs&...>>)
                      std::invoke(work, needs...), outcome->answer.emplace();
                  else
                      outcome->answer.emplace(std::invoke(work, needs...));
              } catch (...) {
                  outcome->failure = std::current_exception();
              }
          }) {
        static_assert(std::is_empty_v<Work> || std::is_function_v<std::remove_pointer_t<Work>> ||
                          std::is_member_pointer_v<Work>,
                      "A lambda may capture nothing: hand over what it needs, to be copied");
        constexpr bool mayDangle =
            ((std::is_pointer_v<Needs> && !std::is_function_v<std::remove_pointer_t<Needs>>) || ...) ||
            (std::ranges::view<Needs> || ...);
        static_assert(!mayDangle, "An errand may outlive what these point to");
    }

    bool HasEnded() const { return thread_.HasEnded(); }
    bool IsSilentFor(std::chrono::milliseconds time) { return thread_.IsSilentFor(time); }
    // Once: the answer, or nothing when it was given up. Throws what the work threw.
    std::optional<Answer> Wait(const Patience& patience = {}) {
        if (!thread_.Wait(patience))
            return std::nullopt;
        if (outcome_->failure)
            std::rethrow_exception(outcome_->failure);
        return std::move(outcome_->answer);
    }

private:
    struct Outcome {
        std::optional<Answer> answer;
        std::exception_ptr failure;
    };
    const std::shared_ptr<Outcome> outcome_ = std::make_shared<Outcome>();
    ErrandThread thread_;
};

// Sends one and waits for it. Work without a result answers std::monostate.
template <class Work, class... Needs>
auto RunErrand(std::u16string where, const Patience& patience, Work work, Needs... needs) {
    using Result = std::invoke_result_t<Work, Needs&...>;
    using Answer = std::conditional_t<std::is_void_v<Result>, std::monostate, std::decay_t<Result>>;
    return Errand<Answer>(std::move(where), work, std::move(needs)...).Wait(patience);
}

// Asks the same about many things, each of which may lie on another disk: `pathOf` tells where. Those that
// are silent have no answer, and hold up no other. The patience is for all together; with `goOn` it is for
// each.
template <class Thing, class PathOf, class Question>
auto AskAboutEach(std::vector<Thing> things, const Patience& patience, PathOf pathOf, Question question) {
    using Clock = std::chrono::steady_clock;
    using Answer = std::invoke_result_t<Question, const Thing&>;
    struct Entry {
        std::optional<Answer> answer;
        std::atomic<bool> isThere = false; // and stays as it is
    };
    struct Shared {
        const std::vector<Thing> things;
        std::vector<Entry> entries = std::vector<Entry>(things.size());
        std::atomic<size_t> next = 0;

        explicit Shared(std::vector<Thing> all) : things(std::move(all)) {}
    };
    const auto all = std::make_shared<Shared>(std::move(things));
    const auto ask = [](const std::shared_ptr<Shared>& all, PathOf pathOf, Question question) {
        for (size_t i; !IsGivenUp() && (i = all->next++) < all->things.size();) {
            TellPlace(std::invoke(pathOf, all->things[i]));
            all->entries[i].answer.emplace(std::invoke(question, all->things[i]));
            all->entries[i].isThere = true;
        }
    };
    const Clock::time_point end = Clock::now() + patience.time;
    bool goesOn = true;
    const Patience each{patience.goOn ? patience.time : patience.time / 4,
                        [&] { return goesOn = patience.goOn ? patience.goOn() : Clock::now() < end; }};
    for (size_t next; goesOn && (next = all->next) < all->things.size();)
        Errand<std::monostate>(std::invoke(pathOf, all->things[next]), ask, all, pathOf, question).Wait(each);
    std::vector<std::optional<Answer>> answers;
    for (const Entry& entry : all->entries)
        answers.push_back(entry.isThere ? entry.answer : std::nullopt);
    return answers;
}
