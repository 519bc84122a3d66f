/*
 * Lets slow file work run on a thread of its own while the calling thread waits, shows a dialog
 * and puts the work's questions to the user. Both sides meet in one state under lock_: the work
 * reports through Expect, GoOn and Ask, and the caller, in Run or Look, sleeps on changed_ until
 * it is needed. It is needed when the work has ended, has a question, or has been given up because
 * it no longer responds.
 */
#include "platform/shell/file_progress.h"

#include "platform/controls/native_look.h"
#include "platform/drawing/painting.h"
#include "platform/errors.h"
#include "platform/shell/dialog_run.h"
#include "platform/system/text.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QTimer>
#include <QVBoxLayout>

#include <future>
#include <thread>

namespace {

constexpr std::chrono::milliseconds kPatience{200}, kBetweenLooks{50};
constexpr int kBarSteps = 1000, kBarWidth = 400, kBarHeight = 6, kSpacing = 16;

} // namespace

// Open until the work has ended or has a question.
class FileProgress::Dialog : public QDialog {
public:
    explicit Dialog(FileProgress& progress) : progress_(progress) {
        setWindowTitle(QString::fromStdU16String(TitleOf(progress.owner_)));
        text_.setTextFormat(Qt::PlainText);
        bar_.setTextVisible(false);
        bar_.setFixedSize(ScaledForNative(kBarWidth), ScaledForNative(kBarHeight));
        bar_.setStyleSheet(
            QStringLiteral("QProgressBar {border: none; background: %1} QProgressBar::chunk {background: %2}")
                .arg(ToColour(kNativeField).name(), ToColour(kNativeLink).name()));
        const int spacing = ScaledForNative(kSpacing);
        auto* column = new QVBoxLayout(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        column->setContentsMargins(spacing, spacing, spacing, spacing);
        column->setSpacing(spacing);
        column->addWidget(&text_);
        column->addWidget(&bar_);
        column->addWidget(&buttons_);
        connect(&buttons_, &QDialogButtonBox::rejected, this, &Dialog::reject);
        connect(&timer_, &QTimer::timeout, this, &Dialog::Look);
        timer_.start(kBetweenLooks);
        Show(progress.Now());
    }

    // Also for Esc and the desktop's wish to close. The owner stays disabled until the work has stopped.
    void reject() override {
        // Only notes the wish and leaves the dialog open. The work learns of it from its next
        // GoOn, and Look closes the dialog once the caller is needed.
        progress_.Change([](State& state) { state.isCancelled = true; });
    }

private:
    void Look() {
        State state = progress_.Now();
        // The flag is set in the shared state and in this copy, so that the next line already
        // closes the dialog.
        if (progress_.IsToBeLeft(state))
            progress_.Change([&](State& now) { state.isLeft = now.isLeft = true; });
        state.NeedsCaller() ? accept() : Show(state);
    }

    void Show(const State& state) {
        const std::u16string text = TextOf(progress_.doing_, FromHostPath(state.path.filename()));
        // File names can hold line breaks; simplified() makes them spaces, so the text stays on
        // one line and is cut to the bar's width.
        text_.setText(text_.fontMetrics().elidedText(QString::fromStdU16String(text).simplified(),
                                                     Qt::ElideMiddle, bar_.width()));
        // With a maximum of 0, Qt shows a bar that is merely busy. Otherwise bytes become steps,
        // as large counts don't fit the bar's int: 600 of 1200 give 500. The min holds the bar at
        // its end if more comes than was expected.
        bar_.setMaximum(state.expected ? kBarSteps : 0);
        if (state.expected)
            bar_.setValue(
                static_cast<int>(kBarSteps * std::min(state.done, state.expected) / state.expected));
        buttons_.setEnabled(!state.isCancelled);
    }

    FileProgress& progress_;
    QLabel text_;
    QProgressBar bar_;
    QDialogButtonBox buttons_{QDialogButtonBox::Cancel};
    QTimer timer_;
};

FileProgress::State FileProgress::Now() {
    const Guard guard(lock_);
    return state_;
}

void FileProgress::Change(const std::function<void(State&)>& change) {
    const Guard guard(lock_);
    change(state_);
    changed_.notify_all();
}

FileProgress::State FileProgress::WaitUntilNeeded() {
    Guard guard(lock_);
    while (!changed_.wait_for(guard, kPatience, [this]() REQUIRES(lock_) { return state_.NeedsCaller(); })) {
        // The dialog's timer and the work both need the lock, so it can't be held while the dialog
        // is open. Work that is done within kPatience never gets here and shows no dialog.
        guard.unlock();
        if (PrepareDialogs()) {
            Dialog dialog(*this);
            DialogRun(dialog, owner_).RunUnasked();
        } else if (IsToBeLeft(Now())) {
            Change([](State& state) { state.isLeft = true; });
        }
        guard.lock();
    }
    return state_;
}

void FileProgress::Start(std::u16string where, std::function<void()> work) {
    // Holding `self` keeps this object alive for work that goes on after the caller has left.
    // hasEnded is set last, when the work's captures are gone.
    errand_.emplace(std::move(where), [self = shared_from_this(), work = std::move(work)]() mutable {
        AnswerOr(false, [&] { return work(), true; });
        work = nullptr; // what it holds goes first
        self->Change([](State& state) { state.hasEnded = true; });
    });
}

// What only looks can be left at any time.
bool FileProgress::IsToBeLeft(const State& state) {
    // A cancelled look is left at once, and an uncancelled one after a long silence. Other work is
    // left only if it was cancelled and then stays silent for the short time; without a cancel it
    // is waited for, however long it takes.
    return (onlyLooks_ && state.isCancelled) ||
           ((onlyLooks_ || state.isCancelled) &&
            errand_->IsSilentFor(state.isCancelled ? kShortPatience : kLongPatience));
}

int FileProgress::Show(const Question& question, const std::filesystem::path& path) {
    return ShowShellMessage(owner_, TextOf(question.text, FromHostPath(path.filename())), question.flags);
}

bool FileProgress::Run(std::u16string where, std::function<void()> work) {
    // The task carries an exception from the work's thread to outcome.get() below. It is shared
    // because std::function needs something that can be copied.
    const auto task = std::make_shared<std::packaged_task<void()>>(std::move(work));
    std::future<void> outcome = task->get_future();
    Start(std::move(where), [task] { (*task)(); });
    for (State now = WaitUntilNeeded(); !now.hasEnded; now = WaitUntilNeeded()) {
        // Neither ended nor asking means that the work was left. Its outcome is not waited for.
        if (!now.question)
            return errand_.reset(), false;
        // After a cancel, a question that was already on its way is answered without being shown.
        // Clearing it and setting the answer happen under one lock, so Ask wakes to the right
        // answer.
        const int answer = now.isCancelled ? IDCANCEL : Show(*now.question, now.path);
        Change([&](State& state) {
            state.question.reset();
            state.answer = answer;
        });
    }
    outcome.get();
    return true;
}

bool FileProgress::Look(HWND owner, const std::u16string& path, std::function<void()> look,
                        bool* isCancelled) {
    const auto progress = std::make_shared<FileProgress>(owner, ShellText::kOpening);
    progress->onlyLooks_ = true;
    progress->Change([&](State& state) { state.path = ToHostPath(path); });
    progress->Start(path + u"/.", std::move(look));
    const State now = progress->WaitUntilNeeded();
    progress->errand_.reset();
    if (isCancelled)
        *isCancelled = now.isCancelled;
    // Work that ended in spite of a cancel still counts as cancelled.
    return now.hasEnded && !now.isCancelled;
}

void FileProgress::Expect(uint64_t bytes) {
    Change([&](State& state) { state.expected = bytes; });
}

bool FileProgress::GoOn(const std::filesystem::path& path, uint64_t bytes) {
    // Wakes nobody, since the dialog looks at the state by its timer. `bytes` is what came since
    // the last call, not the total.
    const Guard guard(lock_);
    state_.path = path;
    state_.done += bytes;
    return !state_.isCancelled;
}

int FileProgress::Ask(ShellText question, const std::filesystem::path& path, UINT flags) {
    // Here the caller itself runs the work, so waiting for it to answer would never end.
    if (std::this_thread::get_id() == caller_) // there was no thread for the work
        return Show({question, flags}, path);
    Guard guard(lock_);
    if (state_.isLeft) // nobody would hear it
        return IDCANCEL;
    state_.path = path;
    state_.question = {question, flags};
    changed_.notify_all();
    // Holds up the work until Run has cleared the question; waiting gives the lock free, so that
    // Run can.
    changed_.wait(guard, [this]() REQUIRES(lock_) { return !state_.question; });
    return state_.answer;
}
