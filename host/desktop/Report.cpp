#include "host/desktop/Report.h"

#include <cstdio>

#include "engine/core/text/Text.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Threads.h"
#include "host/desktop/GameTrace.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace host {
namespace {

using rt::LogType;

constexpr size_t kShortTrace = 3;  // frames

// Lines of the system whose type or words would mislead an author.
struct KnownLine {
  const char* part;
  LogType type;
  const char* meaning = nullptr;
};
constexpr KnownLine kKnownLines[] = {
    // Every healthy start or installation has these.
    {"[com.kestrum.e3d.debug-console] Failed to load assembly bytes", LogType::Log},
    {"融合模式不支持主体子包自动更新", LogType::Log},
    {"Can not find launchOptions file", LogType::Log},
    {"未找到内置子包", LogType::Log},
    {"[SubAppManUtil] 解压标签文件", LogType::Log},

    {"表格中不存在主键", LogType::Warning, "the table has no row with this key"},
    {"表格列数与类的字段数不相等", LogType::Error, "the table has another number of columns than its class has fields"},
    {"无效的Key", LogType::Error, "the game's content has nothing of the wanted type at this address"},
    {"的程序集！", LogType::Error, "the game's code could not be loaded"},
    {"无法找到类型：Hotfix.AppBehaviour", LogType::Error, "the entry class must be Hotfix_<id>::AppBehaviour"},
    {"没有对应场景的可执行代码", LogType::Error, "InitAppScenes names no class for this scene"},
    {"当前没有频道映射", LogType::Error,
     "no sound channel was registered; the hall's entry class does it in OnStartup (docs/scripting.md)"},
    {"不支持加载类型", LogType::Error, "the asset at this address is of another type"},
    {"调用无效的资源", LogType::Error, "the asset at this address is missing or of another type"},
    {"无法找到entiyId为", LogType::Exception, "no entity provider of the world knows this entityId"},
    {"音频加载失败", LogType::Error, "the sound could not be loaded"},
    {"特效加载失败", LogType::Error, "the effect could not be loaded"},
    {"Load ui root fail", LogType::Error, "without it nothing can be touched; PARTS toybox in app_game() brings one"},
};

// What the line that is being logged on this thread is about.
thread_local rt::Object* subject = nullptr;
struct SubjectScope {
  explicit SubjectScope(rt::Object* context) : before(std::exchange(subject, context)) {}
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
  if (const size_t quoted = text.find("\n  at "); quoted != text.npos && !_isWhole)
    return Hear(text.substr(0, quoted), text.substr(quoted + 1), type);
  std::lock_guard guard(_lock);
  if (rt::IsMainThread()) {
    const auto& games = Kestrum::Nimbo::SubAppSys::SubAppSystem::GetLoadedSubApps();
    if (!games.empty()) _game = games.back()->GetAppId();
  }
  auto known =
      std::ranges::find_if(kKnownLines, [&](const KnownLine& line) { return text.find(line.part) != text.npos; });
  const bool isKnown = known != std::end(kKnownLines);
  if (isKnown) type = known->type;
  if (type == LogType::Log) {
    if (_isWhole) Print(stdout, text);
    return;
  }
  if (type != LogType::Warning) _hasErrors = true;

  Told& told = _told[_game + text + trace];
  if (++told.count > 1) return;
  std::vector<std::string> lines = {_game + (type == LogType::Warning ? ": warning: " : ": error: ") + text};
  told.line = lines[0].substr(0, lines[0].find('\n'));
  if (isKnown) lines.push_back(std::string("  (") + known->meaning + ")");
  if (subject && rt::IsMainThread()) lines.push_back("  on " + Describe(subject));
  std::ranges::move(Explain(trace, type), std::back_inserter(lines));
  Print(stderr, rt::Join("\n", lines));
}

// The game's own frames. An exception that has none gets the first few of the system.
std::vector<std::string> Report::Explain(const std::string& trace, LogType type) const {
  std::vector<std::string> frames = NameGameFrames(trace, _installedGames, !_isWhole);
  if (!frames.empty() || type != LogType::Exception) return frames;
  frames = NameGameFrames(trace, _installedGames, false);
  for (const char* plumbing : {"  at rt::Exception::", "  at rt::detail::", "  at rt::Delegate<"})
    std::erase_if(frames, [&](const std::string& frame) { return frame.starts_with(plumbing); });
  frames.resize(std::min(frames.size(), kShortTrace));
  for (std::string& frame : frames) frame.resize(std::min(frame.find('('), frame.size()));
  return frames;
}

}  // namespace host
