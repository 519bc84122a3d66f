// The queues of CUPS. Its server may be on another machine and may never answer, so it is asked by errands.
// Listing also listens for printers on the network, which takes its time, and callers ask again and again:
// answers are kept for a moment.
#include "platform/drawing/desktop.h"
#include "platform/errand.h"
#include "platform/locks.h"
#include "platform/printing/cups_queue.h"

#include <chrono>

namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto kListLife = 1s;
// A server that is started by the question needs some seconds for its first answer. Nobody waits that long
// for a window that stands still.
constexpr std::chrono::milliseconds kStartOfServer = 10s;

// Jobs have a place of their own: one that hangs says nothing about the next question.
constexpr char16_t kQuestions[] = u"print server", kJobs[] = u"print server: jobs";

// To be asked before the server is, on each thread. The library itself would ask for passwords on the
// terminal, and wait for a server that takes a connection and says nothing without end.
bool Answers() {
    constexpr auto kLongest = 30s;
    cupsSetPasswordCB2(
        [](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
        nullptr);
    http_t* server = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1,
                                  std::chrono::milliseconds(kLongest).count(), nullptr);
    if (!server) {
        return false;
    }
    httpSetTimeout(
        server, kLongest.count(), [](http_t*, void*) { return 0; }, nullptr);
    ipp_t* answer = cupsDoRequest(server, ippNewRequest(IPP_OP_CUPS_GET_DEFAULT), "/");
    ippDelete(answer);
    httpClose(server);
    return answer;
}

std::vector<PrinterDescription> ListQueues() {
    std::vector<PrinterDescription> list;
    cups_dest_t* queues = nullptr;
    const int count = Answers() ? cupsGetDests2(CUPS_HTTP_DEFAULT, &queues) : 0;
    for (int i = 0; i < count; ++i) {
        if (!queues[i].instance) {
            list.push_back(OutlineOf(queues[i]));
        }
    }
    cupsFreeDests(count, queues);
    return list;
}

// Nothing while the server is silent.
template <class Work, class... Needs>
auto Ask(Work work, Needs... needs) {
    const Patience patience{OnDesktopThread() ? kShortPatience : kStartOfServer};
    return RunErrand(kQuestions, patience, work, std::move(needs)...);
}

class Queues : public Spooler {
public:
    bool ServerAnswers() override { return Ask(Answers).value_or(false); }

    // The printers of a server that has fallen silent are still installed.
    std::vector<PrinterDescription> List() override {
        {
            const Guard guard(lock_);
            if (listed_ && Clock::now() - *listed_ <= kListLife) {
                return list_;
            }
        }
        std::optional<std::vector<PrinterDescription>> list = Ask(ListQueues);
        const Guard guard(lock_);
        listed_ = Clock::now();
        return list_ = std::move(list).value_or(list_);
    }

    // While a printer is open it stays as it was described.
    SharedPrinter Describe(std::u16string_view name) override {
        const std::u16string key(name);
        {
            const Guard guard(lock_);
            if (SharedPrinter known = described_[key].lock()) {
                return known;
            }
        }
        const SharedPrinter printer =
            Ask([](const std::u16string& queue) { return Answers() ? CupsQueue(queue).Describe() : nullptr; },
                key)
                .value_or(nullptr);
        const Guard guard(lock_);
        described_[key] = printer;
        return printer;
    }

    bool TakesJobs(std::u16string_view name) override {
        return Ask([](const std::u16string& queue) { return Answers() && CupsQueue(queue).TakesJobs(); },
                   std::u16string(name))
            .value_or(false);
    }

    bool Submit(const PrintJob& job, const SharedFile& pdf, const std::function<bool()>& goesOn) override {
        return RunErrand(
                   kJobs, {kLongPatience, goesOn},
                   [](const PrintJob& job, const SharedFile& pdf) {
                       return Answers() && CupsQueue(job.printer->name).Submit(job, pdf.get());
                   },
                   job, pdf)
            .value_or(false);
    }

private:
    Mutex lock_;
    std::vector<PrinterDescription> list_ GUARDED_BY(lock_);
    std::optional<Clock::time_point> listed_ GUARDED_BY(lock_);
    std::map<std::u16string, std::weak_ptr<const PrinterDescription>> described_ GUARDED_BY(lock_);
};

} // namespace

std::shared_ptr<Spooler> MakeCupsSpooler() {
    return std::make_shared<Queues>();
}
