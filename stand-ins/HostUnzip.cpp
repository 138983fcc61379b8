/*
 * Unpacks archives one after another and reports each outcome by a message. The route keeps the
 * latest task and hands it to the next order, which waits for it, so the orders form a chain.
 */
#include "stand-ins/HostUnzip.h"

#include "engine/tasks/Delay.h"
#include "engine/unpacking/ArchiveUnpacker.h"

namespace rt {

// The host app unpacks one archive at a time.
static Task<> Unzip(std::string arguments, bool fails, Task<> earlier) {
  auto read = [&](const char* name) { return ScriptedHost::ReadArgument(arguments, name); };
  std::optional<std::string> error;
  co_await earlier.End();
  // Even with nothing to wait for, the work starts a frame later.
  co_await NextFrame();
  try {
    if (fails) throw IOException("the host app was told to fail");
    co_await New<ArchiveUnpacker>(Archive::Open(read("filePath")), read("desPath"))->Run({}, 1);
  } catch (...) {
    error = MessageOf(std::current_exception());
  }
  ScriptedHost::SendMessage(read("callbackName"), error ? "UnZip_Error" : "UnZip_End", error.value_or(""));
}

void AnswerUnzip(ScriptedHost& host, int failures) {
  const auto last = std::make_shared<Task<>>(Task<>::Completed());
  host.AnswerWith("file/unZip", [last, left = std::make_shared<int>(failures)](const std::string& arguments) {
    // The first test keeps the count from falling below zero: with 2 failures, orders one and two
    // fail and the third unpacks.
    if (!arguments.empty()) *last = Unzip(arguments, *left > 0 && (*left)--, *last);
    return std::nullopt;
  });
}

}  // namespace rt
