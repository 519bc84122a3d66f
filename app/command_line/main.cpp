// Stitches picture files from the command line, over the engine's exported interface.
#include "app/command_line/arguments.h"
#include "app/command_line/drawing.h"
#include "app/command_line/picture_files.h"
#include "app/decoding/picture_supply.h"
#include "platform/background_threads.h"
#include "platform/drawing/bitmaps.h"
#include "platform/errors.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <future>
#include <memory>
#include <string>
#include <unistd.h>
#include <vector>

namespace {

constexpr size_t kPathUnits = 260;
// 128 plus the number of SIGINT, which is 2; SIGTERM and SIGHUP lead to the same code.
constexpr int kExitStopped = 130; // as shells have it

// Ctrl+C and its like end the work at its next step, so that nothing stays behind in the temporary folder.
volatile std::sig_atomic_t isStopped = 0;

void StopOnSignals() {
    // std::signal returns the earlier handling. A signal that was ignored before the start is put
    // back to ignored, so the handler stays only where a signal was to act.
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        if (std::signal(signal, [](int) { isStopped = 1; }) == SIG_IGN)
            std::signal(signal, SIG_IGN); // as nohup wants it
}

// The names of the files in the engine's arrays of paths.
class Paths {
public:
    // The units start as zeros and at most 259 are copied, as copy adds no end mark itself.
    // CheckPictures has already turned away what would be cut here.
    explicit Paths(const std::vector<std::string>& files) : units_(files.size() * kPathUnits) {
        for (size_t i = 0; i < files.size(); ++i) {
            const std::u16string path = FromHostPath(files[i]);
            path.copy(&units_[i * kPathUnits], kPathUnits - 1);
        }
    }
    char16_t* Units() { return units_.data(); }
    // Reads the array as it stands now. The engine gets it writable, so its indices are looked up
    // here and not in the list of files.
    std::string Name(int index) const { return ToUtf8(&units_[index * kPathUnits]); }

private:
    std::vector<char16_t> units_;
};

// Shows the steps of a stitch on the terminal; a percentage that falls back begins the next one.
class Progress {
public:
    void Begin(std::vector<std::string> steps) {
        steps_ = std::move(steps);
        step_ = 0;
        last_ = -1;
    }
    // Only a fall of more than 10 points starts the next step: after 100, a 0 does, while 45 after
    // 50 is dropped. In the last step a fall is dropped too. After Begin, last_ is -1, so a first
    // 0 is shown.
    void Show(int percent) {
        if (percent < last_ - 10 && step_ + 1 < steps_.size()) {
            ++step_;
            if (shown_)
                std::fputc('\n', stderr);
            shown_ = false;
        } else if (percent <= last_) {
            return;
        }
        last_ = percent;
        // On a terminal the line is rewritten in place. In a log that would pile up, so there a
        // step gets one line, when it reaches 100.
        if (isatty(STDERR_FILENO)) {
            std::fprintf(stderr, "\r%s %3d %%", steps_[step_].c_str(), percent);
            shown_ = true;
        } else if (percent == 100) {
            std::fprintf(stderr, "%s: done\n", steps_[step_].c_str());
        }
    }
    // The engine composes in the last of several.
    bool IsInLastStep() const { return step_ > 0 && step_ + 1 == steps_.size(); }
    // Closes the line that is being rewritten, so that a message after it starts on a line of its
    // own. A second call does nothing.
    void End() {
        if (shown_)
            std::fputc('\n', stderr);
        shown_ = false;
    }

private:
    std::vector<std::string> steps_{""};
    size_t step_ = 0;
    int last_ = -1;
    bool shown_ = false;
};

// What the engine calls back.
struct Host {
    Progress progress;
    std::optional<PictureSupply> supply; // while the engine works
    StitchSession* stitch = nullptr;
    bool isTooLarge = false; // the panorama, for the format of its file

    Host(const Arguments& arguments, const std::string& output, const std::vector<ImageSize>& sizes)
        : output_(output) {
        const std::vector<std::string>& files = arguments.pictures;
        std::vector<std::u16string> paths;
        uint64_t largest = 0;
        for (size_t i = 0; i < files.size(); ++i) {
            // Absolute, as Load makes them too: the supply is asked for a picture by its path, so
            // both sides must spell it alike.
            paths.push_back(FromHostPath(std::filesystem::absolute(files[i])));
            largest = std::max(largest, uint64_t(RowStride(sizes[i].width)) * sizes[i].height);
            // Without --whole the edges are cropped, and the longest side of a picture is taken as
            // the most that can go. With --whole this stays 0.
            if (!arguments.whole)
                mostCropped_ = std::max({mostCropped_, sizes[i].width, sizes[i].height});
        }
        supply.emplace(std::move(paths), PictureSupply::RoomFor(largest));
    }

