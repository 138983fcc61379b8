#include "host/desktop/Report.h"

#include <cstdio>

#include "engine/core/LogSubject.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Regex.h"
#include "games-2d/lua/LuaManager.h"
#include "host/desktop/GameTrace.h"
#include "host/desktop/KnownLines.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace host {
namespace {

using rt::LogType;

constexpr size_t kShortTrace = 3;  // frames

// What the line that is being logged on this thread is about.
thread_local rt::Object* subject = nullptr;
struct SubjectScope {
  explicit SubjectScope(rt::Object* context)
      : before(std::exchange(subject, context || !rt::IsMainThread() ? context : rt::LogSubject::Get())) {}
  ~SubjectScope() { subject = before; }
  rt::Object* const before;
};

std::string GetPath(const rt::SceneObject& object) {
  const auto parent = object.GetTransform()->GetParent();
  return (parent ? GetPath(*parent->GetSceneObject()) : "") + "/" + object.GetName();
}

std::string Describe(const rt::Ref<rt::Object>& context) {
  if (auto object = rt::Cast<rt::SceneObject>(context)) return GetPath(*object);
  const std::string type(context->GetType().GetFullName());
  auto component = rt::Cast<rt::Component>(context);
  return component && component->GetSceneObject() ? GetPath(*component->GetSceneObject()) + " (" + type + ")" : type;
}

// Leaves out the 2D loggers' time and type, the bundle in which a file was installed, and an inner exception whose
// words are there already.
std::string Shorten(std::string text) {
  static const rt::Regex noise(R"(^\d{4}-\d\d-\d\d [\d:.]+ \[\w+\] \S+ - |^/\S+\.bundle: )");
  if (const auto match = noise.Match(text)) text.erase(0, match->groups[0].size());
  const size_t inner = text.find("\n ---> ");
  if (inner == text.npos) return text;
  const size_t words = std::min(text.find(": ", inner), text.size() - 2) + 2;
  return text.find(text.substr(words)) < inner ? std::string(rt::TrimEnd(text.substr(0, inner))) : text;
}

// The line of the game's own Lua scripts that runs, if one does.
std::vector<std::string> FindScriptLine() {
  using Kestrum::Framework::Luas::LuaManager;
  if (!rt::IsMainThread() || !LuaManager::HasInstance()) return {};
  const auto lua = LuaManager::GetInstance()->GetLuaEnvInstance();
  if (!lua || lua->IsDisposed()) return {};
  static const rt::Regex line(R"(\n\s*(MainGame/\S+\.lua:\d+))");
  std::vector<std::string> found;
  rt::Guarded([&] {
    const std::vector<rt::Box> trace = lua->DoString("return debug.traceback()");
    if (const auto match = line.Match(trace.at(0).ToString())) found.push_back("  at " + match->groups[1]);
  });
  return found;
}

// The first few, without the plumbing of errors and events.
std::vector<std::string> NameSystemFrames(const std::string& trace) {
  std::vector<std::string> frames = rt::Split(trace, "\n", true);
  for (const char* plumbing : {"  at rt::Exception::", "  at rt::detail::", "  at rt::Delegate<"})
    std::erase_if(frames, [&](const std::string& frame) { return frame.starts_with(plumbing); });
  frames.resize(std::min(frames.size(), kShortTrace));
  for (std::string& frame : frames) frame.resize(std::min(frame.find('('), frame.size()));
  return frames;
}

void Print(std::FILE* stream, const std::string& text) { std::fputs((text + "\n").c_str(), stream); }

}  // namespace

Report::Report(std::string game, std::string installedGames, bool isWhole)
    : _installedGames(std::move(installedGames)), _isWhole(isWhole), _game(std::move(game)) {}

void Report::Begin() {
  rt::SetLogToConsole(false);
  rt::SetLogHandler(this);
  rt::AddLogListener({this, &Report::Hear});
}

void Report::End() {
  rt::RemoveLogListener({this, &Report::Hear});
  rt::SetLogHandler(nullptr);
  std::lock_guard guard(_lock);
  for (const auto& [key, told] : _told) {
    if (told.count > 1) Print(stderr, std::to_string(told.count) + " times: " + told.line);
  }
}

void Report::LogFormat(LogType type, rt::Object* context, std::string_view format, std::span<const rt::Box> args) {
  SubjectScope scope(context);
  _engine->LogFormat(type, context, format, args);
}
void Report::LogException(const std::exception_ptr& error, rt::Object* context) {
  SubjectScope scope(context);
  _engine->LogException(error, context);
}

void Report::Hear(const std::string& text, const std::string& trace, LogType type) {
  // Some lines quote an exception with its whole trace.
  if (const size_t quoted = std::min(text.find("\n  at "), text.find("\n   at ")); quoted != text.npos && !_isWhole)
    return Hear(Shorten(text.substr(0, quoted)), text.substr(quoted + 1), type);
  if (!_isWhole && Shorten(text) != text) return Hear(Shorten(text), trace, type);
  std::lock_guard guard(_lock);
  if (rt::IsMainThread()) {
    const auto& games = Kestrum::Nimbo::SubAppSys::SubAppSystem::GetLoadedSubApps();
    if (!games.empty()) _game = games.back()->GetAppId();
  }
  const KnownLine* known = FindKnownLine(text);
  if (known) type = known->type.value_or(type);
  if (type == LogType::Log) {
    if (_isWhole) Print(stdout, text);
    return;
  }
  if (type != LogType::Warning) _hasErrors = true;

  const bool tellsPlace = text.find('\n') != text.npos;  // as the errors of scripts do
  Told& told = _told[_game + text + (tellsPlace ? "" : trace)];
  if (++told.count > 1) return;
  std::vector<std::string> lines = {_game + (type == LogType::Warning ? ": warning: " : ": error: ") + text};
  told.line = lines[0].substr(0, lines[0].find('\n'));
  if (known) lines.push_back(std::string("  (") + known->meaning + ")");
  if (subject && rt::IsMainThread()) lines.push_back("  on " + Describe(subject));
  std::vector<std::string> place = NameGameFrames(trace, _installedGames, !_isWhole);
  if (place.empty() && !tellsPlace) place = FindScriptLine();
  if (place.empty() && !tellsPlace && !known && type == LogType::Exception) place = NameSystemFrames(trace);
  std::ranges::move(place, std::back_inserter(lines));
  Print(stderr, rt::Join("\n", lines));
}

}  // namespace host
