#include <gtest/gtest.h>

#include <thread>

#include "../TraceRecorder.h"
#include "zyn/log/Log.h"
#include "zyn/log/StreamLogPrinter.h"

namespace {

using namespace ZYN;

TEST(Log, PrintersChooseBySeverity) {
    std::ostringstream all, errors, none;
    Log log;
    log.addPrinter(nullptr);
    log.addPrinter(
        CreateStreamLogPrinter(&all, false, true, static_cast<LOG_ENTRY_SEVERITY>(UINT32_MAX)));
    log.addPrinter(CreateStreamLogPrinter(&errors, false, false, SEVERITY_ERROR));
    log.addPrinter(CreateStreamLogPrinter(&none, false, false, LOG_ENTRY_SEVERITY{}));
    log.addPrinter(CreateStreamLogPrinter(nullptr, true, true, SEVERITY_ERROR));
    std::stringstream text;
    text << "a" << 1;
    log.log(SEVERITY_INFO, text);
    log.log(SEVERITY_ERROR, text);
    log.log(SEVERITY_WARNING, "b");
    log.flush();
    EXPECT_EQ(all.str(), "a1\na1\nb\n");
    EXPECT_EQ(errors.str(), "a1\n");
    EXPECT_EQ(none.str(), "");
    EXPECT_EQ(text.str(), "a1");
}

class TellingStream : public std::ostringstream {
public:
    explicit TellingStream(bool* deleted) : mpDeleted(deleted) {}
    ~TellingStream() override { *mpDeleted = true; }

private:
    bool* mpDeleted;
};

TEST(Log, AnOwnedStreamGoesWithItsPrinter) {
    bool deleted = false;
    Log log;
    log.addPrinter(CreateStreamLogPrinter(new TellingStream(&deleted), true, false, SEVERITY_INFO));
    EXPECT_FALSE(deleted);
    log.removeAllPrinters();
    EXPECT_TRUE(deleted);
}

TEST(Log, EntriesOfManyThreadsStayWhole) {
    std::stringstream stream;
    Log log;
    const Ref<ILogPrinter> printer(CreateStreamLogPrinter(&stream, false, false, SEVERITY_INFO));
    log.addPrinter(printer);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int line = 0; line < 10000; ++line)
                log.log(SEVERITY_INFO, "one whole line");
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(printer->getRefCount(), 2u);
    int whole = 0;
    for (std::string line; std::getline(stream, line);)
        whole += line == "one whole line";
    EXPECT_EQ(whole, 80000);
}

// Clears its log in the middle of an entry.
class LastPrinter : public ILogPrinter {
public:
    LastPrinter(Log* log, int* printed) : mpLog(log), mpPrinted(printed) {}
    void print(LOG_ENTRY_SEVERITY, const char*) override {
        mpLog->removeAllPrinters();
        ++*mpPrinted;
    }
    void flush() override {}

private:
    Log* const mpLog;
    int* const mpPrinted;
};

TEST(Log, APrinterMayClearTheList) {
    Log log;
    int printed = 0;
    log.addPrinter(new LastPrinter(&log, &printed));
    log.addPrinter(new LastPrinter(&log, &printed));
    log.log(SEVERITY_INFO, "first");
    log.log(SEVERITY_INFO, "second");
    EXPECT_EQ(printed, 1);
}

TEST(Log, AssertionsAreTracedAndGoOn) {
    int n = 0;
    ZYN_QEL_ASSERT(n > 0); // nobody listens yet
    TraceRecorder trace;
    ZYN_QEL_ASSERT(n == 0, "fine");
    EXPECT_EQ(trace.text(), "");
    const std::string position = "LogTest.cpp:" + std::to_string(__LINE__ + 1) + ": ";
    ZYN_QEL_ASSERT(n > 0, "too few");
    EXPECT_EQ(trace.text(), "\tZYNLOG: ERROR!!! FAILED ZYN_QEL_ASSERT: " + position +
                                ", [ n > 0 ]\n - too few -\n");
}

} // namespace
