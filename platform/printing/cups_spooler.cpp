// The queues of CUPS. Listing them also listens for printers on the network, which takes its time, and
// callers ask again and again: answers are kept for a moment.
#include "platform/printing/cups_queue.h"

#include <chrono>
#include <mutex>

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto kListLife = std::chrono::seconds(1);

// Without this the library would ask on the terminal, and the program hang.
void NeverAskForPasswords() {
    cupsSetPasswordCB2(
        [](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
        nullptr);
}

class Queues : public Spooler {
public:
    std::vector<PrinterDescription> List() override {
        const std::scoped_lock guard(lock_);
        if (!listed_ || Clock::now() - *listed_ > kListLife) {
            NeverAskForPasswords();
            cups_dest_t* queues = nullptr;
            const int count = cupsGetDests2(CUPS_HTTP_DEFAULT, &queues);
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
        const std::scoped_lock guard(lock_);
        std::weak_ptr<const PrinterDescription>& known = described_[std::u16string(name)];
        SharedPrinter printer = known.lock();
        if (!printer) {
            NeverAskForPasswords();
            known = printer = CupsQueue(name).Describe();
        }
        return printer;
    }

    bool TakesJobs(std::u16string_view name) override {
        NeverAskForPasswords();
        return CupsQueue(name).TakesJobs();
    }

    bool Submit(const PrintJob& job, std::FILE* pdf) override {
        NeverAskForPasswords();
        return CupsQueue(job.printer->name).Submit(job, pdf);
    }

private:
    std::mutex lock_;
    std::vector<PrinterDescription> list_;
    std::optional<Clock::time_point> listed_;
    std::map<std::u16string, std::weak_ptr<const PrinterDescription>> described_;
};

} // namespace

std::shared_ptr<Spooler> CupsSpooler() {
    static const auto queues = std::make_shared<Queues>();
    return queues;
}