    // Show comes first because it moves the step on which the next line depends. Lists of one
    // step, such as Loading, never count as being in the last.
    void Hear(int percent) {
        progress.Show(percent);
        if (progress.IsInLastStep()) {
            int width = 0, height = 0;
            MosGetCanvasSize(stitch, &width, &height);
            // For a .jpg, limited to 65500 a side, and pictures of at most 4000, a canvas of 68000
            // goes on, as 64000 could remain; one of 70000 ends the work now rather than at
            // saving. Once set, the flag stays.
            isTooLarge = isTooLarge || IsTooLongFor(output_, std::max(width, height) - mostCropped_);
            supply->HoldOnlyFew();
            supply->BeginLastRound();
        }
        supply->ReadAhead();
    }

    int32_t Load(const char16_t* path, void** picture) {
        const std::filesystem::path file = ToHostPath(path);
        const std::u16string absolute = FromHostPath(std::filesystem::absolute(file));
        const int32_t error = AnswerOr<int32_t>(kImagingMemory, [&] {
            return supply->Lend(absolute, picture, {kLongPatience, [] { return !isStopped; }});
        });
        if (error == 0)
            return 0;
        progress.End();
        if (!isStopped)
            std::fprintf(stderr, "%s can't be read: %s.\n", file.c_str(),
                         error == PictureSupply::kDiskIsSilent
                             ? "its disk does not answer"
                             : "it is damaged, or there is not enough memory");
        return kStitchNoPicture;
    }

