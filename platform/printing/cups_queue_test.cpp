/*
 * Runs the real CUPS client code against a small print server on the loopback address. OneQueue
 * points the client at itself, accepts connections on one thread and serves each on a thread of
 * its own, with the same printer attributes in every answer. Tests hold these threads up by
 * clearing answers or takesDocuments, then set the flag and notify, and read what arrived from the
 * other members. Two tests go through the spooler and its background threads, the other two use
 * CupsQueue directly.
 */
#include "platform/background_threads.h"
#include "platform/drawing/desktop.h"
#include "platform/printing/cups_queue.h"
#include "platform/printing/papers.h"
#include "platform/printing/print_settings.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <netinet/in.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// For the calling thread and for those that start from now on; -1: as it was.
void UseServer(int listener) {
    if (listener < 0) {
        unsetenv("CUPS_SERVER");
        cupsSetServer(nullptr);
        return;
    }
    sockaddr_in address{};
    socklen_t size = sizeof address;
    // The socket was bound to port 0, so the system chose a free port; it is asked for here.
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    const std::string server = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    setenv("CUPS_SERVER", server.c_str(), 1);
    cupsSetServer(server.c_str());
}

// A print server with one queue. It is set to A4, the second of its papers, and has two sources, of which it
// names none as its own.
class OneQueue {
public:
    OneQueue() {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        EXPECT_EQ(listen(listener_, 8), 0);
        UseServer(listener_);
        accepting_ = std::thread([this] {
            while (http_t* client = httpAcceptConnection(listener_, 1)) {
                clients_.emplace_back([this, client] { Serve(client); });
            }
        });
    }
    // The shutdown ends the wait for connections, and accepting_ is joined before clients_ is
    // walked because that thread appends to it. Both flags must be true again by now: a client's
    // thread still waiting on one would never be joined.
    ~OneQueue() {
        UseServer(-1);
        shutdown(listener_, SHUT_RDWR);
        accepting_.join();
        for (std::thread& client : clients_) {
            client.join();
        }
        close(listener_);
    }

    // With margins that are the same all around. None: those that it names.
    std::vector<std::pair<SIZE, int>> measuredPapers;
    std::string jobMedia; // of the last job
    std::atomic<bool> answers = true, takesDocuments = true, hasClosedJob = false, hasCancelledJob = false;

private:
    void Serve(http_t* client) {
        char path[256];
        for (;;) {
            // Stays at waiting when nothing comes within 10 seconds or the client has gone, and
            // the loop below then ends the connection.
            http_state_t state = HTTP_STATE_WAITING;
            while (state == HTTP_STATE_WAITING && httpWait(client, 10000)) {
                state = httpReadRequest(client, path, sizeof path);
            }
            if (state != HTTP_STATE_POST && state != HTTP_STATE_POST_RECV) {
                break;
            }
            while (httpUpdate(client) == HTTP_STATUS_CONTINUE) {
            }
            // A client that sent Expect: 100-continue holds its body back until it gets this
            // answer.
            if (httpGetExpect(client) == HTTP_STATUS_CONTINUE) {
                httpWriteResponse(client, HTTP_STATUS_CONTINUE);
            }
            // The request has arrived but gets no reply while answers is false: to the client, a
            // server that takes connections and says nothing.
            answers.wait(false);
            ipp_t* request = ippNew();
            while (ippRead(client, request) != IPP_STATE_DATA) {
            }
            const bool isLast = ippGetBoolean(ippFindAttribute(request, "last-document", IPP_TAG_BOOLEAN), 0);
            hasClosedJob = hasClosedJob || isLast;
            hasCancelledJob = hasCancelledJob || ippGetOperation(request) == IPP_OP_CANCEL_JOB;
            // Data still to come after the IPP part is the file. While takesDocuments is false it
            // is left unread, so a large one stalls the sender.
            if (httpGetState(client) == HTTP_STATE_POST_RECV) { // the document
                takesDocuments.wait(false);
                httpFlush(client);
            }
            Answer(client, request);
            ippDelete(request);
        }
        httpClose(client);
    }

    static ipp_t* MediaOf(SIZE size, int margin) {
        ipp_t *sides = ippNew(), *media = ippNew();
        const auto add = [](ipp_t* to, const char* name, int value) {
            ippAddInteger(to, IPP_TAG_ZERO, IPP_TAG_INTEGER, name, value);
        };
        add(sides, "x-dimension", size.cx);
        add(sides, "y-dimension", size.cy);
        ippAddCollection(media, IPP_TAG_ZERO, "media-size", sides);
        // The collection added above holds a reference of its own, so this gives up only the local
        // one. The caller does the same with media.
        ippDelete(sides);
        for (const char* side :
             {"media-left-margin", "media-top-margin", "media-right-margin", "media-bottom-margin"}) {
            add(media, side, margin);
        }
        return media;
    }

