/*
 * Checks loggers from the message call down to the handler, and their registration in LoggerMan.
 * Most tests put a Notebook behind a logger and compare the lines it kept; others capture the
 * engine's log to see what the default handler writes. LoggerMan's state is static and shared by
 * the tests, so what a test switches or subscribes has to be undone.
 */
#include "engine/core/EngineObject.h"
#include "engine/core/Log.h"
#include "foundation/plainkit/Logger.h"
#include "tests/support/LogCapture.h"

namespace plainkit_test {
using namespace Plainkit;
using rt::LogType;
using rt::New;
using Lines = std::vector<std::string>;

// Keeps what reaches it, in one line each.
class Notebook : public rt::Object, public ILogHandler {
  RT_LOCAL_OBJECT(Notebook, ILogHandler)
  void Log(const std::string& tag, LogLevel logLevel, std::string_view format,
           std::optional<std::span<const rt::Box>> messageObjs, rt::Object* obj) override {
    std::string line = tag + " " + rt::EnumName(logLevel) + " " + std::string(format);
    // Only the number of arguments is noted, and only if there is a list at all, which tells a
    // plain message from a format.
    if (messageObjs) line += " (" + std::to_string(messageObjs->size()) + ")";
    if (obj) line += " about " + obj->ToString();
    lines.push_back(line);
  }
  Lines lines;
};

class Lamp : public rt::EngineObject {
  RT_LOCAL_OBJECT(Lamp, rt::EngineObject)
  std::string ToString() const override {
    // Counts the conversions to text, so that a test can prove that a dropped message was never
    // converted.
    ++asked;
    return "lamp";
  }
  static inline int asked = 0;
};

class Loggers : public testing::Test {
 protected:
  // Puts the switch back even if a test stopped early while it was off.
  void TearDown() override { LoggerMan::SetGlobalEnabled(true); }
};

TEST_F(Loggers, PassEveryShapeOfMessageOn) {
  auto notebook = New<Notebook>();
  auto logger = New<Logger>("Door", notebook);
  auto lamp = New<Lamp>();
  // Without arguments the braces are plain text and reach the handler unchanged.
  logger->Debug("a {0}");
  logger->Info(5);
  logger->Info(lamp);
  logger->Warning(lamp, "dim");
  // The first lamp is the object the line is about, the second is the message and is turned into
  // text.
  logger->Warning(lamp, lamp);
  logger->Error("{0}{1}", 1, "b");
  logger->Error(lamp, "{0}", 1.5f);
  // A vector of boxes is spread as the argument list: it counts as 3, not as 1.
  logger->Log(LogLevel::Info, "{0}", std::vector<rt::Box>{1, 2, 3});
  EXPECT_EQ(notebook->lines, (Lines{"Door Debug a {0}", "Door Info 5", "Door Info lamp", "Door Warning dim about lamp",
                                    "Door Warning lamp about lamp", "Door Error {0}{1} (2)",
                                    "Door Error {0} (1) about lamp", "Door Info {0} (3)"}));
}

TEST_F(Loggers, DropWhatIsBelowTheirLevelWithoutLookingAtIt) {
  auto notebook = New<Notebook>();
  auto logger = New<Logger>("Door", notebook, LogLevel::Error);
  Lamp::asked = 0;
  logger->Warning(New<Lamp>());
  EXPECT_EQ(Lamp::asked, 0);
  logger->Error("e");
  // Exception ranks above Error, so it passes a logger set to Error.
  logger->Exception(std::make_exception_ptr(rt::FormatException("bad {0}")));
  ASSERT_EQ(notebook->lines.size(), 2u);
  // Only the start is compared, as more text may follow the message.
  EXPECT_EQ(notebook->lines[1].find("Door Exception FormatException: bad {0}"), 0u);

  int changes = 0;
  rt::Action<> count = [&] { ++changes; };
  LoggerMan::GlobalEnableChanged.Add(count);
  LoggerMan::SetGlobalEnabled(false);
  // The second call changes nothing, so the event is heard once only.
  LoggerMan::SetGlobalEnabled(false);
  logger->Error("e");
  EXPECT_EQ(notebook->lines.size(), 2u);
  EXPECT_EQ(changes, 1);
  // The delegate refers to a local variable and must not stay subscribed after the test.
  LoggerMan::GlobalEnableChanged.Remove(count);
}

TEST_F(Loggers, WriteLinesWithTheirNameToTheEnginesLog) {
  rt::LogCapture log;
  auto logger = New<Logger>("Door");
  logger->Debug("a {0} b");
  logger->Debug("a {0} b {1:D4}", 5, 7);
  // An empty message leaves no line, as the expected lines below show.
  logger->Info("");
  logger->Warning("w");
  logger->Error("e");
  logger->Exception(std::make_exception_ptr(rt::Exception("x")));
  // With arguments the format is filled in, and D4 pads 7 to 0007; without them {0} stays.
  EXPECT_EQ(log.Lines(LogType::Log), (Lines{"[Door] a {0} b", "[Door] a 5 b 0007"}));
  EXPECT_EQ(log.Lines(LogType::Warning), Lines{"[Door] w"});
  EXPECT_EQ(log.Lines(LogType::Error), Lines{"[Door] e"});
  ASSERT_EQ(log.Lines(LogType::Exception).size(), 1u);

  log.Clear();
  auto handler = New<DefaultLogHandler>();
  handler->Log("", LogLevel::Info, "x", std::nullopt, nullptr);
  // An empty tag is shown as Default.
  EXPECT_EQ(log.Lines(), Lines{"[Default] x"});
  // The handler refuses a value that is none of the levels it knows.
  EXPECT_THROW(handler->Log("", LogLevel(5), "x", std::nullopt, nullptr), rt::NotSupportedException);
}

TEST_F(Loggers, AreRegisteredUntilTheyAreDisposed) {
  Lines events;
  rt::Action<const rt::Ref<Logger>&> created = [&](const rt::Ref<Logger>& logger) {
    events.push_back("+" + logger->GetName());
  };
  rt::Action<const rt::Ref<Logger>&> destroyed = [&](const rt::Ref<Logger>& logger) {
    events.push_back("-" + logger->GetName());
  };
  LoggerMan::LoggerCreated.Add(created);
  LoggerMan::LoggerDestroyed.Add(destroyed);

  EXPECT_TRUE(LoggerMan::GetLogger("A").IsNull());
  auto a = LoggerMan::GetOrCreateLogger("A");
  // Nobody keeps this second "A", but the list does: it stays registered until Cleanup.
  New<Logger>("A");
  auto unwanted = [](const std::string&) -> rt::Ref<ILogHandler> {
    ADD_FAILURE();
    return nullptr;
  };
  // Finds the first "A"; the creator would fail the test if it were called, and the level Error is
  // not applied.
  EXPECT_EQ(LoggerMan::GetOrCreateLogger("A", LogLevel::Error, unwanted), a);
  EXPECT_EQ(a->GetLogLevel(), LogLevel::Debug);
  // This creator gives no handler, so the logger falls back to the default one.
  auto b =
      LoggerMan::GetOrCreateLogger("B", LogLevel::Error, [](const std::string&) { return rt::Ref<ILogHandler>(); });
  EXPECT_EQ(b->GetLogLevel(), LogLevel::Error);
  EXPECT_FALSE(b->GetLogHandler().IsNull());
  EXPECT_EQ(LoggerMan::GetLoggers().size(), 3u);

  LoggerMan::Cleanup();
  b->Dispose();
  EXPECT_TRUE(LoggerMan::GetLoggers().empty());
  // Three creations, then Cleanup from the last to the first: B, the second A, the first A. The
  // final -B comes from the extra Dispose, which reports again although B has left the list.
  EXPECT_EQ(events, (Lines{"+A", "+A", "+B", "-B", "-A", "-A", "-B"}));
  LoggerMan::LoggerCreated.Remove(created);
  LoggerMan::LoggerDestroyed.Remove(destroyed);
}

// As the owner of a game's creator of handlers, and a handler that makes room for another.
class Passing : public rt::Object, public ILogHandler {
  RT_LOCAL_OBJECT(Passing, ILogHandler)
  rt::Ref<ILogHandler> Make(const std::string&) { return New<Notebook>(); }
  void Log(const std::string& tag, LogLevel, std::string_view, std::optional<std::span<const rt::Box>>,
           rt::Object*) override {
    // Replaces the handler while it is still running, so the logger has to keep the old one alive
    // until Log returns; the next line still writes to it.
    LoggerMan::GetLogger(tag)->SetLogHandler(next);
    ++calls;
  }
  const rt::Ref<ILogHandler> next = New<Notebook>();
  int calls = 0;
};
TEST_F(Loggers, OutliveWhoMakesAndWhoWritesTheirLines) {
  // The Passing has no other holder and is gone at once, so the creator yields nothing and the
  // built-in default handler is used.
  LogFactory::defaultHandlerCreater = {rt::WeakRef(New<Passing>()), &Passing::Make};
  auto logger = LoggerMan::GetOrCreateLogger("Next");
  EXPECT_TRUE(rt::Is<DefaultLogHandler>(logger->GetLogHandler()));
  logger->SetLogHandler(New<Passing>());
  // The first line goes to Passing, which puts its Notebook in its place; only the second line
  // reaches the Notebook.
  logger->Info("one");
  logger->Info("two");
  EXPECT_EQ(rt::Cast<Notebook>(logger->GetLogHandler())->lines, Lines{"Next Info two"});
}

TEST_F(Loggers, RefuseToBeMadeWithoutNameOrHandler) {
  EXPECT_THROW(New<Logger>(""), rt::ArgumentNullException);
  EXPECT_THROW(New<Logger>("A", rt::Ref<ILogHandler>()), rt::ArgumentNullException);
  EXPECT_THROW(LoggerMan::GetLogger(""), rt::ArgumentNullException);
  // A constructor that throws must not leave a logger in the list.
  EXPECT_TRUE(LoggerMan::GetLoggers().empty());
}

}  // namespace plainkit_test
