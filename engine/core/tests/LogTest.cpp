#include <thread>

#include "engine/core/Log.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// Outside the engine's namespace, and with names that traces can show.
namespace Farm {
[[gnu::noinline, clang::disable_tail_calls]] void Crow(rt::LogType type) {
  rt::LogFormat(type, nullptr, "morning", {});
}
[[gnu::noinline, clang::disable_tail_calls]] void Stumble() { throw rt::IOException("two\nlines"); }
[[gnu::noinline, clang::disable_tail_calls]] std::string LookBack() { return rt::GetCurrentStackTrace(); }
}  // namespace Farm

namespace rt {
namespace {

using Lines = std::vector<std::string>;
bool Has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

TEST(Log, EachTypeHasItsOwnKindOfTrace) {
  LogCapture log;
  auto traceOf = [&](LogType type) {
    Farm::Crow(type);
    return log.GetEntries().back().trace;
  };
  EXPECT_EQ(traceOf(LogType::Log), "");
  EXPECT_TRUE(traceOf(LogType::Warning).starts_with("  at Farm::Crow(rt::LogType)"));

  SetStackTraceMode(LogType::Warning, StackTraceMode::Full);
  EXPECT_TRUE(Has(traceOf(LogType::Warning), "  at Farm::Crow"));
  EXPECT_TRUE(Has(traceOf(LogType::Warning), "  at main"));
  EXPECT_FALSE(Has(traceOf(LogType::Error), "  at rt::") || Has(traceOf(LogType::Error), "  at main"));
  SetStackTraceMode(LogType::Warning, StackTraceMode::None);
  EXPECT_EQ(traceOf(LogType::Warning), "");
  SetStackTraceMode(LogType::Warning, StackTraceMode::ScriptOnly);

  EXPECT_TRUE(Farm::LookBack().starts_with("  at Farm::LookBack"));
  EXPECT_THROW(SetStackTraceMode(LogType(5), StackTraceMode::None), ArgumentOutOfRangeException);
}

TEST(Log, AnExceptionReadsAsItsTypeAndMessageWithTheTraceOfItsOrigin) {
  LogCapture log;
  try {
    Farm::Stumble();
  } catch (...) {
    LogException(std::current_exception());
    SetStackTraceMode(LogType::Exception, StackTraceMode::None);
    LogException(std::current_exception());
    SetStackTraceMode(LogType::Exception, StackTraceMode::ScriptOnly);
  }
  LogException(std::make_exception_ptr(TimeoutException()));
  LogException(std::make_exception_ptr(std::runtime_error("from a library")));
  EXPECT_EQ(log.Lines(LogType::Exception), (Lines{"IOException: two\nlines", "IOException: two\nlines",
                                                  "TimeoutException", "std::runtime_error: from a library"}));
  EXPECT_TRUE(log.GetEntries()[0].trace.starts_with("  at "));
  EXPECT_TRUE(Has(log.GetEntries()[0].trace, "Farm::Stumble"));
  EXPECT_EQ(log.GetEntries()[1].trace, "");
}

TEST(Log, AnotherHandlerGetsPlainTextsAsTheOnlyArgument) {
  struct Handler : Object, LogHandler {
    RT_LOCAL_OBJECT(Handler, LogHandler)
    void LogFormat(LogType type, Object* context, std::string_view format, std::span<const Box> args) override {
      heard.push_back(fmt::format("{} {} {} {}", int(type), context == this, format, args[0].ToString()));
    }
    void LogException(const std::exception_ptr& error, Object*) override { heard.push_back(MessageOf(error)); }
    Lines heard;
  };
  LogCapture log;
  auto handler = New<Handler>();
  SetLogHandler(handler);
  LogWarning("{braces}", handler.Get());
  LogException(std::make_exception_ptr(IOException("full")));
  SetLogHandler(nullptr);
  Log("<color=red>{braces}：</color>");
  EXPECT_EQ(handler->heard, (Lines{"2 true {0} {braces}", "full"}));
  EXPECT_EQ(log.Lines(), Lines{"<color=red>{braces}：</color>"});
}

TEST(Log, AFailingHandlerCostsTheLineAlone) {
  struct FullDisk : Object, LogHandler {
    RT_LOCAL_OBJECT(FullDisk, LogHandler)
    void LogFormat(LogType, Object*, std::string_view, std::span<const Box>) override { throw IOException("full"); }
    void LogException(const std::exception_ptr&, Object*) override { throw IOException("full"); }
  };
  SetLogHandler(New<FullDisk>());
  EXPECT_NO_THROW(Log("x"));
  EXPECT_NO_THROW(Guarded([] { throw TimeoutException(); }));
  SetLogHandler(nullptr);
}

TEST(Log, ListenersHearAtOnceAndMayLogThemselves) {
  LogCapture log;
  Lines heard;
  LogListener listener = [&](const std::string& text, const std::string&, LogType) {
    heard.push_back(text + (IsMainThread() ? " here" : " there"));
    if (text == "call") Log("echo");
  };
  AddLogListener(listener);
  std::thread([] { Log("call"); }).join();
  EXPECT_EQ(heard, (Lines{"call there", "echo there"}));

  RemoveLogListener(listener);
  Log("unheard");
  EXPECT_EQ(heard.size(), 2u);
}

}  // namespace
}  // namespace rt