    void Answer(http_t* client, ipp_t* request) {
        if (ipp_attribute_t* media = ippFindAttribute(request, "media-col", IPP_TAG_ZERO)) {
            // Room for the text first, then cut to the length that was written.
            jobMedia.resize(1000);
            jobMedia.resize(ippAttributeString(media, jobMedia.data(), jobMedia.size()));
        }
        ipp_t* answer = ippNewResponse(request);
        const auto add = [&](const char* name, ipp_tag_t tag, std::vector<const char*> values) {
            ippAddStrings(answer, IPP_TAG_PRINTER, tag, name, int(values.size()), nullptr, values.data());
        };
        add("printer-name", IPP_TAG_NAME, {"Office"});
        add("printer-uri-supported", IPP_TAG_URI, {"ipp://localhost/printers/Office"});
        // The last one is JIS B5 with its sides rounded to whole points, which NameOf has to
        // recognise.
        add("media-supported", IPP_TAG_KEYWORD,
            {"na_letter_8.5x11in", "iso_a4_210x297mm", "custom_b5_182.74x256.47mm"});
        add("media-default", IPP_TAG_KEYWORD, {"iso_a4_210x297mm"});
        add("media-source-supported", IPP_TAG_KEYWORD, {"sheet", "main-roll"});
        add("job-creation-attributes-supported", IPP_TAG_KEYWORD, {"media", "media-col"});
        ipp_attribute_t* database = nullptr;
        for (const auto& [size, margin] : measuredPapers) {
            ipp_t* media = MediaOf(size, margin);
            // The first paper creates the attribute. Each later one is set at the index just past
            // the end, which appends it; the attribute may move, so its pointer is passed by
            // address.
            if (database) {
                ippSetCollection(answer, &database, ippGetCount(database), media);
            } else {
                database = ippAddCollection(answer, IPP_TAG_PRINTER, "media-col-database", media);
            }
            ippDelete(media);
        }
        ippAddInteger(answer, IPP_TAG_PRINTER, IPP_TAG_ENUM, "printer-type", CUPS_PRINTER_LOCAL);
        ippAddInteger(answer, IPP_TAG_JOB, IPP_TAG_INTEGER, "job-id", 1);
        httpClearFields(client);
        httpSetField(client, HTTP_FIELD_CONTENT_TYPE, "application/ipp");
        // The length goes out with the header, so the answer must be complete before it is set.
        httpSetLength(client, ippLength(answer));
        httpWriteResponse(client, HTTP_STATUS_OK);
        while (ippWrite(client, answer) != IPP_STATE_DATA) {
        }
        httpFlushWrite(client);
        ippDelete(answer);
    }

    const int listener_ = socket(AF_INET, SOCK_STREAM, 0);
    std::thread accepting_;
    std::vector<std::thread> clients_;
};

} // namespace

TEST(CupsSpooler, GivesUpASilentServerUntilItAnswers) {
    StartDesktop(); // the thread of its windows waits less long
    const std::shared_ptr<Spooler> spooler = MakeCupsSpooler();
    OneQueue server;
    server.answers = false;
    const auto start = std::chrono::steady_clock::now();
    // Nothing was listed before, so there is no earlier list to fall back on.
    EXPECT_TRUE(spooler->List().empty());
    EXPECT_EQ(spooler->Describe(u"Office"), nullptr);
    EXPECT_FALSE(spooler->ServerAnswers());
    EXPECT_LT(std::chrono::steady_clock::now() - start, 60s); // CUPS itself takes minutes
    server.answers = true;
    server.answers.notify_all();
    EXPECT_TRUE(WaitForBackgroundThreads(60s));
    EXPECT_NE(spooler->Describe(u"Office"), nullptr);

    // The empty list may still be kept for a second, so it is asked for until the server's own
    // arrives.
    while (spooler->List().empty() && std::chrono::steady_clock::now() - start < 60s) {
    }
    server.answers = false;
    auto asked = std::chrono::steady_clock::now();
    // A kept list comes back at once. The first call that takes 100 ms or more has asked the
    // silent server, and it must still return the one printer it knew.
    while (spooler->List().size() == 1 && std::chrono::steady_clock::now() - asked < 100ms) {
        asked = std::chrono::steady_clock::now(); // that was the list of a moment ago
    }
    EXPECT_EQ(spooler->List().size(), 1u);
    server.answers = true;
    server.answers.notify_all();
    EXPECT_TRUE(WaitForBackgroundThreads(60s));
}

