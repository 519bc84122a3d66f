// The queues of CUPS. Listing them also listens for printers on the network, which takes its time, and
// callers ask again and again: answers are kept for a moment.
#include "platform/locks.h"
#include "platform/printing/cups_queue.h"

#include <chrono>

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto kListLife = std::chrono::seconds(1);
constexpr auto kPatience = std::chrono::seconds(3), kSilenceLife = std::chrono::seconds(15);

// Without this the library would ask on the terminal, and the program hang.
void NeverAskForPasswords() {
    cupsSetPasswordCB2(
        [](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
        nullptr);
}

// One that takes a connection and then says nothing would hold up each call for minutes.
bool IsServerSilent() {
    const auto start = Clock::now();
    const std::chrono::milliseconds patience = kPatience;
    if (http_t* server = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1,
                                      static_cast<int>(patience.count()), nullptr)) {
        httpSetTimeout(
            server, static_cast<double>(kPatience.count()), [](http_t*, void*) { return 0; }, nullptr);
        ippDelete(cupsDoRequest(server, ippNewRequest(IPP_OP_CUPS_GET_DEFAULT), "/"));
        httpClose(server);
    }
    return Clock::now() - start >= kPatience;
}

class Queues : public Spooler {
public:
    std::vector<PrinterDescription> List() override {
        const Guard guard(lock_);
        if (!listed_ || Clock::now() - *listed_ > kListLife) {
            cups_dest_t* queues = nullptr;
            const int count = Answers() ? cupsGetDests2(CUPS_HTTP_DEFAULT, &queues) : 0;
            list_.clear();
            for (int i = 0; i < count; ++i) {
                if (!queues[i].instance) {
                    list_.push_back(OutlineOf(queues[i]));
                }
            }
            cupsFreeDests(count, queues);
            listed_ = Clock::now();
        }
        return list_;
    }

    // While a printer is open it stays as it was described.
    SharedPrinter Describe(std::u16string_view name) override {
        const Guard guard(lock_);
        std::weak_ptr<const PrinterDescription>& known = described_[std::u16string(name)];
        SharedPrinter printer = known.lock();
        if (!printer && Answers()) {
            known = printer = CupsQueue(name).Describe();
        }
        return printer;
    }

    bool TakesJobs(std::u16string_view name) override { return Answers() && CupsQueue(name).TakesJobs(); }

    bool Submit(const PrintJob& job, std::FILE* pdf) override {
        return Answers() && CupsQueue(job.printer->name).Submit(job, pdf);
    }

private:
    // To be asked before the server is.
    bool Answers() {
        NeverAskForPasswords();
        const Guard guard(silenceLock_);
        if (silentSince_ && Clock::now() - *silentSince_ < kSilenceLife) {
            return false;
        }
        silentSince_ = IsServerSilent() ? std::optional(Clock::now()) : std::nullopt;
        return !silentSince_;
    }

    Mutex lock_, silenceLock_;
    std::optional<Clock::time_point> silentSince_ GUARDED_BY(silenceLock_);
    std::vector<PrinterDescription> list_ GUARDED_BY(lock_);
    std::optional<Clock::time_point> listed_ GUARDED_BY(lock_);
    std::map<std::u16string, std::weak_ptr<const PrinterDescription>> described_ GUARDED_BY(lock_);
};

} // namespace

std::shared_ptr<Spooler> CupsSpooler() {
    static const auto queues = std::make_shared<Queues>();
    return queues;
}