    // The engine takes plain functions, so each finds its Host through userData. The Host must
    // therefore stay at its address and outlive the session, which is why Run declares it first.
    StitchCallbacks Callbacks() {
        StitchCallbacks callbacks{};
        callbacks.userData = this;
        callbacks.progress = [](int32_t percent, int32_t* cancel, void* host) {
            // Hear may set isTooLarge, so it runs before the flag is read; a panorama too large
            // then cancels in the same call.
            static_cast<Host*>(host)->Hear(percent);
            *cancel = isStopped || static_cast<Host*>(host)->isTooLarge;
        };
        callbacks.loadImage = [](const char16_t* path, void** picture, void* host) {
            return static_cast<Host*>(host)->Load(path, picture);
        };
        callbacks.releaseImage = [](void** picture, void* host) {
            auto& supply = static_cast<Host*>(host)->supply;
            if (!supply || !supply->TakeBack(*picture))
                GlobalFree(*picture);
            *picture = nullptr;
        };
        return callbacks;
    }

private:
    const std::string output_;
    int mostCropped_ = 0; // of a side, as far as one can tell before
};

const char* Explain(int error) {
    switch (error) {
    case kStitchNoMemory:
        return "there is not enough memory";
    case kStitchNoPicture:
        return "a picture can't be used";
    case kStitchNoArrangement:
        return "no layout fits the pictures, which should overlap by a quarter or more";
    default:
        return "the pictures don't fit together, or the temporary folder is full";
    }
}

// Names the first picture that can't be used.
bool CheckPictures(const Arguments& arguments, std::vector<ImageSize>& sizes) {
    for (const std::string& file : arguments.pictures) {
        const std::optional<SIZE> size = ReadPictureSize(file);
        std::error_code ignored;
        // The first fault that applies is named, and the order matters: a file that isn't there
        // would otherwise be called unreadable. With no output named, or none there yet,
        // equivalent gives false.
        const char* fault = !std::filesystem::exists(file, ignored) ? "is not there"
                            : HasLongPath(file)                     ? "has too long a path"
                            : !size                                 ? "is not a picture that can be read"
                            : IsCutOff(file) ? "is cut off: the end of its file is missing"
                            : std::filesystem::equivalent(file, arguments.output, ignored)
                                ? "would be overwritten by the panorama"
                                : nullptr;
        if (fault) {
            std::fprintf(stderr, "%s %s.\n", file.c_str(), fault);
            return false;
        }
        sizes.push_back({size->cx, size->cy});
    }
    return true;
}

// The engine counts rows from the bottom of the screen.
void TurnRowsOver(std::vector<std::string>& files, int columns) {
    // Reversing all and then each row flips the order of the rows but keeps each from left to
    // right: 1 2 3, 4 5 6 in three columns becomes 6 5 4, 3 2 1 and then 4 5 6, 1 2 3. The number
    // of files must be a multiple of columns, or the last row would run past the end.
    std::reverse(files.begin(), files.end());
    for (size_t row = 0; row < files.size(); row += columns)
        std::reverse(files.begin() + row, files.begin() + row + columns);
}

struct Panorama {
    void* picture = nullptr;
    RECT crop{};
    StitchPlan plan{};
    std::string doubt; // about two neighbours
};

// Goes one of two ways. Without a layout, one engine call does everything; with one, loading,
// ordering if needed and stitching are separate calls, and an error skips those after it. The
// engine gets columns and rows by address, so the plan is put together only at the end, from what
// they hold then.
int Stitch(StitchSession* stitch, const Arguments& arguments, const std::vector<ImageSize>& sizes,
           Progress& progress, Panorama& made) {
    std::vector<std::string> files = arguments.pictures;
    const int count = int(files.size());
    int columns = count, rows = 1, layout = arguments.layout.value_or(kLayoutRow);
    RECT* overlaps = nullptr;
    uint16_t** seams = nullptr;
    int overlapCount = 0, seamCount = 0, error = 0;

    const auto findDoubt = [&](const Paths& paths) {
        int first = 0, second = 0;
        if (error == 0 && MosGetDoubtfulPair(stitch, &first, &second))
            made.doubt = paths.Name(first) + " and " + paths.Name(second) + " don't seem to fit together.";
    };
    if (!arguments.layout) {
        Paths paths(files);
        progress.Begin({"Loading", "Finding the layout", "Registering", "Composing"});
        error = MosAutoStyleStitch(stitch, 0xFFFFFF, sizes.data(), &columns, &rows, paths.Units(), &layout,
                                   &made.picture, &made.crop, &overlaps, &overlapCount, &seams, &seamCount);
        findDoubt(paths);
    } else {
        // A bare --tile leaves columns at 0. Rows then stay at 1, so nothing is turned over, and
        // MosAutoOrder is to fill in the grid.
        const bool choosesGrid = layout == kLayoutTiles && arguments.columns == 0;
        if (layout == kLayoutColumn) {
            columns = 1;
            rows = count;
        } else if (layout == kLayoutTiles && !choosesGrid) {
            columns = arguments.columns;
            rows = arguments.rows;
        }
        if (rows > 1)
            TurnRowsOver(files, columns);
        Paths paths(files);
        progress.Begin({"Loading"});
        error = MosLoadImages(stitch, count, paths.Units(), sizes.data());
        if (error == 0 && (arguments.unordered || choosesGrid)) {
            progress.Begin({"Ordering"});
            error = MosAutoOrder(stitch, paths.Units(), &columns, &rows, choosesGrid, count, count);
        }
        progress.Begin({"Registering", "Composing"});
        if (error == 0)
            error = MosAutoStitch(stitch, 0xFFFFFF, &columns, &rows, paths.Units(), &made.picture, &overlaps,
                                  &overlapCount, &seams, &seamCount, &made.crop);
        findDoubt(paths);
    }
    progress.End();
    made.plan = {layout, columns, rows, {}, {}};
    if (error == 0 && overlaps)
        made.plan.overlaps.assign(overlaps, overlaps + overlapCount);
    if (error == 0 && seams)
        made.plan.seams.assign(seams, seams + seamCount);
    return error;
}

// Of the pictures given, some may have been left out.
std::string Describe(const StitchPlan& plan, int given) {
    // Five columns and one row out of six pictures read "a row of 5 of 6 pictures".
    const int used = plan.columns * plan.rows;
    const std::string of = used < given ? " of " + std::to_string(given) : "";
    const std::string count = std::to_string(used) + of;
    switch (plan.layout) {
    case kLayoutRow:
        return "a row of " + count + " pictures";
    case kLayoutColumn:
        return "a column of " + count + " pictures";
    case kLayoutRing:
        return "a full circle of " + count + " pictures";
    default:
        return std::to_string(plan.columns) + " x " + std::to_string(plan.rows) + of + " pictures";
    }
}

std::string TooLarge(const std::string& output) {
    return output + " can't be written: the panorama is too large for its format, .tif takes it";
}

// What went wrong, or nothing.
std::string Save(const Arguments& arguments, const Panorama& made, const std::function<void()>& whenCopied) {
    const RECT& crop = made.crop;
    const auto* head = static_cast<const BITMAPINFOHEADER*>(GlobalLock(made.picture));
    const RECT whole{0, 0, head->biWidth, head->biHeight};
    GlobalUnlock(made.picture);
    // An empty crop, such as all zeros, means the whole picture.
    const RECT part = arguments.whole || crop.right <= crop.left || crop.bottom <= crop.top ? whole : crop;
    // Drawn into the panorama itself, so before SavePicture copies it. It also comes before
    // whenCopied releases the session, as the plan holds the seams only as pointers.
    if (arguments.drawOverlaps)
        DrawOverlaps(made.picture, made.plan);
    if (arguments.drawSeams)
        DrawSeams(made.picture, made.plan);
    // Not earlier: another stitch may have taken a name meanwhile.
    const bool isNamed = !arguments.output.empty();
    // TakeFreeName creates an empty file to hold the name, hence the removal when saving fails. A
    // file named on the command line isn't removed, as it may have been there before.
    const std::string output = isNamed ? arguments.output : TakeFreeName({});
    if (SavePicture(
            output, made.picture, part, [](void*) -> int32_t { return isStopped; }, whenCopied) != 0) {
        if (!isNamed)
            std::remove(output.c_str());
        return IsTooLongFor(output, std::max(part.right - part.left, part.bottom - part.top))
                   ? TooLarge(output)
                   : output + " can't be written: the disk may be full, or the folder read-only";
    }
    std::printf("%s: %s, %d x %d pixels\n", std::filesystem::absolute(output).c_str(),
                Describe(made.plan, int(arguments.pictures.size())).c_str(), part.right - part.left,
                part.bottom - part.top);
    return {};
}

int Run(int count, char** values) {
    const std::optional<Arguments> arguments = ReadArguments(count, values);
    // 0 only when --help is the sole word; other lines that give no arguments end with 2.
    if (!arguments)
        return count == 2 && std::string(values[1]) == "--help" ? 0 : 2;

    // Serves for the checks and messages only: its folder and ending are those of the name that
    // Save picks later.
    const std::string output = arguments->output.empty() ? "panorama.jpg" : arguments->output;
    if (const char* reason = WhyNotForSaving(output)) {
        std::fprintf(stderr, "%s can't be written: %s.\n", output.c_str(), reason);
        return 1;
    }
    std::vector<ImageSize> sizes;
    if (!CheckPictures(*arguments, sizes))
        return 1;

    // Layers in a heap of their own lie in large pages, which makes saving twice as fast.
    zelInitRunHeap(zelHeapCreate(SIZE_MAX / 2));

    StopOnSignals();
    Host host(*arguments, output, sizes);
    const StitchCallbacks callbacks = host.Callbacks();
    std::unique_ptr<StitchSession, void (*)(StitchSession*)> stitch(
        MosCreateStitch(arguments->layout.value_or(kLayoutRow), 0,
                        arguments->planar ? kModelOptionPlanar : kModelOptionRotation, &callbacks),
        MosReleaseStitch);
    if (!stitch) {
        std::fputs("There is no temporary folder to work in.\n", stderr);
        return 1;
    }
    host.stitch = stitch.get();
    Panorama made;
    const int error = Stitch(stitch.get(), *arguments, sizes, host.progress, made);
    host.supply.reset();
    // Deleting the temporary files of large pictures takes a while, which compressing the result hides.
    std::future<void> released;
    // Save has this called when the pixels are copied. Declared after stitch, released is
    // destroyed first at the end of Run, and a future from std::async waits for its running task.
    // If the task was never started, stitch still holds the session and releases it itself.
    const auto release = [&] { released = std::async([&] { stitch.reset(); }); };
    // Too large comes before the error, because it reaches the engine as a cancel and so can show
    // as an error as well.
    const std::string fault = host.isTooLarge ? TooLarge(output)
                              : error != 0    ? std::string("No panorama: ") + Explain(error)
                                              : Save(*arguments, made, release);
    if (fault.empty()) {
        if (!made.doubt.empty())
            std::fprintf(stderr, "%s\n", made.doubt.c_str());
        return 0;
    }
    // A signal makes the engine or the saving fail, and the fault found for that would mislead.
    std::fprintf(stderr, "%s.\n", isStopped ? "Stopped" : fault.c_str());
    return isStopped ? kExitStopped : 1;
}

} // namespace

int main(int count, char** values) {
    const int code = Run(count, values);
    if (!WaitForBackgroundThreads(std::chrono::seconds(2))) {
        // _Exit runs no destructors and needn't write out buffers, so this has to come first for
        // the printed result to arrive.
        std::fflush(nullptr);
        std::_Exit(code); // a thread that still waits for its disk would come back to what is gone
    }
    return code;
}