TEST(CupsSpooler, AJobThatWasGivenUpIsNeverPrinted) {
    const std::shared_ptr<Spooler> spooler = MakeCupsSpooler();
    OneQueue server;
    const SharedPrinter printer = spooler->Describe(u"Office");
    ASSERT_NE(printer, nullptr);
    const SharedFile pdf(std::tmpfile(), std::fclose);
    // 10 MB of zeros, too much for the buffers of the connection, so sending can't finish while
    // the document is left unread.
    ASSERT_EQ(ftruncate(fileno(pdf.get()), 10 << 20), 0);
    PrintSettings settings(*printer, nullptr, 0);
    const PrintJob job = {u"Lake", printer, settings.Record()};

    server.takesDocuments = false;
    const auto start = std::chrono::steady_clock::now();
    // The job is given up after a second, in the middle of the file.
    EXPECT_FALSE(spooler->Submit(job, pdf, [&] { return std::chrono::steady_clock::now() - start < 1s; }));
    server.takesDocuments = true;
    server.takesDocuments.notify_all();
    // The cancellation is sent by the background thread after Submit has returned, so the flags
    // are read only once it is done.
    EXPECT_TRUE(WaitForBackgroundThreads(60s));
    EXPECT_TRUE(server.hasCancelledJob);
    EXPECT_FALSE(server.hasClosedJob);

    // The first attempt has read part of the file, and the position belongs to the shared FILE.
    std::rewind(pdf.get());
    EXPECT_TRUE(spooler->Submit(job, pdf, [] { return true; }));
    EXPECT_TRUE(server.hasClosedJob);
}

TEST(CupsQueue, LeavesToTheQueueWhatNobodyChose) {
    OneQueue server;
    CupsQueue queue(u"Office");
    const SharedPrinter printer = queue.Describe();
    ASSERT_NE(printer, nullptr);
    // A4 is second among the supported papers but leads here as the queue's default.
    EXPECT_EQ(printer->papers.front().name, u"A4");
    EXPECT_EQ(std::ranges::count(printer->papers, u"JIS B5", &PrinterPaper::name), 1);
    // The printer's default, sheet and main-roll.
    ASSERT_EQ(printer->sources.size(), 3u);

    PrintSettings settings(*printer, nullptr, 0);
    std::FILE* pdf = std::tmpfile();
    EXPECT_TRUE(queue.Submit({u"Lake", printer, settings.Record()}, pdf));
    EXPECT_NE(server.jobMedia.find("x-dimension=21000"), std::string::npos) << server.jobMedia;
    EXPECT_EQ(server.jobMedia.find("media-source"), std::string::npos) << server.jobMedia;
    // From the first source, the printer's default, to the third, main-roll.
    settings.Record().dmDefaultSource += 2;
    EXPECT_TRUE(queue.Submit({u"Lake", printer, settings.Record()}, pdf));
    EXPECT_NE(server.jobMedia.find("media-source=main-roll"), std::string::npos) << server.jobMedia;
    std::fclose(pdf);
}

TEST(CupsQueue, BorderlessPapersHaveTheNamesOfTheirSheets) {
    OneQueue server;
    // Sizes and margins in hundredths of a millimetre. The paper of 104.90 x 152.30 is 4.82 and
    // 4.22 mm larger than Hagaki and so takes its name; A6 above is just as wide, and an excess of
    // 0 is below the 3 mm that SheetOf asks for.
    const std::pair<std::pair<SIZE, int>, const char16_t*> cases[] = {
        {{{10008, 14808}, 300}, u"Hagaki (100 x 148 mm)"},
        {{{10490, 14808}, 300}, u"A6"},
        {{{10490, 15230}, 0}, u"Hagaki (100 x 148 mm), borderless"}, // higher than A6, but no wider
        {{{10507, 15105}, 0}, u"105.07 x 151.05 mm, borderless"},    // the sheet itself is as large
        {{{10507, 15105}, 300}, u"105.07 x 151.05 mm"},
        {{{10160, 30480}, 300}, u"4 x 12 in"},
        {{{10743, 30978}, 0}, u"4 x 12 in, borderless"},
        {{{12700, 17780}, 300}, u"5 x 7 in"},
        {{{13159, 18133}, 0}, u"5 x 7 in, borderless"}};
    for (const auto& [paper, name] : cases) {
        server.measuredPapers.push_back(paper);
    }
    const SharedPrinter printer = CupsQueue(u"Office").Describe();
    ASSERT_NE(printer, nullptr);
    for (const auto& [paper, name] : cases) {
        const auto named = std::ranges::find(printer->papers, name, &PrinterPaper::name);
        ASSERT_NE(named, printer->papers.end()) << ToUtf8(name);
        // The height shows that the name went to the right paper, not just to some paper.
        EXPECT_EQ(named->size.cy, paper.first.cy) << ToUtf8(name);
    }
    EXPECT_EQ(PapersOf(*printer, nullptr).back().id, 3677); // as in settings that were stored before
}
