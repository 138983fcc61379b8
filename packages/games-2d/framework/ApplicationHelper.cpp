#include "games-2d/framework/ApplicationHelper.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileError.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"

namespace Kestrum::Framework::App {

// Scripts reach all that is described, so starting programs is not.
RT_CLASS(ApplicationHelper, RT_BASES(rt::Behaviour), RT_METHOD(AddSceneToBuildSettings));

namespace {

const rt::StateReset reset(rt::Until::ProcessEnds, [] { ApplicationHelper::path.clear(); });

std::vector<std::string> SplitArguments(std::string_view text) {
  std::vector<std::string> arguments;
  bool isQuoted = false, isOpen = false;
  for (char c : text) {
    if (c == '"') {
      isQuoted = !isQuoted;
    } else if (c == ' ' && !isQuoted) {
      isOpen = false;
      continue;
    }
    if (!std::exchange(isOpen, true)) arguments.emplace_back();
    if (c != '"') arguments.back() += c;
  }
  return arguments;
}

std::string ReadToEnd(int file) {
  std::string text;
  char buffer[4096];
  for (ssize_t size; (size = read(file, buffer, sizeof buffer)) != 0;) {
    if (size > 0) text.append(buffer, size_t(size));
    if (size < 0 && errno != EINTR) break;
  }
  return text;
}

}  // namespace

void ApplicationHelper::OnEnabled() {
  if (path.empty()) {
    const bool isDesktop = rt::Application::Get().platform == rt::Platform::Desktop;
    path = isDesktop ? "app.log" : rt::Path::Combine(rt::AppFolders::GetPersistentData(), "app.log");
  }
  // Another helper may listen already, such as that of an earlier visit to the scene.
  rt::RemoveLogListener(&ApplicationHelper::HandleLog);
  rt::AddLogListener(&ApplicationHelper::HandleLog);
}

void ApplicationHelper::OnDisabled() {
  rt::RemoveLogListener(&ApplicationHelper::HandleLog);
  for (const auto& other : rt::SceneManager::FindComponents<ApplicationHelper>()) {
    if (other->IsActiveAndEnabled() && !other->IsEnding()) other->OnEnabled();
  }
}

void ApplicationHelper::HandleLog(const std::string& text, const std::string& trace, rt::LogType type) {
  if (type == rt::LogType::Warning) return;
  const std::string entry = rt::Format("[{0} {1}] {2}\n{3}\n", rt::DateTime::Now(), type, text,
                                       type == rt::LogType::Log ? std::string() : trace);
  static std::mutex lock;  // entries of several threads stay whole
  std::lock_guard guard(lock);
  const rt::ScriptFiles::OwnWork work;
  rt::File::AppendAllText(path, entry);
}

std::string ApplicationHelper::ExecuteCommand(const std::string& input, const std::string& workspace) {
  const size_t blank = std::min(input.find(' '), input.size());
  std::vector<std::string> words = SplitArguments(std::string_view(input).substr(blank));
  words.insert(words.begin(), input.substr(0, blank));
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  int pipe[2];
  if (pipe2(pipe, O_CLOEXEC) != 0) rt::ThrowFileError(errno, input);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  if (!workspace.empty()) posix_spawn_file_actions_addchdir_np(&actions, workspace.c_str());
  posix_spawn_file_actions_adddup2(&actions, pipe[1], STDOUT_FILENO);
  pid_t child = 0;
  const int error = posix_spawnp(&child, words[0].c_str(), &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  close(pipe[1]);
  std::string output = error == 0 ? ReadToEnd(pipe[0]) : "";
  close(pipe[0]);
  if (error != 0) rt::ThrowFileError(error, words[0]);
  while (waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
  }
  return output;
}

bool ApplicationHelper::AddSceneToBuildSettings(const std::string&) { return rt::Application::Get().isEditor; }

}  // namespace Kestrum::Framework::App
